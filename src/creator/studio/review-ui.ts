/*
 * Shows the clips of the batch jobs as cards with a checklist, and handles the ticks, the editing
 * and the playback. A tick goes into `state.pendingMarks` first and is then written by the
 * context; the job that comes back replaces the old one through `putBatch`. While the write runs,
 * `clipCard` prefers the pending mark to the stored one, so a repaint in between doesn't undo what
 * the creator sees.
 */
import type { BatchClip, BatchSession, ReviewKey } from '../../model/batch-job';
import { REVIEW_KEYS } from '../../model/creator';
import { html, type Markup } from '../../shared/html';
import { onHook, whileDisabled } from '../../shared/room';
import { note, panel, smallButton } from './fields-ui';
import type { Studio, StudioState, SubjectRows, View } from './state';

const REVIEW_LABELS: Record<ReviewKey, string> = {
  message: '메시지·제목 일치',
  context: '컷 앞뒤 문맥',
  captions: '자막·단어 시점',
  audio: '소리·음량',
  playback: '끝까지 재생',
};

/**
 * `clipCard` looks a mark up by the same key under which `storeMark` has put it, for instance 'job
 * a audio'.
 */
const boxKey = (batchId: string, clipId: string, key: ReviewKey) => `${batchId} ${clipId} ${key}`;

export const reviewView: View = state => {
  // Jobs without clips are left out, so the invitation to make shorts also appears when there are
  // jobs but none has a result.
  const groups = state.batches.filter(({ clips }) => clips.length).map(batch => batchGroup(batch, state));
  const empty = html`
    <div class="empty">
      <p>자동 제작 결과가 아직 없어요.</p>
      <button type="button" class="button next" data-action="workflow-auto">원본으로 자동 쇼츠 만들기</button>
    </div>`;
  return panel('여러 결과 일괄 검수', [
    note('제목·원본 구간·자막·소리를 확인하고 결과별로 체크하세요. 편집 후에는 해당 결과의 검수를 다시 진행합니다.'),
    groups.length ? groups : empty,
  ]);
};

function batchGroup({ id, name, clips }: BatchSession, state: StudioState): Markup {
  return html`
    <details class="creator-fold" data-record="${id}" open>
      <summary class="unfold">${name} · ${clips.length}개</summary>
      <div class="creator-clips">${clips.map(clip => clipCard(clip, id, state))}</div>
      <button type="button" class="button wide" data-series-batch="${id}">이 결과를 시리즈로 기획</button>
    </details>`;
}

function clipCard(clip: BatchClip, batchId: string, { pendingMarks }: StudioState): Markup {
  const { id, review } = clip;
  const isDone = clip.status === 'done';
  // Counts stored marks only. With the last box ticked but still being written, the card isn't yet
  // called reviewed.
  const isReviewed = REVIEW_KEYS.every(key => review?.[key]);
  const ofBatch = html`data-batch-id="${batchId}"`;
  const marks = REVIEW_KEYS.map(key => {
    // With `??` a pending false wins over a stored true; `||` would show the box ticked again
    // while its removal is being written.
    const checked = pendingMarks.get(boxKey(batchId, id, key))?.checked ?? review?.[key];
    return html`
      <label class="check">
        <input type="checkbox" data-review-check="${key}" data-review-clip="${id}" ${ofBatch}
          ${checked && 'checked'}>${REVIEW_LABELS[key]}
      </label>`;
  });
  return html`
    <article class="inset stack" data-record="${id}">
      <h3>${clip.title}</h3>
      <p>${clip.headline || '제목 없음'}</p>
      ${note(`원본 ${clip.start.toFixed(1)}~${clip.end.toFixed(1)}초 · ${isDone ? '완성본 있음' : '제작 필요'}`)}
      <details class="creator-fold">
        <summary class="unfold">대본·선택 이유</summary>
        <p>${clip.transcript || clip.caption || '대본 없음'}</p>
        ${note(clip.note || '직접 고른 구간')}
      </details>
      <div class="actions">
        ${smallButton('수동 조정', html`data-review-edit="${id}" ${ofBatch}`)}
        ${isDone && smallButton('완성본 확인', html`data-review-play="${id}" ${ofBatch}`)}
      </div>
      <div class="creator-marks" role="group" aria-label="${clip.title} 검수">${marks}</div>
      <b class="${isReviewed && 'is-done'}">${isReviewed ? '검수 완료' : '검수 진행 전·진행 중'}</b>
    </article>`;
}

export const reviewRows: SubjectRows = studio => {
  const { context, refresh } = studio;
  return {
    changes: [{ field: '[data-review-check]', run: box => storeMark(studio, box as HTMLInputElement) }],
    clicks: [
      onHook('data-review-edit', async (clipId, button) => {
        // The card may be repainted by `refresh` during the edit, and the list is read once more
        // when the edit is over.
        await whileDisabled(button, () => context.editClip(button.dataset.batchId ?? '', clipId, refresh));
        await refresh();
      }),
      onHook('data-review-play', (id, button) =>
        whileDisabled(button, () => context.playMedia({ kind: 'batch', id, batchId: button.dataset.batchId })),
      ),
    ],
  };
};

/** Whatever comes of the write, the box then shows what is stored, unless the creator has set it again meanwhile. */
async function storeMark({ context, state, render, putBatch }: Studio, box: HTMLInputElement): Promise<void> {
  const { batchId = '', reviewClip: clipId = '', reviewCheck } = box.dataset;
  // Narrows the text of the attribute to a known key; anything else ends here, before a mark is
  // set or written.
  const key = REVIEW_KEYS.find(known => known === reviewCheck);
  if (!key) return;
  // A new object for every change, because its identity tells below which write the entry belongs
  // to.
  const mark = { checked: box.checked };
  const id = boxKey(batchId, clipId, key);
  state.pendingMarks.set(id, mark);
  try {
    // Comes before the `render` below, which would otherwise show the old marks. When the write
    // fails, this is skipped, the box falls back to the stored mark and the error goes on to the
    // caller.
    putBatch(await context.markClipReview(batchId, clipId, key, mark.checked));
  } finally {
    // Ticked and unticked quickly, a box has two writes under one key. The first to end finds the
    // mark of the second and leaves it in place.
    if (state.pendingMarks.get(id) === mark) state.pendingMarks.delete(id);
    // On another tab a form may be half written by now.
    if (state.tab === 'review') render();
  }
}
