/*
 * Checks what the ranking's drawing code puts on a real canvas. Most tests watch the canvas
 * prototype while a frame is drawn, then compare the texts, their styles or the boxes that were
 * asked for. Others read pixels back, or question the text cleaning, scene view and picture
 * settings directly. One canvas serves all the drawings, and the spies are taken off after each
 * test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { editScene, rankingOf, rowOf, translate } from '../model/testing';
import { loadCardFont } from '../player/fonts';
import { colorOf, loadClip, videoOf } from '../player/testing';
import { drawRankCard, wrappedClockLabel } from './card';
import { frameSurface } from './frame';
import { drawRankingFrame, drawScene } from './scene';
import { scenePictureSettings, sceneView } from './scene-view';
import { cleanNote, cleanTitle } from './texts';

const canvas = document.createElement('canvas');
// The spies sit on the prototype that all canvases share, so one left in place would reach into
// the next test.
afterEach(() => vi.restoreAllMocks());

function textsOf(draw: () => void): string[] {
  // The spy still draws. Clearing it matters when a test calls this repeatedly, since spying on a
  // method twice gives the same spy with its old calls.
  const fillText = vi.spyOn(CanvasRenderingContext2D.prototype, 'fillText').mockClear();
  draw();
  // Empty strings are drawn too, for instance for a missing note, and are dropped here.
  return fillText.mock.calls.map(([text]) => text).filter(Boolean);
}

test('promotion and notes that say nothing are not drawn', () => {
  // Promotion goes at the front of a title, but the same phrase after a name stays.
  const titles = ['끝까지 보고 고른', '심쿵주의! 절대 못 지나치는 · 강아지', '강아지 끝까지 보고 고른'];
  expect(titles.map(cleanTitle)).toEqual(['', '강아지', '강아지 끝까지 보고 고른']);
  // The fourth note only repeats the title 강아지 in a sentence, so it goes as well. The last one
  // says more than its stock word, and merely loses its outer spaces.
  const notes = ['추천장면', '오늘의 명장면', "Can't-miss #3 highlight", '우리 강아지예요', ' 명장면이 나와요 '];
  expect(notes.map(note => cleanNote(note, '강아지'))).toEqual(['', '', '', '', '명장면이 나와요']);
});

test('a card shows its translated texts, and only a long label wraps', async () => {
  const project = translate(rankingOf([{}, {}], { rankCards: {} }));
  const texts = textsOf(() => drawRankCard(canvas, project, rowOf(project, 2), 0.5));
  // The order is the order of painting: time, card label, number, row title.
  expect(texts).toEqual(['1.0s', 'Text of rankCards.label', '2', 'Text of rows.1.label']);
  // The wraps below depend on measured widths, so the real font must be there before anything is
  // measured.
  await loadCardFont(rankingOf([{ label: '가' }]));
  const lines = (length: number) =>
    wrappedClockLabel(frameSurface(canvas), '가'.repeat(length), 'Pretendard', 57, 241, 57).lines.length;
  // Twelve characters still shrink onto one line. Twenty and forty are past that limit and may use
  // two and three.
  expect([12, 20, 40].map(lines)).toEqual([1, 2, 3]);
});

test('each design draws its texts', () => {
  // The count is 2 although there are three rows, so the card layout below shows only the tabs 1
  // and 2.
  const project = rankingOf([{}, { note: '설명' }, { originalLabel: '원래 제목' }], { count: 2 });
  // The changes go into a copy of the project, so one expectation doesn't affect the next.
  const texts = (more: Partial<typeof project>, rank = 2) =>
    textsOf(() => drawRankingFrame(canvas, { ...project, ...more }, rowOf(project, rank), undefined)).join('|');
  // The language changes the unit after the rank, while texts without a translation stay as they
  // are.
  expect(texts({ outputLanguage: 'ja' })).toBe('나만의 베스트|2位|장면 2|설명');
  const sceneCopy = { version: 1, sourceKey: '', language: 'ko', kind: 'metadata-description' } as const;
  // With scene copy the scene's title moves to the top, ahead of the ranking's own.
  expect(texts({ sceneCopy })).toBe('장면 2|나만의 베스트|2위|설명');
  // Without a note the title stands there again, unless the model had nothing to go by.
  expect(texts({ sceneCopy }, 1)).toBe('장면 1|나만의 베스트|1위');
  expect(texts({ sceneCopy }, 3)).toBe('장면 3|나만의 베스트|3위|장면 3');
  expect(texts({ sceneLayout: 'card' })).toBe(
    'TOP 2|나만의 베스트|장면을 연결하면|여기에 바로 보여요|02|장면 2|설명|1|2',
  );

  // A template is translated before its headline is cleaned.
  const { displayTranslation } = translate(editScene(project, 2, { headline: '끝까지 보고 고른 강아지' }));
  expect(texts({})).toBe('나만의 베스트|2위|장면 2|Text of caption');
  // The dots also match the bar between joined texts, so the headline may be wrapped onto several
  // lines.
  expect(texts({ sceneLayout: 'card' })).toMatch(/Text.of.headline/);
  // The translation is changed in place, so the next drawing shows the original line followed by
  // the translated one.
  Object.assign(displayTranslation ?? {}, { bilingual: true });
  expect(texts({})).toBe('나만의 베스트|2위|장면 2|설명|Text of caption');
});

test("the lower line is the speech without AI copy too, and the scene edit's own where there is one", () => {
  // The cue lasts from second 1 to 2, and the view is taken at 1.5, in its middle.
  const cue = (text: string) => [{ start: 1, end: 2, text }];
  const scene = { label: '말', spokenCues: cue('인식한 말') };
  const project = rankingOf([scene], { rankingCaptionMode: 'speech' });
  // A function, so that each expectation reads the view anew after the edit before it.
  const note = () => sceneView(project, rowOf(project, 1), 1.5).note;
  expect(note()).toBe('인식한 말');
  editScene(project, 1, { subtitleCues: cue('고친 말') });
  expect(note()).toBe('고친 말');
  // With subtitles switched off, speech mode shows neither the cue nor the caption in its place.
  editScene(project, 1, { autoSubtitles: false, caption: '말에 대한 설명' });
  expect(note()).toBe('');
});

test("what was set in the scene's editor shows in both layouts", () => {
  const project = rankingOf([{ note: '처음 본 고래' }], { title: '', subtitle: '바다' });
  const drawn = (more: Partial<typeof project>) => {
    // Keyed by text, so a text that is drawn twice keeps only its last style.
    const texts = new Map<string, string>();
    const write = CanvasRenderingContext2D.prototype.fillText;
    // A plain function is needed here, because `this` is the surface whose colour and font are
    // read. It passes the call on to the saved method, as calling the spied one would never end.
    const spy = vi.spyOn(CanvasRenderingContext2D.prototype, 'fillText').mockImplementation(function (this, ...text) {
      // The size is the second word of the font, after the weight.
      texts.set(text[0], `${this.fillStyle} ${Math.round(Number.parseFloat(this.font.split(' ')[1] ?? ''))}px`);
      write.apply(this, text);
    });
    drawRankingFrame(canvas, { ...project, ...more }, rowOf(project, 1), undefined);
    spy.mockRestore();
    return texts;
  };
  // An edit that sets nothing gives the sizes against which the scaled ones are measured below.
  editScene(project, 1, {});
  expect([...drawn({})]).toEqual([
    ['바다', '#f6f8f1 34px'],
    ['1위', '#111713 30px'],
    ['장면 1', '#f6f8f1 29px'],
    ['처음 본 고래', '#d9ff67 23px'],
  ]);
  const textStyle = { captionScale: 1.35, captionColor: '#ffe45e', headlineScale: 1.2 };
  const additions = {
    reinterpretationNote: '고래는 숨을 쉬어요',
    reinterpretationEdited: true,
    showSegmentLevel: true,
    clockMode: 'center',
  } as const;
  editScene(project, 1, { textStyle, ...additions });
  const styled = drawn({});
  // The caption grows from 23 to 23 * 1.35 = 31.05 and the headline from 29 to 29 * 1.2 = 34.8,
  // both rounded.
  expect([styled.get('처음 본 고래'), styled.get('장면 1')]).toEqual(['#ffe45e 31px', '#f6f8f1 35px']);
  for (const layout of [styled, drawn({ sceneLayout: 'card' })]) {
    expect([...layout.keys()]).toEqual(expect.arrayContaining(['고래는 숨을 쉬어요', '템1', '템2', '00:00']));
    // Only the colour is compared, which holds in both layouts whatever size each one gives the
    // caption.
    expect(layout.get('처음 본 고래')).toContain('#ffe45e');
  }
});

test('enlarged texts keep their end, in two languages too', () => {
  const label = '처음 온 손님이 십 년 단골이 된 작은 빵집, 그 빵집을 지켜 온 사장님의 마지막 하루';
  const said = `${label}를 끝까지 함께한 손님들이 남긴 말`;
  const sceneCopy = { version: 1, sourceKey: '', language: 'ko', kind: 'metadata-description' } as const;
  const project = rankingOf([{ label }], { sceneCopy });
  const textStyle = { headlineScale: 1.6, captionScale: 1.6 };
  const subtitleCues = [{ start: 0, end: 9, text: said }];
  const scene = editScene(project, 1, { textStyle, autoSubtitles: true, subtitleCues });
  // Wrapped lines are joined by spaces again, so a text is found whole only if none of its lines
  // was cut off.
  const texts = () => textsOf(() => drawRankingFrame(canvas, project, rowOf(project, 1), undefined)).join(' ');
  expect(texts()).toContain(label);
  expect(texts()).toContain(said);
  Object.assign(translate(scene).displayTranslation ?? {}, { bilingual: true });
  // The original must be complete before its translation follows.
  expect(texts()).toContain(`${said} Text of subtitleCues.0.text`);
});

test('the panel of the rank keeps its size while nobody speaks', () => {
  const spokenCues = [{ start: 1, end: 2, text: '처음 만난 고래가 숨을 쉬어요' }];
  const sceneCopy = { version: 1, sourceKey: '', language: 'ko', kind: 'metadata-description' } as const;
  const edit = { autoSubtitles: true, subtitleCues: spokenCues, textStyle: { captionScale: 1.6 } };
  // Four cases: with and without scene copy, each with plain speech and with an edit that enlarges
  // its subtitles.
  for (const [more, fields] of [[{ sceneCopy }], [{}], [{ sceneCopy }, edit], [{}, edit]] as const) {
    const project = rankingOf([{ spokenCues }], { rankingCaptionMode: 'speech', ...more });
    if (fields) editScene(project, 1, fields);
    const boxes = vi.spyOn(CanvasRenderingContext2D.prototype, 'roundRect').mockClear();
    const panelsAt = (currentTime: number) => {
      boxes.mockClear();
      drawRankingFrame(canvas, project, rowOf(project, 1), { currentTime } as HTMLVideoElement);
      // Small boxes are left out by their width. Filtering also makes a new list, so the first
      // result survives the next clearing.
      return boxes.mock.calls.filter(([, , width]) => Number(width) > 100);
    };
    const spoken = panelsAt(1.5);
    expect(spoken.at(-1)?.[2]).toBe(680);
    // Second 3 lies after the only cue, so a panel sized by the words of the moment would differ
    // here.
    expect(panelsAt(3)).toEqual(spoken);
  }
});

test('blur and zoom of an edit end with its source', () => {
  const picture = { videoScale: 5, blurBoxes: [{ x: 0, y: 0, w: 1, h: 1 }] };
  const project = rankingOf([picture]);
  const row = rowOf(project, 1);
  editScene(project, 1, picture);
  // The scale of 5 comes out as a zoom of 3, while the blur box passes unchanged.
  expect(scenePictureSettings(project, row)).toMatchObject({ zoom: 3, blurBoxes: picture.blurBoxes });
  // The edit was made for another source, so the picture falls back to no zoom, no blur and a
  // covering fit.
  expect(scenePictureSettings(project, { ...row, sourceId: 'other' })).toEqual({
    zoom: 1,
    blurBoxes: [],
    fit: 'cover',
  });
});

test('a treated picture stands in its box, over a dimmed backdrop unless it is only cropped', async () => {
  const video = await videoOf(await loadClip('blue'), 1);
  const blueBesideBox = (textMask: 'blur' | 'crop' | 'none') => {
    const project = rankingOf([{}], { textMask });
    drawScene(canvas, project, rowOf(project, 1), video, 0, 'design');
    expect(colorOf(canvas)).toBe('blue');
    // The pixel at 360, 180 lies beside the treated picture's box. Index 2 of its four values is
    // blue.
    return frameSurface(canvas).getImageData(360, 180, 1, 1).data[2] ?? 0;
  };
  // Compared with the untreated picture, the backdrop keeps about 55 percent of its blue.
  expect(blueBesideBox('blur') / blueBesideBox('none')).toBeCloseTo(0.55, 1);
  // A cropped picture leaves a plain dark backdrop, with a blue of 19 out of 255.
  expect(blueBesideBox('crop')).toBe(0x13);
});
