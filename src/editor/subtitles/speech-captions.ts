import { sourceLanguage } from '../../language/language-policy';
import type { TimeSpan } from '../../model/ranges';
import type { SubtitleCue, TranscriptSegment } from '../../model/transcript';
import { bridgeSubtitleCueGaps } from '../../recommend/waveform-recommendations';
import { isAbort } from '../../shared/abort';
import { messageOf } from '../../shared/text';
import { subtitleCues } from '../../speech/transcript/ai-highlights-data';
import { linesHeard } from '../../timeline/kept-time';
import { clamp } from '../../timeline/times';
import { setCorrectedLines } from '../cards/apply-card';
import { hasOwnHeadline, takeHeadline } from '../cards/card-clip';
import { ensureAllWaveRecCopies } from '../cards/card-copy';
import { loneCard } from '../cards/card-list';
import { isAtWork } from '../core/busy';
import { repaint } from '../core/changed';
import type { EditorClick, EditorState } from '../core/state';

/** Seconds from a range's end in which a line is a mere syllable of the sentence that the end cuts off. */
const CUT_OFF = 0.2;

/** The buttons that make subtitles from what is said in the range, recognised on the device. */
export const speechCaptionClicks: EditorClick[] = [
  { attribute: 'data-edit', word: 'stop-caption-asr', run: editor => editor.captionController?.abort() },
  { attribute: 'data-edit', word: 'caption-asr', run: editor => recogniseRange(editor) },
];

/**
 * Recognises the speech of the range. Meanwhile the creator may go on with everything but the range; the project
 * changes only when all has gone well.
 */
async function recogniseRange(editor: EditorState): Promise<void> {
  const { p, abort } = editor;
  if (isAtWork(editor, '다시 눌러주세요.')) return;
  if (!editor.ready) {
    editor.toast('영상이 준비될 때까지 잠시 기다려주세요.');
    return;
  }
  p.aiLanguage = sourceLanguage(editor.find<HTMLSelectElement>('#edit-asr-language')?.value);
  editor.captionStatus = '폰에서 음성을 읽는 중…';
  editor.analyzing = true;
  editor.captionController = new AbortController();
  editor.video?.pause();
  repaint(editor);
  let notice = 'Whisper 단어 시간표와 색상 강조를 적용했어요.';
  try {
    await writeSubtitles(editor, editor.captionController.signal);
    editor.captionStatus = 'Whisper 단어 시간표 사용 중';
  } catch (error) {
    notice = isAbort(error) ? '음성 자막 분석을 중지했어요.' : messageOf(error, '음성 자막을 만들지 못했어요.');
    editor.captionStatus = notice;
  }
  editor.analyzing = false;
  if (abort.signal.aborted) return;
  editor.toast(notice);
  repaint(editor);
  editor.storeSoon();
}

async function writeSubtitles(editor: EditorState, signal: AbortSignal): Promise<void> {
  const { p, duration } = editor;
  const range = { start: p.start, end: p.end };
  const language = sourceLanguage(p.aiLanguage);
  const { findAiHighlights } = await import('../../speech/recognition/ai-highlights');
  const { segments, engine } = await findAiHighlights(await editor.readSource(), {
    duration,
    range,
    language,
    transcriptOnly: true,
    signal,
    onProgress: ({ message }) => showStatus(editor, message),
  });
  if (editor.abort.signal.aborted) return;
  if (p.start !== range.start || p.end !== range.end) {
    throw new Error('선택 구간이 바뀌었어요. 자막 만들기를 다시 눌러주세요.');
  }
  const limit = range.end < duration ? range.end - CUT_OFF : range.end;
  const linesOf = (heard: TranscriptSegment[]) => subtitleCues(heard).filter(({ start }) => start < limit);
  const own = linesHeard(p.subtitleCues ?? [], [range]).filter(isCorrected);
  const lines = linesOf(segments).length ? [...own, ...linesOf(heardBeside(segments, own))] : [];
  const cues = bridgeSubtitleCueGaps(lines, { clipStart: range.start, clipEnd: range.end });
  const [first] = cues;
  if (!first) throw new Error('선택 구간에서 말소리를 찾지 못했어요.');
  setCorrectedLines(editor, cues, { autoSubtitles: true });
  p.subtitleLanguage = 'original';
  p.captionEmphasis = 'spoken';
  p.asrEngine = engine;
  p.asrRange = { start: range.start, end: limit, language };
  takeHeadlineOfCard(editor);
  // A line that stays can have begun before the range.
  editor.seekStage(clamp(first.start + 0.05, range.start, range.end));
}

/** Whether the creator has typed, added or hidden a line: recognising once more would bring back what was wrong. */
const isCorrected = ({ correctionSource, spellingCorrected, hidden }: SubtitleCue) =>
  Boolean(correctionSource || spellingCorrected || hidden);

/** What is heard beside the lines, divided where one of them is. A word belongs to the line that is on in its middle. */
function heardBeside(segments: TranscriptSegment[], lines: readonly SubtitleCue[]): TranscriptSegment[] {
  const middle = ({ start, end }: TimeSpan) => (start + end) / 2;
  const isTaken = (part: TimeSpan) => lines.some(({ start, end }) => start <= middle(part) && middle(part) < end);
  const placeOf = (part: TimeSpan) => lines.filter(({ start }) => start <= middle(part)).length;
  return segments.flatMap(segment => {
    const { words } = segment;
    if (!words?.length) return isTaken(segment) ? [] : segment;
    const free = words.filter(word => !isTaken(word));
    return [...new Set(free.map(placeOf))].map(place => ({
      ...segment,
      words: free.filter(word => placeOf(word) === place),
    }));
  });
}

/** Gives the clip the headline that its card gets from the new lines. One that the creator has given the clip stays. */
function takeHeadlineOfCard(editor: EditorState): void {
  const { p, waveRecommendations: cards } = editor;
  const card = cards[loneCard(editor)];
  // The range may have been moved out of the card on which the creator wrote the headline.
  const others = cards.filter(other => other === card || !other.headlineEdited);
  const isOwn = hasOwnHeadline(p, others);
  ensureAllWaveRecCopies(editor);
  if (!card || isOwn) return;
  takeHeadline(p, card, cards);
  // Written before the headline, the commentary would say the same.
  editor.syncAutoReinterpretation();
}

function showStatus(editor: EditorState, message: string): void {
  editor.captionStatus = message;
  const line = editor.find('#caption-asr-status');
  if (line) line.textContent = message;
}
