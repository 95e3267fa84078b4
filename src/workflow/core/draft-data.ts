import { siteAddresses } from '../../bridge/sites';
import { defaultVideoTitle, watchLink } from '../../bridge/video-links';
import type { Project } from '../../model/project';
import type { WorkflowDraft } from '../../model/workflow';
import { isRecord } from '../../shared/text';
import { cleared, type DraftPatch, SHARED_FIELDS, writtenTexts } from './shared-fields';

// The rules of the draft. What changes it answers the fields to lay over it; `undefined` takes a field away.

const DEFAULT_STYLE = 'layout-dark';

const noChannel = {
  channelHandle: '',
  channelName: '',
  channelId: '',
  channelUrl: '',
  channelAccount: '',
  studioUrl: siteAddresses.studio,
  channelUserSelected: false,
} satisfies DraftPatch;

const defaults: WorkflowDraft = {
  style: DEFAULT_STYLE,
  query: '',
  url: '',
  id: '',
  title: '',
  headline: '',
  caption: '',
  platform: 'youtube',
  projectId: '',
  ...noChannel,
};

type Check = (value: unknown) => boolean;

const isText: Check = value => typeof value === 'string';
const isFlag: Check = value => typeof value === 'boolean';
const isOneOf =
  (...known: unknown[]): Check =>
  value =>
    known.includes(value);

/** What the fields must be that hold more than any text. */
const checks: Partial<Record<string, Check>> = {
  channelUserSelected: isFlag,
  showReinterpretation: isFlag,
  recommendKind: isOneOf('talk', 'music'),
  uploadLanguage: isOneOf('ko', 'en', 'ja'),
  bgm: value => isRecord(value) && isText(value.preset),
  videoScale: Number.isFinite,
  musicTargetDuration: Number.isFinite,
  musicPreRoll: Number.isFinite,
  _scriptCycle: Number.isInteger,
  _reinterpCycle: Number.isInteger,
} satisfies Partial<Record<keyof WorkflowDraft, Check>>;

/** The draft in a stored value. A field of the wrong type gives way to its default, as does a channel nobody chose. */
export function normalizeDraft(stored: unknown): WorkflowDraft {
  const fields = isRecord(stored) ? { ...stored, channelUserSelected: Boolean(stored.channelUserSelected) } : {};
  const sound = Object.entries(fields).filter(([field, value]) => (checks[field] ?? isText)(value));
  const draft: WorkflowDraft = { ...defaults, ...Object.fromEntries(sound) };
  // Earlier releases didn't note who had chosen the template, and kept it for the next video.
  draft.chosenStyle ??= draft.style;
  return { ...draft, platform: draft.platform || defaults.platform, ...(!draft.channelUserSelected && noChannel) };
}

/** Chooses a video of the site, or none with an empty id. What belonged to another video goes. */
export function withVideo(draft: WorkflowDraft, id: string, title?: string): DraftPatch {
  const isSame = id === draft.id;
  // A linked file that belongs to no video of the site keeps its title.
  if (isSame && !id && draft.projectId) return { url: '' };
  return {
    ...(!isSame && { projectId: '', ...cleared('text') }),
    ...(!isSame && draft.projectId && cleared('effect')),
    // It was chosen for what is said in the former video.
    ...(!isSame && draft.id && { outputLanguage: undefined }),
    id,
    url: id && watchLink(id),
    title: id && (title || defaultVideoTitle(id)),
  };
}

/** What the creator wrote before there was any video, for the first one. A title without a video is that of a lost file. */
export const writtenAhead = (draft: WorkflowDraft): DraftPatch =>
  draft.id || draft.projectId || draft.title ? {} : writtenTexts(draft);

/** Lets go of the original. One that belongs to no video of the site takes its title and texts along. */
export const withoutOriginal = ({ id }: WorkflowDraft): DraftPatch => ({
  projectId: '',
  ...(!id && { title: '', ...cleared('text', 'effect') }),
});

/** The title of the draft's video; empty for one of which only the id is known. */
export const knownTitle = ({ title }: WorkflowDraft) => (title.startsWith(defaultVideoTitle('')) ? '' : title);

/** The draft's original: its file project, for as long as that is one of the draft's video. */
export function linkedProject(draft: WorkflowDraft, projects: readonly Project[]): Project | undefined {
  return projects.find(
    ({ id, kind, sourceYoutubeId = '' }) => id === draft.projectId && kind === 'file' && sourceYoutubeId === draft.id,
  );
}

/** What belongs to the chosen video. The other fields are the creator's, whatever the video. */
const OF_VIDEO = [
  ...SHARED_FIELDS,
  'id',
  'url',
  'title',
  'projectId',
  'chosenStyle',
  '_scriptCycle',
  '_reinterpCycle',
] as const satisfies (keyof WorkflowDraft)[];

export const videoFields = (draft: WorkflowDraft): DraftPatch =>
  Object.fromEntries(OF_VIDEO.map(field => [field, draft[field]]));

/** Whether another window's draft shows the same video. One that shows none yet has nothing to tell apart. */
export function isOnVideoOf({ id, projectId }: WorkflowDraft, theirs: WorkflowDraft): boolean {
  return id ? id === theirs.id : !projectId || (!theirs.id && projectId === theirs.projectId);
}
