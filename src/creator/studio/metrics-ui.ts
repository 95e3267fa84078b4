/*
 * Lets the creator copy in the figures of a post and shows the advice drawn from all records. The
 * view and the submit both take the form's values through `shownMetric`, so what is saved is what
 * stood in the form. `state.editMetric` holds the id of the record being corrected, or '' for a
 * new one, and decides the form's key, defaults and buttons. From a card the way leads on to the
 * calendar, where a next post is proposed under a title made from the measured one.
 */
import { type CreatorData, type CreatorMetric, isActivePost } from '../../model/creator';
import { html, type Markup } from '../../shared/html';
import { onHook } from '../../shared/room';
import { experimentAdvice } from '../calendar/advice-data';
import { byId, FIGURE_RANGES, type Figure } from '../calendar/creator-data';
import { localDay } from '../calendar/days';
import { withProposedPost } from '../calendar/forms-data';
import {
  field,
  fieldGrid,
  note,
  offeredId,
  onCreatorAction,
  panel,
  reveal,
  selectField,
  smallButton,
  textArea,
} from './fields-ui';
import { changeForms, goToDay, type StudioState, type SubjectRows, type View } from './state';
import { onGiven, typedForm } from './typed-form';

/** The number fields of the form. Only the one with a preset is required. */
const figures: readonly { name: Figure; label: string; step: 'any' | '1'; preset?: number }[] = [
  { name: 'elapsedHours', label: '게시 후 경과(시간)', step: 'any', preset: 48 },
  { name: 'lengthSeconds', label: '영상 길이(초)', step: 'any' },
  { name: 'views', label: '조회수', step: '1' },
  { name: 'engagedViews', label: '참여 조회수', step: '1' },
  { name: 'stayed', label: '초기 시청 선택(%)', step: 'any' },
  { name: 'viewed', label: '평균 시청 비율(%)', step: 'any' },
  { name: 'averageSeconds', label: '평균 시청(초)', step: 'any' },
];

const metricForm = typedForm({
  key: ({ editMetric }) => `metric ${editMetric}`,
  defaults({ editMetric }, { metrics }) {
    const metric = byId(metrics, editMetric);
    // A stored 0 stays '0', since `??` passes over only null and undefined. In a new record
    // `elapsedHours` starts as '48' and `views`, which has no preset, as ''.
    const values = figures.map(({ name, preset }) => [name, String(metric?.[name] ?? preset ?? '')]);
    return {
      postId: metric?.postId ?? '',
      ...(Object.fromEntries(values) as Record<Figure, string>),
      comment: metric?.comment ?? '',
      nextExperiment: metric?.nextExperiment ?? '',
    };
  },
});

/**
 * A post that has left the active ones while the form was open becomes '' here, and the required
 * select then asks for another.
 */
function shownMetric(state: StudioState, data: CreatorData) {
  const metric = metricForm.shown(state, data);
  return { ...metric, postId: offeredId(data.posts.filter(isActivePost), metric.postId) };
}

export const metricsView: View = (state, data) => {
  const { text, caveat, ids } = experimentAdvice(data.metrics);
  // `map` has made a new array, so `reverse` turns round the cards and not the stored list. The
  // last record comes first.
  const cards = data.metrics.map(metric => metricCard(metric, data)).reverse();
  return html`
    <div class="creator-columns">
      ${panel('성과 직접 기록', [
        formMarkup(state, data),
        note('YouTube Studio 등 게시 플랫폼의 실제 지표를 직접 옮겨 적으세요. 빈칸은 미기록으로 보관합니다.'),
      ])}
      ${panel('다음 실험 제안', [
        html`<p>${text}</p>`,
        caveat && note(caveat),
        ids.length > 0 && note(`비교 기록 ${ids.length}개`),
        html`<h2>기록한 성과</h2>`,
        cards.length ? cards : note('기록한 지표가 아직 없어요.'),
      ])}
    </div>`;
};

function formMarkup(state: StudioState, data: CreatorData): Markup {
  const { editMetric } = state;
  const metric = shownMetric(state, data);
  const choices = [
    { id: '', name: '일정에 등록한 영상을 선택하세요' },
    ...data.posts.filter(isActivePost).map(post => ({ id: post.id, name: post.title })),
  ];
  const numbers = figures.map(({ name, label, step, preset }) => {
    const [min, max] = FIGURE_RANGES[name];
    // `required` hangs on a truthy preset, so a preset of 0 would leave its field optional.
    const limits = html`min="${min}" max="${max}" step="${step}" inputmode="decimal" ${preset && 'required'}`;
    return field(name, label, metric[name], 'number', limits);
  });
  return html`
    <form id="creator-metric-form" class="stack" data-record="${editMetric}">
      ${selectField('postId', '기록할 영상', choices, metric.postId, html`required`)} ${fieldGrid(numbers)}
      ${textArea('comment', '댓글·관찰', metric.comment)}
      ${textArea('nextExperiment', '다음에 바꿀 요소 하나', metric.nextExperiment)}
      <button type="submit" class="button next">${editMetric ? '수정 저장' : '성과 기록 저장'}</button>
      ${editMetric && smallButton('새 성과 기록', html`data-creator-action="new-metric"`)}
    </form>`;
}

/**
 * Null means that nothing was recorded, whereas 0 is a result and reads '0%'.
 */
const percent = (value: number | null) => (value === null ? '미기록' : `${value}%`);

/**
 * The title is looked up among all posts, not just the active ones, so a record keeps the title of
 * an archived post.
 */
function metricCard(metric: CreatorMetric, { posts }: CreatorData): Markup {
  const { id, elapsedHours, stayed, viewed } = metric;
  return html`
    <article class="inset stack" data-record="${id}">
      <h3>${byId(posts, metric.postId)?.title ?? '보관한 일정'}</h3>
      ${note(`${elapsedHours}시간 후 · 시청 선택 ${percent(stayed)} · 시청 비율 ${percent(viewed)}`)}
      <p>${metric.nextExperiment || metric.comment || '메모 없음'}</p>
      <div class="actions">
        ${smallButton('기록 수정', html`data-edit-metric="${id}"`)}
        ${smallButton('다음 편 기획', html`data-experiment-post="${id}"`)}
      </div>
    </article>`;
}

export const metricRows: SubjectRows = studio => {
  const { element, state, store, render, showSaved } = studio;

  function closeForm(): void {
    // The form is closed while `editMetric` still names it. After the reset, the key would be that
    // of a new record.
    metricForm.close(state);
    state.editMetric = '';
  }

  return {
    forms: [
      {
        form: 'creator-metric-form',
        run() {
          const metric = shownMetric(state, store.read());
          // Saving comes before closing: if the store throws, the form stays open with what was
          // typed.
          store.saveMetric({ ...metric, id: state.editMetric, newId: metricForm.newId(state) });
          closeForm();
          return showSaved('성과와 다음 실험을 기록했어요.');
        },
      },
    ],
    inputs: [onGiven('creator-metric-form', given => metricForm.give(studio, given))],
    clicks: [
      onHook('data-edit-metric', id => {
        state.editMetric = id;
        render();
        // With 'nearest' the page stays where it is when the form is already in view.
        reveal(element, '#creator-metric-form', 'nearest');
      }),
      onHook('data-experiment-post', id => {
        const { metrics, posts } = store.read();
        // The hook carries the id of a metric, so the post is found in two steps. If either is
        // missing, the title falls back to '다음 편 · 다음 실험'.
        const post = byId(posts, byId(metrics, id)?.postId);
        goToDay(state, localDay());
        // An id left here would make the post form show that stored post instead of the proposal.
        state.editPost = '';
        const title = `${post?.title ?? '다음 편'} · 다음 실험`;
        // The title is both the name of the proposal and the first value of its title field.
        changeForms(state, forms => withProposedPost(forms, title, { title }));
        render('calendar');
        reveal(element, '#creator-post-form', 'start');
      }),
      onCreatorAction('new-metric', () => {
        closeForm();
        render();
      }),
    ],
  };
};
