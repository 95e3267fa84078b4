import { expect, test } from 'vitest';
import { setMarkup } from '../shared/html';
import {
  assessVideoCopyright,
  COPYRIGHT_OPTIONS_KEY,
  extractCopyrightCredits,
  readCopyrightOptions,
  saveCopyrightOptions,
} from './copyright-check';
import { copyrightBadgeMarkup, copyrightReportMarkup } from './source-report-card';

test('risky videos are hidden only while the check is on', () => {
  localStorage.removeItem(COPYRIGHT_OPTIONS_KEY);
  saveCopyrightOptions({ hideRiskyInDiscovery: true });
  expect(readCopyrightOptions()).toEqual({ enabled: false, hideRiskyInDiscovery: false });
  saveCopyrightOptions({ enabled: true, hideRiskyInDiscovery: true });
  expect(readCopyrightOptions()).toEqual({ enabled: true, hideRiskyInDiscovery: true });
  // Switching the check off drops the stored wish to hide, so switching it on again ends with
  // `hideRiskyInDiscovery: false`.
  saveCopyrightOptions({ enabled: false });
  saveCopyrightOptions({ enabled: true });
  expect(readCopyrightOptions()).toEqual({ enabled: true, hideRiskyInDiscovery: false });
  // Broken JSON, a pair of values that saving never leaves behind, and an empty string all read as
  // both options off.
  for (const damaged of ['{', '{"enabled":false,"hideRiskyInDiscovery":true}', '']) {
    localStorage.setItem(COPYRIGHT_OPTIONS_KEY, damaged);
    expect(readCopyrightOptions()).toEqual({ enabled: false, hideRiskyInDiscovery: false });
  }
});

test('a prohibition outranks every licence, and each phrase is told once as first written', () => {
  const license = '  Creative  Commons Attribution LICENSE (reuse allowed) ';
  expect(assessVideoCopyright({ license })).toMatchObject({ grade: 'SAFE', license: 'creativeCommon' });
  expect(assessVideoCopyright({ license: 'CC BY-SA' })).toMatchObject({ grade: 'CONDITIONAL', license: 'unknown' });

  // The licence alone would give SAFE, but the prohibition wins. Title and description hold the
  // same phrase in different case, and only the title's spelling is kept.
  const report = assessVideoCopyright({
    license,
    title: 'NO REUPLOAD',
    description: 'no reupload, 무단 배포 금지. Provided to YouTube by Label',
  });
  expect(report).toMatchObject({ grade: 'RISKY', prohibitionsFound: ['NO REUPLOAD', '무단 배포 금지'] });
  expect(report.checklist.map(({ status }) => status)).toEqual(['pass', 'fail', 'fail', 'warn']);
});

// Handles come out in lower case, without a trailing dot and once each. Plain words, a link, a
// number or a single letter after a credit word give none.
test.each([
  ['Credit: @Foo.Bar, via foo.bar', ['@foo.bar']],
  ['출처：haru_studio\nTikTok @sea-1', ['@haru_studio', '@sea-1']],
  ['via the sea, source: https://a.b, cr: 2024, ig: a', []],
  ['credit to the rightful owner', []],
])('the credits of “%s” are %j', (description, handles) => {
  expect(assessVideoCopyright({ description }).handles).toEqual(handles);
});

test('disclaimers are credits too', () => {
  expect(extractCopyrightCredits('Fair Use. fair use')).toEqual([{ type: 'disclaimer', raw: 'Fair Use' }]);
});

test('the card shows what strangers wrote as text, and offers only what can be done', () => {
  const report = assessVideoCopyright({ id: 'abcdefghijk', title: '<b>바다</b> all rights reserved' });
  const show = (...options: Parameters<typeof copyrightReportMarkup>) => {
    setMarkup(document.body, copyrightReportMarkup(...options));
    return document.body;
  };
  const card = show(report, { allowRemoteRefresh: true, busy: true });
  // Had the tags been parsed as markup, `textContent` would lack them.
  expect(card.querySelector('h3')?.textContent).toBe('<b>바다</b> all rights reserved');
  expect(card.querySelector('[data-copyright-exclude]')?.getAttribute('data-copyright-exclude')).toBe('abcdefghijk');
  expect(card.querySelector<HTMLButtonElement>('[data-copyright-refresh]')?.disabled).toBe(true);
  // Neither this call nor the next allows a remote refresh, so no refresh button can appear
  // either.
  expect(show(report, { excluded: true }).querySelector('button')).toBeNull();
  expect(show(assessVideoCopyright({ title: '바다' })).querySelector('button')).toBeNull();
  expect(String(copyrightBadgeMarkup(undefined))).toBe('');
});
