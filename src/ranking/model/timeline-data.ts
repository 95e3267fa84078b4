import { totalSeconds } from '../../timeline/kept-time';
import { clamp } from '../../timeline/times';
import { trimTime } from '../../timeline/trim-range';
import { rankCardSettings } from './cards-data';
import { playingRows, type RankingProject, type RankingRow } from './project-data';
import { rankingSceneCuts } from './scene-edit-data';

interface Segment {
  row: RankingRow;
  /** Seconds that the segment lasts. */
  duration: number;
  /** Seconds of the finished video before the segment. */
  offset: number;
}

interface CardSegment extends Segment {
  kind: 'card';
}

/** One cut of a row's scene. */
interface SceneSegment extends Segment {
  kind: 'scene';
  sourceStart: number;
  sourceEnd: number;
  /** Seconds of the row's scene before this cut. */
  sceneOffset: number;
  /** Seconds of the row's whole scene. */
  sceneDuration: number;
}

export type RankingSegment = CardSegment | SceneSegment;

/** A segment with its position in the timeline, and the seconds into it. */
type RankingMoment = RankingSegment & { index: number; local: number };

/** Seconds that the row keeps. A linked row keeps its range before it has a source. */
export function rankingDuration(row: RankingRow): number {
  return totalSeconds(rankingSceneCuts(row));
}

/** The rows with a source, in the order in which they play. */
export function rankingSequence(project: RankingProject): RankingRow[] {
  const rows = playingRows(project);
  if (project.order === 'ascending') return rows;
  if (project.order !== 'custom') return rows.reverse();
  const place = ({ id, rank }: RankingRow) =>
    project.sequence.includes(id) ? project.sequence.indexOf(id) : 100 + rank;
  return rows.sort((a, b) => place(a) - place(b));
}

/** Plays a row one place earlier (-1) or later (1). Answers the project itself when that is impossible. */
export function rankingMove(project: RankingProject, rowId: string, direction: number): RankingProject {
  const sequence = rankingSequence(project).map(({ id }) => id);
  const from = sequence.indexOf(rowId);
  const neighbour = sequence[from + direction];
  if (from < 0 || neighbour === undefined) return project;
  sequence[from] = neighbour;
  sequence[from + direction] = rowId;
  return { ...project, order: 'custom', sequence };
}

/** The cards and cuts of the finished video, one after another. */
export function rankingTimeline(project: RankingProject): RankingSegment[] {
  const { enabled, placement, duration } = rankCardSettings(project);
  const segments = rankingSequence(project).flatMap((row): RankingSegment[] => {
    const scenes = sceneSegments(row);
    if (!enabled) return scenes;
    const card: CardSegment = { kind: 'card', row, duration, offset: 0 };
    return placement === 'before' ? [card, ...scenes] : [...scenes, card];
  });
  let offset = 0;
  for (const segment of segments) {
    segment.offset = offset;
    offset += segment.duration;
  }
  return segments;
}

function sceneSegments(row: RankingRow): SceneSegment[] {
  const cuts = rankingSceneCuts(row);
  return cuts.map(({ start, end }, index) => ({
    kind: 'scene',
    row,
    duration: end - start,
    offset: 0,
    sourceStart: start,
    sourceEnd: end,
    sceneOffset: totalSeconds(cuts.slice(0, index)),
    sceneDuration: totalSeconds(cuts),
  }));
}

/** Seconds by which a time may lie before a segment and still mean that one: sliders and buttons hold rounded times. */
const ROUNDING = 0.01;

/** The place of the segment that plays at this second of the finished video; beyond its end that of the last. */
export function segmentAtTime(timeline: readonly RankingSegment[], time: number): number {
  const index = timeline.findIndex(({ offset, duration }) => time < offset + duration - ROUNDING);
  return index < 0 ? Math.max(0, timeline.length - 1) : index;
}

/** What shows at this second of the finished video; nothing for one without segments. */
export function rankingAtTime(project: RankingProject, time: number): RankingMoment | undefined {
  const timeline = rankingTimeline(project);
  const index = segmentAtTime(timeline, time);
  const segment = timeline[index];
  return segment && { ...segment, index, local: clamp(time - segment.offset, 0, segment.duration) };
}

/** The second of the row's source that belongs to a moment of the segment. A card counts from the row's start. */
export function segmentSourceTime(segment: RankingSegment, local: number): number {
  return (segment.kind === 'scene' ? segment.sourceStart : segment.row.start) + local;
}

/** Seconds as "1:15.3". */
export const rankingTime = (seconds = 0): string => trimTime(seconds);
