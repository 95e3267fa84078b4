/** Headline and commentary of one segment of a combined short. A list of them is sorted by start and counts from two entries. */
export interface SegmentCopyEntry {
  /** Position among the project's recommendations. */
  recIndex: number;
  label: string;
  /** First and last kept moment of the segment, in seconds of the source. */
  start: number;
  end: number;
  headline: string;
  reinterpretationNote: string;
  /** Absent means yes. */
  showReinterpretation?: boolean;
  _headlineRecommended?: boolean;
  /** How often another headline was asked for. */
  _headlineCycle?: number;
  _reinterpRecommended?: boolean;
  _reinterpCycle?: number;
}
