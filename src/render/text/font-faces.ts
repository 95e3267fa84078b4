/**
 * Loads what a font such as "700 24px Pretendard" needs for these letters, and answers whether it is there. What could
 * not be fetched earlier is asked for again: a moment without a line mustn't cost the session its font.
 */
export async function loadFont(font: string, letters: string): Promise<boolean> {
  const load = () => document.fonts.load(font, letters);
  const faces = await load().catch(() => {
    declareFailedAnew();
    return load().catch(() => []);
  });
  return faces.length > 0;
}

/** A browser never asks again for a face that has failed once. One that is declared anew is another face. */
function declareFailedAnew(): void {
  const failed = new Set([...document.fonts].filter(({ status }) => status === 'error').map(nameOf));
  for (const sheet of document.styleSheets) {
    for (const [index, rule] of readableRules(sheet).entries()) {
      if (!(rule instanceof CSSFontFaceRule) || !failed.has(ruleName(rule))) continue;
      const { cssText } = rule;
      sheet.deleteRule(index);
      sheet.insertRule(cssText, index);
    }
  }
}

/** What tells the pieces of a face apart. */
const nameOf = ({ family, unicodeRange }: Pick<FontFace, 'family' | 'unicodeRange'>) =>
  `${family} ${unicodeRange}`.replaceAll(/["'\s]/g, '').toLowerCase();

const ruleName = ({ style }: CSSFontFaceRule) =>
  nameOf({
    family: style.getPropertyValue('font-family'),
    unicodeRange: style.getPropertyValue('unicode-range') || 'U+0-10FFFF',
  });

/** Nobody may look into a sheet that comes from elsewhere, as from an extension of the browser. */
function readableRules(sheet: CSSStyleSheet): CSSRule[] {
  try {
    return [...sheet.cssRules];
  } catch {
    return [];
  }
}
