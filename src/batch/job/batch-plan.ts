import type { BatchClip, BatchSession } from '../../model/batch-job';
import type { TimeSpan } from '../../model/ranges';
import type { SubtitleCue, TranscriptSegment } from '../../model/transcript';
import { subtitleCues } from '../../speech/transcript/ai-highlights-data';
import { validateClip } from '../../timeline/clip-range';
import { withEditedClip } from './edited-clips';
import { withFailure } from './production-messages';

/** Seconds by which times may differ and still count as the same. */
const ROUNDING = 0.001;

/**
 * A copy of the clip with another start or end, and with the subtitles of the new range. Those beside it stay as the
 * creator has made them, for when it grows again. What was cut out of the old range is forgotten, and with it where its
 * parts met. Fails as `validateClip`.
 */
export function updateClipRange(
  clip: BatchClip,
  range: Partial<TimeSpan>,
  duration: number,
  transcript: TranscriptSegment[] = [],
): BatchClip {
  const { start = clip.start, end = clip.end } = range;
  if (start === clip.start && end === clip.end) return validateClip(clip, duration);
  const { cuts, silenceAnalysis, ...whole } = clip;
  const moved = validateClip({ ...whole, start, end, joinedAt: [] }, duration);
  const { subtitleCues: known } = clip;
  // Subtitles that are turned off follow the range too: they can be turned on again.
  const hasSubtitles = clip.autoSubtitles || known?.length;
  const cues = hasSubtitles && transcript.length ? withSourceCues(known ?? [], transcript, moved) : known;
  return cues ? { ...moved, subtitleCues: structuredClone(cues) } : moved;
}

/** The clip's own cues, with their corrections, and between them those of the source that lie wholly in the range. */
function withSourceCues(known: SubtitleCue[], transcript: TranscriptSegment[], range: TimeSpan): SubtitleCue[] {
  const isInside = ({ start, end }: TimeSpan) => start >= range.start - ROUNDING && end <= range.end + ROUNDING;
  const isFree = ({ start, end }: TimeSpan) =>
    !known.some(cue => start < cue.end - ROUNDING && end > cue.start + ROUNDING);
  const added = subtitleCues(transcript).filter(cue => isInside(cue) && isFree(cue));
  return [...known, ...added].sort((a, b) => a.start - b.start);
}

/**
 * A job as it is when it is opened again. Work that the end of the app cut short has stopped; the clip that was being
 * edited has its changes; those of `lostIds`, whose files are gone, wait. It is the same record when there is nothing to
 * mend.
 */
export function resetInterruptedBatch(batch: BatchSession, lostIds: readonly string[] = []): BatchSession {
  const reset = (clip: BatchClip): BatchClip => {
    if (isAtWork(clip)) return { ...clip, status: 'waiting', error: INTERRUPTED };
    const isLost = clip.status === 'done' && lostIds.includes(clip.id);
    return isLost ? { ...clip, status: 'waiting', error: LOST, savedMessage: '' } : clip;
  };
  const clips = batch.clips.map(reset);
  const { draft, production } = batch;
  const isCutShort = clips.length ? batch.clips.some(isAtWork) : production?.state === 'running';
  const mended = clips.some((clip, index) => clip !== batch.clips[index]) ? { ...batch, clips } : batch;
  const stopped = isCutShort ? withFailure(mended, INTERRUPTED, { cancelled: true }) : mended;
  return draft ? withEditedClip(stopped, draft.id, draft) : stopped;
}

const isAtWork = ({ status }: BatchClip) => status === 'rendering';

const INTERRUPTED = '중단된 작업이에요. 이어서 만들 수 있어요.';
const LOST = '완성 파일이 없어 다시 만들어야 해요.';
