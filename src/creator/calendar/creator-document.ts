import type { CreatorData } from '../../model/creator';
import { durableList } from '../../shared/durable-list';
import { isRecord } from '../../shared/text';

// Where the document lies and how it is read. The first page needs no more of the calendar than this.

export const CREATOR_KEY = 'kovimbra-creator-v1';

type KeyValueStore = Pick<Storage, 'getItem' | 'setItem'>;

/** The stored text, with the copy that outlives a crash. */
export const storedCreator = durableList(CREATOR_KEY);

export const deviceStorage: KeyValueStore = {
  getItem: key => localStorage.getItem(key),
  setItem: (_, text) => storedCreator.write(text),
};

export const emptyCreator = (): CreatorData => ({ version: 1, channels: [], posts: [], metrics: [] });

/** Earlier releases took a file's whole name for a post and its video, with the time that a save puts before it. */
const STAMPS = /(?<="(?:title|name)":")\d{13}-/g;

/** Parses the document afresh. A damaged text fails: taken for an absent one, the next change would overwrite it. */
export function readCreatorData(storage = deviceStorage): CreatorData {
  const text = orFail('제작 관리 저장 공간을 읽지 못했어요.', () => storage.getItem(CREATOR_KEY));
  if (!text) return emptyCreator();
  return orFail('제작 관리 데이터 형식을 읽지 못했어요. 기존 자료는 덮어쓰지 않았습니다.', () => {
    const data: unknown = JSON.parse(text.replaceAll(STAMPS, ''));
    if (isCreatorData(data)) return data;
    throw new TypeError('The text is no document of version 1.');
  });
}

export function writeCreatorData(data: CreatorData, storage = deviceStorage): void {
  orFail('기기 저장 공간이 부족해 변경을 저장하지 못했어요.', () => storage.setItem(CREATOR_KEY, JSON.stringify(data)));
}

/** The records aren't looked at: only those that passed the rules were ever written. */
function isCreatorData(value: unknown): value is CreatorData {
  return isRecord(value) && value.version === 1 && [value.channels, value.posts, value.metrics].every(Array.isArray);
}

function orFail<Result>(sentence: string, work: () => Result): Result {
  try {
    return work();
  } catch (cause) {
    throw new Error(sentence, { cause });
  }
}
