/*
 * Tests the mounted studio in a browser, mostly as a creator would use it: press, type and submit,
 * then compare the document or the text on the screen. A second `testStudio` within a test plays a
 * later visit, which starts with a new state but finds the forms that the window has kept. Another
 * window is played by writing through `store` and dispatching a storage event by hand. The
 * document and the kept forms outlive a mounted studio, so tests that need a clean start rely on
 * `beforeEach` or on submitting their form.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import type { BatchSession } from '../../model/batch-job';
import type { CreatorTab } from '../../model/navigation';
import { captionPreset } from '../../model/templates';
import { CREATOR_KEY, storedCreator } from '../calendar/creator-document';
import { createCreatorStore } from '../calendar/creator-store';
import { keepForms, windowForms } from '../calendar/window-forms';
import { CHANNEL, DAY, testBatch, testClip, testStudio } from '../testing';
import type { CreatorStudioContext } from './state';

/**
 * Separate from the mounted studio: it prepares records, acts for another window and reads what
 * was saved.
 */
const store = createCreatorStore();
const POST = { title: '팬 하나 파스타', day: DAY };
const FORM = 'creator-post-form';

/** Two pages of saved videos, with one on each. */
const listExports: CreatorStudioContext['listExports'] = async ({ offset }) => ({
  videos: [{ id: `${offset}`, name: `영상 ${offset}`, size: 1, createdAt: 0 }],
  nextOffset: offset + 20,
  hasMore: !offset,
});

// A copy that was made to fail in the last test may reject here, which must not fail the next one.
// The document is removed only after that write has settled.
beforeEach(async () => {
  // The last test's document would come back as one that a crash has taken.
  await storedCreator.kept().catch(() => undefined);
  localStorage.removeItem(CREATOR_KEY);
});
// Without this a storage that was made to throw would do so in the following tests too.
afterEach(() => void vi.restoreAllMocks());

test('a handed-over video becomes a post, and the next form is empty again', async () => {
  const { id: channelId } = store.saveChannel(CHANNEL);
  // The tag in the name must come out as plain text, and the extension must not reach the title.
  const media = { kind: 'workflow', id: 'w', name: '<b>완성본.mp4' } as const;
  const { part, press, submit, text, toast } = await testStudio({ seed: { day: DAY, media } });
  press(`#${FORM} [value="${channelId}"]`);
  press('[data-form-upload-kind="uploaded"]');
  // The form is repainted while one of its fields has the focus; that field must not carry its old
  // text into the next form.
  part('[name="notes"]').focus();
  submit(FORM, { day: '2026-04-02', time: '', notes: '메모' });
  expect(store.read().posts).toMatchObject([{ title: '<b>완성본', media, channelId, stage: '게시' }]);
  expect(text('#creator-day-box')).toMatch(/^2026-04-02.*시각 미정 · 퇴근 후 부엌 <b>완성본/);
  // Read through the notes field, so this is the form that now holds it. `FormData` accepts
  // undefined but not null, which `form` can be.
  const next = Object.fromEntries(new FormData(part('[name="notes"]').form ?? undefined));
  expect(next).toMatchObject({ title: '', channelId: '', media: '', stage: '기획', notes: '', time: '18:00' });
  await expect.poll(() => toast.mock.calls).toEqual([['업로드 일정을 저장했어요.']]);
});

// A telling file name wins and loses its number and extension. A camera's name gives way to the
// headline, whose line break becomes a space. A headline that only repeats the camera's name
// doesn't help, so the name of the range stays. The sample headline of a template isn't the
// creator's own, so even the camera's name is preferred.
test.each([
  { file: '1767225600000-첫눈.mp4', headline: '눈을 본 강아지', title: '첫눈' },
  { file: 'IMG_4711.mp4', headline: '눈을 본\n강아지', title: '눈을 본 강아지' },
  { file: '직접 선택 1 · C0001.mp4', headline: 'C0001', title: '직접 선택 1 · C0001' },
  { file: 'IMG_4711.mp4', headline: captionPreset('kinetic').headline, title: 'IMG_4711' },
])('the post of $file with the headline $headline is called "$title"', async ({ file, headline, title }) => {
  const media = { kind: 'workflow', id: 'w', name: file } as const;
  const { part } = await testStudio({ seed: { day: DAY, media: { ...media, headline } } });
  expect(part(`#${FORM} [name="title"]`).value).toBe(title);
  // The headline serves the title only: the value of the field is the media without it.
  expect(JSON.parse(part(`#${FORM} [name="media"]`).value)).toEqual(media);
});

test('a half-written post survives everything but its own button, and a handed-over video waits for its post', async () => {
  const { id } = store.savePost({ ...POST, title: '다른 일정' });
  const media = { kind: 'workflow', id: 'w', name: '완성본' } as const;
  const { part, press, submit, type } = await testStudio({ seed: { day: DAY, media } });
  type('[name="title"]', '쓰던 제목');
  press('[name="confirmPublished"]');
  const another = '[data-creator-day="2026-03-12"]';
  // Chooses another day, then goes a month ahead and back, each of which repaints the calendar
  // around the form.
  for (const control of [another, '[data-month-shift="1"]', '[data-month-shift="-1"]']) press(control);
  for (const hook of ['creator-tab="review"', 'creator-tab="calendar"', `toggle-uploaded="${id}"`])
    press(`[data-${hook}]`);
  const shown = () => ['title', 'day', 'media'].map(name => part(`#${FORM} [name="${name}"]`).value);
  // The title and the tick were given by the creator and stay. The day was not, so it has followed
  // the one chosen in the calendar.
  expect(shown()).toEqual(['쓰던 제목', '2026-03-12', expect.stringContaining('"w"')]);
  expect(part('[name="confirmPublished"]').checked).toBe(true);

  press(`.creator-day[data-creator-day="${DAY}"]`);
  // Editing an existing post opens a form of its own. Once that is saved, the half-written new
  // post is shown again.
  press(`[data-edit-post="${id}"]`);
  submit(FORM, { title: '고친 제목' });
  expect(shown()[0]).toBe('쓰던 제목');
  press('[data-creator-action="new-post"]');
  // The button drops the proposed video as well as the typed title, and the day is the selected
  // one again.
  expect(shown()).toEqual(['', DAY, '']);
});

test('a half-written post is there again on the next visit, and stays out of the form of a handed-over video', async () => {
  const title = `#${FORM} [name="title"]`;
  (await testStudio()).type(title, '쓰던 제목');
  const media = { kind: 'workflow', id: 'w', name: '완성본.mp4' } as const;
  // The video gets a fresh form with its own title, while the text of the first visit waits behind
  // the button for a new post.
  const { part, press, submit } = await testStudio({ seed: { day: DAY, media } });
  expect(part(title).value).toBe('완성본');
  press('[data-creator-action="new-post"]');
  expect(part(title).value).toBe('쓰던 제목');
  submit(FORM);
  // Submitting has also removed the kept form, so a third visit finds nothing to restore.
  expect((await testStudio()).part(title).value).toBe('');
});

test('a form that is emptied to write something else is still the same one', async () => {
  const title = `#${FORM} [name="title"]`;
  (await testStudio()).type(title, '쓰던 제목');
  const { press, submit, type } = await testStudio({ seed: { day: '2026-03-12' } });
  // The form belongs to the first visit and its day. Emptying the title in this visit doesn't make
  // it a new form, so the post lands on `DAY` although another day is selected.
  type(title, '');
  submit(FORM, { title: '새 제목' });
  expect(store.read().posts).toMatchObject([{ title: '새 제목', day: DAY }]);
  type(title, '쓰던 제목');
  type(title, '');
  // This time the empty form meets the choice of a day. Forms that hold nothing go along, so the
  // next post gets the chosen day.
  press('[data-creator-day="2026-03-12"]');
  submit(FORM, { title: '다음 제목' });
  expect(store.read().posts.at(-1)).toMatchObject({ day: '2026-03-12' });
});

const WORDS = { title: '새 제목', time: '09:30', stage: '검수', series: '저녁', order: '3', notes: '메모' };
/**
 * The '0' is there on purpose: it must be saved as a figure and not be taken for an empty field.
 */
const FIGURES = { elapsedHours: '12.5', stayed: '0', comment: '댓글', nextExperiment: '첫 문장' };
const LOOK = { name: '새 채널', platform: 'instagram', headlineFont: 'serif', emphasisColor: '#112233' };
const VIDEO = { kind: 'workflow', id: 'w', name: '완성본.mp4' } as const;

// `day` is the day on which the post must end up. A new post follows the day that is chosen on the
// way, while an existing one stays on its own although the same day is pressed.
test.each([
  { name: 'a new post', list: 'posts', given: WORDS, day: '2026-03-12' },
  { name: 'an old post', list: 'posts', edit: 'post', given: WORDS, day: DAY },
  { name: 'a handed-over video', list: 'posts', media: VIDEO, given: { notes: '메모' }, day: '2026-03-12' },
  { name: 'new figures', list: 'metrics', given: FIGURES },
  { name: 'old figures', list: 'metrics', edit: 'metric', given: FIGURES },
  { name: 'a new channel', list: 'channels', given: LOOK },
  { name: 'an old channel', list: 'channels', edit: 'channel', given: LOOK },
] as const)('the form of $name is saved as it was filled in, whatever came between', async row => {
  // One record of each list, so that the rows with `edit` have something to open and the figures
  // have a post to belong to.
  const { id: postId } = store.savePost(POST);
  store.saveMetric({ postId, elapsedHours: 1 });
  store.saveChannel(CHANNEL);
  const { tab, form } = {
    posts: { tab: 'calendar', form: FORM },
    metrics: { tab: 'metrics', form: 'creator-metric-form' },
    channels: { tab: 'channels', form: 'creator-channel-form' },
  }[row.list] as { tab: CreatorTab; form: string };
  const visit = async (media?: typeof VIDEO) => {
    const studio = await testStudio({ seed: { tab, day: DAY, media }, listExports });
    // Runs on both visits: the second has to open the same record again to find what was typed for
    // it.
    if ('edit' in row) studio.press(`[data-edit-${row.edit}]`);
    return studio;
  };

  const { element, press, type } = await visit('media' in row ? row.media : undefined);
  for (const [name, value] of Object.entries(row.given)) type(`#${form} [name="${name}"]`, value);
  if (row.list === 'metrics') type('[name="postId"]', postId);
  if (row.list === 'posts') {
    press('[data-creator-action="more-exports"]');
    // The second page of videos arrives later, and its option can't be chosen before it exists.
    const lastVideo = () => [...element.querySelectorAll('option')].find(({ text }) => text === '영상 20');
    await expect.poll(lastVideo).toBeDefined();
    type('[name="media"]', lastVideo()?.value ?? '');
    press('[data-upload-filter="pending"]');
    press('[data-creator-day="2026-03-12"]');
  }
  press('[data-creator-tab="review"]');
  press(`[data-creator-tab="${tab}"]`);

  // No video is handed over this time, not even in the row that began with one: its form must come
  // back from what the window has kept.
  const { submit } = await visit();
  submit(form);
  const saved = store.read()[row.list].at(-1);
  // The look of a channel is nested in `textStyle`. Spreading it beside the other values lets one
  // comparison serve the three lists.
  const values = { ...saved, ...(saved && 'textStyle' in saved && saved.textStyle) };
  // The document holds numbers where the form gave text, so both sides are compared as strings:
  // 12.5 becomes '12.5'.
  expect(Object.entries(values).map(([name, value]) => [name, `${value}`])).toEqual(
    expect.arrayContaining(Object.entries(row.given)),
  );
  // The video chosen from the second page has replaced the one that was handed over.
  if ('day' in row) expect(saved).toMatchObject({ day: row.day, media: { kind: 'export', id: '20' } });
  // A saved form leaves nothing behind for the next visit.
  expect(windowForms()).toEqual({});
});

test('a video that another window has planned is no longer proposed here, unless its post is half written', async () => {
  const proposed = async (notes: string) => {
    const { part, type } = await testStudio({ seed: { day: DAY, media: VIDEO } });
    type(`#${FORM} [name="notes"]`, notes);
    // A browser sends this event only to other windows, so the test has to dispatch it itself.
    window.dispatchEvent(new StorageEvent('storage', { key: CREATOR_KEY }));
    return part(`#${FORM} [name="title"]`).value;
  };
  // The counterpart of the checks below: while no post has the video, the event alone doesn't take
  // the proposal away.
  expect(await proposed('')).toBe('완성본');
  store.savePost({ ...POST, media: VIDEO });
  // Now a post has the video. The untouched proposal goes, but the one with a note is the
  // creator's work and stays.
  expect([await proposed(''), await proposed('메모')]).toEqual(['', '완성본']);
});

test('a channel that another window has archived is no longer shown as chosen', async () => {
  const { id } = store.saveChannel(CHANNEL);
  const { part, press } = await testStudio();
  press(`#${FORM} [value="${id}"]`);
  // Archived behind the back of the studio, which learns of it only through the event. The choice
  // then falls back to the empty value.
  store.archive('channels', id);
  window.dispatchEvent(new StorageEvent('storage', { key: CREATOR_KEY }));
  expect(part(`#${FORM} [name="channelId"]:checked`).value).toBe('');
});

test('a window writes no forms when another one has saved', async () => {
  (await testStudio()).type(`#${FORM} [name="title"]`, '쓰던 제목');
  // Set up after the typing, so that only writes caused by the event are counted. `localStorage`
  // and `sessionStorage` share this prototype, so it watches both.
  const setItem = vi.spyOn(Storage.prototype, 'setItem');
  window.dispatchEvent(new StorageEvent('storage', { key: CREATOR_KEY }));
  expect(setItem).not.toHaveBeenCalled();
});

test.each([
  { tab: 'calendar', form: FORM, fields: { title: '쓰던 제목' }, list: 'posts' },
  { tab: 'calendar', form: FORM, fields: {}, list: 'posts', media: VIDEO },
  { tab: 'calendar', form: 'creator-series-confirm', fields: { 'title-1': '둘째' }, list: 'posts' },
  { tab: 'metrics', form: 'creator-metric-form', fields: { comment: '메모' }, list: 'metrics' },
  { tab: 'channels', form: 'creator-channel-form', fields: { name: '새 채널' }, list: 'channels' },
] as const)(
  'a crash that takes back how $form ended brings no saved record into it',
  async ({ tab, form, fields, list, ...seed }) => {
    const { id: postId } = store.savePost(POST);
    const { submit, type } = await testStudio({ seed: { tab, day: DAY, ...seed } });
    // The confirmation form exists only once a draft has been made, and `title-1` needs at least
    // two episodes.
    if (form === 'creator-series-confirm') submit('creator-series-form', { name: '저녁', count: '2' });
    for (const [name, value] of Object.entries(fields)) type(`#${form} [name="${name}"]`, value);
    if (list === 'metrics') type('[name="postId"]', postId);
    // The forms as they were just before the submit. Putting them back afterwards gives the state
    // after a crash: the record is saved, but its form looks unfinished.
    const lost = windowForms();
    submit(form);
    const saved = store.read()[list].length;
    keepForms(lost);
    await testStudio({ seed: { tab, day: DAY } });
    // The visit has to recognise the form as already saved and drop it. The unchanged number of
    // records shows that nothing was saved twice.
    expect(windowForms()).toEqual({});
    expect(store.read()[list]).toHaveLength(saved);
  },
);

test('a short that is handed over once more is the same proposal, with what was typed beside it', async () => {
  // The id differs from one handover to the next while project and size can stay the same, as for
  // a short that is handed over again.
  const handOver = (id: string, size: number) =>
    testStudio({ seed: { day: DAY, media: { ...VIDEO, id, projectId: 'p', size } } });
  const { type } = await handOver('first', 7);
  // Taking the video out of the form doesn't cut the tie: the second handover still finds this
  // form and puts its own video in.
  type('[name="media"]', '');
  type('[name="title"]', '쓰던 제목');
  type('[name="notes"]', '메모');
  const { part, submit } = await handOver('second', 7);
  expect(part('[name="notes"]').value).toBe('메모');
  submit(FORM);
  // What was typed is kept, but the media is that of the latest handover.
  expect(store.read().posts).toMatchObject([{ title: '쓰던 제목', notes: '메모', media: { id: 'second' } }]);
  expect(part('[name="title"]').value).toBe('');
  (await handOver('third', 7)).type('[name="title"]', '쓰던 제목');
  // Another size makes it another video, so the title typed for the third one isn't shown.
  expect((await handOver('another', 8)).part('[name="title"]').value).toBe('완성본');
});

test('a syllable that is being composed outlives a repaint', async () => {
  const { part, press } = await testStudio();
  const notes = part(`#${FORM} [name="notes"]`);
  notes.focus();
  for (const text of ['ㅎ', '하', '한']) {
    // Drives a real composition through the browser's debugging protocol, as events made by a
    // script would not start one.
    await cdp().send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 });
    // `click()` doesn't move the focus, so the composition is still open in the notes field when
    // the month is repainted.
    part('[data-month-shift="1"]').click();
  }
  await cdp().send('Input.insertText', { text: '한' });
  press('[data-month-shift="-1"]');
  // The text alone would not prove it: the field must also be the same element, since a replaced
  // one would have ended the composition.
  expect([notes.value, notes.isConnected]).toEqual(['한', true]);
});

test('of two windows with the same post each writes what was changed in it', async () => {
  const { id } = store.savePost(POST);
  const { press, submit } = await testStudio();
  press(`[data-edit-post="${id}"]`);
  // The other window changes the title and empties the notes while the form is open here with the
  // old values.
  store.savePost({ ...POST, id, title: '다른 창의 제목', notes: '' });
  submit(FORM, { notes: '이 창의 메모' });
  // Only the notes were changed in this window, so the title of the other one is not overwritten
  // with what the form was opened with.
  expect(store.read().posts).toMatchObject([{ title: '다른 창의 제목', notes: '이 창의 메모' }]);
});

test('a box that had the focus through a repaint can still be ticked', async () => {
  const { part, press, submit } = await testStudio();
  part('[name="confirmPublished"]').focus();
  // Repaints the calendar with the focus still in the box, because `click()` leaves it there.
  part('[data-month-shift="1"]').click();
  press('[name="confirmPublished"]');
  submit(FORM, { ...POST, stage: '게시' });
  expect(store.read().posts).toMatchObject([{ stage: '게시' }]);
});

test('a full store leaves the form as it was typed', async () => {
  const { part, submit, toast } = await testStudio();
  // Both kinds of web storage throw from here on, so the post can't be saved and the kept form
  // can't be written either.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  submit(FORM, { title: '쓰던 제목' });
  expect(toast).toHaveBeenCalledWith('기기 저장 공간이 부족해 변경을 저장하지 못했어요.');
  // The form must not be cleared before the store has accepted the post.
  expect(part('[name="title"]').value).toBe('쓰던 제목');
});

test('a post whose lasting copy fails is neither confirmed nor told as lost', async () => {
  const { submit, toast } = await testStudio();
  // Only the lasting copy in IndexedDB fails here; `localStorage` still takes the document.
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  submit(FORM, { title: '남는 제목' });
  // Exactly one message: the warning takes the place of the usual confirmation and doesn't come on
  // top of it.
  await expect.poll(() => toast.mock.calls).toEqual([[expect.stringContaining('변경은 반영했지만')]]);
  expect(store.read().posts).toMatchObject([{ title: '남는 제목' }]);
});

test('marking from a card keeps the rest of the post; order 0 can be edited', async () => {
  store.savePost({ ...POST, series: '저녁', notes: '메모' });
  const { press, submit } = await testStudio();
  press('#creator-day-box [data-toggle-uploaded]');
  expect(store.read().posts).toMatchObject([{ stage: '게시', series: '저녁', notes: '메모' }]);
  press('[data-edit-post]');
  submit(FORM, { title: '고친 제목' });
  // The stage that was set on the card outlasts an edit of the title. The post was saved without
  // an order, and it has order 1 once the form has written it.
  expect(store.read().posts).toMatchObject([{ title: '고친 제목', order: 1, stage: '게시' }]);
});

test('a day counts all its posts under the upload filter, and the filter of an archived channel is empty', async () => {
  const { id } = store.saveChannel(CHANNEL);
  // Five posts on one day, of which only the first has the channel.
  store.saveSeries([{ ...POST, channelId: id }, POST, POST, POST, POST]);
  const { press, text } = await testStudio();
  const cell = `.creator-day[data-creator-day="${DAY}"]`;
  // The cell has room for two titles and sums up the other three as '+3편'.
  expect(text(cell)).toMatch(/올린 것 0개10올릴5(●올릴 팬 하나 파스타){2}\+3편$/);
  press('[data-upload-filter="uploaded"]');
  // The filter hides the titles, none of which is uploaded, but the count remains 5.
  expect(text(cell)).toMatch(/개10올릴5$/);
  press(`[data-creator-channel-filter][value="${id}"]`);
  // A channel, unlike the upload filter, does limit the count.
  expect(text(cell)).toMatch(/개10올릴1$/);
  for (const hook of ['creator-tab="channels"', 'archive-channel', 'creator-tab="calendar"']) press(`[data-${hook}]`);
  // Archiving the chosen channel would leave a filter that can no longer be switched off by its
  // own button, so the count is that of the whole day again.
  expect(text(cell)).toMatch(/개10올릴5$/);
});

test('a post keeps its archived channel through its form, and loses it only to another choice', async () => {
  const { id: channelId } = store.saveChannel(CHANNEL);
  store.savePost({ ...POST, channelId });
  store.archive('channels', channelId);
  const { element, press, submit } = await testStudio();
  press('#creator-day-box [data-toggle-uploaded]');
  expect(store.read().posts).toMatchObject([{ stage: '게시', channelId }]);
  press('[data-edit-post]');
  // Only the notes are given. The form still holds the archived channel of this post and writes it
  // back.
  submit(FORM, { notes: '메모' });
  expect(store.read().posts).toMatchObject([{ stage: '게시', channelId, notes: '메모' }]);
  // The next new post can't have it.
  expect(element.querySelector(`#${FORM} [value="${channelId}"]`)).toBeNull();
  press('[data-edit-post]');
  // Choosing no channel is a choice like another, and the only step here that takes the archived
  // one away.
  press(`#${FORM} [name="channelId"][value=""]`);
  submit(FORM);
  expect(store.read().posts).toMatchObject([{ channelId: '' }]);
});

test('the form of a post shows the stage that its card has set since, beside what was typed', async () => {
  store.savePost(POST);
  const { part, press, submit, type } = await testStudio();
  press('[data-edit-post]');
  press('[data-form-upload-kind="uploaded"]');
  type('[name="notes"]', '메모');
  // The card switches the stage to '게시' and then back to '검수'. The form shows the card's latest
  // word each time, although a kind had been pressed in it before.
  for (const stage of ['게시', '검수']) {
    press('#creator-day-box [data-toggle-uploaded]');
    expect(part('[name="stage"]').value).toBe(stage);
  }
  submit(FORM);
  // The note typed before the two switches is saved beside the stage that came from the card.
  expect(store.read().posts).toMatchObject([{ stage: '검수', notes: '메모' }]);
});

test('the kind buttons show the stage that is saved', async () => {
  const { press, submit, text } = await testStudio();
  const kind = `#${FORM} [data-form-upload-kind][aria-pressed="true"]`;
  press('[data-form-upload-kind="uploaded"]');
  press('[data-creator-day="2026-03-12"]');
  // The choice of a day repaints the form, and the pressed kind must survive that.
  expect(text(kind)).toContain('올린 것');
  // The stage given last contradicts the pressed button and wins: the post is one still to be
  // uploaded. The new form then starts with that kind as well.
  submit(FORM, { title: '올린 영상', stage: '검수' });
  expect(store.read().posts).toMatchObject([{ stage: '검수', day: '2026-03-12' }]);
  expect(text(kind)).toContain('올릴 것');
});

test('playback and further videos leave a typed title alone, and a failure stays until the video plays', async () => {
  store.savePost({ ...POST, media: { kind: 'export', id: 'old' } });
  // Only the first call fails; the second returns normally and so counts as a success.
  const playMedia = vi.fn().mockRejectedValueOnce(new Error('파일이 없어요.'));
  const { element, part, press, text, type } = await testStudio({ playMedia, listExports });
  press('[data-edit-post]');
  type('[name="title"]', '쓰던 제목');
  press('[data-creator-action="more-exports"]');
  press('[data-creator-play]');
  await expect.poll(() => text('[data-post-media-status]')).toBe('파일이 없어요.');
  // The texts of the options in a row: no video, the one the post already has, then one from
  // either page.
  expect(text('[name="media"]')).toBe('나중에 연결이전에 연결한 완성본영상 0영상 20');
  expect(part('[name="media"]').value).toContain('old');
  expect(part('[name="title"]').value).toBe('쓰던 제목');
  // The second page reports that nothing follows, so the button for more is gone.
  expect(element.querySelector('[data-creator-action="more-exports"]')).toBeNull();
  press('[data-upload-filter="pending"]');
  // A repaint doesn't lose the message, which is kept by post and not just written into the
  // element.
  expect(text('[data-post-media-status]')).toBe('파일이 없어요.');
  press('[data-creator-play]');
  await expect.poll(() => part('[data-post-media-status]').hidden).toBe(true);
});

test('the video of an edited post stays on offer beside another one that was chosen', async () => {
  store.savePost({ ...POST, media: VIDEO });
  const { element, part, press, type } = await testStudio({ listExports });
  press('[data-edit-post]');
  // Taken before another video is chosen. After the repaint this value must still be among the
  // options, or the creator could not go back to it.
  const own = part('[name="media"]').value;
  const other = [...element.querySelectorAll('option')].find(({ text }) => text === '영상 0');
  type('[name="media"]', other?.value ?? '');
  press('[data-upload-filter="pending"]');
  expect(part('[name="media"]').value).toContain('"0"');
  type('[name="media"]', own);
  expect(part('[name="media"]').value).toBe(own);
});

test('a batch becomes a series with its headlines, but without the sample of a template, and finished clips', async () => {
  const { headline } = captionPreset('kinetic');
  // The second clip has the sample headline of a template and isn't finished, so its episode must
  // take the clip's own title and have no media.
  const batch = testBatch([testClip('a', { headline: '첫 질문' }), testClip('b', { headline, status: 'waiting' })]);
  const { press, submit, toast, onTabChange } = await testStudio({
    seed: { tab: 'review', day: DAY },
    listBatches: async () => [batch],
  });
  press('[data-series-batch]');
  expect(onTabChange).toHaveBeenCalledWith('calendar');
  // One episode more than the job has clips, which is refused with a message and makes no draft.
  submit('creator-series-form', { count: '3' });
  expect(toast).toHaveBeenCalledWith('선택한 결과 묶음의 편수 이하로 정해주세요.');
  submit('creator-series-form', { count: '2' });
  // A short may be saved while its draft waits.
  Object.assign(batch.clips[0] ?? {}, { savedMedia: { kind: 'export', id: '9', name: '9.mp4' } });
  // Only the second day is corrected; the first episode keeps the day proposed for it.
  submit('creator-series-confirm', { 'day-1': '2026-05-01' });
  const media = { kind: 'batch', id: 'a', batchId: 'job', revision: 7, exportId: '9' };
  expect(store.read().posts).toMatchObject([
    { title: '첫 질문', day: DAY, series: '파스타', media },
    { title: '클립 b', day: '2026-05-01', order: 2, media: null },
  ]);
});

test('a series of ranges from a video that a camera has named bears no file name in its titles', async () => {
  const clips = [testClip('a', { title: '직접 선택 1 · C0001' }), testClip('b', { title: '직접 선택 2 · C0001' })];
  const { part, press, submit, type } = await testStudio({
    seed: { tab: 'review', day: DAY },
    listBatches: async () => [testBatch(clips, { name: '직접 선택 · C0001' })],
  });
  press('[data-series-batch]');
  const titles = () => [0, 1].map(index => part(`[name="title-${index}"]`).value);
  // A name that the creator types is used as it stands, even where it looks like one a camera
  // would give.
  type('#creator-series-form [name="name"]', 'Movie 2026');
  // The form begins anew, and a double tap still means what was typed.
  for (const _ of ['first', 'second']) press('#creator-series-form [type="submit"]');
  expect(titles()).toEqual(['Movie 2026 · 1편', 'Movie 2026 · 2편']);
  submit('creator-series-form');
  // Now the name is the job's own, which comes from the camera, and the titles are left with their
  // numbers.
  expect(titles()).toEqual(['1편', '2편']);
});

test('each series begins with the values of its own job, and a proposed one goes with a chosen day', async () => {
  const batches = [
    testBatch([testClip('a', { headline: '첫 줄\n둘째 줄' })]),
    testBatch([testClip('b', { headline: '찌개\n한 숟갈' }), testClip('c')], { id: 'later', name: '찌개' }),
  ];
  const { part, press, submit, type } = await testStudio({ listBatches: async () => batches });
  const shown = () => ['name', 'count', 'batchId'].map(name => part(`#creator-series-form [name="${name}"]`).value);
  // Leaves a draft of the first job waiting, so that the next proposal has old values it could
  // wrongly take over.
  submit('creator-series-form', { name: '파스타', count: '1', batchId: 'job' });
  press('[data-creator-tab="review"]');
  press('[data-series-batch="later"]');
  expect(shown()).toEqual(['찌개', '2', 'later']);
  // Makes a new draft in place of the first. The line break in its headline becomes a space in the
  // title.
  submit('creator-series-form');
  expect(part('[name="title-0"]').value).toBe('찌개 한 숟갈');
  press('[data-creator-day="2026-03-12"]');
  // An untouched proposal doesn't survive the choice of a day, and the form returns to the
  // defaults without a job.
  expect(shown()).toEqual(['', '3', '']);
  // The draft wasn't part of that proposal: it is still there and saves the two clips of the later
  // job.
  submit('creator-series-confirm');
  expect(store.read().posts).toMatchObject([{ media: { id: 'b' } }, { media: { id: 'c' } }]);
  submit('creator-series-form', { name: '그만둘 시리즈' });
  type('[name="title-1"]', '고친 제목');
  // The draft, with its corrected title, belongs to the window and not to the visit. Dropping it
  // lasts just as long.
  const later = await testStudio();
  expect(later.part('[name="title-1"]').value).toBe('고친 제목');
  later.press('[data-creator-action="drop-series"]');
  expect((await testStudio()).element.querySelector('#creator-series-confirm')).toBeNull();
});

test('no late answer unticks a review mark, and one that was not stored goes back', async () => {
  // Holds the writes open, so that the test decides when and in which order they end.
  const writes: PromiseWithResolvers<BatchSession>[] = [];
  const { part, press, toast } = await testStudio({
    seed: { tab: 'review' },
    listBatches: async () => [testBatch([testClip('a')])],
    markClipReview() {
      const write = Promise.withResolvers<BatchSession>();
      writes.push(write);
      return write.promise;
    },
  });
  const boxes = ['message', 'context', 'audio'].map(key => `[data-review-check="${key}"]`);
  press('.inset summary');
  for (const box of boxes) press(box);
  // This answer knows only the first mark. The third is still being written and must stay ticked
  // through the repaint that follows.
  writes[0]?.resolve(testBatch([testClip('a', { review: { message: true } })]));
  writes[1]?.reject(new Error('저장하지 못했어요.'));
  await expect.poll(() => toast.mock.calls).toEqual([['저장하지 못했어요.']]);
  // Stored, failed and still pending, in this order: the failed one goes back to unticked and the
  // pending one shows what the creator set.
  expect(boxes.map(box => part(box).checked)).toEqual([true, false, true]);
  // The fold that was opened at the start has stayed open through the repaints.
  expect(part('.inset details').hasAttribute('open')).toBe(true);
});

test('zero is a figure, and a record proposes the next episode', async () => {
  const { id: postId } = store.savePost(POST);
  const { part, press, submit, text } = await testStudio({ seed: { tab: 'metrics' } });
  submit('creator-metric-form', { postId, elapsedHours: '0', stayed: '0', lengthSeconds: '22.5' });
  // The zeros are shown as figures, while the ratio, for which only the length was given, is
  // marked as not recorded.
  expect(text('.inset')).toContain('0시간 후 · 시청 선택 0% · 시청 비율 미기록 메모 없음');
  press('[data-edit-metric]');
  expect(part('[name="elapsedHours"]').value).toBe('0');
  press('[data-experiment-post]');
  // The title of the next post is derived from the measured one, with an ending that sets them
  // apart.
  expect(part('[name="title"]').value).toBe('팬 하나 파스타 · 다음 실험');
});

test('an emptied month counts every job, and the calendar refuses it without leaving the tab', async () => {
  // 95400 ms until the first save show as 95초, and 90 seconds of source as 1.5분. The job counts
  // although its state is an error, because `countedAt` is set.
  const production = { startedAt: 0, firstSavedAt: 95_400, countedAt: 1, sourceSeconds: 90, error: 'Qwen2.5 7B 오류' };
  const batch = testBatch([], { production: { ...production, phase: 'saving', state: 'error', updatedAt: 0 } });
  const { part, press, text, toast, onTabChange } = await testStudio({
    seed: { tab: 'production' },
    listBatches: async () => [batch],
  });
  expect(text('tbody')).toBe('파스타 실패·재시도 가능AI 오류 95초 원본 분량 1회 기록');
  const month = part('#creator-production-month');
  month.value = '';
  // Setting a value in a script sends no event, so the change is dispatched by hand and bubbles as
  // a real one does.
  month.dispatchEvent(new Event('change', { bubbles: true }));
  expect(text('.creator-figures')).toMatch(/^1건.*1\.5분/);
  press('[data-creator-tab="calendar"]');
  // The calendar can't be painted without a month. The attempt ends in a message, the old tab
  // stays on the screen and the app isn't told of a change.
  expect(toast).toHaveBeenCalledWith('달력의 연도와 월을 확인해주세요.');
  expect(month.isConnected).toBe(true);
  expect(onTabChange).not.toHaveBeenCalled();
});

test('the calendar shows without the lists that can’t be read, and a load that ends after the visit paints nothing', async () => {
  store.savePost(POST);
  // The calendar needs only the document, so a failed list costs one message and not the view.
  const failed = await testStudio({ listBatches: () => Promise.reject(new Error('closed')) });
  expect(failed.text('#creator-day-box')).toContain(POST.title);
  expect(failed.toast).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('불러오지 못했어요'));
  const visit = new AbortController();
  const left = await testStudio({
    signal: visit.signal,
    async listBatches() {
      // The visit ends while the list is still being read; the answer that follows must not paint
      // into the emptied element.
      visit.abort();
      return [];
    },
  });
  expect(left.element.childElementCount).toBe(0);
});
