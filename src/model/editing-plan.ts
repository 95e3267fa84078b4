import type { BatchClip, BatchSession } from './batch-job';
import type { TextStyle } from './look';
import { LONGEST_SECONDS } from './ranges';
import { chosenEmphasis } from './templates';
import type {
  CachedTranscript,
  CachedTranscripts,
  SourceLanguage,
  TranscriptEngine,
  TranscriptSegment,
} from './transcript';
import type { OutputLanguage, SubtitleLanguage } from './translation';

/** What a new plan takes over from an earlier batch job, or from one of its clips. The earlier job and its files stay. */
export interface EditingPlanContext {
  /** The panel plans a new job from the same source, and says so in its title. */
  replanning: true;
  sourceName: string;
  /** The project whose stored video is the source. */
  sourceProjectId?: string;
  /** The video of the site that the source is the original of. */
  youtubeId?: string;
  /** The number of shorts to make, 1 to 10. */
  count: number;
  /** The seconds that a short may last. */
  length: number;
  /** The id of the template. */
  style: string;
  /** The language spoken in the source. */
  language: SourceLanguage | 'auto';
  subtitleLanguage: SubtitleLanguage;
  outputLanguage: OutputLanguage;
  textStyle?: TextStyle;
  /** The colour that was chosen for emphasised words. Without one they have that of the template. */
  emphasisColor?: string;
  /** The earlier job's transcript, where it is complete and its engine is one of today's. */
  cachedTranscript?: CachedTranscript;
}

const RECOGNITION: TranscriptEngine = 'whisper-tiny-word-fp32-q8-v2';
const ENGINES: readonly TranscriptEngine[] = [RECOGNITION, 'youtube-subtitles-v1'];

/** What a new plan takes over from a job: all of its shorts anew, or with a clip one short in that clip's look. */
export function newEditingPlanContext(batch: BatchSession | undefined, clip?: BatchClip): EditingPlanContext {
  if (!batch) throw new Error('원본 편집 작업을 확인해주세요.');
  const cachedTranscript = transcriptOf(batch);
  const emphasisColor = clip && chosenEmphasis(clip);
  return {
    replanning: true,
    sourceName: batch.name,
    sourceProjectId: batch.sourceProjectId,
    youtubeId: batch.sourceYoutubeId,
    count: clip ? 1 : Math.min(10, Math.max(1, batch.requestedCount || 1)),
    length: LONGEST_SECONDS,
    style: clip?.style || batch.style,
    language: batch.aiLanguage || 'korean',
    subtitleLanguage: clip?.subtitleLanguage || batch.subtitleLanguage || 'original',
    outputLanguage: clip?.outputLanguage ?? clip?.displayTranslation?.target ?? batch.outputLanguage ?? 'original',
    ...(clip?.textStyle && { textStyle: structuredClone(clip.textStyle) }),
    ...(emphasisColor && { emphasisColor }),
    ...(cachedTranscript && { cachedTranscript }),
  };
}

function transcriptOf(batch: BatchSession): CachedTranscript | undefined {
  const { transcript = [], transcriptComplete, asrEngine, aiLanguage } = batch;
  if (!transcriptComplete || !asrEngine || !ENGINES.includes(asrEngine)) return undefined;
  return { segments: structuredClone(transcript), language: aiLanguage || 'korean', asrEngine };
}

/** The transcript that a plan can use again: that of this very file, in this language, by this engine. Else none. */
export function cachedPlanTranscript(
  context: { source?: Blob; cachedTranscripts?: CachedTranscripts; cachedTranscript?: CachedTranscript },
  source: Blob | undefined,
  language: SourceLanguage | 'auto',
  engine: TranscriptEngine = RECOGNITION,
): TranscriptSegment[] {
  const byKey: Partial<Record<string, CachedTranscript>> = context.cachedTranscripts ?? {};
  const cached = byKey[`${engine}:${language}`] ?? byKey[language] ?? context.cachedTranscript;
  const fits = source && source === context.source && cached?.language === language && cached.asrEngine === engine;
  return fits ? cached.segments : [];
}
