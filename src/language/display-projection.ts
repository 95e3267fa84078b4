import type { Project } from '../model/project';
import type { SubtitleCue } from '../model/transcript';
import type {
  DisplayProjection,
  DisplayTranslation,
  TranslatedCue,
  TranslatedTexts,
  TranslationTarget,
} from '../model/translation';
import { emoji } from '../shared/emoji';
import { isRecord } from '../shared/text';
import {
  displayTextEntries,
  displayTranslationKey,
  hasTimedSubtitles,
  isRanking,
  type RankingTexts,
  sentencesOf,
  type Translatable,
} from './display-texts';
import { isTranslationTarget } from './language-policy';
import { capitalWords, isTranslationOf, koreanSlips } from './subtitle-translation-data';
import { cuePath, translatedDisplayCues } from './translation-cues';

/** A stored translation that fits the texts as they are now. */
interface FittingTranslation {
  target: TranslationTarget;
  /** The translation of every translatable text, by its path. */
  texts: ReadonlyMap<string, string>;
  /** The translated subtitles, when they were translated as sentences. */
  sentences?: TranslatedCue[];
}

/**
 * What was found out about a stored translation, and from what. Frames ask for it 30 times a second while a video is
 * made, and projects are changed in place.
 */
const findings = new WeakMap<DisplayTranslation, { basis: string; translation: FittingTranslation | undefined }>();

/** The project's stored translation; nothing when it has none, or one of other texts or times. */
function fittingTranslation(project: Translatable): FittingTranslation | undefined {
  const stored = project.displayTranslation;
  if (!isTranslated(stored) || stored.sourceKey !== displayTranslationKey(project)) return undefined;
  const { sourceKey, target, cueMode, texts, bilingual } = stored;
  // What decides about sentences and their pages besides the texts and times.
  const edits = isRanking(project) ? [] : [project.cuts, project.subtitleCues?.map(cue => cue.hidden)];
  const basis = sourceKey + JSON.stringify([target, cueMode, texts, edits, bilingual]);
  const known = findings.get(stored);
  if (known?.basis === basis) return known.translation;
  const translation = checkedTranslation(project, stored);
  findings.set(stored, { basis, translation });
  return translation;
}

/** Whether a stored translation has its texts and is switched on. */
export function isTranslated(stored: DisplayTranslation | undefined): stored is TranslatedTexts {
  return stored?.version === 1 && isTranslationTarget(stored.target) && isRecord(stored.texts);
}

function checkedTranslation(project: Translatable, stored: TranslatedTexts): FittingTranslation | undefined {
  const { target, cueMode, texts, bilingual } = stored;
  const entries = displayTextEntries(project);
  // Korean and English lines that were translated one by one keep to the rules of their time.
  const isStrict = target === 'ja' || cueMode !== undefined;
  const areGood = entries.every(({ path, text }) => {
    const translation = texts[path];
    return isPresentable(translation, target) && (!isStrict || isTranslationOf(text, translation, target));
  });
  if (!areGood) return undefined;
  const fitting = { target, texts: new Map(entries.map(({ path }) => [path, texts[path] ?? ''])) };
  if (isRanking(project) || !cueMode || !hasTimedSubtitles(project)) return fitting;
  // A cut joins or parts sentences without changing any text.
  if (Object.keys(texts).some(path => path.startsWith('subtitleCues.') && !fitting.texts.has(path))) return undefined;
  // A sentence that was in the language already has no second line.
  const shown = sentencesOf(project, cueMode).filter(({ first, text }) => !bilingual || texts[cuePath(first)] !== text);
  return { ...fitting, sentences: translatedDisplayCues(project.subtitleCues ?? [], shown, texts) };
}

function isPresentable(text: string | undefined, target: TranslationTarget): boolean {
  if (!text?.trim() || emoji.test(text)) return false;
  return target !== 'ko' || !(koreanSlips.test(text) || capitalWords.test(text));
}

/** The stored translation fits the texts as they are now. */
export function hasDisplayTranslation(project: Translatable): boolean {
  return fittingTranslation(project) !== undefined;
}

/** Fails with the sentence to show when a video would be made with a missing or stale translation. */
export function assertDisplayTranslation(project: Translatable): void {
  const wanted = project.outputLanguage ?? 'original';
  const stored = project.displayTranslation?.target ?? 'original';
  const isOtherLanguage = wanted !== 'original' && wanted !== stored;
  if (!isOtherLanguage && (stored === 'original' || hasDisplayTranslation(project))) return;
  throw new Error(
    wanted === 'original'
      ? '원문 제목·자막이 바뀌었어요. 제목·자막 번역을 다시 적용해주세요.'
      : '선택한 표시 언어로 번역한 뒤 제작해주세요.',
  );
}

/**
 * The project as shown in its output language; the project itself when it has no translation that fits. Cheap enough for
 * every frame, and true to every change of the project. The copy is for drawing: it shares records with later ones.
 */
export function displayTextProject<Shown extends Translatable>(project: Shown): Shown & DisplayProjection {
  const stored = project.displayTranslation?.target;
  if (!stored || (project.outputLanguage ?? stored) !== stored) return project;
  const translation = fittingTranslation(project);
  if (!translation) return project;
  const texts = isRanking(project) ? rankingTexts(project, translation) : shortTexts(project, translation);
  const shown: DisplayProjection & Pick<Translatable, 'displayTranslation'> = {
    ...texts,
    displayLanguage: translation.target,
    displayTranslation: undefined,
  };
  return { ...project, ...shown };
}

function rankingTexts(project: RankingTexts, { texts }: FittingTranslation): Partial<RankingTexts> {
  const { title, subtitle, rankCards, rows } = project;
  return {
    title: texts.get('title') ?? title,
    subtitle: texts.get('subtitle') ?? subtitle,
    rankCards: { ...rankCards, label: texts.get('rankCards.label') },
    rows: rows.map((row, index) => ({
      ...row,
      label: texts.get(`rows.${index}.label`) ?? row.label,
      note: texts.get(`rows.${index}.note`) ?? row.note,
      spokenCues: translatedCues(row.spokenCues, texts, position => `rows.${index}.spokenCues.${position}.text`),
    })),
  };
}

function shortTexts(project: Project, { texts, sentences }: FittingTranslation): Partial<Project> & DisplayProjection {
  const { title, headline, caption, subtitleCues, captionEmphasis, reinterpretationNote } = project;
  const isBilingual = project.displayTranslation?.bilingual;
  const cues = sentences ?? translatedCues(subtitleCues, texts, cuePath);
  const notes = {
    reinterpretationNote: texts.get('reinterpretationNote') ?? reinterpretationNote,
    segmentCopy: project.segmentCopy?.map((segment, index) => {
      const path = `segmentCopy.${index}`;
      return {
        ...segment,
        headline: (isBilingual ? undefined : texts.get(`${path}.headline`)) ?? segment.headline,
        reinterpretationNote: texts.get(`${path}.reinterpretationNote`) ?? segment.reinterpretationNote,
      };
    }),
  };
  if (isBilingual) return { ...notes, translatedDisplayCues: cues, translatedDisplayCaption: texts.get('caption') };
  return {
    ...notes,
    title: texts.get('title') ?? title,
    headline: texts.get('headline') ?? headline,
    // Beside timed subtitles the fixed caption is not translated, and must not stand in when none of them is left.
    caption: hasTimedSubtitles(project) ? '' : (texts.get('caption') ?? caption),
    subtitleCues: cues,
    captionEmphasis: subtitleCues?.length ? 'off' : captionEmphasis,
    subtitleLanguage: 'original',
  };
}

/** The cues with their translations, which have no word times. Cues outside the range keep their source text. */
function translatedCues(
  cues: SubtitleCue[] | undefined,
  texts: ReadonlyMap<string, string>,
  pathOf: (index: number) => string,
): TranslatedCue[] | undefined {
  return cues?.map((cue, index) => ({
    ...cue,
    text: texts.get(pathOf(index)) ?? cue.text,
    words: undefined,
    timing: 'translated-cue',
  }));
}
