import { expect, test, vi } from 'vitest';
import { captionAtTime } from '../../language/captions';
import type { Project } from '../../model/project';
import type { EditingFields } from '../../model/ranges';
import type { SubtitleCue, TranscriptSegment } from '../../model/transcript';
import { partOf } from '../../shared/html';
import { isHeard, keptSegments, linesHeard, playedLines } from '../../timeline/kept-time';
import { trimHistory } from '../../timeline/trim-history';
import { assembleEditor } from '../assemble';
import { fieldsOfClip } from '../cards/clip-edits';
import { handleClick } from '../click-actions';
import type { Editable, EditorContext } from '../core/context';
import type { CombinedClip, EditorState } from '../core/state';
import { handleChange } from '../input-actions';
import { openedProject, openedRanges, openedRecommending } from '../session-data';
import { receiveSource } from '../stage/stage-source';
import { testEditor } from '../testing';

// Random stories of a creator who works on the lines of a source. Whatever they do, what they type shows where it plays,
// what they hide doesn't, and nothing else that is said gets lost. A story that fails is told as short as it can be.

const SECONDS = 300;

/** A line every six seconds that begins with its number. Every other one is long enough to be divided. */
const speech = Array.from({ length: SECONDS / 6 }, (_, index): TranscriptSegment => {
  const start = 6 * index;
  const end = start + 5.2;
  const tip = '신맛이 강하면 설탕 반 숟가락으로 줄일 수 있습니다.';
  const reason = '국물이 밍밍한 이유는 김치를 충분히 볶지 않았기 때문이라고 다들 말합니다.';
  return { start, end, text: `${index}번 ${index % 2 ? tip : reason}` };
});

function withWords(line: TranscriptSegment): TranscriptSegment {
  const timeAt = (letter: number) => line.start + ((line.end - line.start) * letter) / line.text.length;
  const words = [...line.text.matchAll(/\S+/g)].map(({ 0: text, index: offset }) => {
    return { start: timeAt(offset), end: timeAt(offset + text.length), text, offset };
  });
  return { ...line, words, timing: 'word' };
}

const clip = { start: 30, end: 60 };

/** What is known of the source at first, and stories that lost something before. Any other number tells another one. */
const sources: Record<string, { seeds: number[]; transcript?: TranscriptSegment[]; project?: Partial<Project> }> = {
  'with timed words': { seeds: [13, 22, 32, 47, 54, 64, 91, 165, 190], transcript: speech.map(withWords) },
  'without pauses': {
    seeds: [11, 18, 28, 41, 64, 121, 142, 190, 213],
    transcript: speech.map(line => ({ ...line, end: line.start + 6 })),
  },
  'of which one clip was recognised': {
    seeds: [4, 13, 29, 71, 86, 110, 112, 136, 164, 220],
    project: { ...clip, subtitleCues: linesHeard(speech, [clip]) },
  },
};

interface Story {
  editor: EditorState;
  /** What is said in the source: the number of each line. */
  said: SubtitleCue[];
  /** What was typed into a line; an empty text for one that was hidden. */
  edits: SubtitleCue[];
}

/** Opens the whole editor, without what draws, and with a player and a sound that never load. */
async function open(project: Editable, context: EditorContext): Promise<EditorState> {
  const p = openedProject(project, context);
  const opened = { ...openedRanges(p), ...openedRecommending(p, context), history: trimHistory(p.trimHistory) };
  const drawers = { expandedWaveRecs: new Set(speech.keys()) };
  const editor = assembleEditor(testEditor(p, { context, ...opened, ...drawers, ready: false }));
  const idle = vi.fn();
  Object.assign(editor, { updateVisualSoon: idle, updateCaptionPreview: idle, renderBgmTool: idle });
  editor.readSource = () => new Promise(() => undefined);
  editor.on(editor.dialog, 'click', event => void handleClick(editor, event));
  editor.on(editor.dialog, 'change', event => void handleChange(editor, event));
  const player = document.createElement('video');
  const loaded = { readyState: player.HAVE_ENOUGH_DATA, videoWidth: 9, videoHeight: 16, duration: SECONDS };
  editor.video = Object.defineProperties(player, Object.getOwnPropertyDescriptors(loaded));
  await receiveSource(editor, player);
  return editor;
}

/** Makes shorts of cards. The editor closes with that. */
async function shortsOf(editor: EditorState, cards: number[], options?: CombinedClip): Promise<EditingFields[]> {
  const shorts: EditingFields[] = [];
  editor.readSource = async () => new Blob();
  editor.context.onManualBatch = clips => shorts.push(...clips);
  await editor.runRecommendedGeneration(cards, options);
  return shorts;
}

// What the creator does

/** The presses that lead to the controls of each place. */
const places = {
  cards: ['[data-tab="trim"]', '[data-trim-view="waveform"]'],
  lines: ['[data-tab="trim"]', '[data-trim-view="transcript"]'],
  captions: ['[data-tab="caption"]'],
};
type Place = keyof typeof places;

function controls({ dialog }: EditorState, place: Place, selector: string): HTMLInputElement[] {
  for (const way of places[place]) partOf(dialog, way).click();
  return [...dialog.querySelectorAll<HTMLInputElement>(selector)].filter(control => !control.disabled);
}

/** Does something with one of several controls, which `luck` from 0 to 1 chooses. Tells which; nothing without any. */
type Step = (story: Story, luck: number) => string | undefined | Promise<string | undefined>;

const press =
  (place: Place, selector: string, act = (_: Story, control: HTMLInputElement) => control.click()): Step =>
  (story, luck) => {
    const all = controls(story.editor, place, selector);
    const control = all[Math.floor(luck * all.length)];
    if (!control) return undefined;
    const time = control.closest('li')?.querySelector('small')?.textContent;
    const { card = Object.values(control.dataset)[0] } = control.dataset;
    act(story, control);
    return time ?? card;
  };

/** Notes an edit of the line that a control belongs to. */
function note({ editor, edits }: Story, { dataset }: HTMLElement, text: string): void {
  const [line = 0, card = -1] = (Object.values(dataset)[0] ?? '').split(':').map(Number).reverse();
  const edited = (editor.waveRecommendations[card]?.cues ?? editor.p.subtitleCues)?.[line];
  if (edited) edits.push({ start: edited.start, end: edited.end, text: edited.hidden ? '' : text });
}

function typeInto(story: Story, field: HTMLInputElement): void {
  const text = `글${story.edits.length}자`;
  field.value += field.dataset.cueWord ? text : ` ${text}`;
  for (const event of ['input', 'change']) field.dispatchEvent(new Event(event, { bubbles: true }));
  note(story, field, text);
}

function hide(story: Story, control: HTMLElement): void {
  control.click();
  note(story, control, '');
}

/** Presses what can bring lines back as they were before they were edited. */
function goBack(story: Story, control: HTMLElement): void {
  control.click();
  story.said = story.said.filter(line => !isHeard(line, story.edits));
  story.edits = [];
}

/** A story tells each by its name and the control: its card, or card and line, from 0 on. */
const steps: Record<string, Step> = {
  'play card': press('cards', '.rec-play'),
  'type into line of card': press('cards', '[data-rec-cue-text]', typeInto),
  'hide line of card': press('cards', '[data-rec-cue-hide][aria-pressed="false"]', hide),
  'cut out line of card': press('cards', '[data-rec-cue-del]'),
  'restore part of card': press('cards', '[data-rec-restore-cut]'),
  'add the line beside card': press('cards', '[data-rec-extend-cue]'),
  'add an empty line to card': press('cards', '[data-rec-add-cue]'),
  'move an edge by': press('cards', '[data-trim-step]'),
  'collect the range by': press('cards', '[data-trim="add-range"]'),
  'go back by': press('cards', '[data-trim="undo"]', goBack),
  'begin anew by': press('cards', '[data-trim="reset-range"]', goBack),
  'choose from the list of lines card': press('lines', '[data-line-tool="card"]'),
  'begin at line': press('lines', '[data-line-tool="start"]'),
  'end at line': press('lines', '[data-line-tool="end"]'),
  'cut out line': press('lines', '[data-line-tool="cut"]'),
  'restore line': press('lines', '[data-line-tool="restore"]'),
  'correct subtitle': press('captions', '[data-cue-word], [data-cue-field="text"]', typeInto),
  'hide subtitle': press('captions', '[data-hide-cue-index][aria-pressed="false"]', hide),
  async 'close the editor and open it again'(story) {
    const { editor } = story;
    await editor.close();
    story.editor = await open(JSON.parse(JSON.stringify(editor.p)), editor.context);
    return '';
  },
  async 'open the joined short of cards'(story, luck) {
    const { editor, said, edits } = story;
    const { context, p, waveRecommendations: all } = editor;
    const cards = [...all.keys()].filter(card => card !== Math.floor(luck * all.length)).slice(0, 2);
    const [short] = p.status ? [] : await shortsOf(editor, cards, { combine: true });
    if (!short) return undefined;
    const exportOwner = { kind: 'batch-clip', batchId: 'b', clipId: 'c' } as const;
    story.editor = await open(testEditor({ ...short, status: 'done' }).p, { ...context, exportOwner });
    // It knows nothing of what was done to other parts.
    story.edits = linesHeard(edits, keptSegments(short));
    if (!context.transcript) story.said = linesHeard(said, keptSegments(short));
    return cards.join(' and ');
  },
};

// What is wrong then

/** The first thing that a clip shows otherwise than it should. */
function faultOf(clip: Project, { said, edits }: Story): string | undefined {
  const hidden = edits.filter(({ text }) => !text);
  for (const { start, end, text } of [...said, ...edits]) {
    const middle = (start + end) / 2;
    const isPlayed = isHeard({ start: middle - 0.05, end: middle + 0.05 }, keptSegments(clip));
    if (!isPlayed || (text && isHeard({ start, end }, hidden))) continue;
    // A line can have been divided.
    const times = text ? Array.from({ length: 20 }, (_, index) => start + ((end - start) * index) / 20) : [middle];
    const shown = [...new Set(times.map(time => captionAtTime(clip, time)))].join(' ');
    const place = `${start.toFixed(1)}–${end.toFixed(1)} s`;
    if (!text && shown) return `the line hidden at ${place} shows “${shown}”`;
    if (!shown.includes(text)) return `“${text}” is gone from ${place}, which shows “${shown}”`;
  }
  return undefined;
}

/** Compares the short of each card also with the lines in its drawer. */
async function faultOfShorts(story: Story): Promise<string | undefined> {
  const { p, waveRecommendations, editorTranscript } = story.editor;
  if (p.status) return undefined;
  const rows = controls(story.editor, 'cards', '.rec-line:not(.hidden-line) textarea');
  const shorts = await shortsOf(story.editor, [...waveRecommendations.keys()]);
  if (shorts.length < waveRecommendations.length) return 'a card gives no short';
  for (const [card, fields] of shorts.entries()) {
    const short = { ...p, ...fieldsOfClip(fields) };
    const drawer = rows.flatMap(({ dataset, value }) => (dataset.recCueText?.startsWith(`${card}:`) ? value : []));
    const film = playedLines(short).flatMap(({ text, hidden }) => (hidden ? [] : text));
    // Where nobody knows what is said, the drawer has something else to read.
    const isOther = editorTranscript && film.join('').replaceAll(' ', '') !== drawer.join('').replaceAll(' ', '');
    const fault = isOther ? `it says “${film.join(' ')}”, and its drawer “${drawer.join(' ')}”` : faultOf(short, story);
    if (fault) return `in the short of card ${card}, ${fault}`;
  }
  return undefined;
}

type Plan = { name: string; luck: number }[];

/** Twelve steps, always the same for a seed. */
function planOf(seed: number): Plan {
  let state = seed;
  const random = () => {
    state = (state * 48271) % 2147483647;
    return state / 2147483647;
  };
  const names = Object.keys(steps);
  return Array.from({ length: 12 }, () => ({ name: names[Math.floor(random() * names.length)] ?? '', luck: random() }));
}

/** Tells a story. When something is wrong, answers the steps that led there, and what it is. */
async function tell(source: string, plan: Plan): Promise<string | undefined> {
  const { transcript, project } = sources[source] ?? {};
  const { p, context } = testEditor({ autoSubtitles: true, ...project });
  const numbers = speech.map(line => ({ ...line, text: line.text.split(' ')[0] ?? '' }));
  const said = transcript ? numbers : linesHeard(numbers, [clip]);
  const story = { editor: await open(p, { ...context, transcript }), said, edits: [] };
  const told = [`In a source ${source}:`];
  let fault: string | undefined;
  for (const { name, luck } of plan) {
    const what = await steps[name]?.(story, luck);
    if (what !== undefined) told.push(`- ${name} ${what}`);
    fault = faultOf(story.editor.p, story);
    if (fault) break;
  }
  fault ??= await faultOfShorts(story);
  story.editor.abort.abort();
  return fault && [...told, `Then ${fault}.`].join('\n');
}

/** Leaves out every step without which the story fails too. */
async function shortestFault(source: string, plan: Plan): Promise<string | undefined> {
  let fault = await tell(source, plan);
  for (let index = plan.length - 1; fault && index >= 0; index -= 1) {
    const shorter = plan.toSpliced(index, 1);
    const same = await tell(source, shorter);
    if (same) [plan, fault] = [shorter, same];
  }
  return fault;
}

test.each(Object.entries(sources))('no line gets lost in a source %s', async (source, { seeds }) => {
  for (const seed of seeds) {
    const fault = await shortestFault(source, planOf(seed));
    if (fault) expect.fail(fault);
  }
});
