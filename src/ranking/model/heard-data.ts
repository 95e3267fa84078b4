import type { TimeSpan } from '../../model/ranges';
import { isTypedCue, type SourceLanguage, type TranscriptSegment } from '../../model/transcript';
import { parseJson } from '../../shared/settings';
import { normalizeWordTranscript } from '../../speech/transcript/ai-highlights-data';
import { withOlderLines } from '../../timeline/kept-time';
import type { RankingRow, SceneEdit } from './project-data';
import { ownScene, rankingSceneCuts } from './scene-edit-data';
import { isRankingSoundCue, RANKING_SPEECH_ENGINE, rankingSpeechKey } from './speech-data';

// An edited scene keeps its own subtitles. Where it was made longer since they were recognised, nobody has listened yet.

/** Seconds of a part that is too short for a word. */
const NO_WORD = 0.3;

/** The language in which an edited scene is listened to: that of the ranking, unless its editor has heard another. */
export const sceneLanguage = (row: RankingRow, language: SourceLanguage): SourceLanguage =>
  ownScene(row)?.asrRange?.language ?? language;

/** What production has listened to of the row's video in a language; nothing when it hasn't. */
function heardParts({ speechCache, sourceId }: RankingRow, language: SourceLanguage): TimeSpan[] | undefined {
  const key = parseJson(speechCache?.key ?? '');
  if (!speechCache || !Array.isArray(key)) return undefined;
  const [source, start, end, spoken, engine] = key;
  if (source !== sourceId || spoken !== language || engine !== RANKING_SPEECH_ENGINE) return undefined;
  const { heard, complete, processedUntil } = speechCache;
  return heard ?? [{ start: Number(start), end: complete ? Number(end) : processedUntil }];
}

/** Whether the scene shows what is said, or would if anything had been said in it. */
function showsSpeech({ speechEmpty }: RankingRow, scene: SceneEdit): boolean {
  if (scene.hideSubtitles) return false;
  return Boolean(scene.autoSubtitles || (speechEmpty && !scene.subtitleCues?.length && !scene.caption));
}

/** The parts that an edited scene plays with subtitles by speech, and that nobody has listened to. */
export function unheardParts(row: RankingRow, language: SourceLanguage): TimeSpan[] {
  const scene = ownScene(row);
  const heard = [heardParts(row, language), scene?.asrRange].flatMap(part => part ?? []);
  if (!scene || !heard.length || !showsSpeech(row, scene)) return [];
  // Lines may also come with a range that was recommended in the editor.
  const recognised = [scene.subtitleCues, scene.asrSubtitleCues].flatMap(lines => lines ?? []).filter(isRecognised);
  return heard
    .reduce<TimeSpan[]>((parts, done) => parts.flatMap(part => partsOutside(part, done)), rankingSceneCuts(row))
    .map(({ start, end }) => {
      const inside = recognised.filter(line => start <= line.start && line.start < end);
      return { start: Math.max(start, ...inside.map(line => line.end)), end };
    })
    .filter(({ start, end }) => end - start >= NO_WORD);
}

const isRecognised = (line: Parameters<typeof isTypedCue>[0]) => !isTypedCue(line);

const partsOutside = ({ start, end }: TimeSpan, done: TimeSpan): TimeSpan[] =>
  [
    { start, end: Math.min(end, done.start) },
    { start: Math.max(start, done.end), end },
  ].filter(part => part.end > part.start);

/**
 * What changes in the row when a part was listened to: its scene gets the lines that begin there. Those that it has stay,
 * as the creator has left them.
 */
export function withHeardPart(
  row: RankingRow,
  part: TimeSpan,
  segments: readonly TranscriptSegment[],
  language: SourceLanguage,
): Partial<RankingRow> {
  const { speechCache, sceneEdit } = row;
  if (!sceneEdit) return {};
  const heard = heardParts(row, language);
  const words = segments
    .flatMap(({ words = [] }) => words)
    .filter(({ start }) => part.start <= start && start < part.end);
  const said = normalizeWordTranscript(
    words.map(({ text, start, end }) => ({ text, timestamp: [start, end] })),
    part.end,
  );
  const lines = said.filter(({ text }) => !isRankingSoundCue(text));
  const joined = <Line extends TimeSpan>(known: readonly Line[] = [], more: readonly Line[]) =>
    withOlderLines(known, structuredClone(more)).sort((a, b) => a.start - b.start);

  const subtitleCues = joined(sceneEdit.subtitleCues, lines);
  return {
    sceneEdit: lines.length
      ? { ...sceneEdit, subtitleCues, asrSubtitleCues: joined(sceneEdit.asrSubtitleCues, lines), autoSubtitles: true }
      : sceneEdit,
    spokenCues: structuredClone(subtitleCues),
    speechEmpty: !subtitleCues.length,
    speechCache: {
      key: rankingSpeechKey(row, language),
      language,
      engine: RANKING_SPEECH_ENGINE,
      segments: joined(heard && speechCache?.segments, said),
      complete: true,
      processedUntil: row.end,
      heard: [...(heard ?? []), part],
    },
  };
}
