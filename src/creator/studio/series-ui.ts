import { html, type Markup } from '../../shared/html';
import { onHook } from '../../shared/room';
import { byId } from '../calendar/creator-data';
import { clipLink } from '../calendar/creator-media';
import { MAX_EPISODES, MAX_INTERVAL_DAYS, type SeriesDraftEntry, seriesDraft } from '../calendar/series-data';
import { channelChoiceMarkup, field, fieldGrid, note, panel, reveal, selectField } from './fields-ui';
import { dropProposal, goToDay, type StudioState, type SubjectRows, type View } from './state';

export const seriesBox: View = ({ seed, selectedDay, batches, seriesPreview }, { channels }) => {
  const sources = batches
    .filter(({ clips }) => clips.length)
    .map(({ id, name, clips }) => ({ id, name: `${name} · ${clips.length}편` }));
  return panel(
    '시리즈 일정 초안',
    html`
      ${note('같은 주제의 편 순서와 간격을 정하고, 제목·일정을 고친 뒤 등록하세요.')}
      <form id="creator-series-form" class="stack">
        ${field('name', '시리즈 주제', seed?.seriesName, 'text', html`required maxlength="120"`)}
        ${fieldGrid(
          field('startDay', '첫 게시일', selectedDay, 'date', html`required`),
          field('interval', '게시 간격(일)', 2, 'number', html`required min="1" max="${MAX_INTERVAL_DAYS}"`),
          field(
            'count',
            '편수',
            seed?.seriesClips?.length || 3,
            'number',
            html`required min="1" max="${MAX_EPISODES}"`,
          ),
        )}
        ${channelChoiceMarkup(channels, '', { label: '시리즈 게시 채널' })}
        ${selectField('batchId', '기획할 결과 묶음', [{ id: '', name: '제목을 직접 정하는 시리즈' }, ...sources], seed?.batchId)}
        <button type="submit" class="button">일정 초안 만들기</button>
      </form>
      ${seriesPreview.length > 0 && confirmForm(seriesPreview)}
      ${note('주제와 간격을 이용한 일정 초안입니다. 업로드 최적 시각이나 AI 분석 결과로 표시하지 않으며, 등록 후 언제든 수정할 수 있어요.')}`,
    html`id="creator-series-box"`,
  );
};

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
    </form>`;
}

function draftFromForm({ batches, seed }: StudioState, fields: FormData): SeriesDraftEntry[] {
  const batch = byId(batches, fields.get('batchId'));
  const clips = batch?.clips ?? seed?.seriesClips ?? [];
  if (batch && Number(fields.get('count')) > clips.length)
    throw new Error('선택한 결과 묶음의 편수 이하로 정해주세요.');
  return seriesDraft({
    ...Object.fromEntries(fields),
    titles: clips.map(clip => clip.headline || clip.title),
    media: clips.map(clip => clipLink(clip, batch?.id ?? seed?.batchId ?? '')),
  });
}

export const seriesRows: SubjectRows = studio => {
  const { element, state, store, render, showSaved } = studio;
  return {
    forms: [
      {
        form: 'creator-series-form',
        run(form, fields) {
          state.seriesPreview = draftFromForm(state, fields);
          for (const typed of [form, element.querySelector<HTMLFormElement>('#creator-series-confirm')]) typed?.reset();
          render();
          reveal(element, '#creator-series-confirm', 'nearest');
        },
      },
      {
        form: 'creator-series-confirm',
        run(form, fields) {
          const [first] = store.saveSeries(
            state.seriesPreview.map((entry, index) => ({
              ...entry,
              title: fields.get(`title-${index}`),
              day: fields.get(`day-${index}`),
            })),
          );
          if (first) goToDay(state, first.day);
          state.seriesPreview = [];
          dropProposal(studio, 'series');
          form.reset();
          const saved = showSaved('시리즈 일정을 등록했어요.');
          reveal(element, '#creator-day-box', 'start');
          return saved;
        },
      },
    ],
    clicks: [
      onHook('data-series-batch', batchId => {
        const batch = byId(state.batches, batchId);
        state.seed = { ...state.seed, batchId, seriesName: batch?.name, seriesClips: batch?.clips };
        render('calendar');
        reveal(element, '#creator-series-form');
      }),
    ],
  };
};
