/*
 * Runs the app's own search, metadata, caption, download, planning and rights functions against
 * one simulated site and compares the answers with that site's records. The phone is installed
 * before the app's modules are loaded, so their calls end at the site instead of a real device.
 * The tests share the site object, while the download test installs the phone again with a storage
 * name of its own.
 */
import { expect, test } from 'vitest';
import type { SourceLanguage } from '../../src/model/transcript';
import { featured } from '../site/featured';
import { SEARCH_RESULTS, videoSite } from '../site/site';
import { installPhone } from './install';
import { videoFacts } from './video-frame';

// The video site as the app meets it through the phone.

const site = videoSite();
installPhone({ site, downloadSeconds: 0.01 });
/**
 * Loaded with await import because static imports are hoisted: they would run before installPhone
 * above, and these modules would be evaluated without a phone.
 */
const { importYouTubeOriginal, readYouTubeMetadata, readYouTubeTranscript, searchNativeYouTubeMetadata } = await import(
  '../../src/bridge/originals'
);
const { fetchNativePlaylist, resolveNativeChannel, resolveNativeVideoChannel } = await import(
  '../../src/bridge/native-platform'
);
const { planShortsOnDevice } = await import('../../src/planning/ondevice/ondevice-plan');
const { assessVideoCopyright } = await import('../../src/rights/copyright-check');
const { normalizeYoutubeTranscript } = await import('../../src/speech/transcript/youtube-transcript');

async function search(query: string, options: { country?: string; page?: number; limit?: number } = {}) {
  const { items, hasNextPage } = await searchNativeYouTubeMetadata({ query, ...options });
  return { rows: items as { id: string; title: string; duration: number }[], hasNextPage };
}

test('any query has stable pages of thin rows, with the best matches first', async () => {
  // Half of all results per page, so page 0 (the default) must announce a next page and page 1
  // must be the last.
  const limit = SEARCH_RESULTS / 2;
  const [first, second] = [await search('없는말', { limit }), await search('없는말', { limit, page: 1 })];
  expect([first.hasNextPage, second.hasNextPage]).toEqual([true, false]);
  // Both pages together reach the full count only if no id appears on both of them.
  expect(new Set([...first.rows, ...second.rows].map(({ id }) => id)).size).toBe(SEARCH_RESULTS);
  expect(await search('없는말', { limit })).toEqual(first);
  expect((await search('다른말', { limit })).rows).not.toEqual(first.rows);
  for (const field of ['license', 'publishedAt', 'description']) expect(first.rows[0]).not.toHaveProperty(field);

  const puppies = (await search('강아지 puppy')).rows.slice(0, 5).map(({ id }) => id);
  // Sorted because only membership in the top five matters here, not the order among the five
  // shorts.
  expect(puppies.sort()).toEqual([1, 2, 3, 4, 5].map(number => `sim4-short${number}`));
  const [german] = (await search('Tiere Deutsch', { country: 'DE' })).rows;
  expect(site.video(german?.id ?? '')?.channel.region).toBe('DE');
});

/**
 * One id for each clip: videos without a clip drop out through the empty array, and where several
 * share a clip the Map keeps the last one.
 */
const oneOfEachClip = new Map(site.videos.flatMap(({ clip, id }) => (clip ? [[clip, id]] : [])));

test.concurrent.for([...oneOfEachClip])('search, metadata and file agree on the %s clip', async ([, id]) => {
  const { blob, width, height } = await importYouTubeOriginal(id);
  const { duration } = await readYouTubeMetadata(id);
  // The id itself serves as the query, and its own video has to come first.
  expect((await search(id)).rows[0]).toMatchObject({ id, duration });
  // One digit of closeTo allows a difference below 0.05 seconds between the file and the stated
  // length.
  expect(await videoFacts(blob)).toEqual({ seconds: expect.closeTo(duration, 1), width, height });
  // The context serves only to decode, so a length of one frame is enough. A level above 0.1 shows
  // that the track isn't silent.
  const sound = await new OfflineAudioContext(1, 1, 16000).decodeAudioData(await blob.arrayBuffer());
  expect(sound.getChannelData(0).some(level => level > 0.1)).toBe(true);
});

test('one video comes larger at its second download, also after a restart', async () => {
  const download = async () => {
    installPhone({ site, storage, downloadSeconds: 0.01 });
    return videoFacts((await importYouTubeOriginal(featured.upgradable)).blob);
  };
  // A fresh name on each run, so no earlier download counts. It must be set before the first call
  // of download, which reads it.
  const storage = crypto.randomUUID();
  const first = await download();
  // Both downloads use the same storage, but each installs the phone anew, so the count of earlier
  // downloads has to come from the storage.
  expect(await download()).toEqual({ ...first, width: 2 * first.width, height: 2 * first.height });
});

test.for<SourceLanguage>(['korean', 'english', 'japanese'])('the talk in %s gives three shorts', async language => {
  const { duration } = await readYouTubeMetadata(featured.talk);
  const captions = await readYouTubeTranscript(featured.talk, language);
  const segments = normalizeYoutubeTranscript(captions.segments, duration);
  // The captions must reach into the last five seconds; an empty list gives undefined and fails
  // here too.
  expect(segments.at(-1)?.end).toBeGreaterThan(duration - 5);
  for (const length of [30, 60]) {
    const { clips } = await planShortsOnDevice({ duration, count: 3, length, language, segments });
    // Three different headlines also prove that at least three clips were planned.
    expect(new Set(clips.map(({ headline }) => headline)).size).toBe(3);
  }
});

test('what the site does not give is refused', async () => {
  await expect(readYouTubeTranscript(featured.withoutCaptions, 'korean')).rejects.toMatchObject({
    code: 'NO_CAPTIONS',
  });
  await expect(readYouTubeMetadata(featured.unavailable)).rejects.toMatchObject({ code: 'UNAVAILABLE' });
  // Checked by a part of the message, where the other refusals are checked by their code.
  await expect(importYouTubeOriginal(featured.live)).rejects.toThrow('라이브');
  await expect(resolveNativeChannel('@nobody')).rejects.toMatchObject({ code: 'NOT_FOUND' });
});

test('the rights check finds what the featured videos say of themselves', async () => {
  const report = async (id: string) => assessVideoCopyright(await readYouTubeMetadata(id));
  expect(await report(featured.talk)).toMatchObject({ grade: 'CONDITIONAL', hasMusicClaim: false });
  expect(await report(featured.creativeCommons)).toMatchObject({ grade: 'SAFE' });
  expect(await report(featured.prohibited)).toMatchObject({ grade: 'RISKY' });
  expect(await report(featured.musicCredit)).toMatchObject({ hasMusicClaim: true });
});

test('channels are found by handle, address and video, and a playlist holds what an app must not trust', async () => {
  expect(await resolveNativeChannel('https://www.youtube.com/@slow-kitchen')).toMatchObject({ title: '느린 부엌' });
  const last = site.videos.at(-1);
  const feed = await resolveNativeVideoChannel(last?.id ?? '');
  // The channel found through a video must list that same video, and its id must lead back to the
  // same items by address.
  expect(feed.items.map(({ id }) => id)).toContain(last?.id);
  expect((await resolveNativeChannel(`https://www.youtube.com/channel/${feed.id}`)).items).toEqual(feed.items);

  const { items } = await fetchNativePlaylist('PL-any-well-formed-id');
  // Exactly one entry has no video on the site, and exactly one has a thumbnail on an .example
  // host; a change to the playlist has to keep both.
  expect(items.filter(({ id }) => !site.video(id))).toHaveLength(1);
  expect(items.filter(({ thumbnail }) => thumbnail.includes('.example/'))).toHaveLength(1);
});
