import { BGM_PRESETS, isOriginalMutedByBgm } from '../audio/music/bgm-data';
import { shownText } from '../language/display-texts';
import type { Project } from '../model/project';
import type { KeptSegment } from '../model/ranges';
import type { BgmSettings } from '../model/sound';
import { tellingTitle } from '../shared/device-names';
import { cutText, oneLine } from '../shared/text';
import { keptSegments } from '../timeline/kept-time';
import { clockSeconds, shortSeconds } from '../timeline/short-length';
import { SHORTEST_SECONDS, tenth, thousandth } from '../timeline/times';
import { LONGEST_GUIDED } from './creation-check';
import type { SourceMeta } from './source-meta';

// What brings a short closer to the guide, as patches. Nothing here changes what it is given.

/** The change that puts built-in music in place of the source's sound. */
export function buildFreeBgmAudioAdjustment(
  project: Partial<Project>,
  { preset = 'warm-lofi', volume = 0.3 }: Partial<Pick<BgmSettings, 'preset' | 'volume'>> = {},
): { patch: Partial<Pick<Project, 'bgm'>>; changed: boolean; summary: string } {
  if (isOriginalMutedByBgm(project)) {
    return { patch: {}, changed: false, summary: '이미 원본 음소거 + 무료 BGM 교체가 적용되어 있어요.' };
  }
  const name = BGM_PRESETS.find(({ id }) => id === preset)?.name;
  return {
    patch: { bgm: { preset, mode: 'replace', volume } },
    changed: true,
    summary: `원본 소리를 끄고 무료 BGM(${name})으로 교체했어요. (노래 영상은 원곡이 음소거되니 필요 시 BGM 탭에서 변경하세요)`,
  };
}

/** What one press changes in a project. */
type GuidePatch = Partial<
  Pick<
    Project,
    | 'ratio'
    | 'headline'
    | 'showReinterpretation'
    | 'reinterpretationNote'
    | 'hideSubtitles'
    | 'autoSubtitles'
    | 'caption'
    | 'videoScale'
    | 'end'
    | 'cuts'
  >
>;

interface GuideStep {
  patch: GuidePatch;
  change: string;
}

/** The changes that bring a short in line with the guide. The patch holds exactly what `changes` tells. */
export function buildMonetizationGuideAdjustment(
  project: Partial<Project>,
  source: SourceMeta = {},
  options: {
    /** This text becomes the commentary, whatever that was. */
    customReinterpretationNote?: string;
    /** The picture may be magnified too; true when absent. */
    adjustScale?: boolean;
  } = {},
): { patch: GuidePatch; changes: string[]; summary: string } {
  const { ratio, headline, videoScale } = project;
  const title = shortTitle(source.title || project.title);
  const isUnscaled = Math.abs((videoScale || 1) - 1) < 0.021;
  const steps = [
    ratio && ratio !== '9:16' && { patch: { ratio: '9:16' }, change: '9:16 쇼츠 세로 비율 적용' },
    !headline?.trim() && { patch: { headline: title }, change: '상단 핵심 제목 추가' },
    commentaryStep(project, source, options.customReinterpretationNote?.trim()),
    subtitleStep(project, `${title} — 핵심 구간 요약`),
    options.adjustScale !== false &&
      isUnscaled && { patch: { videoScale: 1.1 }, change: '영상 배율 110% 프레이밍 조정' },
    lengthStep(project),
  ].filter((step): step is GuideStep => Boolean(step));

  const changes = steps.map(({ change }) => change);
  return {
    patch: Object.assign({}, ...steps.map(({ patch }) => patch)),
    changes,
    summary: changes.length
      ? `수익창출 가이드 추천 조정 적용: ${changes.join(', ')}`
      : '이미 수익창출 가이드 권장 항목(제목·해설·자막·배율·길이)이 적용되어 있어요.',
  };
}

/** A headline from the title of a video: without what stands in square brackets. */
export function shortTitle(title = ''): string {
  const words = oneLine(tellingTitle(title).replace(/\[[^\]]*\]/g, ' '));
  return cutText(words, 34).trim() || '핵심 하이라이트 포인트';
}

function commentaryStep(project: Partial<Project>, source: SourceMeta, custom = ''): GuideStep | undefined {
  const note = project.reinterpretationNote?.trim() ?? '';
  const isShown = project.showReinterpretation !== false && note !== '';
  if (isShown && (!custom || custom === note)) return undefined;
  const channel = (source.channel || source.channelTitle)?.trim();
  const credit = channel ? `핵심 포인트 요약 · 참고 출처: ${channel}` : '핵심 장면 요약 · 자체 편집 해설 버전';
  return {
    patch: { showReinterpretation: true, reinterpretationNote: custom || credit },
    change: custom ? '자체해석·해설 문구 적용' : '하단 해설·출처 안내 문구 활성화',
  };
}

/** Brings subtitles onto the picture: the timed ones where there are any, else the caption, `line` when it is blank. */
export function subtitleStep(project: Partial<Project>, line: string): GuideStep | undefined {
  if (shownText(project)) return undefined;
  if (project.subtitleCues?.length) {
    return { patch: { hideSubtitles: false, autoSubtitles: true }, change: '음성 시간표 자막 표시 켜기' };
  }
  return project.caption?.trim()
    ? { patch: { hideSubtitles: false }, change: '숨긴 자막 다시 표시' }
    : { patch: { hideSubtitles: false, caption: line }, change: '하단 핵심 자막 문구 추가' };
}

/** Seconds to which a short is cut when it is too long. */
const SHORTENED = 55;

/**
 * Shortens a short that is too long. Only what is played counts: pieces that lie far apart all stay while their sum is
 * short enough.
 */
function lengthStep(project: Partial<Project>): GuideStep | undefined {
  const { start, end, cuts } = project;
  if (start === undefined || end === undefined) return undefined;
  const range = { ...project, start, end };
  const seconds = thousandth(shortSeconds(range));
  if (Math.max(seconds, thousandth(end - start)) <= LONGEST_GUIDED) return undefined;
  const change = '쇼츠 권장 길이(55초)로 구간 압축';
  const until = tenth(start + SHORTENED);
  if (!cuts?.length || cuts.every(piece => piece.end <= until)) return { patch: { end: until }, change };
  if (seconds <= LONGEST_GUIDED) return undefined;
  const kept = firstSeconds(keptSegments(range), SHORTENED - clockSeconds(range));
  return { patch: { end: kept.at(-1)?.end ?? until, cuts: kept }, change };
}

function firstSeconds(pieces: readonly KeptSegment[], seconds: number): KeptSegment[] {
  const kept: KeptSegment[] = [];
  let rest = seconds;
  for (const { start, end } of pieces) {
    const piece = { start, end: Math.min(end, tenth(start + rest)) };
    if (piece.end - start < SHORTEST_SECONDS) break;
    kept.push(piece);
    rest -= piece.end - start;
  }
  return kept;
}
