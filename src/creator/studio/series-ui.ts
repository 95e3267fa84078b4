/*
 * Plans a series in two steps on the calendar tab. The first form gives a subject, a start day, an
 * interval, a count and perhaps a batch job, from which `draftSeries` makes the episodes. They
 * wait as JSON in the forms under `SERIES_DRAFT`, where the second form corrects titles and days.
 * Confirming it turns them into posts in the store and clears the draft. Both forms change state
 * through `changeForms`, so a repaint can rebuild them from there.
 */
import type { CreatorData } from '../../model/creator';
import { tellingTitle } from '../../shared/device-names';
import { html, type Markup, partOf } from '../../shared/html';
import { onHook, outlastDoubleTap, whileBusy } from '../../shared/room';
import { parseJson } from '../../shared/settings';
import { oneLine } from '../../shared/text';
import { activeChannels, byId, type PostInput } from '../calendar/creator-data';
import { clipLink, withSavedFile } from '../calendar/creator-media';
import {
  SERIES,
  SERIES_DRAFT,
  withGiven,
  without,
  withoutGiven,
  withoutProposal,
  withProposal,
} from '../calendar/forms-data';
import { MAX_EPISODES, MAX_INTERVAL_DAYS, type SeriesDraftEntry, seriesDraft } from '../calendar/series-data';
import {
  channelChoiceMarkup,
  field,
  fieldGrid,
  note,
  offeredId,
  onCreatorAction,
  panel,
  reveal,
  selectField,
  smallButton,
} from './fields-ui';
import { dropPlannedVideos, titleOfHeadline } from './post-form-ui';
import { changeForms, goToDay, type StudioState, type SubjectRows, type View } from './state';
import { onGiven, typedForm } from './typed-form';

/**
 * A job without clips can't fill an episode, so it is neither offered nor used for the defaults.
 */
const jobsOf = ({ batches }: StudioState) => batches.filter(({ clips }) => clips.length);

const seriesForm = typedForm({
  key: () => SERIES,
  defaults(state) {
    const job = byId(jobsOf(state), state.forms[SERIES]?.opened.batchId);
    // The values of a form in which nothing is typed. Opened on a job with 2 clips, it proposes
    // that job's name and a count of '2'; without a job the name is empty and the count is '3'.
    return {
      name: job?.name ?? '',
      startDay: state.selectedDay,
      interval: '2',
      count: String(job?.clips.length ?? 3),
      channelId: '',
      batchId: '',
    };
  },
  day: ({ selectedDay }) => ({ startDay: selectedDay }),
});

/**
 * The view and `draftSeries` both read the form through this, so that a draft is made from the
 * same channel and job that the form shows. The two ids are matched against what can be chosen
 * now, as a channel may have been archived or a job may have gone since.
 */
function shownSeries(state: StudioState, data: CreatorData) {
  const { channelId, batchId, ...series } = seriesForm.shown(state, data);
  return {
    ...series,
    channelId: offeredId(activeChannels(data.channels), channelId),
    batchId: offeredId(jobsOf(state), batchId),
  };
}

/** Opens the series form on a batch job. What it held for another one doesn't fit this one. */
export const proposeSeries = (state: StudioState, batchId: string): void =>
  changeForms(state, forms => withProposal(forms, SERIES, { batchId }));

/** The draft that waits for its confirmation, as the creator has corrected it. */
function episodesOf({ forms }: StudioState): SeriesDraftEntry[] {
  // Without a draft there is no entry and the text is empty. What isn't an array counts as no
  // episodes, which also hides the confirmation form.
  const episodes = parseJson(forms[SERIES_DRAFT]?.given.episodes ?? '');
  return Array.isArray(episodes) ? episodes : [];
}

const keepEpisodes = (state: StudioState, episodes: SeriesDraftEntry[]): void =>
  changeForms(state, forms => withGiven(forms, SERIES_DRAFT, { episodes: JSON.stringify(episodes) }, {}));

const dropEpisodes = (state: StudioState): void => changeForms(state, forms => without(forms, SERIES_DRAFT));

/** The posts of the draft, with the channels that they can still have. The first takes over the id of the draft. */
const draftedPosts = (state: StudioState, { channels }: CreatorData): PostInput[] =>
  episodesOf(state).map((entry, index) => ({
    ...entry,
    media: withSavedFile(entry.media, state.batches),
    channelId: offeredId(activeChannels(channels), entry.channelId),
    newId: index ? undefined : state.forms[SERIES_DRAFT]?.id,
  }));

export const seriesBox: View = (state, data) => {
  const series = shownSeries(state, data);
  // Read beside the first form, not instead of it: a draft can wait here while the next series is
  // being filled in.
  const episodes = episodesOf(state);
  const jobs = jobsOf(state).map(({ id, name, clips }) => ({ id, name: `${name} · ${clips.length}편` }));
  return panel(
    '시리즈 일정 초안',
    html`
      ${note('같은 주제의 편 순서와 간격을 정하고, 제목·일정을 고친 뒤 등록하세요.')}
      <form id="creator-series-form" class="stack">
        ${field('name', '시리즈 주제', series.name, 'text', html`required maxlength="120"`)}
        ${fieldGrid(
          field('startDay', '첫 게시일', series.startDay, 'date', html`required`),
          field(
            'interval',
            '게시 간격(일)',
            series.interval,
            'number',
            html`required min="1" max="${MAX_INTERVAL_DAYS}"`,
          ),
          field('count', '편수', series.count, 'number', html`required min="1" max="${MAX_EPISODES}"`),
        )}
        ${channelChoiceMarkup(data.channels, series.channelId, { label: '시리즈 게시 채널' })}
        ${selectField('batchId', '기획할 결과 묶음', [{ id: '', name: '제목을 직접 정하는 시리즈' }, ...jobs], series.batchId)}
        <button type="submit" class="button">일정 초안 만들기</button>
      </form>
      ${episodes.length > 0 && confirmForm(episodes)}
      ${note('주제와 간격을 이용한 일정 초안입니다. 업로드 최적 시각이나 AI 분석 결과로 표시하지 않으며, 등록 후 언제든 수정할 수 있어요.')}`,
    html`id="creator-series-box"`,
  );
};

/**
 * The position of an episode is part of its field names, `title-0` and `day-0` for the first. The
 * input handler finds the entry by the same index, so the order of the list must not change
 * between the two.
 */
function confirmForm(entries: SeriesDraftEntry[]): Markup {
  const episodes = entries.map(
    ({ title, day, media }, index) => html`
      <div class="inset stack" role="group" aria-label="${index + 1}편">
        <b>${index + 1}편</b>
        ${field(`title-${index}`, '제목', title, 'text', html`required maxlength="160"`)}
        ${field(`day-${index}`, '예정일', day, 'date', html`required`)}
        ${note(media ? '완성본 연결' : '완성본은 나중에 연결')}
      </div>`,
  );
  return html`
    <form id="creator-series-confirm" class="stack">
      ${episodes}<button type="submit" class="button next">${entries.length}편 일정 등록</button>
      ${smallButton('초안 지우기', html`data-creator-action="drop-series"`)}
    </form>`;
}

function draftSeries(state: StudioState, data: CreatorData): SeriesDraftEntry[] {
  const series = shownSeries(state, data);
  // Undefined for a series whose titles the creator sets. It then has no clips, and the limit on
  // the count below doesn't apply.
  const job = byId(state.batches, series.batchId);
  const clips = job?.clips ?? [];
  // A job of 2 clips allows a count of 1 or 2; a 3 stops here, before anything in the state has
  // changed.
  if (job && Number(series.count) > clips.length) throw new Error('선택한 결과 묶음의 편수 이하로 정해주세요.');
  return seriesDraft({
    ...series,
    // A job bears the name of its video until the creator types another.
    subject: series.name === job?.name ? tellingTitle(series.name) : series.name,
    // The title of a range keeps the number by which the creator knows it.
    titles: clips.map(clip => titleOfHeadline(clip.headline) || oneLine(tellingTitle(clip.title) && clip.title)),
    media: clips.map(clip => clipLink(clip, series.batchId)),
  });
}

export const seriesRows: SubjectRows = studio => {
  const { element, context, state, store, render, showSaved } = studio;
  return {
    forms: [
      {
        form: 'creator-series-form',
        run(form) {
          // The order matters: the draft is made from the form that the next line clears. If
          // making it fails, neither line has run and the form keeps what was typed.
          keepEpisodes(state, draftSeries(state, store.read()));
          changeForms(state, forms => withoutGiven(forms, SERIES));
          render();
          reveal(element, '#creator-series-confirm', 'nearest');
          // The form has begun anew: the second tap of a double tap would draft that.
          return whileBusy(partOf(form, '[type="submit"]'), context, () => outlastDoubleTap(Promise.resolve()));
        },
      },
      {
        form: 'creator-series-confirm',
        run() {
          // The store comes first. If it throws, the draft is still there to be confirmed again.
          const posts = store.saveSeries(draftedPosts(state, store.read()));
          dropEpisodes(state);
          dropPlannedVideos(state, posts);
          // The calendar turns to the first episode, so that the day box revealed below shows a
          // post of the new series.
          if (posts[0]) goToDay(state, posts[0].day);
          changeForms(state, forms => withoutProposal(forms, SERIES));
          // Not awaited here: the day box is revealed at once, while the returned promise lets the
          // caller wait for the confirmation.
          const saved = showSaved('시리즈 일정을 등록했어요.');
          reveal(element, '#creator-day-box', 'start');
          return saved;
        },
      },
    ],
    inputs: [
      onGiven('creator-series-form', given => seriesForm.give(studio, given)),
      onGiven('creator-series-confirm', given => {
        // Rebuilds the whole list from the stored one, since media and channel aren't fields of
        // this form. A title or day that isn't given keeps its former value.
        const episodes = episodesOf(state).map((entry, index) => ({
          ...entry,
          title: given[`title-${index}`] ?? entry.title,
          day: given[`day-${index}`] ?? entry.day,
        }));
        keepEpisodes(state, episodes);
      }),
    ],
    clicks: [
      onHook('data-series-batch', batchId => {
        // The proposal has to be in the state before the calendar is rendered, or the revealed
        // form would not show the values of this job.
        proposeSeries(state, batchId);
        render('calendar');
        reveal(element, '#creator-series-form');
      }),
      onCreatorAction('drop-series', () => {
        dropEpisodes(state);
        render();
      }),
    ],
  };
};
