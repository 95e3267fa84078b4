import { youtubeVideoId } from '../../bridge/video-links';
import { composed } from '../../shared/text';
import { sourceTitle } from '../core/source-data';

// Reads a pasted list of links, or an exported CSV, TSV or text file.

const MAX_LINKS = 10_000;

interface LinkItem {
  id: string;
  title: string;
}

interface LinkList {
  /** Each video once, in the order in which it was first met. */
  items: LinkItem[];
  duplicates: number;
  /** The number of rows that hold text but no video. */
  ignored: number;
}

const VIDEO_HEADERS = new Set('videoid youtubevideoid videourl youtubeurl url link 영상id 영상주소'.split(' '));
const TITLE_HEADERS = new Set('title videotitle name 제목 영상제목'.split(' '));

/** The places of a row's video and title; -1 when there is no title column. */
interface Columns {
  video: number;
  title: number;
}

/** Reads all of a list or nothing: it fails with a sentence on an open quote and on more than 10,000 videos. */
export function parseSourceText(text: string): LinkList {
  const items = new Map<string, LinkItem>();
  let [duplicates, ignored] = [0, 0];
  let columns: Columns | undefined;
  const rows = csvRows(composed(text).replace(/^\uFEFF/, ''));
  for (const [index, row] of rows.entries()) {
    const header = headerOf(row, columns, rows[index + 1]);
    if (header) {
      columns = header;
      continue;
    }
    const found = columns ? linkAt(row, columns) : linksWithoutHeader(row);
    if (!found.length && row.some(cell => cell.trim())) ignored += 1;
    for (const { id, title } of found) {
      if (items.has(id)) duplicates += 1;
      else items.set(id, { id, title: sourceTitle(id, title.trim()) });
    }
    if (items.size > MAX_LINKS) {
      throw new Error('한 번에 최대 10,000개 링크까지 가져올 수 있어요. 파일을 나눠서 선택해주세요.');
    }
  }
  return { items: [...items.values()], duplicates, ignored };
}

/** The columns that a header row names. A video that is merely titled "Link" makes no header. */
function headerOf(row: string[], current: Columns | undefined, below: string[] = []): Columns | undefined {
  const keys = row.map(cell => cell.toLowerCase().replace(/[\s_-]+/g, ''));
  const isTitleOfVideo = (place: number) => {
    const columns = current ?? FIRST_TWO;
    if (place !== columns.title || !youtubeVideoId(row[columns.video])) return false;
    // "Description" and "video_title" have the form of an id too. The row below shows where the videos are.
    return Boolean(youtubeVideoId(below[columns.video])) || !youtubeVideoId(below[place]);
  };
  const video = keys.findIndex((key, place) => VIDEO_HEADERS.has(key) && !isTitleOfVideo(place));
  return video < 0 ? undefined : { video, title: keys.findIndex(key => TITLE_HEADERS.has(key)) };
}

/** Without a header, a short row is taken for a video and its title. */
const FIRST_TWO: Columns = { video: 0, title: 1 };

function linkAt(row: string[], { video, title }: Columns): LinkItem[] {
  const id = youtubeVideoId(row[video]);
  return id ? [{ id, title: row[title] ?? '' }] : [];
}

function linksWithoutHeader(row: string[]): LinkItem[] {
  const links = row
    .flatMap(cell => cell.match(/https?:\/\/[^\s<>"']*[^\s<>"'),]/g) ?? [])
    .flatMap(link => youtubeVideoId(link) ?? [])
    .map(id => ({ id, title: '' }));
  return links.length || row.length > 3 ? links : linkAt(row, FIRST_TWO);
}

function delimiterOf(text: string): string {
  const [firstLine = ''] = text.split('\n', 1);
  if (firstLine.includes('\t')) return '\t';
  return firstLine.includes(';') && !firstLine.includes(',') ? ';' : ',';
}

function csvRows(text: string): string[][] {
  const delimiter = delimiterOf(text);
  const rows: string[][] = [];
  let row: string[] = [];
  let cell = '';
  let isQuoted = false;
  for (let at = 0; at < text.length; at++) {
    const character = text[at];
    if (character === '"' && (isQuoted || !cell)) {
      if (isQuoted && text[at + 1] === '"') cell += text[++at];
      else isQuoted = !isQuoted;
    } else if (isQuoted || (character !== delimiter && character !== '\n' && character !== '\r')) {
      cell += character;
    } else {
      row.push(cell);
      cell = '';
      if (character === delimiter) continue;
      if (character === '\r' && text[at + 1] === '\n') at++;
      rows.push(row);
      row = [];
    }
  }
  if (isQuoted) throw new Error('CSV 따옴표가 닫히지 않았어요. 내보낸 원본 파일을 선택해주세요.');
  if (cell || row.length) rows.push([...row, cell]);
  return rows;
}

const MAX_FILE_BYTES = 5 * 1024 ** 2;

/** The links of an exported file, which is UTF-8 unless its first two bytes say UTF-16. Fails with a sentence. */
export async function readLinkFile(file: File): Promise<LinkList> {
  if (file.size > MAX_FILE_BYTES) throw new Error('5MB 이하의 CSV·TXT 파일을 선택해주세요.');
  if (!/\.(csv|txt)$/i.test(file.name)) throw new Error('압축을 푼 CSV·TXT 파일을 선택해주세요.');
  const bytes = new Uint8Array(await file.arrayBuffer());
  const encodings: Record<string, string> = { '255,254': 'utf-16le', '254,255': 'utf-16be' };
  const list = parseSourceText(new TextDecoder(encodings[bytes.subarray(0, 2).join()]).decode(bytes));
  if (!list.items.length) throw new Error('파일에서 영상 ID나 링크를 찾지 못했어요. 재생목록 CSV인지 확인해주세요.');
  return list;
}
