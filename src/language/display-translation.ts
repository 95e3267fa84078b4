import type {
  DisplayTranslation,
  OutputLanguage,
  TimedText,
  Translate,
  TranslatedTexts,
  TranslateOptions,
  TranslationCorrections,
  TranslationTarget,
} from '../model/translation';
import { isAbort, throwIfAborted } from '../shared/abort';
import { hasDisplayTranslation, isTranslated } from './display-projection';
import {
  type DisplayTextEntry,
  displayTextEntries,
  displayTranslationKey,
  hasTimedSubtitles,
  isRanking,
  type Translatable,
  translatedSources,
} from './display-texts';
import { isOutputLanguage } from './language-policy';
import { isTranslationOf, validateTranslations } from './subtitle-translation-data';
import { keepsWarning } from './translation-meaning';

export interface DisplayTranslateOptions {
  signal?: AbortSignal;
  /** The translator; it can be absent when nothing is left to translate. */
  translate?: Translate;
  onProgress?: TranslateOptions['onProgress'];
}

const MAX_ENTRIES = 600;
const MAX_ENTRY_LENGTH = 2000;
const STOPPED = '번역을 중지했어요.';

/**
 * A copy with a new translation; the project itself when it has one that fits. Texts that didn't change keep the
 * translation they have. `outputLanguage` stays as it is, and two lines stay two. `force`: translate anew what the
 * creator hasn't corrected.
 */
export async function translateDisplayText<Shown extends Translatable>(
  project: Shown,
  target: OutputLanguage,
  { force = false, ...options }: DisplayTranslateOptions & { force?: boolean } = {},
): Promise<Shown> {
  throwIfAborted(options.signal, STOPPED);
  if (!isOutputLanguage(target)) throw new Error('표시 언어를 선택해주세요.');
  const stored = project.displayTranslation;
  if (target === 'original') return { ...project, displayTranslation: switchedOff(stored) };

  const cueMode = hasSentences(project) ? 'sentences-v2' : undefined;
  const entries = displayTextEntries(project, { groupCues: cueMode !== undefined, cueMode });
  const sourceKey = displayTranslationKey(project);
  if (!entries.length) throw new Error('먼저 번역할 제목이나 자막을 입력해주세요.');
  if (entries.length > MAX_ENTRIES || entries.some(({ text }) => text.length > MAX_ENTRY_LENGTH)) {
    throw new Error('번역할 제목·자막이 너무 길어요. 구간을 나눠주세요.');
  }
  if (!force && stored?.target === target && hasDisplayTranslation(project)) return project;

  const { [target]: corrected = {}, ...others } = correctionsIn(stored);
  const corrections: TranslationCorrections = others;
  const earlier = new Map([...(force ? [] : earlierTranslations(stored, target)), ...Object.entries(corrected)]);
  const translations = await translated(entries, target, earlier, options);
  const texts = Object.fromEntries(entries.map(({ path }, index) => [path, translations[index] ?? '']));
  const manualEditedPaths = Object.entries(corrected).flatMap(([source, text]) =>
    entries.filter(({ path, text: own }) => own.trim() === source && texts[path] === text).map(({ path }) => path),
  );
  // Those of lines that are left out, or hidden in part, are needed once they are back.
  const shown = new Set(entries.map(({ text }) => text.trim()));
  const unused = Object.entries(corrected).filter(([source]) => !shown.has(source));
  if (unused.length) corrections[target] = Object.fromEntries(unused);
  const displayTranslation: DisplayTranslation = {
    ...{ version: 1, target, sourceKey, ...(cueMode && { cueMode }), texts },
    ...(manualEditedPaths.length && { manualEditedPaths }),
    ...(Object.keys(corrections).length && { corrections }),
    // A ranking's own titles have one line.
    ...(!isRanking(project) && stored?.bilingual !== undefined && { bilingual: stored.bilingual }),
  };
  return { ...project, displayTranslation };
}

/** A translation that is not shown. What the creator has corrected in it is there again with its language. */
export function switchedOff(stored: DisplayTranslation | undefined): DisplayTranslation {
  const corrections = correctionsIn(stored);
  return { ...stored, target: 'original', ...(Object.keys(corrections).length && { corrections }) };
}

/** What remains of a translation whose texts have been replaced; undefined when the creator has corrected nothing in it. */
export function onlyCorrections(stored: DisplayTranslation | undefined): DisplayTranslation | undefined {
  const corrections = correctionsIn(stored);
  return Object.keys(corrections).length ? { target: 'original', corrections } : undefined;
}

/** All that the creator has corrected, also in the language that is shown. */
function correctionsIn(stored: DisplayTranslation | undefined): TranslationCorrections {
  if (!isTranslated(stored) || !stored.manualEditedPaths?.length) return stored?.corrections ?? {};
  const { target, manualEditedPaths, texts, corrections } = stored;
  const sources = new Map(translatedSentences(stored).map(({ path, text }) => [path, text]));
  const own = manualEditedPaths.flatMap(path => {
    const [source, text] = [sources.get(path), texts[path]];
    return source && text ? [[source, text]] : [];
  });
  return { ...corrections, [target]: { ...corrections?.[target], ...Object.fromEntries(own) } };
}

/** Whether there are cues to join into sentences; a single cue is a sentence of its own. */
function hasSentences(project: Translatable): boolean {
  return !isRanking(project) && hasTimedSubtitles(project) && (project.subtitleCues ?? []).length > 1;
}

/** Checked translations, in the order of the entries. Asks only for what is neither known nor in the language already. */
async function translated(
  entries: DisplayTextEntry[],
  target: TranslationTarget,
  earlier: ReadonlyMap<string, string>,
  { signal, translate, onProgress }: DisplayTranslateOptions,
): Promise<string[]> {
  const known = entries.map(({ text }) =>
    [earlier.get(text.trim()), text].find(candidate => isTranslationOf(text, candidate, target)),
  );
  const pending = entries.filter((_, index) => known[index] === undefined);
  if (pending.length && !translate) throw new Error('번역 엔진을 연결해주세요.');
  const cues = pending.map(({ text, start, end }) => ({ text, start, end }));
  const ask = async (some: TimedText[]) => {
    const answers = some.length ? await translate?.(some, { target, signal, onProgress }) : [];
    throwIfAborted(signal, STOPPED);
    if (answers?.length !== some.length) throw new Error('제목·자막 번역이 빠졌어요. 다시 번역해주세요.');
    return answers;
  };
  const answers = await withWarnings(cues, await ask(cues), target, ask);

  const texts = entries.map((entry, index) => known[index] ?? answers[pending.indexOf(entry)] ?? entry.text);
  const translations = texts.map((text, id) => ({ id, text }));
  validateTranslations(
    { translations },
    entries.map(({ text }, id) => ({ id, text })),
    target,
  );
  return texts;
}

/**
 * The answers, after a second try for each that has lost a "don't" inside its sentence. Alone, a sentence is translated
 * with more care. No answer is refused for it: there are more ways to say no than a rule can know.
 */
async function withWarnings(
  cues: TimedText[],
  answers: string[],
  target: TranslationTarget,
  ask: (cues: TimedText[]) => Promise<string[]>,
): Promise<string[]> {
  const checked = [...answers];
  for (const [index, cue] of cues.entries()) {
    if (keepsWarning(cue.text, checked[index] ?? '', target)) continue;
    const [again] = await ask([cue]).catch(error => {
      if (isAbort(error)) throw error;
      return [];
    });
    if (again && isTranslationOf(cue.text, again, target)) checked[index] = again;
  }
  return checked;
}

/** What a stored translation says, by the texts that it was made from. */
function earlierTranslations(stored: DisplayTranslation | undefined, target: TranslationTarget): [string, string][] {
  if (!isTranslated(stored) || stored.target !== target) return [];
  return translatedSentences(stored).map(({ path, text }) => [text, stored.texts[path] ?? '']);
}

/** The texts that a translation was made from, with the paths of their translations. */
function translatedSentences({ texts, sourceKey }: TranslatedTexts): { path: string; text: string }[] {
  const sentences: { path: string; text: string }[] = [];
  for (const { path, text } of translatedSources(sourceKey)) {
    const sentence = sentences.at(-1);
    // A cue without a translation of its own goes on with the sentence before it.
    if (sentence && texts[path] === undefined) sentence.text += ` ${text.trim()}`;
    else sentences.push({ path, text: text.trim() });
  }
  return sentences;
}
