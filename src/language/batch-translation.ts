/*
 * Moves a batch job to another output language without changing the records it is given. Clips in
 * a different language are replaced by waiting copies, and the job's own state is updated only if
 * there was such a clip.
 */
import { type BatchClip, type BatchSession, productionUpdate } from '../model/batch-job';
import { rememberExportMedia } from '../model/export-media';
import type { OutputLanguage } from '../model/translation';
import { isOutputLanguage, outputLanguage } from './language-policy';

/**
 * The job with all its clips in that language: those in another one have to be made again. Clips that keep their language
 * stay the same records; the job itself comes back when nothing changes.
 */
export function batchWithOutputLanguage(job: BatchSession, target: OutputLanguage): BatchSession {
  if (!isOutputLanguage(target)) throw new Error('한국어·영어·일본어 또는 원문을 선택해주세요.');
  const clips = job.clips.map(clip => (clipLanguage(clip) === target ? clip : pendingClip(clip, target)));
  const hasChanged = clips.some((clip, index) => clip !== job.clips[index]);
  // No clip has to be made again here, so production and errors stay untouched.
  if (!hasChanged) return outputLanguage(job.outputLanguage) === target ? job : { ...job, outputLanguage: target };

  // An earlier error moves aside instead of being lost: '실패' ends up in `previousAiError`, and
  // `aiError` becomes empty.
  const planned = job.aiError ? { previousAiError: job.aiError, aiError: '' } : {};
  const changed = { ...job, clips, outputLanguage: target, ...planned };
  const updated = productionUpdate(changed, 'rendering', { error: '선택한 언어로 다시 만들어 저장해주세요.' });
  return updated.production ? { ...updated, production: { ...updated.production, state: 'edited' } } : updated;
}

/**
 * The clip's own choice comes first, then the target of its translation.
 */
function clipLanguage({ outputLanguage: own, displayTranslation }: BatchClip): OutputLanguage {
  return outputLanguage(own ?? displayTranslation?.target);
}

function pendingClip(clip: BatchClip, target: OutputLanguage): BatchClip {
  // The history is copied because the next call works on `pending` in place.
  const pending: BatchClip = { ...clip, exportMediaHistory: clip.exportMediaHistory?.map(media => ({ ...media })) };
  // Has to run while `savedMedia` is still set; the record returned below clears it.
  rememberExportMedia(pending);
  const kept = clip.savedMedia ? '이전 완성 파일은 유지됩니다. ' : '';
  return {
    ...pending,
    outputLanguage: target,
    review: {},
    reviewedAt: null,
    savedExport: false,
    savedMedia: null,
    savedMessage: `${kept}선택한 언어로 다시 만들어 저장해주세요.`,
    status: 'waiting',
    error: '선택한 언어를 반영하려면 다시 만들어주세요.',
  };
}
