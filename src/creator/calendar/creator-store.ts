import type { CreatorChannel, CreatorData, CreatorMediaRef, CreatorMetric, CreatorPost } from '../../model/creator';
import { buildChannel, buildMetric, buildPost, byId, type Input, type PostInput } from './creator-data';
import { readCreatorData, writeCreatorData } from './creator-document';
import { MAX_EPISODES } from './series-data';
import { windowStorage } from './window-storage';

/**
 * The one way to change the document. It holds nothing: each change reads, applies and writes in one synchronous step,
 * so what another window saved before is kept, and a change that fails writes nothing.
 */
export interface CreatorStore {
  read(): CreatorData;
  /** Saving leaves a channel active, even an archived one. */
  saveChannel(input: Input<CreatorChannel>): CreatorChannel;
  archive(kind: 'posts' | 'channels', id: string, restore?: boolean): CreatorPost | CreatorChannel;
  savePost(input: PostInput): CreatorPost;
  /** Adds all of the entries as new posts at the first stage, or none. */
  saveSeries(entries: readonly PostInput[]): CreatorPost[];
  saveMetric(input: Input<CreatorMetric>): CreatorMetric;
  /** Gives posts other links. Where `linkOf` answers every link as it is, nothing is written. */
  relink(linkOf: (media: CreatorMediaRef | null) => CreatorMediaRef | null): void;
}

export function createCreatorStore(storage = windowStorage): CreatorStore {
  const read = () => readCreatorData(storage);

  function change<Saved>(apply: (data: CreatorData) => Saved): Saved {
    const data = read();
    const saved = apply(data);
    writeCreatorData(data, storage);
    return saved;
  }

  return {
    read,
    saveChannel: input => change(data => putLast(data.channels, buildChannel(input, data))),
    archive: (kind, id, restore = false) =>
      change(data => {
        if (kind !== 'posts' && kind !== 'channels') throw new Error('보관 대상을 확인해주세요.');
        const record = byId<CreatorPost | CreatorChannel>(data[kind], id);
        if (!record) throw new Error('항목을 찾지 못했어요.');
        record.archivedAt = restore ? 0 : Date.now();
        return record;
      }),
    savePost: input =>
      change(data => {
        const old = byId(data.posts, input.id);
        if (input.id && !old) throw new Error('수정할 일정을 찾지 못했어요.');
        return putLast(data.posts, buildPost(input, data, old));
      }),
    saveSeries: entries =>
      change(data => {
        if (!Array.isArray(entries) || !entries.length || entries.length > MAX_EPISODES) {
          throw new Error('시리즈는 1~20편을 선택해주세요.');
        }
        return entries.map(entry => putLast(data.posts, buildPost({ ...entry, stage: '기획' }, data)));
      }),
    saveMetric: input => change(data => putLast(data.metrics, buildMetric(input, data))),
    relink(linkOf) {
      if (read().posts.every(({ media }) => linkOf(media) === media)) return;
      change(({ posts }) => {
        for (const post of posts) post.media = linkOf(post.media);
      });
    },
  };
}

/** Puts a record at the end of its list, in place of the one with its id. */
function putLast<Item extends { id: string }>(items: Item[], record: Item): Item {
  const index = items.findIndex(({ id }) => id === record.id);
  if (index >= 0) items.splice(index, 1);
  items.push(record);
  return record;
}
