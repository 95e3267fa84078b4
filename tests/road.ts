import type { BrowserContext } from 'playwright';
import { loadEnv } from 'vite';
import { expect, onTestFinished } from 'vitest';
import { siteHosts } from '../src/model/video-site';

const { VITE_CATALOG_SERVER } = loadEnv('production', '.');

const THIS_MACHINE = /^(127\.0\.0\.1|localhost)$/;

/** How a request ends that no stand-in has answered: the tests' browser knows no other machine. */
const NO_WAY_OUT = /ERR_NAME_NOT_RESOLVED|ERR_INTERNET_DISCONNECTED/;

/**
 * Watches all that a visitor does until the test ends, and closes their browser then. The test fails for an uncaught
 * error, for words of the platform on a screen, however briefly, and for a request that tries to leave the machine.
 * The build's own catalog server, which every start asks, is down, and the video site has one picture for all videos.
 */
export async function watchRoad(visitor: BrowserContext): Promise<void> {
  const faults = new Set<string>();
  visitor.on('weberror', uncaught => faults.add(`Uncaught: ${uncaught.error().stack}`));
  visitor.on('requestfailed', request => {
    const isOutside = !THIS_MACHINE.test(new URL(request.url()).hostname);
    if (isOutside && NO_WAY_OUT.test(request.failure()?.errorText ?? '')) faults.add(`Requested: ${request.url()}`);
  });
  await visitor.route(`${VITE_CATALOG_SERVER}/**`, route => route.abort('connectionrefused'));
  await visitor.route(`https://${siteHosts.image}/**`, route => route.fulfill({ path: 'public/assets/icon.svg' }));
  await visitor.exposeFunction('tellOfWords', (words: string) => faults.add(`Shown: ${words}`));
  await visitor.addInitScript(watchWords);
  onTestFinished(async () => {
    await visitor.close();
    expect([...faults]).toEqual([]);
  });
}

/** Runs in the page. */
function watchWords(): void {
  const { tellOfWords } = window as unknown as { tellOfWords(words: string): void };
  const slip = /undefined|NaN|Infinity|\bnull\b|\[object |Invalid Date|\wError\b|Failed to |Cannot |is not a/;
  const attributeFilter = ['aria-label', 'aria-valuetext', 'title', 'placeholder', 'alt', 'value'];

  function read(node: Node): void {
    if (node instanceof HTMLScriptElement || node instanceof HTMLStyleElement) return;
    const texts = node instanceof Element ? attributeFilter.map(name => node.getAttribute(name)) : [];
    if (node instanceof Text && !node.parentElement?.matches('script, style')) texts.push(node.data);
    if (node instanceof HTMLInputElement || node instanceof HTMLTextAreaElement) texts.push(node.value);
    for (const text of texts) if (text && slip.test(text)) tellOfWords(text);
    for (const child of node.childNodes) read(child);
  }

  new MutationObserver(changes => {
    for (const { type, target, addedNodes } of changes) {
      for (const node of type === 'childList' ? addedNodes : [target]) read(node);
    }
  }).observe(document, { subtree: true, childList: true, characterData: true, attributeFilter });
}
