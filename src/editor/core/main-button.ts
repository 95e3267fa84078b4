import { keptSeconds } from '../../timeline/kept-time';
import { fitsOneShort } from '../../timeline/times';
import type { EditorState } from './state';

// What the main button would make, and the labels that say so.

/** Seconds that would be played: by the current range, by the collected ranges, and by the ticked cards. */
interface ClipTotals {
  current: number;
  /** The collected ranges, from which one or several videos would be made. */
  collected: { count: number; seconds: number };
  checked: { count: number; seconds: number };
}

export function clipTotals(editor: EditorState): ClipTotals {
  const { p, manualSelections, activeManualIndex, selectedWaveRecs, waveRecommendations } = editor;
  const sum = (seconds: number[]) => ({
    count: seconds.length,
    seconds: seconds.reduce((total, part) => total + part, 0),
  });
  const current = keptSeconds(p);
  const checked = new Set(selectedWaveRecs);
  return {
    current,
    collected: sum(
      manualSelections.map((range, index) => (index === activeManualIndex ? current : keptSeconds(range))),
    ),
    checked: sum(waveRecommendations.filter((_, index) => checked.has(index)).map(keptSeconds)),
  };
}

const shownSeconds = (seconds: number) => `${seconds.toFixed(1)}초`;

export function keptTotalLabel({ current, collected, checked }: ClipTotals): string {
  if (collected.count) return `담은 ${collected.count}개 · 총 ${shownSeconds(collected.seconds)}`;
  if (checked.count > 1) return `선택 ${checked.count}개 · 총 ${shownSeconds(checked.seconds)}`;
  return `총 ${shownSeconds(current)}`;
}

/** What the main button makes: the scene of a ranking, the clip, all collected ranges or all ticked cards. */
export interface NextVideo {
  of: 'scene' | 'clip' | 'ranges' | 'cards';
  count: number;
  seconds: number;
  /** Several become one short, because they fit into a minute. */
  isCombined: boolean;
}

export function nextVideo({ current, collected, checked }: ClipTotals, isScene: boolean): NextVideo {
  const next = (of: NextVideo['of'], { count, seconds }: ClipTotals['checked']): NextVideo => ({
    of,
    count,
    seconds,
    isCombined: count > 1 && fitsOneShort(seconds),
  });
  if (isScene) return next('scene', { count: 1, seconds: current });
  if (collected.count > 1) return next('ranges', collected);
  if (checked.count > 1) return next('cards', checked);
  return next('clip', { count: 1, seconds: current });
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
