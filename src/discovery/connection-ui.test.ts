/*
 * Checks the schedule sentences and the status line of the connection sheet. The table feeds
 * schedules straight to the text builder, while the second test opens the sheet repeatedly in one
 * dialog with a stubbed loader. Each opening redraws the content, so every check starts from the
 * waiting text.
 */
import { expect, test } from 'vitest';
import type { CatalogApiStatus } from '../catalog/server/catalog-connection';
import { setMarkup } from '../shared/html';
import { catalogScheduleText, openCatalogConnection, updateCatalogConnection } from './connection-ui';

// In the first row 24:00 fails the time pattern, which leaves 06:00 and 18:00, 720 minutes apart
// both ways.
test.each([
  [{ dailyTimes: ['18:00', '06:00', '24:00'] }, '720분 간격 · 하루 2회 자동 수집. 같은'],
  [{ dailyTimes: ['06:00', '09:00', '18:00'] }, '하루 3회 자동 수집 · 한국시간 06:00 · 09:00 · 18:00. 같은'],
  [{ dailyTime: '06:00' }, '하루 1회 자동 수집 · 한국시간 06:00. 같은'],
  [{ runsPerDay: 4, regions: ['KR', 'US', 'us'] }, '하루 4회 자동 수집. 매회 2개 지역 함께 확인. 같은'],
  [{ maxItemsPerDay: 5000 }, '서버 수집 일정 확인 필요. 하루 최대 5,000개 영상 정보를 확인합니다(중복 포함). 같은'],
])('the schedule %o', (schedule, start) => {
  // Rows end in the first word of the closing sentence, so an unexpected sentence before it fails
  // too.
  expect(catalogScheduleText(schedule).slice(0, start.length)).toBe(start);
});

test('the status line gives up at its deadline, and a late status never covers a submitted address', async () => {
  const dialog = document.body.appendChild(document.createElement('dialog'));
  dialog.show();
  const open = (status: Promise<CatalogApiStatus>) =>
    openCatalogConnection({
      showSheet(_title, content) {
        setMarkup(dialog, content);
        return dialog;
      },
      loadStatus: () => status,
      address: '',
      timeout: 10,
    }).shown;
  const line = () => dialog.querySelector('[data-catalog-status]')?.textContent;
  const status = Promise.resolve<CatalogApiStatus>({
    configured: true,
    address: '',
    online: false,
    isFull: false,
    total: 1200,
    syncedAt: 0,
  });

  // This promise never settles, so only the deadline can end the wait.
  await open(new Promise(() => {}));
  expect(line()).toContain('자동 연결을 다시 시도하고 있어요.');
  await open(status);
  expect(line()).toContain('현재 저장 자료 1200개 · 자동 재연결 중 · 받은 자료 사용\n아직 동기화하지 않았어요.');
  await open(Promise.resolve({ ...(await status), online: true, isFull: true }));
  expect(line()).toContain('1200개 · 수집 자료를 저장하지 못했어요.');
  const shown = open(status);
  // Runs before the status callback, which needs a microtask even for a resolved promise.
  updateCatalogConnection(dialog, '확인 중');
  await shown;
  expect(line()).toBe('확인 중');
});
