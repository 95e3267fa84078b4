import type { ReviewKey } from './batch-job';
import { withoutStamp } from './export-media';
import type { TextSettings } from './look';
import type { CreatorTab } from './navigation';
import type { Project } from './project';

// The creator's calendar: channel designs, planned posts and their figures. Nothing here publishes anything.
// A day is a local date, "2026-03-01". `…At` are milliseconds since the epoch. Lengths count UTF-16 code units.

/** The stages of a post, in their order. Only the last counts as uploaded, and the creator has to confirm it. */
export const POST_STAGES = ['기획', '원본 준비', '편집', '검수', '게시'] as const;

type PostStage = (typeof POST_STAGES)[number];

/** The points that are checked before a post or a batch clip is published, in the order of the screen. */
export const REVIEW_KEYS: readonly ReviewKey[] = ['message', 'context', 'captions', 'audio', 'playback'];

/** The one stored document. A record that is saved moves to the end of its list; none is ever deleted. */
export interface CreatorData {
  version: 1;
  channels: CreatorChannel[];
  posts: CreatorPost[];
  metrics: CreatorMetric[];
}

/** The look of one channel that the creator publishes to. */
export interface CreatorChannel {
  id: string;
  /** The name has 1 to 80 characters. */
  name: string;
  platform: 'youtube' | 'instagram' | 'facebook' | 'other';
  /** The id of the template, which may no longer exist. */
  style: string;
  textStyle: TextSettings;
  /** The colour of emphasised words in captions, as "#rrggbb". */
  emphasisColor: string;
  updatedAt: number;
  createdAt: number;
  /** The time of archiving; 0 while the channel is in use. */
  archivedAt: number;
}

/** A planned or published post. */
export interface CreatorPost {
  id: string;
  /** The title has 1 to 160 characters. */
  title: string;
  day: string;
  /** The time of day, "18:00"; empty when none is fixed. */
  time: string;
  stage: PostStage;
  /** The id of a `CreatorChannel`, or empty. */
  channelId: string;
  /** The name of the series, at most 120 characters; empty for a single post. */
  series: string;
  /** The number of the episode in its series, a whole number from 0. */
  order: number;
  media: CreatorMediaRef | null;
  /** The notes have at most 1,000 characters. */
  notes: string;
  checks: Record<ReviewKey, boolean>;
  createdAt: number;
  updatedAt: number;
  /** The time at which the post reached the last stage; null at every other stage. */
  publishedAt: number | null;
  /** The time of archiving; 0 while the post is in the calendar. */
  archivedAt: number;
}

/** The link from a post to a finished video. */
export interface CreatorMediaRef {
  /** The kind says what `id` names: a batch clip, a saved video, or an output that was handed to the calendar. */
  kind: 'batch' | 'export' | 'workflow';
  id: string;
  /** The job of a batch clip; empty for the other kinds. */
  batchId: string;
  /** The name of the file, as shown. */
  name: string;
  /** The project that the video was made from, or empty. */
  projectId: string;
  /** The `createdAt` of the batch clip's output that was linked; 0 when any will do. */
  revision: number;
  /** The id of the saved copy of an output, if it had one when it was handed to the calendar, or has been saved since. */
  exportId?: string;
  /** The size in bytes of such an output, by which a copy that was saved later is told from others of its name. */
  size?: number;
}

/** Figures of one post, copied from the platform by hand. Null means "not recorded"; 0 is a value. */
export interface CreatorMetric {
  id: string;
  postId: string;
  /** The length of the video, 0.1 to 3,600. */
  lengthSeconds: number | null;
  /** The hours between publishing and reading the figures, 0 to 87,600. */
  elapsedHours: number;
  views: number | null;
  engagedViews: number | null;
  /** The percentage of viewers who kept watching after the start. */
  stayed: number | null;
  /** The average percentage of the video that was viewed; repeats take it above 100. */
  viewed: number | null;
  /** The average time of viewing. */
  averageSeconds: number | null;
  /** The creator's observations, at most 1,000 characters. */
  comment: string;
  /** The one thing to change next time, at most 1,000 characters. */
  nextExperiment: string;
  recordedAt: number;
}

/** The numbers of posts that aren't archived. */
export interface UploadSummary {
  total: number;
  pending: number;
  uploaded: number;
}

/** A batch job whose clips are to be planned as a series. */
export interface SeriesRequest {
  batchId: string;
  /** Going back from the calendar reopens the results of this job. */
  fromBatchId: string;
}

/** Where the creator page opens, and what it fills in. */
export interface CreatorSeed extends Partial<SeriesRequest> {
  /** The tab to show; "calendar" when absent. */
  tab?: CreatorTab;
  /** The day to select, which also fixes the month; today when absent. */
  day?: string;
  /** The posts to show; "all" when absent. */
  uploadFilter?: 'all' | 'pending' | 'uploaded';
  /** The id of the post that the form opens on. */
  editPost?: string;
  /** The finished video that a new post links to. Its headline is the post's title where its file's name tells nothing. */
  media?: Pick<CreatorMediaRef, 'kind' | 'id' | 'name'> & Partial<CreatorMediaRef> & { headline?: string };
}

type AnyPost = CreatorPost | null | undefined;

/** Whether a post is in the calendar: there, and not archived. */
export const isActivePost = (post: AnyPost): post is CreatorPost => Boolean(post && !post.archivedAt);

export function isUploadedPost(post: AnyPost): boolean {
  return isActivePost(post) && post.stage === '게시';
}

export type UploadStatus = 'pending' | 'uploaded';

export function postUploadStatus(post: AnyPost): UploadStatus {
  return isUploadedPost(post) ? 'uploaded' : 'pending';
}

export function summarizeUploadPosts(posts: readonly AnyPost[] = []): UploadSummary {
  const total = posts.filter(isActivePost).length;
  const uploaded = posts.filter(isUploadedPost).length;
  return { total, pending: total - uploaded, uploaded };
}

/** A copy of the project in the look of a channel. Fails with a sentence for a channel that is gone or archived. */
export function applyChannelDesign(project: Project, channel: CreatorChannel | undefined): Project {
  if (!channel || channel.archivedAt) throw new Error('사용할 채널 설정을 확인해주세요.');
  return {
    ...project,
    style: channel.style,
    textStyle: structuredClone(channel.textStyle),
    captionEmphasisColor: channel.emphasisColor,
    channelName: channel.name,
    creatorChannelId: channel.id,
  };
}

/** A new project in the look of a channel, if there is one. A template that the creator chose goes before the channel's. */
export function applyNewProjectChannel(project: Project, channel: CreatorChannel | undefined, style?: string): Project {
  return channel ? applyChannelDesign(project, { ...channel, style: style || channel.style }) : project;
}

/** A file's name without the time that a save to the device puts before it. */
const plainName = (name = '') => withoutStamp(name).trim();

/** The id of the saved video that a link names; nothing for a link that doesn't know it. */
export const savedIdOf = ({ kind, id, exportId }: Pick<CreatorMediaRef, 'kind' | 'id' | 'exportId'>) =>
  kind === 'export' ? id : exportId;

/**
 * The post that is linked to a saved video: by the video's id, else, where the link doesn't know that, by its name and
 * size. Two shorts of one source may share their name.
 */
export function findCalendarPostForExport(
  posts: readonly AnyPost[],
  { id, name, size }: { id?: string; name?: string; size?: number },
): CreatorPost | null {
  if (!id) return null;
  const linked = (isSame: (media: CreatorMediaRef) => boolean) =>
    posts.filter(isActivePost).find(({ media }) => media && isSame(media));
  const file = plainName(name);
  const isNamesake = (media: CreatorMediaRef) =>
    file !== '' && !savedIdOf(media) && plainName(media.name) === file && (media.size ?? size) === size;
  return linked(media => String(savedIdOf(media)) === String(id)) ?? linked(isNamesake) ?? null;
}
