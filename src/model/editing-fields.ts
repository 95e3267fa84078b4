import type { EditingFields } from './ranges';

/**
 * What belongs to one range of a source, in the order in which it is copied. "shown": the finished file depends on it,
 * and is stale once it changes. "noted": it only tells how the rest came to be.
 */
const editingFields: Record<keyof EditingFields, 'shown' | 'noted'> = {
  recommendKind: 'noted',
  dubbing: 'shown',
  bgm: 'shown',
  start: 'shown',
  end: 'shown',
  cuts: 'shown',
  // What changes it changes the cuts as well.
  joinedAt: 'noted',
  blurBoxes: 'shown',
  headline: 'shown',
  caption: 'shown',
  channelName: 'shown',
  style: 'shown',
  ratio: 'shown',
  fit: 'shown',
  videoScale: 'shown',
  textStyle: 'shown',
  subtitleCues: 'shown',
  autoSubtitles: 'shown',
  hideSubtitles: 'shown',
  captionReplaced: 'noted',
  captionEmphasis: 'shown',
  captionEmphasisColor: 'shown',
  captionKeywords: 'shown',
  subtitleLanguage: 'shown',
  captionKo: 'shown',
  captionKoSource: 'shown',
  captionKoVersion: 'shown',
  outputLanguage: 'shown',
  displayTranslation: 'shown',
  clockMode: 'shown',
  showCenterClock: 'shown',
  showSegmentLevel: 'shown',
  segmentLevelStyle: 'shown',
  segmentLevelCustom: 'shown',
  showReinterpretation: 'shown',
  reinterpretationNote: 'shown',
  reinterpretationEdited: 'noted',
  segmentCopy: 'shown',
  segmentCopyMode: 'shown',
};

/** A range that lacks one of these fields has none of it. */
export const EDITING_FIELDS = Object.keys(editingFields) as readonly (keyof EditingFields)[];

export const SHOWN_FIELDS = EDITING_FIELDS.filter(field => editingFields[field] === 'shown');
