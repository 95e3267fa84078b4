import { defaultVideoTitle, youtubeVideoId } from '../../bridge/video-links';
import type { SourceBookmark, SourceDisplayPolicy, SourceExclusion } from '../../model/sources';
import { cutText } from '../../shared/text';

const MAX_TITLE = 500;

/** A record that names a video by its `id` or, without one, by its `url`. Its other fields go into the saved link. */
export type SourceCandidate = Partial<SourceBookmark>;

export type NamedCandidate = SourceCandidate & Pick<SourceBookmark, 'id' | 'title'>;

export interface ImportPlan {
  added: NamedCandidate[];
  /** The number of videos that are saved, were imported before, or are excluded. */
  skipped: number;
  /** The number of candidates whose video came earlier in the same list. */
  duplicate: number;
}

/** The title that a link is stored under: never empty, and at most 500 code units. */
export const sourceTitle = (id: string, title = ''): string => cutText(title, MAX_TITLE) || defaultVideoTitle(id);

/** A copy of the record with its bare video id and its stored title; nothing when it names no video. */
export function namedCandidate(candidate: SourceCandidate): NamedCandidate | undefined {
  const id = youtubeVideoId(candidate.id || candidate.url);
  return id ? { ...candidate, id, title: sourceTitle(id, candidate.title ?? '') } : undefined;
}

type Identified = readonly { id: string }[];

/** Decides which candidates an import adds. `legacyIds` are the videos of the link projects. */
export function planSourceImport(
  candidates: readonly SourceCandidate[],
  bookmarks: Identified = [],
  exclusions: Identified = [],
  legacyIds: readonly string[] = [],
): ImportPlan {
  const known = new Set([...bookmarks, ...exclusions].map(({ id }) => id).concat(legacyIds));
  const met = new Set<string>();
  const plan: ImportPlan = { added: [], skipped: 0, duplicate: 0 };
  for (const item of candidates.map(namedCandidate)) {
    if (!item) continue;
    if (met.has(item.id)) plan.duplicate += 1;
    else if (known.has(item.id)) plan.skipped += 1;
    else plan.added.push(item);
    met.add(item.id);
  }
  return plan;
}

export function sourceDisplayPolicy(
  bookmarks: Identified = [],
  exclusions: readonly Pick<SourceExclusion, 'id' | 'reason'>[] = [],
): SourceDisplayPolicy {
  return {
    saved: new Set(bookmarks.map(({ id }) => id)),
    hidden: new Set(exclusions.filter(({ reason }) => reason === 'manual').map(({ id }) => id)),
  };
}
