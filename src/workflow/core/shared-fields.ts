import { outdatesRecommendations } from '../../copy/music-settings';
import { outputLanguage } from '../../language/language-policy';
import { type Project, SAMPLE_CAPTION } from '../../model/project';
import { captionPreset, emphasisIn, isTemplateMissing } from '../../model/templates';
import type { WorkflowDraft } from '../../model/workflow';
import { activeKind, activeMusicConfig, musicFields, withoutRecommendations } from './music-data';

// What the draft and its original both have. The draft shows and changes it; the original keeps it with its video.

export type DraftPatch = Partial<WorkflowDraft>;

/**
 * Whom each field follows when the draft goes on. A "text" is written for one video. An "effect" belongs to the original
 * that has it; without one it waits for the next. A "look" is what the next new video begins with too.
 */
const rules = {
  headline: 'text',
  caption: 'text',
  reinterpretationNote: 'text',
  showReinterpretation: 'text',
  recommendKind: 'text',
  bgm: 'effect',
  videoScale: 'effect',
  outputLanguage: 'effect',
  style: 'look',
  creatorChannelId: 'look',
  musicTargetDuration: 'look',
  musicPreRoll: 'look',
  musicPhraseStyle: 'look',
  musicCustomPhrase: 'look',
} as const satisfies Partial<Record<keyof WorkflowDraft & keyof Project, string>>;

type SharedField = keyof typeof rules;

export const SHARED_FIELDS = Object.keys(rules) as SharedField[];

const emptied: DraftPatch = { headline: '', caption: '', recommendKind: 'talk' };

/** The fields of these kinds without a value. */
export function cleared(...kinds: ('text' | 'effect')[]): DraftPatch {
  const fields = SHARED_FIELDS.filter(field => kinds.some(kind => kind === rules[field]));
  return Object.fromEntries(fields.map(field => [field, emptied[field]]));
}

/** The shared fields as a project has them. */
export function settingsOf(project: Project): DraftPatch {
  return {
    ...Object.fromEntries(SHARED_FIELDS.map(field => [field, structuredClone(project[field])])),
    headline: project.headline ?? '',
    caption: project.caption ?? '',
    outputLanguage: outputLanguage(project.outputLanguage ?? project.displayTranslation?.target),
  };
}

/** What a save has changed of the shared fields; all of them where nothing is known of the project before. */
export function changedSettings(project: Project, before?: Project): DraftPatch {
  const [settings, former] = [settingsOf(project), before && settingsOf(before)];
  const isChanged = (field: SharedField) => JSON.stringify(settings[field]) !== JSON.stringify(former?.[field]);
  return Object.fromEntries(
    SHARED_FIELDS.filter(field => !former || isChanged(field)).map(field => [field, settings[field]]),
  );
}

/**
 * The shared fields after a project has become the draft's original. `chosen` is what the creator has chosen for it while
 * the draft had none, and goes before the project's own settings; with another original linked until now, it is absent.
 */
export function linkedSettings(draft: WorkflowDraft, project: Project, chosen?: DraftPatch): DraftPatch {
  if (!isWorkedOn(project)) return chosen ? {} : cleared('text', 'effect');
  const first = SHARED_FIELDS.filter(field => chosen && field in chosen && field !== 'headline' && field !== 'caption');
  return {
    ...settingsOf(project),
    ...Object.fromEntries(first.map(field => [field, draft[field]])),
    ...(chosen && writtenTexts({ ...chosen, style: draft.style })),
  };
}

/** The texts that the creator wrote: neither an empty one nor the template's sample. */
export function writtenTexts({ style, headline, caption }: DraftPatch): DraftPatch {
  const isWritten = headline && headline !== captionPreset(style).headline;
  return { ...(isWritten && { headline }), ...(caption && { caption }) };
}

/** Whether a video has settings of its own. The language is set as soon as it has been anybody's original. */
function isWorkedOn({ outputLanguage, musicTargetDuration, recommendations, headline, caption }: Project): boolean {
  const isWritten = Boolean(headline || (caption && caption !== SAMPLE_CAPTION));
  return isWritten || Boolean(outputLanguage || musicTargetDuration || recommendations);
}

/** Whether a project would be another one with the draft's choices. A new one has none yet. */
export function hasNews(project: Project, draft: WorkflowDraft, next: Project): boolean {
  const [before, after] = [settingsOf(project), settingsOf(next)];
  const isNew = (field: SharedField) => draft[field] && JSON.stringify(before[field]) !== JSON.stringify(after[field]);
  return !isWorkedOn(project) || SHARED_FIELDS.some(isNew);
}

/**
 * The project with what the draft has chosen; what was never chosen stays as the project has it. A headline that isn't
 * the template's sample is the creator's from then on, and gives way to no recommendation.
 */
export function withDraft(project: Project, draft: WorkflowDraft): Project {
  const template = captionPreset(draft.style);
  const music = activeMusicConfig(draft, project);
  const { recommendKind, bgm, videoScale, reinterpretationNote, showReinterpretation = true } = draft;
  const headline = draft.headline || project.headline || '';
  const isWritten = headline !== (project.headline ?? '') && headline !== template.headline;
  const isCommented = reinterpretationNote && reinterpretationNote !== project.reinterpretationNote;
  // Once the settings are saved, the editor can no longer tell that its cards were made for others.
  const isOutdated = outdatesRecommendations(project, activeKind(draft, project), music);
  return {
    ...(isOutdated ? withoutRecommendations(project) : project),
    style: isTemplateMissing(draft.style) ? draft.style : template.id,
    ratio: template.layout ? '9:16' : project.ratio,
    captionEmphasisColor: emphasisIn(template, project),
    headline,
    caption: draft.caption || (project.caption === SAMPLE_CAPTION ? '' : project.caption),
    outputLanguage: outputLanguage(draft.outputLanguage ?? project.outputLanguage),
    ...musicFields(music),
    ...(isWritten && { _globalHeadlineEdited: true }),
    ...(recommendKind && { recommendKind }),
    ...(bgm && { bgm }),
    ...(videoScale && { videoScale }),
    ...(isCommented && { reinterpretationNote, showReinterpretation, reinterpretationEdited: true }),
  };
}
