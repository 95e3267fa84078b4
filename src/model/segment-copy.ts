/** Headline and commentary of one segment of a combined short. A list of them is sorted by start and counts from two entries. */
export interface SegmentCopyEntry {
  /** The segment's position among the project's recommendations. */
  recIndex: number;
  label: string;
  /** The first kept moment of the segment, in seconds of the source. */
  start: number;
  /** The last kept moment of the segment, in seconds of the source. */
  end: number;
  headline: string;
  reinterpretationNote: string;
  /** Whether the commentary shows; absent means yes. */
  showReinterpretation?: boolean;
  _headlineRecommended?: boolean;
  /** How often another headline was asked for. */
  _headlineCycle?: number;
  _reinterpRecommended?: boolean;
  _reinterpCycle?: number;
}
