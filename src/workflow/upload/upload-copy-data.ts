import { titleOfVideoFile } from '../../model/export-media';
import type { UploadCopy, UploadCopySource } from '../../model/planning';
import type { Project } from '../../model/project';
import type { TimedText, TranslationTarget } from '../../model/translation';
import type { WorkflowDraft } from '../../model/workflow';
import { stripAiPrefix, UPLOAD_LANGUAGE_NAMES, validateUploadCopy } from '../../planning/contracts/upload-copy-check';
import { tellingTitle } from '../../shared/device-names';
import { type DurableSetting, durableSetting } from '../../shared/durable-setting';
import { settingKeys } from '../../shared/settings';
import { cutText, isRecord, oneLine } from '../../shared/text';
import { linesHeard, playedSeconds } from '../../timeline/kept-time';
import { isSameChannel } from '../channels/connected-channels';
import type { ConnectedChannel } from '../channels/presets';

// The title and description of an upload: what they are written from, for whom, and how they are kept.

/** The most UTF-16 code units of each text. */
export const COPY_LIMITS: Record<keyof UploadCopy, number> = { title: 100, description: 5000 };

const LONGEST_CLIP = 600;

// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is taken out.
const compact = (text = '') => oneLine(text.replace(/[\u0000-\u001f<>]/g, ' '));

/** What a writer is told of a short: its subject, and its lines at the seconds at which it plays them. */
export function uploadCopySource(project: Partial<Project>, name: string): UploadCopySource {
  const telling = (text?: string) => tellingTitle(titleOfVideoFile(compact(text)));
  const subject = [project.headline, project.title, name].map(telling).find(Boolean) ?? '';
  let length = 0;
  const fits = ({ text }: TimedText) => {
    length += text.length;
    return length <= 12_000;
  };
  return { headline: cutText(stripAiPrefix(subject), 160) || '나의 쇼츠', segments: segmentsOf(project).filter(fits) };
}

const finiteOr = (fallback: number, value: unknown) => (Number.isFinite(value) ? Number(value) : fallback);

function segmentsOf({ subtitleCues = [], cuts, caption, ...range }: Partial<Project>): TimedText[] {
  const start = finiteOr(0, range.start);
  const end = finiteOr(LONGEST_CLIP, range.end);
  const played = (time: number) => playedSeconds({ start, cuts }, Math.min(time, end));
  const timed = subtitleCues.filter(cue => Number.isFinite(cue.start) && Number.isFinite(cue.end));
  const segments = (cuts?.length ? linesHeard(timed, cuts) : timed)
    .map(cue => ({ start: played(cue.start), end: played(cue.end), text: cutText(compact(cue.text), 2000) }))
    .filter(segment => segment.text && segment.end > segment.start)
    .slice(0, 200);
  const text = cutText(compact(caption), 2000);
  if (segments.length || !text) return segments;
  return [{ start: 0, end: Math.max(0.1, Math.min(LONGEST_CLIP, played(end))), text }];
}

/** The audience for which a copy is written. */
export interface UploadCopyTarget {
  language: TranslationTarget;
  /** The Korean name of the language. */
  label: string;
  /** Platform, channel and language as one text: each has a copy of its own. */
  scope: string;
}

export function uploadCopyTarget(draft: WorkflowDraft, channels: readonly ConnectedChannel[]): UploadCopyTarget {
  const platform = draft.platform || 'youtube';
  const social = platform === 'instagram' ? draft.instagramHandle : draft.facebookHandle;
  const handle = (platform === 'youtube' ? draft.channelHandle : social) ?? '';
  const isChosen = (channel: ConnectedChannel) => isSameChannel({ handle, channelId: draft.channelId }, channel);
  const channel = platform === 'youtube' ? channels.find(isChosen) : undefined;
  const language = draft.uploadLanguage ?? channel?.language ?? 'ko';
  return {
    language,
    label: UPLOAD_LANGUAGE_NAMES[language],
    scope: JSON.stringify([platform, channel?.channelId || handle, language]),
  };
}

export interface StoredCopy extends UploadCopy {
  /** Who wrote it: "manual" for the creator, a model's name, "legacy" where that wasn't noted; empty without a copy. */
  engine: string;
}

const STORE = 'kovimbra-upload-copy-v1:';

/** The place of the copy with this key. */
export function storedUploadCopy(key: string): DurableSetting<StoredCopy> {
  return durableSetting(STORE + key, {
    empty: { title: '', description: '', engine: '' },
    read(stored) {
      const { title, description, engine } = isRecord(stored) ? stored : {};
      if (typeof title !== 'string' || typeof description !== 'string') return undefined;
      return {
        title: cutText(title, COPY_LIMITS.title),
        description: cutText(description, COPY_LIMITS.description),
        engine: (typeof engine === 'string' && engine) || 'legacy',
      };
    },
  });
}

/** The keys of a video's copies, one for each audience. `video` is what they begin with. */
export const copyKeys = (video: string) => settingKeys(`${STORE}${video}:`).map(key => key.slice(STORE.length));

/** Whether the creator has typed a copy. */
export const isTypedCopy = ({ engine, title, description }: StoredCopy): boolean =>
  engine === 'manual' && (title + description).trim() !== '';

/** Stores the copies of a video, or those that are wanted, under the beginning of another key too. */
export function copyUploadCopies(from: string, to: string, isWanted = (_: StoredCopy) => true): void {
  for (const key of copyKeys(from)) {
    const copy = storedUploadCopy(key).read();
    if (isWanted(copy)) void storedUploadCopy(to + key.slice(from.length)).change(() => copy);
  }
}

/** What the creator has typed for a video in the target's language, whichever channel that was for. */
export function typedUploadCopy(video: string, { language }: UploadCopyTarget): StoredCopy | undefined {
  return copyKeys(video)
    .filter(key => key.endsWith(`,${JSON.stringify(language)}]`))
    .map(key => storedUploadCopy(key).read())
    .find(isTypedCopy);
}

/** Takes a written copy, unless the creator has edited the texts since `revision`. An invalid copy fails either way. */
export function acceptGeneratedCopy(
  state: { copy: UploadCopy; revision: number },
  revision: number,
  result: unknown,
): boolean {
  const copy = validateUploadCopy(result);
  if (state.revision !== revision) return false;
  Object.assign(state, { copy, revision: revision + 1 });
  return true;
}
