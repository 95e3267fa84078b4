// The patterns tell what a text is written in: `pattern.test(text)`. Scripts are those of the Unicode property Script.

export const hangulSyllable = /[가-힣]/;
/** Matches Hangul: syllables and single letters. */
export const hangul = /\p{Script=Hangul}/u;
export const kana = /[\p{Script=Hiragana}\p{Script=Katakana}]/u;
/** Han characters or kana. */
export const japaneseScript = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u;
export const latinLetter = /[A-Za-z]/;
/** A letter of any script. */
export const letter = /\p{L}/u;
