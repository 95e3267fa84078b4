import { normCompare } from '../copy/cue-text';
import type { Project } from '../model/project';
import type { TimeSpan } from '../model/ranges';
import type { SubtitleCue } from '../model/transcript';
import { tellingTitle } from '../shared/device-names';
import { replaceEmoji } from '../shared/emoji';
import { cutText, oneLine } from '../shared/text';
import { segmentsInside } from '../timeline/kept-time';
import { clamp, tenth } from '../timeline/times';
import type { SourceMeta } from './source-meta';

export interface CommentaryScript {
  headline: string;
  caption: string;
  /** A sentence that says how many lines of the source were kept: for the notice, never for the picture. */
  reinterpretationNote: string;
  /**
   * The lines of the script, at least one; each says in `source` whether it is commentary or was said in the source.
   */
  cues: SubtitleCue[];
  /** The script as plain text, one line for each cue. */
  fullScript: string;
  preservedOriginalCount: number;
}

/** An introduction, and the two lines that follow it where nobody speaks. */
type Wording = [intro: (topic: string) => string, second: string, third: string];

const WORDINGS: [Wording, ...Wording[]] = [
  [
    topic => `${topic}, 핵심 포인트만 먼저 짚고 본 영상 바로 보실게요.`,
    '화면 속 디테일에 집중해서 확인해보세요.',
    '이어지는 영상까지 꼭 확인해보세요.',
  ],
  [
    topic => `지금 주목받는 ${topic}, 이 부분에 집중해서 확인해보세요.`,
    '놓치기 쉬운 포인트를 한눈에 볼 수 있어요.',
    '이어지는 영상도 끝까지 살펴보세요.',
  ],
  [
    topic => `놓치기 쉬운 ${topic} 핵심만 먼저 정리해 드릴게요.`,
    '핵심만 쏙 골라봤으니 화면을 자세히 확인해보세요.',
    '이어지는 영상까지 꼭 확인해보세요.',
  ],
];

/** Phrases of written commentary. A line that lost its mark would otherwise count as speech. */
const BOILERPLATE =
  /핵심만 빠르게 짚어드릴게요|눈여겨볼 핵심 포인트입니다|놓치기 쉬운 디테일만 짧게 압축|짧게 정리해 본 핵심 포인트|이 장면이 화제인 이유|핵심만 쏙 골라|바쁜 분들을 위해.*요약했어요|이어지는 (?:장면|영상)까지 꼭 확인|놓치기 쉬운 핵심 포인트만 먼저|지금 바로 확인해 ?보세요|핵심 포인트만 먼저 짚고/;

/**
 * Commentary in front of what is said in a clip, or in place of speech where there is none. Takes the cues of the
 * clip's range only. `cycleIndex` chooses the wording.
 */
export function generateCommentaryScript(
  project: Partial<Project>,
  source: Pick<SourceMeta, 'title'> = {},
  { cycleIndex = 0 } = {},
): CommentaryScript {
  const title = cleanSpeechText(tellingTitle(source.title || project.title) || project.headline);
  const topic = cutText(title, 28).trim() || '오늘의 핵심 장면';
  const [intro, ...rest] = WORDINGS[Math.abs(Math.floor(cycleIndex)) % WORDINGS.length] ?? WORDINGS[0];
  const piece = firstPiece(project);
  const dialogue = dialogueOf(project.subtitleCues);
  const cues = dialogue.size
    ? withIntro(piece, introFor(topic, intro(topic), dialogue), [...dialogue.values()])
    : commentaryOnly(piece, [intro(topic), ...rest]);

  const preservedOriginalCount = cues.filter(cue => cue.source === 'original').length;
  return {
    headline: project.headline?.trim() || `${topic} 핵심 요약`,
    caption: cues[0]?.text ?? '',
    reinterpretationNote: preservedOriginalCount
      ? `앞부분 재해석 인트로 추가 · 원본 대사 ${preservedOriginalCount}줄 유지`
      : '앞부분 재해석 해설 적용 · 중복 없이 정리',
    cues,
    fullScript: cues.map(({ text }) => text).join('\n'),
    preservedOriginalCount,
  };
}

/** Text as it is read aloud: without notes, hashtags and emoji, and with dates as they are said. */
function cleanSpeechText(text = ''): string {
  const words = text.replace(/\[[^\]]*\]|\([^)]*\)|#[^\s#]+/g, ' ');
  return oneLine(
    replaceEmoji(words, ' ')
      .replace(
        /(^|[^\d.])((?:19|20)\d\d)[/.-](\d{1,2})[/.-](\d{1,2})(?![\d.])/g,
        (written, before, year, month, day) => spokenDate(month, day, `${before}${year}년 `) ?? written,
      )
      .replace(
        /(^|[^\d/])(\d{1,2})\/(\d{1,2})(?![\d/])/g,
        (written, before, month, day) => spokenDate(month, day, before) ?? written,
      ),
  );
}

/** Month and day as they are said, after `before`; undefined for numbers that are no date. */
function spokenDate(month: string, day: string, before: string): string | undefined {
  const isDate = Number(month) >= 1 && Number(month) <= 12 && Number(day) >= 1 && Number(day) <= 31;
  return isDate ? `${before}${Number(month)}월 ${Number(day)}일` : undefined;
}

/** The most seconds of a range that a script is written for. */
const LONGEST = 58;
const WITHOUT_RANGE = 24;

/** The first kept piece: the commentary has to fit in front of the first jump. */
function firstPiece({ start = 0, end = 0, cuts }: Partial<Project>): TimeSpan {
  const from = Math.max(0, start);
  const seconds = end > from + 2 ? Math.min(LONGEST, end - from) : WITHOUT_RANGE;
  const range = { start: from, end: tenth(from + seconds) };
  return segmentsInside(cuts, range)[0] ?? range;
}

/** What is said, each line once, by its key. A line whose words are timed keeps its text: they point into it. */
function dialogueOf(cues: SubtitleCue[] = []): Map<string, SubtitleCue> {
  const lines = new Map<string, SubtitleCue>();
  for (const cue of cues) {
    const text = cleanSpeechText(cue.text);
    const key = normCompare(text);
    const isSpeech = cue.source !== 'commentary' && cue.end > cue.start && text.length >= 2 && !BOILERPLATE.test(text);
    if (!isSpeech || !key || lines.has(key)) continue;
    const times = { start: hundredth(cue.start), end: hundredth(cue.end) };
    lines.set(key, { ...cue, ...times, text: cue.words?.length ? cue.text : text, source: 'original' });
  }
  return lines;
}

const hundredth = (seconds: number): number => Math.round(100 * seconds) / 100;

const introFor = (topic: string, intro: string, dialogue: Map<string, SubtitleCue>): string =>
  dialogue.has(normCompare(cleanSpeechText(intro))) ? `${topic} 핵심 포인트부터 확인해보세요.` : intro;

const commentary = (start: number, end: number, text: string): SubtitleCue => ({
  start: hundredth(start),
  end: hundredth(end),
  text,
  source: 'commentary',
});

const timingLength = ({ start, end }: TimeSpan): number => Math.max(2, end - start);

function withIntro(piece: TimeSpan, text: string, dialogue: SubtitleCue[]): SubtitleCue[] {
  const { start, end } = piece;
  const wanted = start + clamp(0.24 * timingLength(piece), 2.2, 4.5);
  const intro = commentary(start, Math.max(start + 1, Math.min(end - 0.5, wanted)), text);
  const after = hundredth(intro.end + 0.05);
  const heard = dialogue
    .filter(line => line.end > intro.end + 0.1)
    .map(line => (line.start < intro.end ? { ...line, start: after } : line))
    .filter(line => line.end - line.start > 0.2);
  if (heard.length) return [intro, ...heard];
  // All of it was said under the introduction: the first line is shown after it.
  const late = dialogue.slice(0, 1).map(line => ({ ...line, start: after, end: hundredth(end) }));
  return [intro, ...late.filter(line => line.end - line.start > 0.3)];
}

/** Times the lines one after the other, for a piece without speech. A short piece can end before they do. */
function commentaryOnly(piece: TimeSpan, texts: string[]): SubtitleCue[] {
  const seconds = timingLength(piece);
  const lengths = [0.36 * seconds, 0.34 * seconds, Number.POSITIVE_INFINITY];
  let from = piece.start;
  return texts.map((text, index) => {
    const until = Math.min(piece.end, from + Math.max(0.8, lengths[index] ?? 0));
    const cue = commentary(from, Math.max(from + 0.5, until), text);
    from = cue.end;
    return cue;
  });
}
