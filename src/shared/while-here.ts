import { abortError } from './abort';

/** Where the creator is: the page, and the dialogs over it by their first headings. Later ones may count what is done. */
function place(): string {
  const headings = Array.from(document.querySelectorAll('dialog[open]'), dialog => dialog.querySelector('h1, h2'));
  return [location.hash, ...headings.map(heading => heading?.textContent)].join('\n');
}

let waits = 0;

/**
 * Waits for what a sheet or another dialog needs before it opens. It ends in an abort when the creator has gone on
 * meanwhile, to another page, to another dialog or to a later press that waits for its own.
 */
export async function whileHere<Result>(needed: Promise<Result>): Promise<Result> {
  waits += 1;
  const [wait, left] = [waits, place()];
  const result = await needed;
  if (wait !== waits || place() !== left) throw abortError('그 사이에 다른 화면으로 갔어요.');
  return result;
}
