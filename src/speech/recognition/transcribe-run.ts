import type { PlannedClip } from '../../model/planning';
import type { TranscriptSegment } from '../../model/transcript';
import { CodedError } from '../../shared/coded-error';
import { messageOf } from '../../shared/text';
import { dspRmsSlice } from '../sound/dsp-kernel';
import { SPEECH_RATE } from '../sound/source-audio';
import {
  buildHighlightCandidates,
  sourceSentences,
  spokenSubtitles,
  spreadEvenly,
} from '../transcript/ai-highlights-data';
import {
  fillerQueries,
  highlightThemes,
  rankSemanticHighlights,
  scorePassage,
} from '../transcript/semantic-highlights';
import { CONTEXT_SECONDS, type Hearing, hearWindow, LOOK_AHEAD, type Sound } from './hear-window';
import {
  type HighlightProgress,
  NOTHING_SAID,
  type PickedHighlights,
  type Transcription,
  type WorkerReport,
  type WorkerRequest,
} from './worker-protocol';

// One run of speech recognition: window by window, and then, if asked for, the clips that are worth showing.

export interface Recogniser {
  /** What is said in at most 30 s of mono sound at 16 kHz; with "auto", in the language that it sounds like. */
  recognise(samples: Float32Array, language: WorkerRequest['language']): Promise<Hearing>;
  dispose(): Promise<void>;
}

export interface Embedder {
  /** The meaning of a text as a vector of length 1. */
  embed(text: string): Promise<ArrayLike<number>>;
  dispose(): Promise<void>;
}

/** How far the runtime is with one file of a model. */
export type FileProgress = Pick<HighlightProgress, 'download' | 'loaded' | 'total'>;

/** What a run needs of the thread that it runs in. */
export interface RunTools {
  post(report: WorkerReport): void;
  /** The sound of a window, when the page holds it. */
  readAudio(start: number, end: number): Promise<Float32Array>;
  openRecogniser(onFile: (progress: FileProgress) => void): Promise<Recogniser>;
  openEmbedder(onFile: (progress: FileProgress) => void): Promise<Embedder>;
  /** Makes room before the models are loaded. */
  dropDownloadedModels(): Promise<void>;
}

const WINDOW_SECONDS = 25;
/** Seconds below which what is left after a window holds no word, and the model would make one up. */
const SHORTEST_WINDOW = 0.2;
/** The loudness below which a window holds no speech. */
const SILENCE = 0.001;
/** The step between the samples that are measured: so few are enough to tell a silent window. */
const LEVEL_STRIDE = 16;
/** Characters of a passage that the model reads. */
const PASSAGE_LENGTH = 900;
const HOOKS_TO_COMPARE = 10;
const HOOKS = 5;

const unknownFailure = '폰에서 AI 분석을 완료하지 못했어요.';

/** Works off a request, and ends with exactly one report of "done" or "error". */
export async function runHighlights(request: WorkerRequest, tools: RunTools): Promise<void> {
  try {
    tools.post({ type: 'done', ...(await findHighlights(request, tools)) });
  } catch (error) {
    const message = messageOf(error, unknownFailure);
    if (message === unknownFailure) console.warn(error);
    tools.post({ type: 'error', message, code: error instanceof CodedError ? error.code : undefined });
  }
}

async function findHighlights(request: WorkerRequest, tools: RunTools): Promise<Transcription | PickedHighlights> {
  await tools.dropDownloadedModels();
  const segments = request.transcriptComplete ? request.transcript : await transcribe(request, tools);
  if (!segments.length) {
    throw new CodedError(NOTHING_SAID, 'speech');
  }
  if (request.transcriptOnly) return { segments, engine: 'whisper-tiny-word-fp32-q8-v2' };
  const clips = await pickClips(segments, request, tools);
  return { segments, engine: 'multilingual-e5-small-q8-v2', clips, requested: request.count ?? clips.length };
}

async function transcribe(request: WorkerRequest, tools: RunTools): Promise<TranscriptSegment[]> {
  const { post } = tools;
  const { audio, chunked, offset, language } = request;
  const end = Math.min(request.duration, chunked ? request.rangeEnd : offset + audio.length / SPEECH_RATE);
  let segments = [...request.transcript];

  postProgress(tools, 'asr-model', '음성 인식 모델을 준비합니다.');
  const recogniser = await tools.openRecogniser(file =>
    postProgress(tools, 'asr-model', '음성을 자막으로 읽을 준비 중…', file),
  );
  const recognise = (samples: Float32Array) => recogniser.recognise(samples, language);
  try {
    const first = Math.max(offset, Math.min(request.resumeAt, end));
    let sound: Sound = { start: offset, samples: audio };
    if (chunked && first > offset && first < end) {
      const start = Math.max(offset, first - CONTEXT_SECONDS);
      sound = { start, samples: await tools.readAudio(start, first) };
    }
    for (let from = first; from < end; from += WINDOW_SECONDS) {
      const to = Math.min(end, from + WINDOW_SECONDS);
      if (to - from < SHORTEST_WINDOW) break;
      if (chunked) {
        const window = await tools.readAudio(from, to);
        // The word at the border is heard whole. A window is worth hearing even if what follows it can't be read.
        const after = to < end && (await tools.readAudio(to, Math.min(end, to + LOOK_AHEAD)).catch(() => undefined));
        sound = continued(sound, from, window, after || new Float32Array());
      }
      const samples = sound.samples.subarray(sampleIn(sound, from), sampleIn(sound, to));
      const message = `${Math.floor(from)}초 / ${Math.ceil(end)}초 음성 분석 중`;
      postProgress(tools, 'transcribe', message, { fraction: from / end });
      if (dspRmsSlice(samples, 0, samples.length, LEVEL_STRIDE) >= SILENCE) {
        segments = await hearWindow(recognise, sound, { start: from, end: to }, segments);
      }
      post({ type: 'transcript', segments, processedUntil: to });
    }
    post({ type: 'transcript', segments, complete: true, processedUntil: end });
  } finally {
    // The next model needs the memory.
    await recogniser.dispose().catch(() => {});
  }
  return segments;
}

/** A window that the page has read, between the end of the one before it and the start of the next. */
function continued(before: Sound, start: number, window: Float32Array, after: Float32Array): Sound {
  const first = sampleIn(before, start);
  const end = before.samples.slice(Math.max(0, first - CONTEXT_SECONDS * SPEECH_RATE), first);
  const samples = new Float32Array(end.length + window.length + after.length);
  samples.set(end);
  samples.set(window, end.length);
  samples.set(after, end.length + window.length);
  return { start: start - end.length / SPEECH_RATE, samples };
}

const sampleIn = ({ start }: Sound, time: number): number => Math.round((time - start) * SPEECH_RATE);

async function pickClips(
  segments: TranscriptSegment[],
  { duration, length, count = 1 }: WorkerRequest,
  tools: RunTools,
): Promise<PlannedClip[]> {
  const candidates = buildHighlightCandidates(segments, duration, length);
  if (!candidates.length) {
    throw new Error('추천할 만큼의 대본을 얻지 못했어요. 음성이나 언어 설정을 확인해주세요.');
  }
  postProgress(tools, 'select-model', '대본 의미 분석 모델을 준비합니다.');
  const embedder = await tools.openEmbedder(file => postProgress(tools, 'select-model', '영상 분석을 준비 중…', file));
  try {
    const references: ArrayLike<number>[] = [];
    for (const query of [...highlightThemes.map(theme => theme.query), ...fillerQueries]) {
      references.push(await embedder.embed(query));
    }
    const vectors: ArrayLike<number>[] = [];
    for (const [index, { text }] of candidates.entries()) {
      const message = `대본 의미를 비교하는 중 · ${index + 1}/${candidates.length}`;
      postProgress(tools, 'select', message, { fraction: index / candidates.length });
      vectors.push(await embedder.embed(`passage: ${text.slice(0, PASSAGE_LENGTH)}`));
    }
    // Shows why a passage was picked or passed over.
    console.table(
      candidates.map(({ start, end }, index) => ({ start, end, ...scorePassage(vectors[index] ?? [], references) })),
    );
    const picked = rankSemanticHighlights(candidates, vectors, references, count);
    if (!picked.length) {
      throw new Error(
        '핵심 내용으로 구분할 수 있는 구간을 찾지 못했어요. 대본을 확인하고 길이 분할 또는 직접 편집을 선택해주세요.',
      );
    }
    const clips: PlannedClip[] = [];
    for (const [index, passage] of picked.entries()) {
      const sentences = spreadEvenly(sourceSentences(passage.text), HOOKS_TO_COMPARE);
      const hooks: { sentence: string; score: number }[] = [];
      for (const [at, sentence] of sentences.entries()) {
        const place = `${index + 1}/${picked.length} · ${at + 1}/${sentences.length}`;
        postProgress(tools, 'hooks', `원문 후킹 문장 고르는 중 · ${place}`);
        const { semanticScore } = scorePassage(await embedder.embed(`passage: ${sentence}`), references);
        hooks.push({ sentence, score: semanticScore });
      }
      hooks.sort((a, b) => b.score - a.score);
      const best = hooks.slice(0, HOOKS).map(({ sentence }) => sentence);
      clips.push(plannedClip(passage, best));
    }
    return clips;
  } finally {
    await embedder.dispose().catch(() => {});
  }
}

function plannedClip(
  { start, end, text, cues, semanticScore, category }: ReturnType<typeof rankSemanticHighlights>[number],
  hookCandidates: string[],
): PlannedClip {
  return {
    start,
    end,
    headline: hookCandidates[0] ?? text,
    hookCandidates,
    caption: '',
    transcript: text,
    ...spokenSubtitles(cues),
    semanticScore,
    note: `${category} · 대본 의미를 비교해 고른 구간입니다. 상단 제목은 원문에서 선택한 문구이며 음성 인식과 맥락을 확인해주세요.`,
  };
}

function postProgress(
  { post }: RunTools,
  stage: HighlightProgress['stage'],
  message: string,
  extra: Partial<HighlightProgress> = {},
): void {
  post({ type: 'progress', stage, message, ...extra });
}
