import type { ClipRange } from '../../model/ranges';
import { keptSeconds } from '../../timeline/kept-time';
import { joinCards, joinRanges, resolveClockMode, type ShortRange, shortSeconds } from '../../timeline/short-length';
import { fitsOneShort } from '../../timeline/times';
import type { EditorState } from './state';

// What the main button would make, and the labels that say so.

/** Seconds that a video of this clip lasts. */
export function videoSeconds({ p, context }: EditorState, clip: ShortRange = p): number {
  // A ranking plays its scenes without clocks.
  if (context.applyToScene) return keptSeconds(clip);
  return shortSeconds({ ...clip, clockMode: resolveClockMode(p) });
}

/** What several clips become. */
interface Several {
  count: number;
  /** Seconds that their one video lasts, or all of theirs together. */
  seconds: number;
  /** They become one short, because they fit into a minute. */
  isCombined: boolean;
}

/** What would be made of the current range, of the collected ranges, and of the ticked cards. */
interface ClipTotals {
  current: number;
  collected: Several;
  checked: Several;
}

export function clipTotals(editor: EditorState): ClipTotals {
  const { p, manualSelections, activeManualIndex, selectedWaveRecs, waveRecommendations } = editor;
  const several = <Clip extends ClipRange>(clips: Clip[], join: (clips: Clip[]) => ShortRange): Several => {
    const count = clips.length;
    const joined = count > 1 ? videoSeconds(editor, join(clips)) : 0;
    const isCombined = count > 1 && fitsOneShort(joined);
    const alone = clips.map(clip => videoSeconds(editor, { joinedAt: [], ...clip }));
    const seconds = isCombined ? joined : alone.reduce((sum, part) => sum + part, 0);
    return { count, seconds, isCombined };
  };
  const checked = new Set(selectedWaveRecs);
  return {
    current: videoSeconds(editor),
    collected: several<ShortRange>(
      manualSelections.map((range, index) => (index === activeManualIndex ? p : range)),
      joinRanges,
    ),
    checked: several(
      waveRecommendations.filter((_, index) => checked.has(index)),
      joinCards,
    ),
  };
}

const shownSeconds = (seconds: number) => `${seconds.toFixed(1)}초`;

export function keptTotalLabel({ current, collected, checked }: ClipTotals): string {
  if (collected.count) return `담은 ${collected.count}개 · 총 ${shownSeconds(collected.seconds)}`;
  if (checked.count > 1) return `선택 ${checked.count}개 · 총 ${shownSeconds(checked.seconds)}`;
  return `총 ${shownSeconds(current)}`;
}

/** What the main button makes: the scene of a ranking, the clip, all collected ranges or all ticked cards. */
export interface NextVideo extends Several {
  of: 'scene' | 'clip' | 'ranges' | 'cards';
}

export function nextVideo({ current, collected, checked }: ClipTotals, isScene: boolean): NextVideo {
  const one = { count: 1, seconds: current, isCombined: false };
  if (isScene) return { of: 'scene', ...one };
  if (collected.count > 1) return { of: 'ranges', ...collected };
  if (checked.count > 1) return { of: 'cards', ...checked };
  return { of: 'clip', ...one };
}

/** The label of the main button, which says what it makes. */
export function exportLabel(totals: ClipTotals, isScene: boolean): string {
  const { of, count, seconds, isCombined } = nextVideo(totals, isScene);
  const names = {
    scene: '이 장면 적용하고 돌아가기',
    clip: '영상 만들기',
    ranges: `담은 ${count}개 ${isCombined ? '합쳐' : '각각'} 영상 만들기`,
    cards: `선택한 ${count}개 ${isCombined ? '합쳐 영상 만들기' : '쇼츠 만들기'}`,
  };
  return `${names[of]} (총 ${shownSeconds(seconds)})`;
}
