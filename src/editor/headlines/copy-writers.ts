import { isNative } from '../../bridge/plugins';
import { buildReinterpretationNote } from '../../copy/commentary';
import { buildRecommendationHeadline } from '../../copy/headline';
import type { RankingCopyScene } from '../../model/planning';
import type { CopyItem } from '../../model/recommendation';
import type { SubtitleCue } from '../../model/transcript';
import type { TranslationTarget } from '../../model/translation';
import type { DeviceTaskOptions } from '../../planning/ondevice/ondevice-runtime';
import { pause } from '../../shared/abort';
import { tellingTitle } from '../../shared/device-names';
import { cutText } from '../../shared/text';
import { copyOptions } from '../cards/card-copy';
import type { EditorState } from '../core/state';
import { tellProgress } from '../core/status-line';

// Who writes a headline or a commentary: the phone's model, the studio server, or a rule where there is neither.

export interface CopyRequest {
  /** The present headline of the part that the text is for. */
  headline: string;
  cues: SubtitleCue[];
  sourceText: string;
  /** The cards or pieces that the text is for. Two or more get one text for all. */
  items: CopyItem[];
  /** The text that is to be replaced by a different one; empty at the first request. */
  previous: string;
  cycleIndex: number;
  language: TranslationTarget;
}

export interface WrittenCopy {
  /** The headline or commentary; empty when nothing usable was found. */
  text: string;
  /** A sentence about the video that only the server adds. */
  description?: string;
}

interface CopyWriter {
  byRule(editor: EditorState, request: CopyRequest): string;
  onDevice(editor: EditorState, request: CopyRequest): Promise<string>;
  /** What the server is told the video is called. */
  title(editor: EditorState, request: CopyRequest): string;
  fromScene(scene: RankingCopyScene, request: CopyRequest): Promise<string>;
}

// What the server takes of a row
const MAX_TITLE_LENGTH = 500;
const MAX_SOURCE_LENGTH = 3000;

const headlineWriter: CopyWriter = {
  byRule(editor, { headline, sourceText, cues, items, previous, cycleIndex }) {
    const { p, waveRecKind: kind } = editor;
    const options = { ...copyOptions(editor), cues, items, previousHeadline: previous, cycleIndex, kind };
    return buildRecommendationHeadline(sourceText, tellingTitle(p.title) || headline, options);
  },
  async onDevice(editor, { headline, previous, language, ...source }) {
    const { recommendHeadlineWithOnDevice } = await import('../../planning/ondevice/ondevice-headline');
    const request = {
      ...source,
      currentHeadline: headline,
      sourceTitle: tellingTitle(editor.p.title),
      previousHeadline: previous,
    };
    return recommendHeadlineWithOnDevice(request, language, deviceOptions(editor));
  },
  title: ({ p }, { headline, previous }) =>
    (tellingTitle(p.title) || headline) + (previous && ` (직전 제목 제외: ${previous})`),
  async fromScene({ title }, { previous }) {
    const { sanitizeRecommendedHeadline } = await import('../../planning/ondevice/ondevice-headline');
    return sanitizeRecommendedHeadline(title, previous);
  },
};

const noteWriter: CopyWriter = {
  byRule(editor, { headline, sourceText, cues, items, previous, cycleIndex }) {
    const options = { ...copyOptions(editor), headline, cues, items, previousNote: previous, cycleIndex };
    return buildReinterpretationNote({ ...options, transcript: sourceText, kind: editor.waveRecKind });
  },
  async onDevice(editor, { previous, language, ...source }) {
    const { recommendCommentaryWithOnDevice } = await import('../../planning/ondevice/ondevice-headline');
    return recommendCommentaryWithOnDevice({ ...source, previousNote: previous }, language, deviceOptions(editor));
  },
  title: (_, { headline, previous }) => headline + (previous && ` (직전 문구 제외: ${previous})`),
  async fromScene({ description }, { headline }) {
    const { sanitizeRecommendedCommentary } = await import('../../planning/ondevice/ondevice-headline');
    return sanitizeRecommendedCommentary(description, headline);
  },
};

/**
 * The options for the phone's model. Its progress is told, because it may have to be downloaded first, which takes
 * minutes.
 */
function deviceOptions(editor: EditorState): DeviceTaskOptions {
  return {
    signal: editor.abort.signal,
    onProgress(progress) {
      if ('message' in progress) tellProgress(editor, progress.message);
    },
  };
}

const writers = { headline: headlineWriter, reinterpretationNote: noteWriter };

/**
 * Has a headline or commentary written. Fails only with the sentences of the phone's model. Songs are always written
 * about by rule.
 */
export async function writeCopy(
  editor: EditorState,
  field: keyof typeof writers,
  request: CopyRequest,
): Promise<WrittenCopy> {
  const writer = writers[field];
  if (editor.waveRecKind !== 'music') {
    // Fetching the writer's code takes a moment, in which the screen should say that it is at work.
    await pause(0);
    const written = isNative()
      ? { text: await writer.onDevice(editor, request) }
      : await askServer(editor, writer, request).catch(() => undefined);
    // A model can repeat itself however it is asked.
    if (written && written.text !== request.previous) return written;
  }
  return { text: writer.byRule(editor, request) };
}

/** Asks the studio server for the text; undefined when its answer can't be used. */
async function askServer(
  editor: EditorState,
  writer: CopyWriter,
  request: CopyRequest,
): Promise<WrittenCopy | undefined> {
  const { recommendRankingCopyWithServer } = await import('../../planning/server/studio-client');
  const row = {
    rank: 1,
    sourceTitle: cutText(writer.title(editor, request) || request.sourceText, MAX_TITLE_LENGTH),
    sourceText: cutText(request.sourceText, MAX_SOURCE_LENGTH),
  };
  const { signal } = editor.abort;
  const [scene] = await recommendRankingCopyWithServer([row], request.language, { signal });
  const text = scene && (await writer.fromScene(scene, request));
  return text ? { text, description: scene.description } : undefined;
}
