import { assertDisplayTranslation, displayTextProject, isTranslated } from '../../language/display-projection';
import { hasTimedSubtitles, sentencesOf } from '../../language/display-texts';
import { isTranslationTarget, SOURCE_LANGUAGES } from '../../language/language-policy';
import { isTranslationOf } from '../../language/subtitle-translation-data';
import { cuePath } from '../../language/translation-cues';
import type { Project } from '../../model/project';
import type { ClipRange, KeptSegment, TimeSpan } from '../../model/ranges';
import type { DubbingAsset, DubbingCut, DubbingRequest } from '../../model/sound';
import { heardWords, type SubtitleCue } from '../../model/transcript';
import type { DisplayProjection, TranslatedCue, TranslationTarget } from '../../model/translation';
import { CodedError } from '../../shared/coded-error';
import { replaceEmoji } from '../../shared/emoji';
import { parseJson } from '../../shared/settings';
import { isRecord, oneLine } from '../../shared/text';
import { playedLines, segmentsInside } from '../../timeline/kept-time';
import { overlapSeconds } from '../../timeline/times';
import { isOriginalMutedByBgm } from '../music/bgm-data';
import { defaultTtsVoice, dubbingKey, isAtMost, TTS_PROFILE, validateDubbingInput } from './dubbing-data';

// What a project has spoken, and how it looks with its voice.

/** Only the commentary is voiced, and the source speech stays. */
export function keepsOriginalSpeech(project: Project): boolean {
  return Boolean(project.dubbing?.preserveOriginalSpeech) && playedLines(project).some(isCommentary);
}

export const isCommentary = (cue: SubtitleCue | undefined): boolean => cue?.source === 'commentary';

/** What gives a project the sound of its source back: no voice in its place, and music only beside it. */
export function withSourceSound(project: Project): Pick<Project, 'dubbing' | 'bgm'> {
  const { dubbing, bgm } = project;
  return {
    dubbing: { ...dubbing, mode: 'original' },
    ...(bgm && isOriginalMutedByBgm(project) && { bgm: { ...bgm, mode: 'mix' } }),
  };
}

/** The kept segments inside the clip's range, by start; the whole range when none is left. */
export function clipCuts({ start, end, cuts }: ClipRange): KeptSegment[] {
  const range = { start, end };
  const kept = segmentsInside(cuts, range).sort((a, b) => a.start - b.start);
  return kept.length ? kept : segmentsInside([range], range);
}

/** What the voice that was applied reads. */
function voicedCuts({ dubbing }: Pick<Project, 'dubbing'>): Partial<DubbingCut>[] {
  const voice = parseJson(dubbing?.key ?? '');
  return isRecord(voice) && Array.isArray(voice.cuts) ? voice.cuts : [];
}

/** Whether the voice that was applied was spoken for just this range. What is read in it may have changed since. */
export function hasVoiceOfRange({ dubbing, ...range }: ClipRange & Pick<Project, 'dubbing'>): boolean {
  const times = (cuts: readonly Partial<KeptSegment>[]) => JSON.stringify(cuts.map(({ start, end }) => [start, end]));
  return times(voicedCuts({ dubbing })) === times(clipCuts(range));
}

/**
 * Whether the voice of this range has to be made anew because its lines make other sentences by now. A translated one of
 * which only a half is hidden is read as two.
 */
export function hasOtherSentences(project: Project): boolean {
  if (project.dubbing?.mode !== 'translated' || !hasVoiceOfRange(project)) return false;
  const cuts = clipCuts(project);
  const texts = spokenLines(project).filter(({ span }) => !span || cuts.some(cut => overlapSeconds(span, cut) > 0));
  return texts.length !== voicedCuts(project).flatMap(cut => cut.texts ?? []).length;
}

/** A text to be read. */
interface Line {
  text: string;
  /** When the line is said; absent for a caption, which has no time of its own. */
  span?: TimeSpan;
  /** The line's subtitle doesn't show. */
  hidden?: boolean;
}

/** The texts to be read as they are written, or in a language that the project was translated into. */
function spokenLines(project: Project, language?: TranslationTarget): Line[] {
  const { subtitleCues = [], caption, displayTranslation: stored } = project;
  const translations = isTranslated(stored) && stored.target === language ? stored.texts : {};
  const onlyCommentary = keepsOriginalSpeech(project);
  if (!hasTimedSubtitles(project)) {
    return onlyCommentary ? [] : withText([{ text: translations.caption ?? caption }]);
  }
  const cueMode = stored?.cueMode;
  const sentences = cueMode
    ? sentencesOf(project, cueMode)
    : subtitleCues.map(({ start, end, text }, index) => ({ first: index, last: index, start, end, text }));
  const lines = sentences.flatMap(({ first, last, text, ...shown }) => {
    if (onlyCommentary && !isCommentary(subtitleCues[first])) return [];
    const cues = subtitleCues.slice(first, last + 1);
    const hidden = cues.every(cue => cue.hidden);
    return [{ text: translations[cuePath(first)] ?? text, span: spokenSpan(cues, shown), hidden }];
  });
  return withText(lines);
}

/** Seconds by which a range that begins or ends with a line may miss its times: ranges are kept in tenths. */
const ROUNDING = 0.05;

/** When subtitles are said, without the pauses around them: they stay on until the next one. */
function spokenSpan(cues: SubtitleCue[], shown: TimeSpan): TimeSpan {
  const [first, last] = [cues[0], cues.at(-1)].map(cue => cue && heardWords(cue));
  const start = Math.max(shown.start, (first?.[0]?.start ?? -Infinity) + ROUNDING);
  const end = Math.min(shown.end, (last?.at(-1)?.end ?? Infinity) - ROUNDING);
  return start < end ? { start, end } : shown;
}

function withText(lines: Line[]): Line[] {
  return lines.map(line => ({ ...line, text: oneLine(replaceEmoji(line.text, ' ')) })).filter(({ text }) => text);
}

/** The texts to be read need no translation. */
export function speaksLanguage(project: Project, language: TranslationTarget): boolean {
  return spokenLines(project).every(({ text }) => isTranslationOf(text, text, language));
}

/** The cuts with their lines, and the language of these. */
function script(project: Project): { language: TranslationTarget; cuts: (KeptSegment & { lines: Line[] })[] } {
  assertDisplayTranslation(project);
  const { outputLanguage, displayTranslation, aiLanguage, dubbing } = project;
  const shown = outputLanguage ?? displayTranslation?.target ?? 'original';
  const heard = SOURCE_LANGUAGES.find(({ id, code }) => id === aiLanguage || code === aiLanguage)?.code;
  // Commentary need not be in the language of the source.
  const own = keepsOriginalSpeech(project) ? dubbing?.language : undefined;
  const language = [shown, own, heard, dubbing?.language].find(isTranslationTarget);
  if (!language) {
    throw new CodedError('먼저 제목·자막 언어에서 한국어·영어·일본어를 선택해주세요.', 'voice');
  }
  const cuts = clipCuts(project).map(cut => ({ ...cut, lines: [] as Line[] }));
  for (const line of spokenLines(project, shown === 'original' ? undefined : shown)) {
    cutOf(line, cuts)?.lines.push(line);
  }
  return { language, cuts };
}

/** Where a line is spoken; nowhere when all of it was cut out. */
function cutOf<Cut extends KeptSegment>({ span }: Line, cuts: Cut[]): Cut | undefined {
  if (!span) {
    if (cuts.length === 1) return cuts[0];
    throw new CodedError('여러 구간에는 시간별 대사 자막을 먼저 만들어주세요.', 'voice');
  }
  const whole = cuts.find(({ start, end }) => isAtMost(start - span.start, 0.02) && isAtMost(span.end - end, 0.02));
  if (!whole && cuts.some(({ start, end }) => span.end > start && span.start < end)) {
    throw new CodedError('문장 중간에서 잘린 구간이 있어요. 대사 전체가 들어오도록 시작·끝을 조정해주세요.', 'voice');
  }
  return whole;
}

/** What the project wants to have spoken. Fails with a sentence. */
export function dubbingInput(project: Project): DubbingRequest {
  const { language, cuts } = script(project);
  if (!cuts.some(({ lines }) => lines.length)) {
    throw new CodedError('이 구간에는 읽을 자막이 없어요. 자막을 먼저 만들거나 적어주세요.', 'voice');
  }
  return validateDubbingInput({
    language,
    speaker: project.dubbing?.speaker ?? defaultTtsVoice(language),
    profile: TTS_PROFILE,
    cuts: cuts.map(({ start, end, lines }) => ({ start, end, texts: lines.map(({ text }) => text) })),
  });
}

/**
 * The project as it is recorded with its voice: the spoken sentences take the place of timed subtitles, beside the lines
 * of a source that goes on speaking. Fails with a sentence when the voice is missing or belongs to other texts.
 */
export function dubbingProject(project: Project, voice: DubbingAsset | undefined): Project & DisplayProjection {
  if (project.dubbing?.mode !== 'translated') return project;
  if (voice?.key !== dubbingKey(dubbingInput(project))) {
    throw new CodedError('번역 음성을 먼저 만들어주세요. 대본·언어·목소리·구간이 바뀌면 다시 만들어야 해요.', 'voice');
  }
  const shown: Project & DisplayProjection = displayTextProject(project);
  // A typed caption has no time of its own: it stands in every frame, as on the stage.
  if (!hasTimedSubtitles(project)) return { ...shown, outputLanguage: 'original', displayTranslation: undefined };
  const keepsSpeech = keepsOriginalSpeech(project);
  const lines = script(project).cuts.flatMap(cut => cut.lines);
  const spoken = voice.cues.map(
    ({ start, end, text }, index): SubtitleCue => ({
      start,
      end,
      text,
      timing: 'tts-sentence',
      ...(lines[index]?.hidden && { hidden: true }),
      ...(keepsSpeech && { source: 'commentary' }),
    }),
  );
  const heard = <Cue extends SubtitleCue>(cues: Cue[] = []) => (keepsSpeech ? withoutCommentary(cues, project) : []);
  return {
    ...shown,
    subtitleCues: [...spoken, ...heard(shown.subtitleCues)].sort((a, b) => (a.start || 0) - (b.start || 0)),
    // The second line of a two-language short would repeat what is spoken.
    translatedDisplayCues: heard(shown.translatedDisplayCues),
    translatedDisplayCaption: undefined,
    outputLanguage: 'original',
    displayTranslation: undefined,
    subtitleLanguage: 'original',
    autoSubtitles: true,
    captionEmphasis: 'off',
  };
}

/**
 * The cues without the commentary. The page of a translated sentence doesn't say whose it is, but it begins with a cue
 * of the source.
 */
function withoutCommentary<Cue extends SubtitleCue | TranslatedCue>(
  cues: Cue[],
  { subtitleCues = [] }: Project,
): Cue[] {
  const commentaryStarts = new Set(subtitleCues.filter(isCommentary).map(({ start }) => start));
  return cues.filter(cue => {
    const isPage = 'translatedTiming' in cue;
    return isPage ? !commentaryStarts.has(cue.start) : !isCommentary(cue);
  });
}
