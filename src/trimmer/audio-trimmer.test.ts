/*
 * Mounts the trimmer in a real browser page and works it as a person would, with touches sent
 * through the browser's debugging protocol, keys, clicks and composed text. The tests go through
 * `mount`, which plays the caller: it keeps a range of its own, takes in what the trimmer reports
 * during an edit and hands the settled range back when the edit ends. They then compare that
 * range, the toasts and the number of undo steps with what stands on the screen. One host element
 * serves them all, so the trimmers of a test are destroyed and the host is emptied before the next
 * test.
 */
import { testCard } from '../recommend/testing';
import '../shell/frame/tokens.css';
import '../shell/frame/frame.css';
import { afterEach, expect, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import type { Recommendation } from '../model/recommendation';
import { identityOf } from '../shared/patch';
import { createWaveformReader } from '../speech/sound/waveform-reader';
import { segmentsInside } from '../timeline/kept-time';
import { recordTrim, trimSnapshot, undoTrim } from '../timeline/trim-history';
import { type AudioTrimmer, type AudioTrimmerOptions, mountAudioTrimmer } from './audio-trimmer';

const host = document.body.appendChild(document.createElement('main'));
document.body.style.padding = '0';
// Fingers are placed in pixels, so the page gets a fixed size: the width of the track decides how
// many seconds a distance covers.
await page.viewport(390, 844);

/**
 * A card from 100 to 120 holds the first three lines; the fourth, at 122, is the one it can grow
 * by.
 */
const lines = [
  { start: 100, end: 105, text: '로션이 마르기 전에 바르면 밀려요' },
  { start: 106, end: 112, text: '최소 3분은 기다려 주세요' },
  { start: 113, end: 119, text: '그러면 하루 종일 그대로예요' },
  { start: 122, end: 126, text: '양은 손가락 두 마디면 충분해요' },
];

const card = (start: number, end: number, more?: Partial<Recommendation>) =>
  testCard(start, end, { headline: '선크림이 밀리는 이유', ...more });

/**
 * `cuts` lists the parts that stay, not those taken out: 4–10 and 14–24 leave 16 seconds of a
 * range from 4 to 24.
 */
type Range = Pick<AudioTrimmerOptions, 'start' | 'end' | 'cuts'>;

/** A caller that keeps its own range, clamps its cuts to it and undoes whole edits, as the editor does. */
function mount(options: Partial<AudioTrimmerOptions> & Range) {
  const project: Range = { start: options.start, end: options.end, cuts: options.cuts };
  const toasts: string[] = [];
  let history = { past: [], future: [] } as Parameters<typeof undoTrim>[0];
  // The range as it stood when the current edit began. Both the undo step and the cuts during a
  // drag are worked out from it.
  let before = { ...project };
  let trimmer: AudioTrimmer;
  const all: AudioTrimmerOptions = {
    duration: 200,
    // Answers with as many values as were asked for, so that the wave can be drawn at whatever
    // width the view has.
    readWaveform: async (_, { bins }) => new Float32Array(bins).fill(0.5),
    toast: message => toasts.push(message),
    onSeek() {},
    onPlay() {},
    onEditStart() {
      before = { ...project };
    },
    // A change that names no cuts falls back on those from the start of the edit, not on the ones
    // clamped a moment ago. That is how a drag over a cut and back regains it. `null` doesn't
    // trigger the default, so it clears the cuts.
    onChange(range, _, cuts = before.cuts ?? null) {
      const inside = segmentsInside(cuts ?? [], range);
      // `cuts` is written even when nothing is left of it; otherwise the old list would stay in
      // `project`.
      Object.assign(project, range, { cuts: inside.length ? inside : undefined });
    },
    onEditEnd() {
      // Must come before `setHistoryState`, which reads the new length. An edit that ends where it
      // began adds no step, as the first test checks.
      history = recordTrim(history, trimSnapshot(before), trimSnapshot(project));
      // Hands the clamped range back to the widget. `setRange` leaves its cuts alone when it gets
      // undefined, so having none has to be said with `null`.
      trimmer.setRange(project.start, project.end, project.cuts ?? null);
      trimmer.setHistoryState(history.past.length > 0, false);
    },
    onUndo() {
      const step = undoTrim(history, trimSnapshot(project));
      if (!step) return;
      history = step.history;
      // The undefined comes first, so that a snapshot without cuts removes the present ones while
      // one with cuts overwrites it.
      Object.assign(project, { cuts: undefined }, step.value);
      trimmer.setRange(project.start, project.end, project.cuts ?? null);
    },
    ...options,
  };
  // `onEditEnd` and `onUndo` reach for `trimmer`, which is unset until this call has returned.
  trimmer = mountAudioTrimmer(host, all);
  mounted.push(trimmer);
  // `steps` is a function because `history` is replaced at each edit; a number taken here would
  // stay at 0.
  return { trimmer, project, toasts, steps: () => history.past.length };
}

const mounted: AudioTrimmer[] = [];
afterEach(() => {
  // `splice(0)` empties the list while handing out its trimmers, so the next test starts with
  // none.
  for (const trimmer of mounted.splice(0)) trimmer.destroy();
  // The next trimmer would take over the sound of this one.
  host.replaceChildren();
});

const find = <Found extends HTMLElement = HTMLElement>(selector: string): Found => {
  // Looks the element up anew at each call, since a repaint may have replaced the one found
  // before.
  const found = host.querySelector<Found>(selector);
  if (!found) throw new Error(`${selector} is missing`);
  return found;
};
/**
 * `hook` may carry a value: `trim="undo"` becomes the selector `[data-trim="undo"]`.
 */
const press = (hook: string) => find(`[data-${hook}]`).click();
const textOf = (selector: string) => find(selector).textContent;

const browser = cdp() as unknown as { send(method: string, params?: object): Promise<unknown> };

/** Fingers at these points of the page; none lifts them. */
async function touch(type: 'Start' | 'Move' | 'End', ...points: [x: number, y: number][]): Promise<void> {
  // The protocol counts from the corner of the outermost page, while the tests may run in a scaled
  // frame inside it. With a frame at 100 that shows 390 pixels as 195, the scale is 0.5 and x = 40
  // is sent as 120. Without a frame the points stay as they are.
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect(0, 0, innerWidth, innerHeight);
  const scale = frame.width / innerWidth;
  // The position in the list is the finger's id, so a finger has to keep its place from one call
  // to the next.
  const touchPoints = points.map(([x, y], id) => ({ x: frame.left + x * scale, y: frame.top + y * scale, id }));
  await browser.send('Input.dispatchTouchEvent', { type: `touch${type}`, touchPoints });
  // Lets a frame pass, so that what the touch set off for the next frame can run before the test
  // looks.
  await new Promise(requestAnimationFrame);
}

/** Where a second of the source stands on the track. */
function pointAt(trimmer: AudioTrimmer, time: number): [x: number, y: number] {
  // Goes by the present view, so a point has to be asked for again once the view has moved. In a
  // view from 90 to 120 on a track 300 pixels wide, second 100 lies 100 pixels from the left.
  const { left, width, top } = find('.trim-wave').getBoundingClientRect();
  const { start, end } = trimmer.getView();
  return [left + ((time - start) / (end - start)) * width, top + 42];
}

test('a finger drags an edge of a real film over a cut and back, and nothing is lost', async () => {
  const reader = createWaveformReader(async () => (await fetch('/assets/sample.mp4')).blob(), { duration: 29 });
  const cuts = [
    { start: 4, end: 10 },
    { start: 14, end: 24 },
  ];
  const { trimmer, project, steps } = mount({
    duration: 29,
    start: 4,
    end: 24,
    cuts,
    readWaveform: (view, options) => reader.read(view, options),
  });
  // The canvas says so itself once the sound is drawn; decoding a real film may take a while.
  await vi.waitFor(() => expect(find('canvas').dataset.state).toBe('ready'), 30_000);
  await expect.poll(() => [coloursAt(trimmer, 7), coloursAt(trimmer, 27)]).toEqual(['kept', 'other']);

  await touch('Start', pointAt(trimmer, 24));
  await touch('Move', pointAt(trimmer, 18));
  await touch('Move', pointAt(trimmer, 12));
  // Second 12 lies in the gap between the two parts. The range is then 4–12, of which 4–10 is
  // kept: 6 seconds, with 2 taken out.
  expect([project.cuts, textOf('.trim-readout b')]).toEqual([[{ start: 4, end: 10 }], '총 6.0초 (✂2.0초)']);
  await touch('Move', pointAt(trimmer, 24));
  await touch('End');
  // Back at 24 the second part has returned, although the widget had reported a range without it
  // in between.
  expect(project).toEqual({ start: 4, end: 24, cuts });
  expect([textOf('.trim-readout b'), steps()]).toEqual(['총 16.0초 (✂4.0초)', 0]);

  // This finger lands inside the range and not on an edge, so it moves the whole range: from 8 to
  // 12 is four seconds, which takes 4–24 to 8–28.
  await touch('Start', pointAt(trimmer, 8));
  await touch('Move', pointAt(trimmer, 10));
  await touch('Move', pointAt(trimmer, 12));
  await touch('End');
  expect([project.start, project.end, steps()]).toEqual([8, 28, 1]);
  press('trim="undo"');
  expect(project).toEqual({ start: 4, end: 24, cuts });
  await reader.close();
});

/** Which colour the waveform has around a second. */
function coloursAt(trimmer: AudioTrimmer, time: number): string {
  const canvas = find<HTMLCanvasElement>('canvas');
  const { start, end } = trimmer.getView();
  // Canvas pixels, not page pixels: the two differ when the canvas is drawn at a higher density.
  const x = Math.round(((time - start) / (end - start)) * canvas.width);
  const pixels = canvas.getContext('2d')?.getImageData(x - 6, 0, 12, canvas.height).data ?? [];
  // Looks for one pixel near the colour. `i % 4 === 0` keeps to the red byte of a pixel, and 200
  // stands for its alpha, so nearly transparent pixels don't count.
  const has = (red: number, green: number, blue: number) =>
    pixels.some((_, i) =>
      [red, green, blue, 200].every((value, part) => i % 4 === 0 && Math.abs(value - (pixels[i + part] ?? 0)) < 60),
    );
  // The kept colour is tried first, so a strip that shows both counts as kept. Blue tells them
  // apart: 0xff and 0x67 differ by 152, far beyond the tolerance of 60, whereas their greens
  // differ by just 56.
  if (has(0x67, 0xb8, 0xff)) return 'kept';
  return has(0x6d, 0x80, 0x67) ? 'other' : 'nothing';
}

test('two fingers zoom, and the sound is read once they are lifted', async () => {
  const readWaveform = vi.fn(async () => new Float32Array(360));
  const { trimmer, project } = mount({ start: 100, end: 110, readWaveform });
  await vi.waitFor(() => expect(find('canvas').dataset.state).toBe('ready'), 30_000);
  const view = trimmer.getView();
  // Reads made while mounting are set aside here, so that the counts below cover the gesture
  // alone.
  const reads = readWaveform.mock.calls.length;
  const [left, y] = pointAt(trimmer, 75);
  const [right] = pointAt(trimmer, 95);
  // The fingers come down one after the other. The first must not have begun an edit that the
  // second leaves half done, which the last check of the range covers.
  await touch('Start', [left, y]);
  await touch('Start', [left, y], [right, y]);
  // Both fingers move 30 pixels outwards, so the 20 seconds between them take up 60 pixels more
  // and the view covers less time.
  await touch('Move', [left - 30, y], [right + 30, y]);
  const zoomed = trimmer.getView();
  expect(zoomed.end - zoomed.start).toBeLessThan((view.end - view.start) * 0.65);
  expect(readWaveform).toHaveBeenCalledTimes(reads);
  // Without points, this lifts both fingers at once.
  await touch('End');
  expect(readWaveform).toHaveBeenCalledTimes(reads + 1);
  expect(project).toMatchObject({ start: 100, end: 110 });
});

test('keys move what has the focus, each as one step of undo', async () => {
  const { project, steps, toasts } = mount({ start: 100, end: 110 });
  // Each row starts from the range the row before has left. Shift makes a step of 1 second instead
  // of 0.1. Home brings the end to 0.1 after the start, and End to 60 after it: 101 + 60 = 161.
  // The range as a whole goes to the end of the source, 200 − 60 = 140.
  const keys = [
    ['[data-trim-edge="start"]', '{Shift>}{ArrowRight}{/Shift}', 101, 110],
    ['[data-trim-edge="end"]', '{ArrowLeft}', 101, 109.9],
    ['[data-trim-edge="end"]', '{Home}', 101, 101.1],
    ['[data-trim-edge="end"]', '{End}', 101, 161],
    ['[data-trim-range]', '{End}', 140, 200],
    ['[data-trim-playhead]', '{Home}', 140, 200],
  ] as const;
  for (const [selector, key, start, end] of keys) {
    find(selector).focus();
    await userEvent.keyboard(key);
    expect([project.start, project.end], key).toEqual([start, end]);
  }
  // Six keys but five steps: moving the playhead is no edit.
  expect([steps(), textOf('.trim-readout span')]).toEqual([5, '0:00.0 / 3:20.0']);

  const field = page.getByRole('textbox', { name: '자르기 시작 시간' });
  await userEvent.fill(field, '2:30');
  await userEvent.keyboard('{Enter}');
  // 60 is no valid number of seconds after a colon, so the entry is refused and the field returns
  // to the last good time.
  await userEvent.fill(field, '1:60');
  await userEvent.keyboard('{Enter}');
  await expect.element(field).toHaveValue('2:30.0');
  expect([project.start, toasts]).toEqual([150, ['시간을 1:23.4 또는 초 단위로 입력해주세요.']]);
});

test('an edge of two joined parts that lie far apart moves by what was asked for', () => {
  const cuts = [
    { start: 10, end: 30 },
    { start: 150, end: 170 },
  ];
  const { project } = mount({ start: 10, end: 170, cuts });
  // The range spans 160 seconds but keeps just 40. Were the limit of 60 seconds applied to the
  // span, the end would jump to 70 instead of 169.
  press('trim-step="end:-1"');
  expect(project).toEqual({ start: 10, end: 169, cuts: [cuts[0], { start: 150, end: 169 }] });
});

test('a preview can be stopped at the button that started it, and marks no collected range of that number', () => {
  const onStopPreview = vi.fn();
  // The collected range and the card are both number 0, which is what could mix them up.
  const selections = [{ start: 10, end: 20 }];
  const { trimmer, project } = mount({
    start: 10,
    end: 20,
    selections,
    recommendations: [card(100, 120)],
    onStopPreview,
    // Each change of the range ends what is playing.
    onEditStart: () => trimmer.setPreviewState({ active: false, index: -1, message: '' }),
    // The caller answers from within the press, after `onEditStart` has ended the earlier preview.
    // The card's button has to show the later of the two states.
    onPreviewRecommendation: index => trimmer.setPreviewState({ active: true, index, message: '재생 중' }),
  });
  press('rec-preview="0"');
  expect(project).toMatchObject({ start: 100, end: 120 });
  expect(textOf('.rec-play')).toBe('■ 정지');
  expect(host.querySelector('.trim-chip [aria-current]')).toBeNull();
  press('rec-preview="0"');
  expect(onStopPreview).toHaveBeenCalledOnce();

  // Ending the preview also forgets the card. The same index announced again without a press then
  // means the collected range.
  trimmer.setPreviewState({ active: false, index: -1, message: '' });
  trimmer.setPreviewState({ active: true, index: 0, message: '재생 중' });
  expect([textOf('.rec-play'), host.querySelectorAll('.trim-chip [aria-current]').length]).toEqual(['▶ 미리보기', 1]);
});

test('a card that is played is ticked only when no other is', () => {
  const onPreviewRecommendation = vi.fn();
  mount({ start: 10, end: 20, recommendations: [card(10, 20), card(100, 120)], onPreviewRecommendation });
  // Nothing is ticked yet, so playing card 0 ticks it. The second press finds a tick and leaves
  // the selection at [0].
  press('rec-preview="0"');
  expect(onPreviewRecommendation).toHaveBeenLastCalledWith(0, expect.anything(), [0]);
  press('rec-preview="1"');
  expect(onPreviewRecommendation).toHaveBeenLastCalledWith(1, expect.anything(), [0]);
});

test('both halves of a split line stay the creator’s, and stay hidden', () => {
  const onUpdateRecCues = vi.fn();
  const marks = { correctionSource: 'manual-srt', spellingCorrected: true, hidden: true } as const;
  const cues = [{ start: 100, end: 106, text: '[1단계] 물 붓고 끓여요', ...marks }];
  const recommendations = [{ ...card(100, 120), cues, _cuesEdited: true }];
  mount({ start: 100, end: 120, recommendations, expandedRecommendations: [0], onUpdateRecCues });
  press('rec-cue-split="0:0"');
  // The list has to hold exactly two lines, and the marks of the one line must be on both.
  expect(onUpdateRecCues.mock.lastCall?.[1]).toMatchObject([
    { text: expect.stringContaining('[1단계]'), ...marks },
    marks,
  ]);
});

test('a deleted line takes its sound along, and both come back', () => {
  const { project, toasts } = mount({
    start: 100,
    end: 120,
    cues: lines,
    recommendations: [card(100, 120)],
    expandedRecommendations: [0],
  });
  const cutOut = () => identityOf(find('[data-rec-cue-del="0:0"]'));
  const pressed = cutOut();
  press('rec-cue-del="0:0"');
  // The line that has moved up isn't meant by a second tap.
  expect(cutOut()).not.toBe(pressed);
  // The cut runs to 0.1 before the next line at 106, so it takes 5.9 of the 20 seconds and leaves
  // 14.1.
  expect(project).toMatchObject({ start: 105.9, end: 120 });
  expect(toasts).toEqual(['자막과 해당 구간·목소리 (5.9초)를 잘라냈어요 · 총 14.1초']);

  // A line is added before the restoring, so bringing the old one back by resetting the list would
  // lose the new one.
  press('rec-add-cue="0"');
  expect(host.querySelectorAll('.rec-line')).toHaveLength(3);
  press('rec-restore-cut="0:0"');
  expect(project).toMatchObject({ start: 100, end: 120, cuts: undefined });
  const texts = [...host.querySelectorAll('textarea')].map(field => field.value);
  expect(texts).toEqual([...lines.slice(0, 3).map(({ text }) => text), '새 대사 입력']);
});

test('a deleted line stays out of a card that has grown to a minute without it', () => {
  // 5 and 53 seconds are kept, 58 in all. The missing line would bring back the 7 seconds between
  // them, and 65 is over the limit of 60.
  const cuts = [
    { start: 100, end: 105 },
    { start: 112, end: 165 },
  ];
  const { project, toasts } = mount({
    start: 100,
    end: 165,
    cuts,
    cues: lines,
    recommendations: [{ ...card(100, 165), cuts, _cuesEdited: true }],
    expandedRecommendations: [0],
  });
  press('rec-restore-cut="0:0"');
  expect(toasts).toEqual(['한 쇼츠 구간은 시작부터 끝까지 최대 60초까지 늘릴 수 있어요.']);
  expect(project.cuts).toEqual(cuts);
  expect(find('[data-rec-restore-cut="0:0"]')).toBeTruthy();
});

test('going to a line makes none of them the creator’s', () => {
  const onUpdateRecCues = vi.fn();
  const recommendations = [card(100, 120)];
  const { project } = mount({
    start: 0,
    end: 9,
    cues: lines,
    recommendations,
    expandedRecommendations: [0],
    onUpdateRecCues,
  });
  // The second line starts at 106, which the readout shows as 1:46.0; the range goes to its card
  // as well.
  press('rec-cue-time="0:1"');
  expect(onUpdateRecCues).toHaveBeenCalledWith(0, expect.any(Array), expect.objectContaining({ _cuesEdited: false }));
  expect([project.start, project.end, textOf('.trim-readout span')]).toEqual([100, 120, '1:46.0 / 3:20.0']);
});

test('a card grows by the next line, and gives way at its start when it gets too long', () => {
  const cues = [...lines, { start: 165, end: 169, text: '다음 영상에서 만나요' }];
  const onUpdateRecCues = vi.fn();
  const { project, toasts } = mount({
    start: 100,
    end: 120,
    cues,
    recommendations: [card(100, 120), card(105, 163)],
    expandedRecommendations: [0, 1],
    onUpdateRecCues,
  });
  press('rec-extend-cue="0:next"');
  expect(project).toMatchObject({ start: 100, end: 126 });
  expect(onUpdateRecCues).toHaveBeenLastCalledWith(0, expect.any(Array), expect.objectContaining({ recEnd: 126 }));

  // From 105 to 169 would be 64 seconds. The start gives way by 4.2 to 109.2, which leaves 59.8.
  press('rec-extend-cue="1:next"');
  expect(project).toMatchObject({ start: 109.2, end: 169 });
  expect(toasts.at(-1)).toBe('최대 60초에 맞춰 앞부분 4.2초를 줄이고 자막을 추가했어요 · 총 59.8초');
});

test('a syllable that is being composed outlives every repaint', async () => {
  // Replaced as soon as the widget asks for sound. The test then decides when that read ends, here
  // in the middle of a syllable.
  let finishRead = (_: Float32Array) => {};
  const { trimmer } = mount({
    start: 100,
    end: 120,
    cues: lines,
    selections: [{ start: 100, end: 120 }],
    activeSelection: 0,
    recommendations: [card(100, 120)],
    expandedRecommendations: [0],
    readWaveform: () => new Promise(resolve => (finishRead = resolve)),
    // The caller repaints at every reported letter, as the first of three kinds of repaint; the
    // finished read and the new cards are the others.
    onUpdateRecCues: () => trimmer.setSelections([{ start: 100, end: 120 }], 0),
  });
  const field = find<HTMLTextAreaElement>('textarea');
  field.focus();
  field.setSelectionRange(2, 2);
  // Replaces the syllable still being composed instead of adding to it, so the three calls leave
  // one character.
  const compose = (text: string) =>
    browser.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
  await compose('ㅎ');
  await compose('하');
  finishRead(new Float32Array(360).fill(0.4));
  await vi.waitFor(() => expect(find('canvas').dataset.state).toBe('ready'), 30_000);
  trimmer.setRecommendations([card(100, 120, { headline: '새 제목' })], [0], '다시 찾았어요');
  await compose('한');
  await browser.send('Input.insertText', { text: '한' });

  expect(document.activeElement).toBe(field);
  // The caret stood after two characters and one was added, so it is now at 3.
  expect([field.value, field.selectionStart]).toEqual(['로션한이 마르기 전에 바르면 밀려요', 3]);
  expect(find<HTMLTextAreaElement>('textarea')).toBe(field);
});

test('a button that is pressed while a field is finished gets its click', async () => {
  const songs = [card(100, 120, { recommendKind: 'music' })];
  const onPreviewRecommendation = vi.fn();
  const { trimmer } = mount({
    start: 10,
    end: 20,
    recommendations: songs,
    recommendKind: 'music',
    musicPhraseStyle: 'custom',
    // The reports made while typing are silent and change nothing. Leaving the field sends one
    // that isn't, and the cards are repainted between the press on the button and its click.
    onMusicTuningChange: ({ silent }) => silent || trimmer.setRecommendations(songs, [], '새 표현으로 바꿨어요'),
    onPreviewRecommendation,
  });
  await userEvent.fill(page.getByRole('textbox', { name: '노래 구간 표현 직접 입력' }), '소름 돋는 고음');
  await userEvent.click(page.getByRole('button', { name: '▶ 미리보기' }));
  await expect.element(page.getByText('새 표현으로 바꿨어요')).toBeInTheDocument();
  expect(onPreviewRecommendation).toHaveBeenCalledOnce();
});

test('what captions and creators write is text, never markup', () => {
  // Closes an attribute and opens an element if it is written into markup as it stands.
  const hostile = `"><img src=x onerror="window.broken = true">'`;
  mount({
    start: 100,
    end: 120,
    cues: lines.map(line => ({ ...line, text: hostile })),
    recommendations: [card(100, 120, { label: hostile, headline: hostile, reinterpretationNote: hostile })],
    expandedRecommendations: [0],
    recommendStatus: hostile,
    musicSuggestion: { isLikelyMusic: true, confidence: 1, reasons: [], reasonLabel: hostile },
  });
  expect(host.querySelector('img')).toBeNull();
  // The field gives the text back letter for letter, so it hasn't been escaped twice either.
  expect(find<HTMLInputElement>('[data-rec-headline-input]').value).toBe(hostile);
});

test('the overview shows the whole source, not the view that was read first', async () => {
  const readWaveform = vi.fn(async (_view: unknown, { bins }: { bins: number }) => new Float32Array(bins));
  mount({ duration: 120, start: 0, end: 60, initialView: { start: 0, end: 90 }, readWaveform });
  await vi.waitFor(() => expect(readWaveform).toHaveBeenCalledTimes(2), 30_000);
  // The first read covers the view, 0–90. The overview needs one of its own for 0–120, and takes
  // two values a second here.
  expect(readWaveform).toHaveBeenLastCalledWith({ start: 0, end: 120 }, expect.objectContaining({ bins: 240 }));
});

test('a failed read leaves the range editable; a replaced widget closes its edit', async () => {
  const onEditEnd = vi.fn();
  const { trimmer, project } = mount({
    start: 100,
    end: 110,
    readWaveform: () => Promise.reject(new Error()),
    onEditEnd,
  });
  await expect
    .element(page.getByText('이 원본의 파형을 읽지 못했어요. 구간 선택은 계속할 수 있어요.'))
    .toBeInTheDocument();
  expect(coloursAt(trimmer, 105)).toBe('nothing');
  await touch('Start', pointAt(trimmer, 110));
  await touch('Move', pointAt(trimmer, 115));
  expect(project.end).toBe(115);
  // The finger is still down, so destroying the trimmer has to end the open edit itself. Lifting
  // the finger afterwards must not end it a second time.
  trimmer.destroy();
  expect(onEditEnd).toHaveBeenCalledOnce();
  await touch('End');
  expect(onEditEnd).toHaveBeenCalledOnce();
});
