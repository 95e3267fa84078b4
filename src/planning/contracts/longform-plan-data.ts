// No screen calls this yet.

import { MAX_SOURCE_SECONDS, MAX_TRANSCRIPT_CHARS, MAX_TRANSCRIPT_SEGMENTS } from '../../bridge/media-limits';
import { textOf } from '../../copy/sentences';
import type { TimedText } from '../../model/translation';
import { isRequestId } from '../../shared/request-id';
import { cutText, isRecord, isRecordOf } from '../../shared/text';
import { clamp, thousandth } from '../../timeline/times';
import { STUDIO_MODEL } from './planner-routing';
import { TRANSCRIPT_TOO_LONG } from './shorts-plan-data';
import { readSegments, trimmedText } from './untrusted-text';

// What a planner of long videos is asked and what it may answer: a timeline of chapters and an opening narration.

/** Tokens that the model reads at once; a reply confirms them. */
const LONGFORM_CONTEXT_TOKENS = 32_768;
const OPENING_SCRIPT_SECONDS = 90;

export interface LongformPlanRequest {
  requestId?: string;
  /** The length of the source in seconds, ten minutes to six hours. */
  duration: number;
  title: string;
  language: string;
  segments: TimedText[];
}

/** A stretch of the source that could be a chapter. */
export interface ChapterWindow {
  /** The window's number, from 1. */
  chapterNumber: number;
  start: number;
  end: number;
  text: string;
  /** Lines that a chapter could quote. */
  quotes: string[];
}

interface LongformChapter {
  /** The chapter's number, from 1. */
  chapterNumber: number;
  start: number;
  end: number;
  title: string;
  summary: string;
  /** The words of the transcript that the chapter quotes. */
  keyQuote: string;
}

interface OpeningScript {
  durationSeconds: typeof OPENING_SCRIPT_SECONDS;
  hook: string;
  problem: string;
  roadmap: string;
  cta: string;
  narration: string;
}

export interface LongformPlan {
  model: typeof STUDIO_MODEL;
  contextTokens: typeof LONGFORM_CONTEXT_TOKENS;
  duration: number;
  title: string;
  chapters: LongformChapter[];
  openingScript: OpeningScript;
}

const SHORTEST_SOURCE = 600;

/**
 * `latestEnd` is missing here because it depends on the duration of each request.
 */
const segmentRules = {
  longest: 2000,
  longestAll: MAX_TRANSCRIPT_CHARS,
  sentences: {
    otherKeys: '서버에는 자막과 제작 설정만 보낼 수 있어요.',
    times: '자막 시간표가 원본 범위와 맞지 않아요.',
    length: TRANSCRIPT_TOO_LONG,
  },
};

/** The request with its texts trimmed. Fails with the Korean sentence of the first rule that is broken. */
export function validateLongformPlanInput(input: unknown): LongformPlanRequest {
  if (!isRecord(input)) throw new Error('롱폼 기획을 위한 시간표 자막을 보내주세요.');
  if (!isRecordOf(input, 'requestId', 'duration', 'title', 'language', 'segments')) {
    throw new Error(segmentRules.sentences.otherKeys);
  }
  const { requestId, language, segments } = input;
  // A numeric string such as '900' is accepted. Text that isn't a number becomes NaN, which fails
  // both comparisons below; that is why the range test is written as a negated whole.
  const duration = Number(input.duration);
  if (!(duration >= SHORTEST_SOURCE && duration <= MAX_SOURCE_SECONDS)) {
    throw new Error('10~15분 이상(600~3,600초) 롱폼 원본의 시간표 자막이 필요해요.');
  }
  if (requestId !== undefined && !isRequestId(requestId)) throw new Error('롱폼 기획 요청 ID를 확인해주세요.');
  // A missing or empty title gets the default. One made of blanks is truthy, so it skips the
  // default, is trimmed to nothing and is refused below.
  const title = cutText(trimmedText(input.title || '롱폼 영상'), 160);
  if (!title) throw new Error('롱폼 제목을 확인해주세요.');
  if (!Array.isArray(segments) || segments.length < 4 || segments.length > MAX_TRANSCRIPT_SEGMENTS) {
    throw new Error('롱폼 챕터를 구성할 자막 구간이 부족하거나 너무 많아요.');
  }
  // Ends may pass the duration by 0.05 seconds, as rounded subtitle times can. They are cut back
  // to the duration in the result, so later code can rely on it as the upper bound.
  const spoken = readSegments(segments, { ...segmentRules, latestEnd: duration + 0.05 });
  return {
    ...(requestId && { requestId }),
    duration,
    title,
    language: trimmedText(language) || 'korean',
    segments: spoken.map(segment => ({ ...segment, end: Math.min(segment.end, duration) })),
  };
}

/** Four to six windows of equal time that never overlap. `segments` has at least one. */
export function buildLongformChapterWindows(
  segments: TimedText[],
  duration: number,
  chapterCount = 5,
): ChapterWindow[] {
  // Rounding comes before the clamp, so the loop gets a whole number: 5.4 becomes 5, and 3 becomes
  // 4.
  const count = clamp(Math.round(chapterCount), 4, 6);
  const windows: ChapterWindow[] = [];
  for (let index = 0; index < count; index++) {
    const from = (duration * index) / count;
    const to = (duration * (index + 1)) / count;
    // A segment that crosses a border counts for both windows. With 900 seconds in four parts, one
    // from 180 to 270 belongs to the first (0 to 225) and the second (225 to 450).
    const inside = segments.filter(({ start, end }) => end > from && start < to);
    // Where nobody speaks, the window borrows the segment at the same share of the list. With 4
    // segments and 4 windows, the third window takes index 2. The upper bound keeps the index
    // inside the list.
    const nearest = Math.min(segments.length - 1, Math.floor((segments.length * index) / count));
    const spoken = inside.length ? inside : segments.slice(nearest, nearest + 1);
    // A shared or borrowed segment may start before the previous window ended, so that end wins.
    // If the first window ran to 270, the second starts at 270 even though its first segment
    // starts at 180.
    const start = Math.max(windows.at(-1)?.end ?? 0, spoken[0]?.start ?? 0);
    // The end is at least one second after the start, as far as the duration allows. A window that
    // starts at 360 with a borrowed segment ending at 270 therefore ends at 361.
    windows.push({
      chapterNumber: index + 1,
      start: thousandth(start),
      end: thousandth(Math.min(duration, Math.max(start + 1, spoken.at(-1)?.end ?? 0))),
      text: cutText(textOf(spoken), 1800),
      quotes: quotesOf(spoken),
    });
  }
  return windows;
}

/**
 * Lines of 8 to 160 characters qualify, and the first eight are kept. If none does, the beginning
 * of the first line stands in, so the list has one entry even then.
 */
function quotesOf(spoken: TimedText[]): string[] {
  const lines = spoken.map(({ text }) => text.trim()).filter(({ length }) => length >= 8 && length <= 160);
  return lines.length ? lines.slice(0, 8) : [cutText(spoken[0]?.text ?? '', 120)];
}

/** The plan with its texts trimmed. Fails with the Korean sentence of the first rule that is broken. */
export function validateLongformPlanResponse(reply: unknown, request: LongformPlanRequest): LongformPlan {
  if (!isRecord(reply)) throw new Error('롱폼 기획 응답 형식을 확인해주세요.');
  if (reply.model !== STUDIO_MODEL) throw new Error('선택한 서버 AI 모델의 응답이 아니에요.');
  if (reply.contextTokens !== LONGFORM_CONTEXT_TOKENS) throw new Error('32k 토큰 컨텍스트 설정을 확인해주세요.');
  // Duration and title are taken from the request; whatever the reply says about them is ignored.
  return {
    model: STUDIO_MODEL,
    contextTokens: LONGFORM_CONTEXT_TOKENS,
    duration: request.duration,
    title: request.title,
    chapters: readChapters(reply.chapters, request),
    openingScript: readOpeningScript(reply.openingScript),
  };
}

function readChapters(chapters: unknown, { duration, segments }: LongformPlanRequest): LongformChapter[] {
  if (!Array.isArray(chapters) || chapters.length < 4 || chapters.length > 8) {
    throw new Error('롱폼 챕터 타임라인(4~8개)이 올바르지 않아요.');
  }
  const transcript = textOf(segments);
  let previousEnd = 0;
  // The callback carries `previousEnd` from one chapter to the next, so the chapters must be read
  // in the order of the reply.
  return chapters.map((item: unknown, index) => {
    // An item that isn't a record becomes an empty one. Its times are then NaN and fail the check
    // of the times.
    const chapter = isRecord(item) ? item : {};
    const [start, end] = [Number(chapter.start), Number(chapter.end)];
    // Neighbours may overlap by 0.05 seconds: after an end of 200, a start of 199.95 passes and
    // 199.9 doesn't. Gaps between chapters are allowed.
    if (!(start >= previousEnd - 0.05 && end > start && end <= duration + 0.1)) {
      throw new Error('챕터 시작·끝 시간이 원본 순서와 맞지 않아요.');
    }
    previousEnd = end;
    const [title, summary, keyQuote] = [chapter.title, chapter.summary, chapter.keyQuote].map(trimmedText);
    if (!title || title.length > 120 || !summary || summary.length > 320 || !keyQuote || keyQuote.length < 4) {
      throw new Error('챕터 제목·요약·원문 근거를 확인해주세요.');
    }
    // The quote must occur character for character; a second space between two words is enough to
    // refuse it.
    if (!transcript.includes(keyQuote)) throw new Error('챕터 인용 근거가 원문 자막과 일치하지 않아요.');
    return { chapterNumber: index + 1, start: thousandth(start), end: thousandth(end), title, summary, keyQuote };
  });
}

function readOpeningScript(written: unknown): OpeningScript {
  // '90' passes as well as 90; the script gets the number in both cases.
  if (!isRecord(written) || Number(written.durationSeconds) !== OPENING_SCRIPT_SECONDS) {
    throw new Error('1분 30초(90초) 오프닝 내레이션 형식을 확인해주세요.');
  }
  const script: OpeningScript = {
    durationSeconds: OPENING_SCRIPT_SECONDS,
    hook: trimmedText(written.hook),
    problem: trimmedText(written.problem),
    roadmap: trimmedText(written.roadmap),
    cta: trimmedText(written.cta),
    narration: trimmedText(written.narration),
  };
  const { length } = script.narration;
  // `every(Boolean)` refuses the script if any of its texts is empty. The limits of 120 and 1500
  // characters apply to the narration alone.
  if (!Object.values(script).every(Boolean) || length < 120 || length > 1500) {
    throw new Error('1분 30초 오프닝 내레이션 대본 분량을 확인해주세요.');
  }
  return script;
}
