/*
 * Tests the rights check from the four checks through the patches to the panel. Most tests start
 * from `finished`, which passes everything, and spoil one thing, so that a result can be traced to
 * that change. Several apply a returned patch to the project and ask again, which shows that a
 * second press finds nothing left to do or replaces what the first one put there. The last two
 * render the panel into the document.
 */
import { expect, test } from 'vitest';
import { captionAtTime } from '../language/captions';
import { shortOf } from '../language/testing';
import type { Project } from '../model/project';
import { html, setMarkup } from '../shared/html';
import { patchMarkup } from '../shared/patch';
import { type RightsChange, rightsCheck } from './apply-rights';
import { assessCreationCopyrightAndMonetization as assess } from './creation-check';
import { buildMonetizationGuideAdjustment } from './creation-guide';

const song = { title: '노래', description: 'Provided to YouTube by Label' };
const music = { preset: 'warm-lofi', mode: 'replace', volume: 0.3 } as const;

/** A project in which nothing is left to adjust. */
const finished: Partial<Project> = {
  headline: '제목',
  reinterpretationNote: '직접 쓴 해설',
  reinterpretationEdited: true,
  caption: '자막',
  ratio: '9:16',
  videoScale: 1.1,
  start: 0,
  end: 30,
};

const statuses = (...args: Parameters<typeof assess>) => assess(...args).monetization.items.map(({ status }) => status);

test('the four checks', () => {
  expect(assess({}).monetization).toMatchObject({ score: 1, status: 'adjust', needsAdjustment: true });
  expect(assess(finished).monetization).toMatchObject({ score: 4, passed: true, needsAdjustment: false });
  expect(statuses({ ...finished, showReinterpretation: false, hideSubtitles: true, end: 60 })).toEqual([
    'warn',
    'warn',
    'warn',
    'warn',
  ]);
  // Sums of tenths miss the limit by a hair.
  expect(statuses({ ...finished, start: 30.1, end: 38.1 })[2]).toBe('pass');
  // Three passes would otherwise be `good`; the prohibition alone makes this `risky`.
  expect(assess(finished, { title: '무단전재 금지' }).monetization).toMatchObject({ score: 3, status: 'risky' });
});

test('claimed music is only gone when nothing of the source is heard', () => {
  const subtitleCues = [{ start: 0, end: 2, text: '해설', source: 'commentary' }] as const;
  // The spread makes a mutable array out of the constant tuple, which the type of a project would
  // not accept.
  const voiced = { ...finished, bgm: music, subtitleCues: [...subtitleCues] };
  const copyright = (project: Partial<Project>) => statuses(project, song)[3];
  expect(copyright(finished)).toBe('warn');
  expect(copyright({ ...finished, bgm: { ...music, mode: 'mix' } })).toBe('warn');
  expect(copyright(voiced)).toBe('pass');
  // The music still replaces the source, but a voice that preserves the original speech beside a
  // commentary cue brings the source back, and the claim with it.
  expect(copyright({ ...voiced, dubbing: { mode: 'translated', preserveOriginalSpeech: true } })).toBe('warn');
  expect(copyright({ ...voiced, dubbing: { mode: 'translated' } })).toBe('pass');
});

test('the guide changes what is missing, once, and never a commentary that is there', () => {
  expect(rightsCheck.adjustToGuide(finished, {})).toEqual({
    patch: {},
    notice: '이미 수익창출 가이드 권장 항목(제목·해설·자막·배율·길이)이 적용되어 있어요.',
  });
  // Both bracketed parts and the extra spaces leave the headline. The range lasts 69.96 seconds,
  // so it is cut to 55: 10.04 + 55 = 65.04, which becomes 65 in tenths.
  const poor: Partial<Project> = { title: '[공식] 영상   제목 [4K]', ratio: '1:1', start: 10.04, end: 80 };
  const { patch } = rightsCheck.adjustToGuide(poor, {});
  expect(patch).toMatchObject({ headline: '영상 제목', ratio: '9:16', videoScale: 1.1, end: 65 });
  // The new range lasts 54.96 seconds and the scale is now 1.1, so neither step applies again.
  expect(rightsCheck.adjustToGuide({ ...poor, ...patch }, {}).patch).toEqual({});
  expect(rightsCheck.adjustToGuide({ ...finished, hideSubtitles: true }, {}).patch).toEqual({ hideSubtitles: false });
});

// Every range starts at 10. In the first case 30 + 25 = 55 seconds are played, which is short
// enough although the pieces span 315. In the second, 75 seconds are played; the first two pieces
// use 50 of the 55 allowed, so the third keeps 5 and ends at 305. In the third, the only piece
// ends before 10 + 55 = 65, so just the end moves and the pieces are left out of the patch.
test.each<[string, Partial<Project>, object]>([
  [
    'pieces that are short enough stay',
    {
      cuts: [
        { start: 10, end: 40 },
        { start: 300, end: 325 },
      ],
      end: 325,
    },
    {},
  ],
  [
    'too many pieces keep their first 55 s',
    {
      cuts: [
        { start: 10, end: 40 },
        { start: 100, end: 120 },
        { start: 300, end: 325 },
      ],
      end: 325,
    },
    {
      cuts: [
        { start: 10, end: 40 },
        { start: 100, end: 120 },
        { start: 300, end: 305 },
      ],
      end: 305,
    },
  ],
  ['a range that plays only its beginning ends sooner', { cuts: [{ start: 10, end: 20 }], end: 130 }, { end: 65 }],
])('%s', (_, range, patch) => {
  // `finished` needs no other step, so the exact comparison sees the length step alone.
  expect(buildMonetizationGuideAdjustment({ ...finished, start: 10, ...range }).patch).toEqual(patch);
});

test('a script keeps the lines beside the clip and the commentary that was typed, and replaces the one before', () => {
  // The clip runs from 100 to 140, with one line before it, one inside it and one after it.
  const project: Partial<Project> = {
    ...finished,
    start: 100,
    end: 140,
    subtitleCues: [
      { start: 10, end: 12, text: '안녕하세요' },
      { start: 110, end: 112, text: '안녕하세요' },
      { start: 200, end: 202, text: '끝이에요' },
    ],
  };
  const first = rightsCheck.addScript(project, { title: '바다' });
  // Runs on the result of the first call. If the earlier script stayed, the list of starts below
  // would hold 100 twice.
  const second = rightsCheck.addScript({ ...project, ...first.patch }, { title: '바다' });
  for (const { patch } of [first, second]) {
    expect(patch.subtitleCues?.map(({ start }) => start)).toEqual([10, 100, 110, 200]);
    expect(patch).toMatchObject({ reinterpretationNote: '직접 쓴 해설', headline: '제목', autoSubtitles: true });
  }
  expect(second.patch.caption).not.toBe(first.patch.caption);
  expect(first.notice).toContain('해설 대본 2문장을');
});

test('a new commentary shows itself, a headline and subtitles', () => {
  // There is no headline, so it comes from the title. The caption is blank, so it takes the text
  // of the note.
  const { patch } = rightsCheck.addCommentary({ title: '바다', caption: '' }, {}, '파도가 센 날의 요령');
  expect(patch).toMatchObject({ headline: '바다', caption: '파도가 센 날의 요령', showReinterpretation: true });
});

test('on a part without speech the new text shows, and the lines of other parts stay on', () => {
  const subtitleCues = [{ start: 10, end: 12, text: '안녕하세요' }];
  // The only timed line lies outside the clip, so nothing is spoken between 100 and 130. The range
  // stands last in the spread because `finished` has its own start and end.
  const silent = { ...shortOf(subtitleCues), ...finished, start: 100, end: 130 };
  // Looks once at the older line and twice inside the clip, near its start and near its end, so a
  // text that covers only the beginning would be noticed.
  const textsAfter = ({ patch }: RightsChange) =>
    [11, 101, 129].map(time => captionAtTime({ ...silent, ...patch }, time));
  const guided = rightsCheck.adjustToGuide(silent, { title: '바다' });
  const text = '바다 — 핵심 구간 요약';
  expect(textsAfter(guided)).toEqual(['안녕하세요', text, text]);
  // The guide has to recognise its own text as shown, or each press would add it again.
  expect(rightsCheck.adjustToGuide({ ...silent, ...guided.patch }, { title: '바다' }).patch).toEqual({});
  expect(textsAfter(rightsCheck.addCommentary(silent, {}, '파도'))).toEqual(['안녕하세요', '파도', '파도']);
});

test('the panel has a button for each hook that it gets, and marks the scale', () => {
  const panel = rightsCheck.panel(
    { title: '<i>', videoScale: 1.09 },
    { title: '<i>' },
    {
      adjustAttr: html`data-edit="adjust"`,
      scaleAttrPrefix: html`data-clip="1" data-scale`,
      currentScale: 1.09,
      compact: true,
    },
  );
  setMarkup(document.body, panel);
  const buttons = [...document.querySelectorAll('button')];
  // Only two hooks are given, so the script, commentary, music and dubbing buttons are missing
  // from the list.
  expect(buttons.map(({ dataset }) => dataset.edit ?? dataset.scale)).toEqual(['adjust', '1', '1.08', '1.15', '1.25']);
  // 1.09 is 0.01 away from 1.08 and 0.06 from 1.15; a chip is marked up to 0.025 away.
  expect(document.querySelector('[aria-pressed="true"]')?.textContent).toBe('108%');
  // The first `details` is the fold of the compact panel, which is closed because no `foldAttr` is
  // given.
  expect(document.querySelector('details')?.open).toBe(false);
});

test('the panel takes the tone of its verdict, and the pressed button keeps the focus when that changes', () => {
  // The place has to be in the document, since a detached button can't take the focus.
  const place = document.body.appendChild(document.createElement('div'));
  const toneOf = (project: Partial<Project>, title: string) => {
    patchMarkup(place, rightsCheck.panel(project, { title }, { adjustAttr: html`data-edit="adjust"` }));
    return place.querySelector('section')?.className;
  };
  expect(toneOf({}, '바다')).toBe('rights is-conditional');
  const button = place.querySelector('button');
  button?.focus();
  // The source title is the same as before and so is its grade; the tone is safe because all four
  // checks pass.
  expect(toneOf(finished, '바다')).toBe('rights is-safe');
  expect(toneOf(finished, '무단전재 금지')).toBe('rights is-risky');
  // Compares the element itself: a button rendered anew with the same attributes would not do.
  expect(document.activeElement).toBe(button);
});
