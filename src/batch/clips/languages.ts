/*
 * Changes the language of a job's texts or of one clip's subtitles while the panel is locked as
 * translating. The first only rewrites the stored job, while the second translates a copy of the
 * clip before it writes anything. Both scroll back to their controls at the end, even after a
 * failure.
 */
import { translateHere } from '../../editor/widgets/device-translator';
import { batchWithOutputLanguage } from '../../language/batch-translation';
import { BILINGUAL_SUBTITLES_ENABLED } from '../../language/language-policy';
import { withSubtitleLanguage } from '../../language/subtitle-language';
import type { BatchClip } from '../../model/batch-job';
import type { OutputLanguage, SubtitleLanguage } from '../../model/translation';
import { changeJob } from '../core/current-job';
import { whileLocked } from '../core/panel-lock';
import { isClosed, type PanelState } from '../core/state';
import { edits } from '../job/edited-clips';
import { editedClip } from '../job/job-clips';
import { errorMessage } from '../job/production-messages';
import { showStatus } from '../making/transcript';
import { resetClipOutput } from './reset';

/** Sets the language of all titles and captions. The next run translates them. */
export async function changeOutputLanguage(state: PanelState, target: OutputLanguage): Promise<void> {
  const { batch } = state;
  // Set even without a job, because `planSettings` reads the language from here until there is
  // one.
  state.context.outputLanguage = target;
  // The same object coming back means that nothing changes, so there is no lock and no write.
  if (!batch || batchWithOutputLanguage(batch, target) === batch) return;
  await whileLocked(state, 'translating', async () => {
    // Worked out again from the stored job, which may have been written since the panel read it.
    await changeJob(batch.id, stored => batchWithOutputLanguage(stored, target));
    await state.context.onBatchChange?.();
  }).finally(() => state.jump('.batch-config'));
}

/** Changes how a clip of an older job shows its subtitles. */
export async function changeSubtitleLanguage(
  state: PanelState,
  clip: BatchClip,
  mode: SubtitleLanguage,
): Promise<void> {
  if (mode === 'en-ko' && !BILINGUAL_SUBTITLES_ENABLED) throw new Error('현재 버전은 원본 언어 자막을 사용합니다.');
  state.aiStatus = mode === 'en-ko' ? '한글 자막 번역 중…' : '';
  await whileLocked(state, 'translating', async signal => {
    try {
      const onProgress = (message: string) => showStatus(state, message);
      const changed = await withSubtitleLanguage(clip, mode, { signal, translate: translateHere, onProgress });
      // A clip without a subtitle language counts as 'original', so choosing that for it writes
      // nothing.
      if (isClosed(state) || changed.subtitleLanguage === (clip.subtitleLanguage ?? 'original')) return;
      // The translation took time, so its result is put into the clip as stored now, not written
      // over it.
      await resetClipOutput(state, clip.id, stored => editedClip(stored, changed), edits.subtitleLanguage);
      state.aiStatus = '자막 표시를 바꿨어요. 해당 쇼츠를 다시 생성해주세요.';
    } catch (error) {
      // Set before the lock ends, so that the last render of `whileLocked` comes after it. The
      // rethrow still lets the caller learn of the failure.
      state.aiStatus = errorMessage(error);
      throw error;
    }
  }).finally(() => state.jump(`[id="batch-clip-${clip.id}"]`));
}
