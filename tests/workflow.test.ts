/*
 * Follows what the studio remembers as a visitor moves between steps, videos, windows and
 * restarts. Windows opened from one visitor share their storage, so a change made in one is
 * awaited in the other by polling. What the pages show is compared first, and the stored draft is
 * read directly where a project's link to it matters. The last test signs in and checks which
 * languages the server writes texts for.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { connectOriginal, newVisitor, openStudio, told } from './app';
import { watchRoad } from './road';
import { openWithSignIn, signIn } from './sign-in';

const CLIP = 'simulator/site/clips/red.mp4';

/** The fold with the rights check and the scale. */
const RIGHTS = '.rights-verdict';

/**
 * A missing entry reads as an empty object, so a check fails on the compared value and not on the
 * parsing.
 */
const storedDraft = (page: Page) =>
  page.evaluate(() => JSON.parse(localStorage.getItem('kovimbra-workflow-draft-v1') ?? '{}'));

/**
 * The field keeps the focus here. The callers go on by closing the editor or by waiting for the
 * text in another window.
 */
async function writeHeadline(page: Page, headline: string): Promise<void> {
  await page.click('#editor [data-tab="caption"]');
  await page.fill('#edit-headline', headline);
}

async function closeEditor(page: Page): Promise<void> {
  await page.click('#editor [data-edit="close"]');
  // This state is met by an editor that is gone from the page as well as by one that is merely not
  // shown.
  await page.waitForSelector('#editor', { state: 'hidden' });
}

test('the template library: search, favourites over a restart, a template of one’s own, and its sample', async () => {
  const page = await openStudio(await newVisitor(), '#templates');
  const names = () => page.locator('#template-library :is(h2, b)').allInnerTexts();
  await page.fill('#template-search', '티켓');
  // The card for a new template stays beside the matches, so a single hit gives two names.
  expect(await names()).toEqual(['새 템플릿', '씬 티켓']);
  await page.waitForSelector('[data-template="ticket"] img');
  await page.click('[data-template-favorite="ticket"]');
  await page.reload();
  await page.click('[data-filter="favorites"]');
  expect(await names()).toEqual(['새 템플릿', '씬 티켓']);

  await page.click('[data-action="template-new"]');
  // One space would satisfy a plain required field. The form's own message shows that a blank name
  // counts as none.
  await page.fill('#sheet [name="name"]', ' ');
  await page.click('#sheet [type="submit"]');
  await expect.poll(() => page.innerText('#sheet .form-error')).toBe('템플릿 이름을 입력해주세요.');
  // The tag must come back as text. If the name were inserted as markup, the label read below
  // would lack the <b>.
  await page.fill('#sheet [name="name"]', '<b>나의 것');
  await page.click('#sheet [type="submit"]');
  await expect.poll(() => page.innerText('#flow-step-3 [aria-pressed="true"] b')).toBe('8. <b>나의 것');

  await page.click('[data-template-demo="ticket"]');
  await page.waitForSelector('.template-demo[open]');
  // The address changes while the sample is open, and the dialog must not stay behind over the new
  // page.
  await page.evaluate(() => location.assign('#home'));
  await page.waitForSelector('.template-demo', { state: 'detached' });
});

/**
 * Runs in the page. A field that gets the focus is brought above the keyboard 120 ms later: no thumb types as quickly, and a
 * tap meanwhile would meet what moves beneath it.
 */
const untilScrolled = () =>
  new Promise<void>(resolve => {
    let last = scrollY;
    let restingFrames = 0;
    const look = () => {
      // Any movement sets the count back to 0, so only 20 frames in a row without scrolling end
      // the wait, about a third of a second at 60 frames per second.
      restingFrames = scrollY === last ? restingFrames + 1 : 0;
      last = scrollY;
      if (restingFrames < 20) requestAnimationFrame(look);
      else resolve();
    };
    // Counting starts when the scroll is due, so the stillness before it does not count. The
    // position was read before the delay, so a jump in the meantime makes the first look start at
    // 0.
    setTimeout(look, 120);
  });

test('step 4 follows what the editor saves, in this window and in another', async () => {
  const visitor = await newVisitor();
  const page = await openStudio(visitor);
  await page.click('.bottom-nav [data-action="create"]');
  await connectOriginal(page, CLIP);
  await page.click('[data-workflow-rec-kind="music"]');
  await page.click('[data-workflow-music-phrase="custom"]');
  await page.keyboard.type('고음');
  // evaluate waits for the promise that the function returns, so the tap comes only when the page
  // is at rest.
  await page.evaluate(untilScrolled);
  // The tap that leaves the field is the one that opens the editor.
  await page.tap('#workflow-ready-edit');
  await page.waitForSelector('#editor[open]', { timeout: 20_000 }).catch(async error => {
    // On a busy machine the browser can take the tap for a long press, which doesn't even leave the field.
    if (!(await page.locator('input:focus').count())) throw error;
    await page.tap('#workflow-ready-edit');
  });
  await writeHeadline(page, '편집기에서 쓴 제목');
  await closeEditor(page);
  expect(await page.inputValue('#workflow-headline')).toBe('편집기에서 쓴 제목');

  await page.fill('#workflow-headline', '4단계의 제목');
  const other = await openStudio(visitor, '#projects');
  // The test's windows all have the focus.
  await page.evaluate(() => dispatchEvent(new Event('blur')));
  const list = () => other.evaluate(() => localStorage.getItem('brinvex-mobile-projects-v1'));
  // The other window opens the project from this list, so the title has to be stored there before
  // the card is clicked.
  await expect.poll(list).toContain('4단계의 제목');
  await other.click('.card-text');
  await other.click('#editor [data-tab="caption"]');
  expect(await other.inputValue('#edit-headline')).toBe('4단계의 제목');
  await writeHeadline(other, '다른 창의 제목');
  await expect.poll(() => page.inputValue('#workflow-headline')).toBe('다른 창의 제목');
  await page.click(RIGHTS);
  await page.click('[data-workflow-scale="1.15"]');
  // The other window still has the project open in its editor, so the scale is refused here with a
  // message.
  await told(page, '다른 창에서 편집하고 있는 작업이에요.');

  await closeEditor(other);
  await other.click('.card [data-delete]');
  await other.click('#sheet [data-confirm-delete]');
  await page.waitForSelector('#workflow-waveform-recommend:disabled');
  // Deleting the project has to reach the draft as well: its projectId becomes empty and no longer
  // points to something that is gone.
  await expect.poll(async () => (await storedDraft(other)).projectId).toBe('');
});

test('a window that only looks on goes along to the next video, and brings the last one back to nobody', async () => {
  const visitor = await newVisitor();
  // This window is never clicked or typed in, so whatever it shows of the other one's work has
  // come to it by itself.
  const idle = await openStudio(visitor, '#shorts-create');
  const page = await openStudio(visitor, '#shorts-create');
  await connectOriginal(page, CLIP);
  await page.click('#workflow-ready-edit');
  await writeHeadline(page, '지난 영상');
  await closeEditor(page);
  await expect.poll(() => idle.inputValue('#workflow-headline')).toBe('지난 영상');
  await page.fill('#workflow-url', 'https://youtu.be/aaaaaaaaaaa');
  await page.click('[data-action="workflow-confirm-link"]');
  for (const window of [idle, page]) {
    await window.waitForSelector('#workflow-original-help:has-text("선택한 영상의 원본 파일")');
    expect(await window.inputValue('#workflow-headline')).toBe('');
  }
  // The id is the last part of the link. An idle window that wrote its old state back would put
  // the former headline or project in here again.
  expect(await storedDraft(page)).toMatchObject({ id: 'aaaaaaaaaaa', projectId: '', headline: '' });
});

test('two videos worked on in turn keep each what was chosen for it, also over a restart', async () => {
  const visitor = await newVisitor();
  await watchRoad(visitor);
  const page = await openStudio(visitor, '#template-select');
  // Switches to a video that was connected before, and waits until its name is shown, so that
  // shown() does not read the fields of the previous one.
  const keep = async (name: string) => {
    await page.click('#workflow-original-select');
    await page.click(`[data-workflow-original]:has-text("${name}")`);
    await page.waitForSelector(`#workflow-original-help:has-text("연결됨 · ${name}")`);
  };
  // The order is headline, enlarged scale, language and template, and the lists red and green
  // below follow it.
  const shown = async () => [
    await page.inputValue('#workflow-headline'),
    await page.getAttribute('[data-workflow-scale="1.15"]', 'aria-pressed'),
    await page.inputValue('#workflow-output-language'),
    await page.innerText('.template-applied h3'),
  ];
  await page.click('[data-workflow-template-set="ticket"]');
  await connectOriginal(page, CLIP);
  await page.click(RIGHTS);
  await page.click('[data-workflow-scale="1.15"]');
  await page.selectOption('#workflow-output-language', 'en', { force: true });
  await page.fill('#workflow-headline', '빨간 영상');
  const red = ['빨간 영상', 'true', 'en', '씬 티켓'];

  await connectOriginal(page, 'simulator/site/clips/green.mp4');
  await page.waitForSelector('#workflow-original-help:has-text("green")');
  // A new video starts with an empty headline, without the enlarged scale and in the original
  // language, but takes over the template chosen last.
  expect(await shown()).toEqual(['', 'false', 'original', '씬 티켓']);
  await page.selectOption('#workflow-output-language', 'ja', { force: true });
  await page.fill('#workflow-headline', '초록 영상');
  // Another template for the green video must leave the red one with its own, which the comparison
  // after the switch back shows.
  await page.click('#workflow-template-picker-open');
  await page.click('#sheet [data-workflow-template-set="frame"]');
  await told(page, '포커스 온 템플릿을 적용했어요.');
  const green = ['초록 영상', 'false', 'ja', '포커스 온'];

  await keep('red');
  expect(await shown()).toEqual(red);
  await page.reload();
  await page.waitForSelector('#workflow-original-help:has-text("red")');
  expect(await shown()).toEqual(red);
  await keep('green');
  expect(await shown()).toEqual(green);
  await page.click('.bottom-nav [href="#projects"]');
  await page.click('.card:has-text("red") .card-text');
  await page.click('#editor [data-tab="caption"]');
  // The editor reads the project rather than the fields of the step, so the headline is checked
  // there too, while green is the video in work.
  expect(await page.inputValue('#edit-headline')).toBe('빨간 영상');
});

test('signed in, a browser has the server write the Korean texts, and refuses other languages', async () => {
  const { page } = await openWithSignIn();
  await signIn(page);
  await page.keyboard.press('Escape');
  await page.click('.bottom-nav [data-action="create"]');
  // The link stands behind other words, as in a shared text, and has to be found among them.
  await page.fill('#workflow-url', '김치찌개 https://youtu.be/aaaaaaaaaaa');
  await page.click('[data-action="workflow-confirm-link"]');
  await page.evaluate(() => location.assign('#upload'));
  // The status first names a place in the order and later reports the finished text. The waits
  // keep to this sequence, as the first message may be gone by the end.
  await page.waitForSelector('#upload-copy-status:has-text("번째예요")');
  await page.waitForSelector('#upload-copy-status:has-text("AI가 작성했어요.")');
  // At least one hashtag has to begin with a Hangul syllable, which is the range that the pattern
  // spans.
  expect(await page.inputValue('#youtube-upload-description')).toMatch(/#[가-힣]/);

  await page.click('[data-upload-lang="en"]');
  await page.waitForSelector('#upload-copy-status:text("선택한 채널 언어의 AI 작성은 Android 앱에서 사용해주세요.")');
  // The title stays empty for English, so the Korean one is not carried over into a language that
  // was refused.
  expect(await page.inputValue('#youtube-upload-title')).toBe('');
});
