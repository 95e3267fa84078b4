/*
 * Translates a deep copy of a project into one output language, along with the scene edits inside
 * a ranking's rows. Texts are first looked up in a fixed phrase table, and those not found go to
 * the caller's translator. `translateDisplayText` receives the two combined as one translator,
 * checks the answers and builds the stored translation. The recursion writes into the rows, so it
 * depends on the copy being made first.
 */
import type { OutputLanguage, Translate, TranslationTarget } from '../model/translation';
import { hasOwnScene, isRanking, type Translatable } from './display-texts';
import { type DisplayTranslateOptions, translateDisplayText } from './display-translation';

/** The texts of the demo ranking: Korean, Japanese, English. */
const demoTexts: readonly (readonly [ko: string, ja: string, en: string])[] = [
  ['Ranking', 'ランキング', 'Ranking'],
  ['귀여운 동물 TOP 3', '可愛い動物 TOP 3', 'Cute Animals TOP 3'],
  ['기지개 켜는 아기 강아지 뽀미', '背伸びをする子犬ポミ', 'Stretching Baby Puppy Pomi'],
  ['명상하던 아기 친칠라', '瞑想していた赤ちゃんチンチラ', 'Meditating Baby Chinchilla'],
  ['풀밭을 신나게 달리는 강아지', '草原を楽しく走る子犬', 'Puppy Running Happily on the Grass'],
  ['귀여운 강아지 베스트 5', '可愛い子犬ベスト 5', 'Cute Puppies BEST 5'],
  ['보고만 있어도 웃음 나는 순간', '見ているだけで笑顔になる瞬間', 'Moments That Make You Smile'],
  ['남의 등이 편한 강아지', '他の子の背中が楽な子犬', 'Puppy Relaxing on Another Dog'],
  ['간식 잡기에 도전', 'おやつキャッチに挑戦', 'Treat Catching Challenge'],
  ['햇볕을 즐기는 강아지', '日向ぼっこを楽しむ子犬', 'Puppy Enjoying the Sunshine'],
  ['파도를 처음 만난 강아지', '初めて波に出会った子犬', 'Puppy Meeting Waves for the First Time'],
  ['갑자기 신난 강아지', '急にテンションが上がった子犬', 'Suddenly Excited Puppy'],
  ['끝까지 보고 고른', '最後まで見て選んだ', 'Handpicked till the End'],
  ['나만의 베스트', '私だけのベスト', 'My Best Moments'],
];

/**
 * Keys must equal the whole trimmed text. Japanese and English are looked up by the first column,
 * so "Cute Puppies BEST 5" isn't found for Japanese and goes to the translator.
 */
const phrases: Readonly<Record<TranslationTarget, ReadonlyMap<string, string>>> = {
  ko: new Map([
    ['Ranking', '랭킹'],
    ['Cute Animals TOP 3', '귀여운 동물 TOP 3'],
    ['可愛い動物 TOP 3', '귀여운 동물 TOP 3'],
  ]),
  ja: new Map(demoTexts.map(([ko, ja]) => [ko, ja])),
  en: new Map(demoTexts.map(([ko, , en]) => [ko, en])),
};

/** A translator that knows the texts of the demo by heart, and asks the other one for the rest. */
function withPhrases(target: TranslationTarget, translate: Translate | undefined): Translate {
  return async (cues, options) => {
    const known = cues.map(({ text }) => phrases[target].get(text.trim()));
    const unknown = cues.filter((_, index) => known[index] === undefined);
    // Thrown only when a text is left over, so a project made up of known phrases can be
    // translated without an engine.
    if (unknown.length && !translate) throw new Error('번역 엔진을 연결해주세요.');
    const answers = unknown.length ? await translate?.(unknown, options) : [];
    // Answers are matched by position among the unknown cues: if the second of three is known, the
    // third takes answer 1. With a wrong count that pairing would shift, so an empty list is
    // returned, which `translateDisplayText` treats as a missing translation.
    return answers?.length === unknown.length
      ? cues.map((cue, index) => known[index] ?? answers[unknown.indexOf(cue)] ?? cue.text)
      : [];
  };
}

/** A translated copy with its `outputLanguage` set, scene edits included. Knows the texts of the demo by heart. */
export async function quickTranslateProject<Shown extends Translatable>(
  project: Shown,
  target: OutputLanguage,
  options: DisplayTranslateOptions = {},
): Promise<Shown> {
  const translate = target === 'original' ? undefined : withPhrases(target, options.translate);
  return inLanguage(structuredClone(project), target, { ...options, translate });
}

async function inLanguage<Shown extends Translatable>(
  project: Shown,
  target: OutputLanguage,
  options: DisplayTranslateOptions,
): Promise<Shown> {
  // A project that never had a translation gets no switched-off record added to it.
  const isSwitchedOff = target === 'original' && !project.displayTranslation;
  // `force` asks again even if the stored translation still fits, but the creator's corrections
  // are kept.
  const translated = isSwitchedOff ? project : await translateDisplayText(project, target, { ...options, force: true });
  const shown = { ...translated, outputLanguage: target };
  if (!isRanking(shown)) return shown;
  // One after another: a phone has one model.
  for (const row of shown.rows) {
    // Going back to "original" reaches every scene edit, so no translation stays switched on in a
    // row that `hasOwnScene` would leave out.
    if (row.sceneEdit && (target === 'original' || hasOwnScene(row))) {
      row.sceneEdit = await inLanguage(row.sceneEdit, target, options);
    }
  }
  return shown;
}
