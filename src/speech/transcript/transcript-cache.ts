import type { BatchSession } from '../../model/batch-job';
import type { CachedTranscripts, SourceLanguage, TranscriptSegment } from '../../model/transcript';
import { isTimedText, normalizeYoutubeTranscript, YOUTUBE_TRANSCRIPT_ENGINE } from './youtube-transcript';

// Transcripts that earlier jobs have made of the same source: recognition takes long on a phone.

export const PHONE_ASR_ENGINE = 'whisper-tiny-word-fp32-q8-v2';

const SLICE_BYTES = 2 * 1024 ** 2;
const MAX_SEGMENTS = 10_000;
const MAX_SEGMENT_CHARS = 2000;
const MAX_CHARS = 240_000;

interface StoredTranscriptQuery {
  source: Blob;
  /** The project that holds the source; without it nothing is found. */
  sourceProjectId?: string;
  /** The source's id at the video site; empty for other sources. */
  youtubeId?: string;
  duration: number;
  /** The jobs to look through, newest first: the first match wins. */
  batches: BatchSession[];
  readSource(batchId: string): Promise<Blob | undefined>;
}

/** Complete transcripts of jobs whose source has the very same bytes. Fails only when `readSource` does. */
export async function storedTranscriptCaches(query: StoredTranscriptQuery): Promise<CachedTranscripts> {
  const { source, sourceProjectId, youtubeId, duration, batches, readSource } = query;
  const found: CachedTranscripts = {};
  if (!sourceProjectId || !source.size) return found;
  for (const job of batches) {
    const { asrEngine, aiLanguage: language = 'korean' } = job;
    if (job.sourceProjectId !== sourceProjectId || !asrEngine || !isSourceLanguage(language)) continue;
    const isCaptions = asrEngine === YOUTUBE_TRANSCRIPT_ENGINE;
    if (isCaptions && (!youtubeId || job.sourceYoutubeId !== youtubeId)) continue;
    const key = isCaptions ? (`${asrEngine}:${language}` as const) : language;
    if (found[key] || !isComplete(job, duration)) continue;
    if (!(await sameOriginalBytes(source, await readSource(job.id)))) continue;
    const segments = isCaptions
      ? normalizeYoutubeTranscript(job.transcript, duration)
      : structuredClone(job.transcript);
    found[key] = { segments, language, asrEngine };
  }
  return found;
}

function isSourceLanguage(language: string): language is SourceLanguage {
  return ['korean', 'english', 'japanese'].includes(language);
}

function isComplete({ transcriptComplete, asrEngine, transcript }: BatchSession, duration: number): boolean {
  if (!transcriptComplete || (asrEngine !== PHONE_ASR_ENGINE && asrEngine !== YOUTUBE_TRANSCRIPT_ENGINE)) return false;
  if (!Array.isArray(transcript) || transcript.length === 0 || transcript.length > MAX_SEGMENTS) return false;
  const isSound = ({ start, end, text }: TranscriptSegment, index: number) =>
    start >= (transcript[index - 1]?.start ?? 0) &&
    end > start &&
    end <= duration + 0.02 &&
    text.trim() !== '' &&
    text.length <= MAX_SEGMENT_CHARS;
  if (!transcript.every((segment, index) => isTimedText(segment) && isSound(segment, index))) return false;
  return transcript.reduce((sum, { text }) => sum + text.length, 0) <= MAX_CHARS;
}

/** Whether two files hold the same. Those of different sizes aren't read. */
export async function sameOriginalBytes(a: Blob, b: Blob | undefined): Promise<boolean> {
  if (a === b) return true;
  if (a.size !== b?.size) return false;
  for (let from = 0; from < a.size; from += SLICE_BYTES) {
    const slices = [a, b].map(async file => new Uint8Array(await file.slice(from, from + SLICE_BYTES).arrayBuffer()));
    const [left = new Uint8Array(), right = new Uint8Array()] = await Promise.all(slices);
    for (let index = 0; index < left.length; index++) if (left[index] !== right[index]) return false;
  }
  return true;
}
