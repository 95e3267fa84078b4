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

/** How a licence is shown. */
export interface VideoLicenseInfo {
  type: VideoLicense;
  label: string;
  compactLabel: string;
  hint: string;
  /** The licence was collected with the record, and no check has confirmed it. */
  legacy?: true;
}

const licenseTexts: Record<VideoLicense, Omit<VideoLicenseInfo, 'type'>> = {
  creativeCommon: { label: 'CC BY · 저작자 표시', compactLabel: 'CC BY', hint: '원본의 저작자 표시·이용 조건 확인' },
  youtube: { label: '표준 YouTube 라이선스', compactLabel: 'YouTube 표준', hint: '원본 권리자의 이용 조건 확인' },
  unknown: { label: '미확인', compactLabel: '미확인', hint: '공개 라이선스 표기를 확인하지 못했어요.' },
};

/** The texts for a record's licence, which must be normalised already: a provider's raw label is unknown here. */
export function videoLicenseInfo(video: { license?: string; licenseCheckedAt?: number }): VideoLicenseInfo {
  const type = video.license === 'creativeCommon' || video.license === 'youtube' ? video.license : 'unknown';
  return { type, ...licenseTexts[type], ...(type !== 'unknown' && !video.licenseCheckedAt && { legacy: true }) };
}
