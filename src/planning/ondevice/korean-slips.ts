import { cutText, oneLine } from '../../shared/text';

// What the phone's model gets wrong in Korean again and again.

/** The text on one line, with "3일后" mended to "3일 후". */
export function cleanKorean(text: string): string {
  return oneLine(text.replace(/(\d+\s*(?:초|분|시간|일))\s*后/g, '$1 후'));
}

const titleSlips: readonly [RegExp, string][] = [
  [/현관로에서/g, '현관에서'],
  [/현관로\s/g, '현관으로 '],
  [/햇살에서\s/g, '햇살 창가에서 '],
  [/([가-힣]{1,8})\s+소리가\s*(쫑긋\s*세우는)/g, '$1 소리에 귀 $2'],
  [/소리가\s*쫑긋/g, '소리에 귀 쫑긋'],
  [/([가-힣]{1,8})\s+소리가\s*되는\s*(.*먹방)/g, '아삭하게 $1 먹는 $2'],
  [/소리가\s*되는\s*([가-힣]{1,8}\s*먹는)/g, '아삭한 $1'],
  [/소리가\s*되는/g, '소리가 나는'],
];

/** The title with the model's usual slips corrected, in at most 60 characters. */
export function normalizeKoreanRankingTitle(title: string): string {
  const corrected = titleSlips.reduce((text, [slip, correction]) => text.replace(slip, correction), title.trim());
  return cutText(oneLine(corrected), 60);
}
