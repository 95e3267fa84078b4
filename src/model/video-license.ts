import { oneLine } from '../shared/text';

export type VideoLicense = 'creativeCommon' | 'youtube' | 'unknown';

const CREATIVE_COMMONS =
  /^(?:creativecommon|creative commons attribution(?: licen[cs]e \(reuse allowed\))?|cc[ -]by|크리에이티브 커먼즈 저작자 표시 라이선스)$/;
const STANDARD = /^(?:youtube|standard youtube licen[cs]e|youtube standard licen[cs]e|표준 youtube 라이선스)$/;

/** The licence that a label names. Only the exact labels of providers count: any other label permits nothing. */
export function normalizeVideoLicense(value: unknown): VideoLicense {
  const label = oneLine(String(value ?? '')).toLowerCase();
  if (CREATIVE_COMMONS.test(label)) return 'creativeCommon';
  return STANDARD.test(label) ? 'youtube' : 'unknown';
}
