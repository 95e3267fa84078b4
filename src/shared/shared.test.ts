import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { abortError, isAbort, onAbort, pause, raceAbort } from './abort';
import { onDeviceDatabase, transact } from './database';
import { tellingTitle } from './device-names';
import { pressedButton } from './hooks';
import { html, type MarkupValue } from './html';
import { outlastDoubleTap, whileDisabled } from './room';
import { messageOf } from './text';

test('a text can never become markup', () => {
  const title = `<img src=x onerror="alert('&')">`;
  const row = html`<b title="${title}">${title}</b>`;
  const box = document.createElement('div');
  box.innerHTML = `${html`<ul>${[row, false, null, undefined, 0]}</ul>`}`;
  expect(box.querySelector('img')).toBeNull();
  expect(box.querySelector('b')?.title).toBe(title);
  expect(box.textContent).toBe(`${title}0`);
  const forged = { toString: () => '<i>' } as unknown as MarkupValue;
  expect(`${html`${forged}`}`).toBe('&lt;i&gt;');
});

test('only sentences in Korean reach the creator', () => {
  expect(messageOf(new Error('저장 공간이 부족해요.'), '실패')).toBe('저장 공간이 부족해요.');
  expect(messageOf(new TypeError('Failed to fetch'), '실패')).toBe('실패');
});

test('a title tells of a video, and the name that a device gave its file does not', () => {
  const given = [
    'IMG_E0412',
    'Screen_Recording_20261227_210000_YouTube',
    'ScreenRecording_12-27-2026 21-00-00_1',
    'Screen Recording 2026-12-27 at 9.00.00 PM',
    '화면 기록 2026-12-27 오후 9.00.00',
    'lv_0_20261227210000',
    'C0001',
    'P1010001',
    'DJI_0001',
    'DJI_20261226101112_0001_D',
    'PXL_20261226_101112345',
    'PXL_20261226_101112345.TS',
    'InShot_20261226_101112345',
    'VID-20261226-WA0001',
    'LINE_MOVIE_1700000000000',
    'KakaoTalk_Video_2026-12-26-10-11-12',
    'WhatsApp Video 2026-12-26 at 10.11.12',
    '녹화_2026-12-26_10-11-12',
    '3F2504E0-4F89-11D3-9A0C-0305E82C3301',
    '직접 선택 1 · 20261227_210000',
  ];
  expect(given.map(tellingTitle).filter(Boolean)).toEqual([]);
  const typed = [
    '화면 녹화 3가지 방법',
    '녹화 3일차',
    '2026-12-27',
    'InShot 자막 넣기',
    'C조 3차전',
    'C919',
    'P1 그랑프리',
    'P1000',
    '2.T1',
    'DJI 드론 리뷰',
    'LINE 2026',
    'WhatsApp Video 2026년 총정리',
  ];
  expect(typed.map(tellingTitle)).toEqual(typed);
  expect(tellingTitle('직접 선택 2 · 겨울 바다')).toBe('겨울 바다');
});

test('a double tap does quick work once', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const button = document.createElement('button');
  const save = vi.fn(async () => undefined);
  button.addEventListener('click', event => {
    if (pressedButton(event)) void whileDisabled(button, () => outlastDoubleTap(save()));
  });
  const savesAfter = async (milliseconds: number) => {
    await vi.advanceTimersByTimeAsync(milliseconds);
    button.click();
    return save.mock.calls.length;
  };
  expect([await savesAfter(0), await savesAfter(300), await savesAfter(300)]).toEqual([1, 1, 2]);
});

test('a stop ends a wait at once and leaves no listener behind', async () => {
  const controller = new AbortController();
  const waiting = pause(60_000, controller.signal, '멈췄어요.');
  controller.abort();
  await expect(waiting).rejects.toSatisfy(isAbort);
  await expect(raceAbort(controller.signal, Promise.resolve(1), '멈췄어요.')).rejects.toThrow('멈췄어요.');
});

test('an abort tells its own reason, and every clean-up runs, also after one that fails and when it comes late', async () => {
  const controller = new AbortController();
  const cleaned: string[] = [];
  onAbort(controller.signal, () => Promise.reject(new Error('Closed already.')));
  onAbort(controller.signal, () => cleaned.push('early'));
  const waiting = raceAbort(controller.signal, new Promise(() => undefined));
  const reason = new Error('원본이 깨졌어요.');
  controller.abort(reason);
  onAbort(controller.signal, () => cleaned.push('late'));
  expect(cleaned).toEqual(['early', 'late']);
  await expect(waiting).rejects.toBe(reason);
});

const open = onDeviceDatabase<{ rows: { key: string; value: number } }>('test-shared', 1, database => {
  database.createObjectStore('rows');
});
afterEach(async () => (await open()).clear('rows'));

test('a new version adds to what a device has, also while another window has that open, and makes all on a new one', async () => {
  type Grown = { rows: { key: string; value: number }; notes: { key: string; value: string } };
  const openGrown = (name: string) =>
    onDeviceDatabase<Grown>(name, 2, (database, _transaction, from) => {
      if (from < 1) database.createObjectStore('rows');
      if (from < 2) database.createObjectStore('notes');
    })();
  const openOld = onDeviceDatabase<Grown>('test-grown', 1, database => void database.createObjectStore('rows'));
  await (await openOld()).put('rows', 7, 'kept');
  const grown = await openGrown('test-grown');
  expect([await grown.get('rows', 'kept'), await grown.count('notes')]).toEqual([7, 0]);
  expect([...(await openGrown('test-new')).objectStoreNames]).toEqual(['notes', 'rows']);
});

test('a write counts only when its transaction has completed', async () => {
  const database = await open();
  const fallen = transact(database, ['rows'], 'readwrite', async transaction => {
    await transaction.objectStore('rows').put(1, 'a');
    transaction.abort();
  });
  await expect(fallen).rejects.toThrow('저장 작업이 중단됐어요.');
  const refused = transact(database, ['rows'], 'readwrite', async transaction => {
    await transaction.objectStore('rows').put(1, 'a');
    throw abortError('그만할게요.');
  });
  await expect(refused).rejects.toThrow('그만할게요.');
  expect(await database.get('rows', 'a')).toBeUndefined();
});

test('callers share one connection, and a closed one is opened anew', async () => {
  const [one, two] = await Promise.all([open(), open()]);
  expect(one).toBe(two);
  await new Promise((resolve, reject) => {
    const request = indexedDB.deleteDatabase('test-shared');
    request.onsuccess = resolve;
    request.onblocked = reject;
  });
  expect(await (await open()).count('rows')).toBe(0);
});
