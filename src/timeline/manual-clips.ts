import { MAX_SOURCE_SECONDS } from '../bridge/media-limits';
import type { BatchClip, BatchSession } from '../model/batch-job';
import { EDITING_FIELDS } from '../model/editing-fields';
import type { ClipRange, EditingFields, ManualSelection } from '../model/ranges';
import type { TranscriptEngine, TranscriptSegment } from '../model/transcript';
import { CodedError } from '../shared/coded-error';
import { validateClip } from './clip-range';
import { shortSeconds } from './short-length';
import { overlapSeconds } from './times';

/** How many ranges can be collected at once. */
export const MAX_SELECTIONS = 10;

/** The editing fields of a project, with the cues of its range. Fails as `validateClip`, and for a cut outside the range. */
export function manualClipSelection(project: EditingFields & ClipRange, duration: number): EditingFields {
  validateClip(project, duration);
  const { start, end, cuts } = project;
  if (cuts?.some(cut => !(cut.start >= start && cut.end <= end && cut.end > cut.start))) {
    throw new Error('무음 정리 구간을 다시 확인해주세요.');
  }
  const present = EDITING_FIELDS.filter(field => project[field] !== undefined);
  const selection = Object.fromEntries(present.map(field => [field, project[field]])) as unknown as EditingFields;
  const subtitleCues = selection.subtitleCues?.filter(cue => overlapSeconds(cue, project) > 0);
  return structuredClone(subtitleCues ? { ...selection, subtitleCues } : selection);
}

/** The list with one range more. Fails with a sentence for an eleventh range and for one that is in the list. */
export function addManualSelection(list: ManualSelection[], selection: ManualSelection): ManualSelection[] {
  if (list.length >= MAX_SELECTIONS) throw new Error('한 번에 10개 구간까지 담을 수 있어요.');
  if (list.some(other => timesOf(other) === timesOf(selection))) {
    throw new Error('이미 담은 구간이에요. 다른 구간을 선택해주세요.');
  }
  return [...list, structuredClone(selection)];
}

const timesOf = ({ start, end, cuts = [] }: ClipRange) =>
  JSON.stringify([Math.round(1000 * start), Math.round(1000 * end), cuts]);

interface ManualBatchOptions {
  duration: number;
  /** The name of the source, for the titles of the job and its clips. */
  name?: string;
  sourceProjectId?: string;
  transcript?: TranscriptSegment[];
  transcriptComplete?: boolean;
  asrEngine?: TranscriptEngine;
  /** The language that is spoken in the source; "auto" when absent. */
  language?: BatchSession['aiLanguage'];
  now?: number;
  /** Makes an id: first one for each clip, then the job's. */
  id?(): string;
}

/** The job that makes 1 to 10 collected ranges into shorts. */
export function createManualBatch(selections: EditingFields[], options: ManualBatchOptions): BatchSession {
  const { duration, sourceProjectId, transcript = [], transcriptComplete, asrEngine, language = 'auto' } = options;
  const { now = Date.now(), id = () => crypto.randomUUID() } = options;
  const name = options.name || '쇼츠';
  const [first] = selections;
  if (!(duration >= 0.1 && duration <= MAX_SOURCE_SECONDS)) {
    throw new CodedError('6시간 이하 원본을 선택해주세요.', 'limit');
  }
  if (!first || selections.length > MAX_SELECTIONS) throw new CodedError('만들 구간을 1~10개 담아주세요.', 'range');
  const clips = selections.map(
    (selection, index): BatchClip => ({
      ...manualClipSelection(selection, duration),
      subtitleLanguage: 'original',
      id: id(),
      kind: 'file',
      status: 'waiting',
      title: `직접 선택 ${index + 1} · ${name}`,
      createdAt: now,
      updatedAt: now,
    }),
  );
  return {
    id: id(),
    name: `직접 선택 · ${name}`,
    duration,
    sourceProjectId,
    createdAt: now,
    connectedAt: now,
    method: 'manual',
    requestedCount: clips.length,
    requestedLength: Math.max(...clips.map(shortSeconds)),
    style: first.style,
    aiLanguage: language,
    subtitleLanguage: 'original',
    transcript,
    transcriptComplete: transcriptComplete === true,
    asrEngine,
    clips,
    production: { phase: 'planning', state: 'running', startedAt: now, updatedAt: now, error: '' },
  };
}
