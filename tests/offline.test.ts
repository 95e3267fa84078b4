/*
 * Checks in a browser that a service worker keeps the built studio working when its server fails,
 * moves to a new release or stops answering. The first test uses one server on the build itself;
 * the others take a private copy from startSite, because they write into its folder. The tests
 * steer a server through its `faults` and follow an installation through the cache names that
 * releasesOn returns. A list with a single name means that the new cache is there and the older
 * ones are gone, so the steps that take the server away wait for it.
 */
import { cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import type { Page } from 'playwright';
import { afterAll, expect, inject, onTestFinished, test } from 'vitest';
import { startServer } from '../simulator/server/server';
import { CACHE_NAME } from '../src/shell/offline/offline-data';
import { newVisitor } from './app';

const server = await startServer({ root: inject('build') });
afterAll(() => server.close());

const project = { id: 'sea', kind: 'file', title: '겨울 바다에서 배운 것', createdAt: 1, updatedAt: 1 };
const license = '/fonts/text-license.txt';

test('after one visit the studio works on without its server', async () => {
  const visitor = await newVisitor({ serviceWorkers: 'allow' });
  const page = await visitor.newPage();
  // Any file of the studio will do to leave a trace of an earlier release.
  await page.goto(server.url + license);
  await page.evaluate(() => caches.open('kovimbra-v1'));
  await page.goto(server.url);
  await page.evaluate(saved => localStorage.setItem('brinvex-mobile-projects-v1', JSON.stringify([saved])), project);
  // The installation goes on after goto has returned, hence the poll. It passes only when the
  // studio's own cache exists and the planted kovimbra-v1 has gone.
  await expect.poll(() => releasesOn(page)).toEqual([CACHE_NAME]);

  const statusOfLicense = () => page.evaluate(async address => (await fetch(address)).status, license);
  // As long as the server answers, its word counts: the 404 reaches the page although the device
  // has a copy. The same address gives 200 once the server is offline, and that answer comes from
  // the copy.
  server.faults.status[license] = 404;
  expect(await statusOfLicense()).toBe(404);
  server.faults.offline = true;
  expect(await statusOfLicense()).toBe(200);

  for (const address of ['/', '/?from=home#projects', '/never/visited#projects']) {
    // Passing through about:blank makes each address a fresh page load that the worker has to
    // answer, not a move within the open document.
    await page.goto('about:blank');
    await page.goto(server.url + address);
    await page.waitForSelector('main h1');
    // The other two addresses carry #projects themselves, so only the bare one needs a tap to
    // reach the list.
    if (address === '/') await page.click('.bottom-nav [data-nav="projects"]');
    await expect.poll(() => page.locator('.card b').allInnerTexts()).toEqual([project.title]);
  }

  const pages = {
    '/privacy.html': 'h1:text("개인정보처리방침")',
    '/terms.html': 'h1:text("서비스 이용약관")',
    '/account-deletion.html': 'h1:text("계정·자료 삭제")',
    '/#script': '#script-status[data-status="saved"]',
  };
  // An unknown path such as /never/visited shows the studio, so an answer alone proves little
  // here. Each selector stands for content of its own page.
  for (const [address, content] of Object.entries(pages)) {
    await page.goto(server.url + address);
    await page.waitForSelector(content);
  }

  const film = await page.evaluate(async () => {
    const address = 'assets/sample.mp4';
    const { size } = await (await fetch(address)).blob();
    // With a size of 1000, the second range asks for 900-1005 and is cut to 900-999, which is 100
    // bytes. The third starts at 1000, just behind the last byte, and gets 416. The last, counted
    // from the end, is answered with the whole film and status 200.
    const ranges = ['bytes=0-', `bytes=${size - 100}-${size + 5}`, `bytes=${size}-`, 'bytes=-500'];
    // The four requests start here and are awaited only in the return, so they run beside the
    // loading of the video element.
    const replies = ranges.map(async range => {
      const reply = await fetch(address, { headers: { Range: range } });
      return [reply.status, (await reply.blob()).size, reply.headers.get('Content-Range')];
    });
    const video = document.createElement('video');
    video.src = address;
    await new Promise((resolve, reject) => {
      video.addEventListener('seeked', resolve);
      video.addEventListener('error', () => reject(new Error(video.error?.message)));
      // The position is set before the film's metadata is there. The browser keeps it as the place
      // to start from and seeks when it can, which then fires `seeked`.
      video.currentTime = 5;
    });
    return { size, replies: await Promise.all(replies) };
  });
  expect(film.replies).toEqual([
    [206, film.size, `bytes 0-${film.size - 1}/${film.size}`],
    [206, 100, `bytes ${film.size - 100}-${film.size - 1}/${film.size}`],
    [416, 0, `bytes */${film.size}`],
    [200, film.size, null],
  ]);

  // A file that is neither on the device nor within reach has to fail like any lost request, and
  // must not be answered with the studio's page.
  const missing = page.evaluate(() => fetch('missing.mp4', { headers: { Range: 'bytes=0-' } }));
  await expect(missing).rejects.toThrow('Failed to fetch');
});

/** The names of the caches. An installation ends with the removal of those that no page needs. */
const releasesOn = (page: Page) => page.evaluate(() => caches.keys());

/** A server with a copy of the studio that a test may change. */
async function startSite() {
  const root = mkdtempSync(join(tmpdir(), 'release-'));
  cpSync(inject('build'), root, { recursive: true });
  const site = await startServer({ root });
  // Runs at the end of the test that called startSite, also when it fails. The server closes
  // before its folder is removed.
  onTestFinished(async () => {
    await site.close();
    rmSync(root, { recursive: true });
  });
  return { root, site };
}

const NEXT_CACHE = 'kovimbra-v9999';

/** Puts the next release in the place of the one in the folder: its number is higher, and all its code has other names. */
function releaseNext(root: string): void {
  // Turns main-AbCd1234.js into main-AbCd1234-next.js. The same function runs over the contents
  // and the paths, so references and file names stay in step.
  const rename = (text: string) =>
    text.replace(/(-[\w-]{8})(\.js|\.css)\b/g, '$1-next$2').replaceAll(CACHE_NAME, NEXT_CACHE);
  // The whole list is read before the first rename, so a file that has got its new name isn't met
  // a second time.
  for (const path of readdirSync(root, { recursive: true, encoding: 'utf8' })) {
    if (!/\.(js|css|html|json)$/.test(path)) continue;
    const file = join(root, path);
    writeFileSync(file, rename(readFileSync(file, 'utf8')));
    renameSync(file, rename(file));
  }
}

/**
 * Ends the worker that serves a page now, as a browser ends one without work. It spares those that are looked at, as all are
 * here: one that was started once more while the next release came would keep that waiting for minutes.
 */
async function endOfWorker(page: Page) {
  const inspector = await page.context().newCDPSession(page);
  // The listener has to be in place before ServiceWorker.enable is sent, as that makes the browser
  // report the versions it already has.
  const serving = new Promise<string>(resolve => {
    inspector.on('ServiceWorker.workerVersionUpdated', ({ versions }) => {
      const active = versions.find(({ status }) => status === 'activated');
      if (active) resolve(active.versionId);
    });
  });
  await inspector.send('ServiceWorker.enable');
  const versionId = await serving;
  // The id was taken when endOfWorker was called. Called before releaseNext, it keeps pointing at
  // the old release's worker after the next one has arrived.
  return () => inspector.send('ServiceWorker.stopWorker', { versionId });
}

test('a page that was open before a release keeps its parts until it is closed', async () => {
  const { root, site } = await startSite();
  const visitor = await newVisitor({ serviceWorkers: 'allow' });
  // The second window belongs to a visitor made without the service worker option and serves as
  // the contrast: after the release its tap ends in a toast, while the same tap in the first page
  // opens the editor.
  const [page, unprotected] = [await visitor.newPage(), await (await newVisitor()).newPage()];
  for (const window of [page, unprotected]) await window.goto(`${site.url}/#projects`);
  await unprotected.waitForSelector('main [data-action="sample"]');
  await page.evaluate(() => caches.open('kovimbra-v1'));
  await expect.poll(() => releasesOn(page)).toEqual([CACHE_NAME]);
  // The file is put on the site after the installation has ended, so it gets into a cache only
  // because the page fetches it.
  const model = 'models/listener/words.onnx';
  const isModelKept = () => page.evaluate(async address => Boolean(await caches.match(address)), model);
  mkdirSync(dirname(join(root, model)), { recursive: true });
  writeFileSync(join(root, model), 'weights');
  await page.evaluate(address => fetch(address), model);
  await expect.poll(isModelKept).toBe(true);

  const endWorker = await endOfWorker(page);
  releaseNext(root);
  const second = await visitor.newPage();
  await second.goto(site.url);
  const isReleaseWaiting = () =>
    second.evaluate(async () => Boolean((await navigator.serviceWorker.getRegistration())?.waiting));
  // The films come last.
  const isReleaseWhole = () =>
    second.evaluate(async name => {
      const cache = await caches.open(name);
      return Boolean(await cache.match('assets/template-sample.mp4'));
    }, NEXT_CACHE);
  await expect
    .poll(
      async () => {
        // This condition also acts: each round in which the next release is installed but held
        // back by the open page ends the old worker. The taps below then depend on one that the
        // browser starts anew.
        if (await isReleaseWaiting()) await endWorker();
        return isReleaseWhole();
      },
      { interval: 2000 },
    )
    .toBe(true);
  // releaseNext has taken the old names out of the folder, so code that this tap still needs has
  // to come from the old release's cache.
  await page.click('main [data-action="sample"]');
  await page.waitForSelector('#editor[open]');
  await unprotected.click('main [data-action="sample"]');
  await expect.poll(() => unprotected.innerText('#toast')).toContain('앱을 닫았다가 다시 열어주세요.');
  expect(await releasesOn(second)).toEqual([CACHE_NAME, NEXT_CACHE]);

  await page.close();
  await second.reload();
  await expect.poll(() => releasesOn(second)).toEqual([NEXT_CACHE]);
  site.faults.offline = true;
  await second.reload();
  await second.waitForSelector('.home-entries');
  // The server is offline and the old cache is gone, so the model has outlived the release under
  // which it was fetched.
  expect(await second.evaluate(async address => (await fetch(address)).text(), model)).toBe('weights');
});

test('the sample film is loaded once, and a server that never answers keeps nobody waiting', async () => {
  const { root, site } = await startSite();
  const visitor = await newVisitor({ serviceWorkers: 'allow' });
  const films: string[] = [];
  visitor.on('request', request => {
    // `serviceWorker()` gives a worker only for requests that the worker itself sends, so this
    // counts its loads from the server and not what the page asks of it.
    if (request.serviceWorker() && request.url().endsWith('/sample.mp4')) films.push(request.url());
  });
  const page = await visitor.newPage();
  await page.goto(`${site.url}/#projects`);
  await page.evaluate(() => caches.open('kovimbra-v1'));
  await page.waitForFunction(() => navigator.serviceWorker.controller);
  await page.click('main [data-action="sample"]');
  await page.waitForSelector('#editor .rec-card');
  // The count is taken after the installation has ended, because the installation could be what
  // loads the film a second time.
  await expect.poll(() => releasesOn(page)).toEqual([CACHE_NAME]);
  expect(films).toHaveLength(1);

  // The page of a release whose parts aren't on the device is no page to come back to.
  writeFileSync(join(root, 'index.html'), '<script type="module" src="parts/next.js"></script>');
  await page.goto('about:blank');
  await page.goto(site.url);
  // Ten minutes is longer than the steps below would wait, so the page has to come from the
  // device, and it has to be the studio and not the stub written above.
  site.faults.delay = 600_000;
  await page.goto('about:blank');
  await page.goto(site.url);
  // The class goes when all that follows the first page has come as well.
  await page.waitForSelector('main:not(.opening) .home-entries');
});
