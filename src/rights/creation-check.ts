import { isOriginalMutedByBgm } from '../audio/music/bgm-data';
import { shownText } from '../language/display-texts';
import type { Project } from '../model/project';
import { shortSeconds } from '../timeline/short-length';
import { thousandth } from '../timeline/times';
import { assessVideoCopyright, type CheckStatus, type CopyrightReport } from './copyright-check';
import type { SourceMeta } from './source-meta';

// Whether a short in the making follows the guide for reused footage. It advises: no answer permits anything.

export interface MonetizationCheckItem {
  key: 'transformative' | 'subtitles' | 'duration' | 'copyright';
  label: string;
  status: CheckStatus;
  detail: string;
}

/** How close a short is to the guide for reused footage. */
export interface MonetizationCheck {
  /** How many checks pass. */
  score: number;
  maxScore: 4;
  /**
   * Stricter than `status`, which is already `good` with three passes and no failure.
   */
  passed: boolean;
  status: 'risky' | 'good' | 'adjust';
  statusLabel: string;
  /** Seconds of kept time. */
  clipDuration: number;
  /**
   * Not one of the four checks, so it leaves the score alone, but it does count for
   * `needsAdjustment`.
   */
  isVertical: boolean;
  bgmReplaced: boolean;
  hasDubbing: boolean;
  /** The short has none of the source's sound left. */
  audioMitigated: boolean;
  reinterpMitigated: boolean;
  /** The commentary on the picture; empty when it isn't shown. */
  reinterpretationNote: string;
  commentaryCueCount: number;
  needsAdjustment: boolean;
  /** The checks, one for each `key` in the order of its type. */
  items: MonetizationCheckItem[];
}

export interface CreationAssessment {
  report: CopyrightReport;
  checkedAt: number;
  monetization: MonetizationCheck;
}

/** The fewest seconds that the guide recommends. */
const SHORTEST_GUIDED = 8;
/**
 * The limit itself is still allowed. The creation guide shortens by this same value, and the label
 * and advice texts below spell out 8 and 58, so they have to change along with it.
 */
export const LONGEST_GUIDED = 58;

/** Checks a short for copyright and monetisation. `source` goes before what the project says of its source. */
export function assessCreationCopyrightAndMonetization(
  project: Partial<Project> = {},
  source: SourceMeta = {},
): CreationAssessment {
  const checkedAt = Date.now();
  // Each text falls back separately, so a source with a title but no channel still supplies its
  // title. With no title in source or project, the headline is examined in its place.
  const report = assessVideoCopyright({
    id: firstText(source.id, project.youtubeId, project.sourceYoutubeId),
    title: firstText(source.title, project.title, project.headline),
    description: firstText(source.description, project.note),
    channel: firstText(source.channel, source.channelTitle),
    license: firstText(source.license, source.licenseRaw),
    metadataCheckedAt: source.metadataCheckedAt ?? checkedAt,
  });
  return { report, checkedAt, monetization: checkMonetization(project, report) };
}

/**
 * Skips blank texts as well as absent ones and trims the result: `undefined, '  ', ' a '` gives
 * `a`. When nothing is left it gives an empty string, which the checks below compare against.
 */
const firstText = (...texts: (string | undefined)[]): string => texts.find(text => text?.trim())?.trim() ?? '';

function checkMonetization(project: Partial<Project>, report: CopyrightReport): MonetizationCheck {
  const { start = 0, end = 0, ratio, dubbing, subtitleCues = [] } = project;
  // A hidden note counts as no note in everything that follows. Only an explicit `false` hides it;
  // an absent setting means shown.
  const reinterpretationNote = project.showReinterpretation === false ? '' : firstText(project.reinterpretationNote);
  const commentaryCueCount = subtitleCues.filter(cue => cue.source === 'commentary').length;
  const hasHeadline = firstText(project.headline) !== '';
  const isTransformed = hasHeadline && reinterpretationNote !== '';
  const hasSubtitles = shownText(project) !== undefined;
  // Goes through `thousandth` before it meets the limits, as in the guide's `lengthStep`, so both
  // judge a length on the border alike.
  const clipDuration = thousandth(shortSeconds({ ...project, start, end }));
  // A length of 0 means that no range is known yet, and that passes. It is the one point that an
  // empty project scores.
  const isGuidedLength = clipDuration === 0 || (clipDuration >= SHORTEST_GUIDED && clipDuration <= LONGEST_GUIDED);

  const bgmReplaced = isOriginalMutedByBgm(project);
  const hasDubbing = dubbing?.mode === 'translated';
  // A voice that speaks only the commentary leaves the source to be heard, also under music.
  const keepsSource = hasDubbing && Boolean(dubbing.preserveOriginalSpeech) && commentaryCueCount > 0;
  // Replaced music alone is enough, and so is dubbing alone, but `keepsSource` cancels both. Music
  // in place of the source plus a translated voice that preserves the original speech, with one
  // commentary cue, gives false.
  const sound = { bgmReplaced, hasDubbing, audioMitigated: (bgmReplaced || hasDubbing) && !keepsSource };
  const reinterpMitigated = reinterpretationNote !== '' && (hasHeadline || commentaryCueCount > 0 || hasSubtitles);

  const items: MonetizationCheckItem[] = [
    {
      key: 'transformative',
      label: '변형·해설 문구 (재사용 콘텐츠 완화)',
      status: isTransformed ? 'pass' : 'warn',
      detail: isTransformed
        ? '상단 제목과 하단 해설·재해석 문구가 모두 적용되어 있어요.'
        : '단순 클립 재업로드는 수익창출 제한 위험이 있어 상단 제목 + 하단 해설 문구 추가를 권장합니다.',
    },
    {
      key: 'subtitles',
      label: '자막·가독성 구성',
      status: hasSubtitles ? 'pass' : 'warn',
      detail: hasSubtitles
        ? '화면에 자막 또는 핵심 문구가 표시됩니다.'
        : '자막이 꺼져 있거나 비어 있습니다. 시청자 이해를 돕는 핵심 자막 추가를 권장합니다.',
    },
    {
      key: 'duration',
      label: '쇼츠 권장 길이 (8~58초)',
      status: isGuidedLength ? 'pass' : 'warn',
      detail: durationDetail(clipDuration, isGuidedLength),
    },
    { key: 'copyright', label: '원본 저작권 · 음원 신호', ...copyrightStatus(report, sound, reinterpMitigated) },
  ];

  // A `warn` and a `fail` both count as 0; the difference between them matters only to
  // `verdictOf`.
  const score = items.filter(({ status }) => status === 'pass').length;
  const isVertical = !ratio || ratio === '9:16';
  return {
    score,
    maxScore: 4,
    passed: score === items.length,
    ...verdictOf(items, score),
    clipDuration,
    isVertical,
    ...sound,
    reinterpMitigated,
    reinterpretationNote,
    commentaryCueCount,
    needsAdjustment: !(isTransformed && hasSubtitles && isGuidedLength && isVertical),
    items,
  };
}

/**
 * A failure has to be looked for before the score. A short with a prohibition can pass the other
 * three checks, and its 3 points would otherwise read as `good`.
 */
function verdictOf(items: MonetizationCheckItem[], score: number): Pick<MonetizationCheck, 'status' | 'statusLabel'> {
  if (items.some(({ status }) => status === 'fail')) {
    return { status: 'risky', statusLabel: '🔴 저작권 위험 감지 · 원본 교체 권장' };
  }
  if (score === items.length) return { status: 'good', statusLabel: '🟢 검사 통과 (참고)' };
  return score === 3
    ? { status: 'good', statusLabel: '🟢 가이드 적합도 양호 (참고)' }
    : { status: 'adjust', statusLabel: '🟡 수익창출 가이드 보완 권장' };
}

function durationDetail(seconds: number, isGuided: boolean): string {
  // Must come before the test of `isGuided`, because a length of 0 arrives here as guided and
  // would be described as 0.0 seconds within the range.
  if (!seconds) return '구간 길이를 확인한 뒤 58초 이내로 맞춰주세요.';
  const length = `현재 ${seconds.toFixed(1)}초`;
  if (isGuided) return `${length}로 쇼츠 권장 범위입니다.`;
  return seconds > LONGEST_GUIDED
    ? `${length}입니다. 58초 이내 핵심 하이라이트로 압축을 권장합니다.`
    : `${length}입니다. 8초 이상이 되도록 구간을 늘려보세요.`;
}

/**
 * The first case that applies wins, so the order is the rule. A prohibition beats every remedy.
 * Replaced sound comes before the music claim because it answers that claim. The claim comes
 * before the open licence and the commentary, since neither of them removes the music.
 */
function copyrightStatus(
  { grade, hasMusicClaim }: CopyrightReport,
  { bgmReplaced, hasDubbing, audioMitigated }: Pick<MonetizationCheck, 'bgmReplaced' | 'hasDubbing' | 'audioMitigated'>,
  reinterpMitigated: boolean,
): Pick<MonetizationCheckItem, 'status' | 'detail'> {
  if (grade === 'RISKY') {
    const detail = '무단전재 금지 문구가 감지되어 재업로드 위험이 높습니다. 자체 촬영본·허가된 원본 사용을 권장합니다.';
    return { status: 'fail', detail };
  }
  if (audioMitigated) {
    // At least one of the two is true when the sound is mitigated, so the brackets are never
    // empty. With both, the parts are joined by a dot.
    const means = [bgmReplaced && '원본 음소거 + 무료 BGM', hasDubbing && '자체 더빙'].filter(Boolean).join(' · ');
    const detail = `원본 오디오 대체 적용됨 (${means}) — 음원 리스크 완화, 영상 자체 저작권·출처는 원본에서 확인하세요.`;
    return { status: 'pass', detail };
  }
  if (hasMusicClaim) {
    const detail =
      '상업 음원 표기가 감지됐습니다. 아래 버튼으로 원본 음소거 + 무료 BGM 교체 또는 자체 더빙을 검토하세요.';
    return { status: 'warn', detail };
  }
  if (grade === 'SAFE') {
    return { status: 'pass', detail: 'CC 표기가 확인됐습니다. 업로드 설명란에 원작자 출처를 함께 기재하세요.' };
  }
  // Reached only without a prohibition and without a music claim, so here the commentary is enough
  // to turn the warning into a pass.
  if (reinterpMitigated) {
    const detail =
      '자체 재해석·해설 문구가 반영되어 재사용 콘텐츠 리스크가 완화됐어요. 업로드 설명란에 원본 출처를 함께 기재하세요.';
    return { status: 'pass', detail };
  }
  const detail = '표준 라이선스/미확인 원본입니다. 음원 교체·자체 해설 추가와 원본 출처 확인이 필요합니다.';
  return { status: 'warn', detail };
}
