/*
 * Fills a job's transcript and works out what a new plan can reuse. The starting point is looked
 * for engine by engine, captions before recognised speech, and for each engine in the earlier job
 * before the cache. Completing a transcript tries captions first when the job has a video id, and
 * turns to recognition when that yields nothing. Results are stored in the job itself, also while
 * recognition is still running, so a stopped run can go on from the second it had reached.
 */
import { readYouTubeMetadata, readYouTubeTranscript } from '../../bridge/originals';
import type { BatchSession } from '../../model/batch-job';
import { cachedPlanTranscript } from '../../model/editing-plan';
import type { SourceLanguage, TranscriptEngine, TranscriptSegment } from '../../model/transcript';
import { raceAbort, throwIfAborted } from '../../shared/abort';
import { PHONE_ASR_ENGINE } from '../../speech/transcript/transcript-cache';
import { normalizeYoutubeTranscript, YOUTUBE_TRANSCRIPT_ENGINE } from '../../speech/transcript/youtube-transcript';
import { changeJob, noteJob } from '../core/current-job';
import { stopWork } from '../core/panel-lock';
import { jobOf, type PanelState, type PlanSettings, sourceOf } from '../core/state';
import { suits, withSiteHints } from './hints';

// The transcript of a whole source: from the site's captions where it has any, else recognised window by window.

type KnownTranscript = Pick<BatchSession, 'transcript' | 'transcriptComplete' | 'asrProcessedUntil' | 'asrEngine'>;

/**
 * What a new plan can start from: captions that were read before, else speech that was recognised, also in part.
 * `earlier` is a job of the same source.
 */
export function knownTranscript(
  state: PanelState,
  earlier: BatchSession | undefined,
  language: SourceLanguage,
): KnownTranscript {
  const { youtubeId } = state.context;
  const captions = youtubeId ? knownFrom(state, earlier, language, YOUTUBE_TRANSCRIPT_ENGINE) : undefined;
  // The engine named when nothing is known. Naming captions here doesn't claim they were read:
  // takeCaptions also asks for transcriptComplete, which is false in that result.
  const asrEngine = youtubeId ? YOUTUBE_TRANSCRIPT_ENGINE : PHONE_ASR_ENGINE;
  const known = captions ?? knownFrom(state, earlier, language, PHONE_ASR_ENGINE);
  return known ?? { transcript: [], transcriptComplete: false, asrProcessedUntil: 0, asrEngine };
}

function knownFrom(
  { context, sourceDuration, source }: PanelState,
  earlier: BatchSession | undefined,
  language: SourceLanguage,
  asrEngine: TranscriptEngine,
): KnownTranscript | undefined {
  // Captions belong to one video, so an earlier job's captions count only if its video id equals
  // the one in this context. Recognised speech skips that test and relies on the caller passing a
  // job of the same source.
  const isOfVideo = asrEngine === PHONE_ASR_ENGINE || earlier?.sourceYoutubeId === context.youtubeId;
  const heard = earlier?.aiLanguage === language && earlier.asrEngine === asrEngine && isOfVideo ? earlier : undefined;
  const { transcript = [], asrProcessedUntil = 0 } = heard ?? {};
  // A complete but empty transcript isn't accepted here. It falls through to the cache, and then
  // to the last line, where an asrProcessedUntil of 60 would return it as incomplete with 60
  // seconds done.
  if (heard?.transcriptComplete && transcript.length) {
    return { transcript, transcriptComplete: true, asrProcessedUntil, asrEngine };
  }
  // The cache goes before a partly recognised transcript: with 120 of 600 seconds heard and a
  // cached transcript at hand, the result is the cached one, complete up to 600.
  const cached = cachedPlanTranscript(context, source, language, asrEngine);
  if (cached.length) {
    return { transcript: cached, transcriptComplete: true, asrProcessedUntil: sourceDuration, asrEngine };
  }
  return asrProcessedUntil > 0 ? { transcript, transcriptComplete: false, asrProcessedUntil, asrEngine } : undefined;
}

/** Completes the job's transcript, storing it as it grows. */
export async function transcribe(state: PanelState, settings: PlanSettings, signal: AbortSignal): Promise<void> {
  const { id: batchId, sourceYoutubeId: videoId } = jobOf(state);
  if (videoId) {
    if (await takeCaptions(state, videoId, settings, signal)) return;
    // The engine is stored before recognition starts, because the updates in recognise write text
    // and progress but not the engine. Without this step a partial result would stay filed under
    // captions, and knownFrom, which compares engines, wouldn't find it as speech.
    await changeJob(batchId, batch => ({ ...batch, asrEngine: PHONE_ASR_ENGINE }));
    showStatus(state, '폰 내부 음성 인식으로 대본을 준비하는 중…');
  }
  await recognise(state, settings.language, signal);
}

export function showStatus(state: PanelState, message: string): void {
  state.aiStatus = message;
  state.render();
}

/** Makes the site's captions the job's transcript. It answers false, and changes nothing, when there are none to be had. */
async function takeCaptions(
  state: PanelState,
  videoId: string,
  { language, method }: PlanSettings,
  signal: AbortSignal,
): Promise<boolean> {
  const batch = jobOf(state);
  // Both tests are needed: recognised speech can be complete as well, and a new job can name the
  // caption engine before any caption was read.
  if (batch.transcriptComplete && batch.asrEngine === YOUTUBE_TRANSCRIPT_ENGINE) {
    showStatus(state, '저장된 유튜브 스크립트를 사용합니다.');
    // Stored captions may come with hints that don't suit the job. The metadata is then read
    // again, and a failed read becomes an empty object, so the captions are still used.
    if (method === 'ondevice' && !suits(batch, batch.sourceDescription)) {
      const facts = await raceAbort(
        signal,
        readYouTubeMetadata(videoId).catch(() => ({})),
      );
      await changeJob(batch.id, stored => withSiteHints(stored, facts));
    }
    return true;
  }

  showStatus(state, '유튜브 스크립트를 가져오는 중…');
  const reply = await readYouTubeTranscript(videoId, language, { signal }).catch(() => undefined);
  // The catch above turns a cancelled read into undefined too. Without this check a cancel would
  // look like a video without captions, and transcribe would go on to recognition.
  throwIfAborted(signal, '자막 가져오기를 취소했어요.');
  const transcript = reply ? usableCaptions(reply.segments, batch.duration) : [];
  if (!reply || !transcript.length) return false;
  // Text, completeness, progress and engine change in one step, so no stored job has the new
  // captions under the old engine. Progress is set to the full duration, since captions aren't
  // read window by window.
  await changeJob(batch.id, stored => ({
    ...withSiteHints(stored, reply),
    transcript,
    transcriptComplete: true,
    asrProcessedUntil: batch.duration,
    asrEngine: YOUTUBE_TRANSCRIPT_ENGINE,
  }));
  return true;
}

function usableCaptions(segments: TranscriptSegment[], duration: number): TranscriptSegment[] {
  // Captions that the normalizer throws on count as none, which makes takeCaptions answer false
  // and hands the work to recognition.
  try {
    return normalizeYoutubeTranscript(segments, duration);
  } catch {
    return [];
  }
}

async function recognise(state: PanelState, language: SourceLanguage, signal: AbortSignal): Promise<void> {
  // Loaded on demand, so a job that gets by with captions doesn't pull in the recognition code.
  const { findAiHighlights } = await import('../../speech/recognition/ai-highlights');
  const batch = jobOf(state);
  const { duration, transcript, transcriptComplete, asrProcessedUntil = 0 } = batch;
  // An unfinished transcript is passed along with the second it reaches: with asrProcessedUntil at
  // 120, work resumes at 120. A complete one passes 0.
  const { segments } = await findAiHighlights(sourceOf(state), {
    duration,
    language,
    transcript,
    transcriptComplete,
    resumeAt: transcriptComplete ? 0 : asrProcessedUntil,
    transcriptOnly: true,
    signal,
    onProgress({ message, download, fraction = 0 }) {
      // A download is taken as a percentage already, while fraction runs from 0 to 1: 0.42 becomes
      // 42.
      const percent = download ?? 100 * fraction;
      // Before a step has begun to count, and after it has ended, nobody knows how long the wait is: the bar moves by itself.
      state.download = percent > 0 && percent < 100 ? percent : undefined;
      showStatus(state, message);
    },
    onTranscript(soFar, isComplete, until) {
      // Works on the stored job it is given, so other fields changed meanwhile are kept. A
      // transcript without text isn't marked complete during the run, and a missing `until` keeps
      // the progress reached so far.
      const hear = (stored: BatchSession) => ({
        ...stored,
        transcript: soFar,
        transcriptComplete: isComplete && soFar.length > 0,
        asrProcessedUntil: until ?? stored.asrProcessedUntil,
      });
      // The callback doesn't wait for the write, so a failure is handled right here: planning is
      // stopped, since further progress couldn't be kept either, and the user is told.
      noteJob(batch.id, hear).catch(() => {
        stopWork(state, 'planning');
        state.host.toast('대본을 저장하지 못했어요. 기기 공간을 확인해주세요.');
      });
    },
  });
  // The returned segments replace the last partial text and are marked complete even if there are
  // none. knownFrom asks for a non-empty list before it reuses them as complete.
  await changeJob(batch.id, stored => ({ ...stored, transcript: segments, transcriptComplete: true }));
}
