/*
 * Turns the feed of a public playlist into candidates for the import preview. Nothing is saved
 * here, and repeats stay in, for the import plan to count.
 */
import { fetchNativePlaylist } from '../../bridge/native-platform';
import { isNative } from '../../bridge/plugins';
import { playlistId, youtubeVideoId } from '../../bridge/video-links';
import { isSiteImage } from '../../model/video-site';
import { isRecord, textOf } from '../../shared/text';
import { type NamedCandidate, sourceTitle } from '../core/source-data';

/** The videos that the public feed of a playlist gives. Only the phone can read one. */
export async function readPublicPlaylist(address: string): Promise<{ title: string; items: NamedCandidate[] }> {
  const playlist = playlistId(address);
  if (!isNative()) {
    throw new Error(
      '공개 주소에서 목록 읽기는 휴대폰 앱에서 지원합니다. 브라우저에서는 CSV 파일이나 영상 링크를 넣어주세요.',
    );
  }
  const feed = await fetchNativePlaylist(playlist);
  // The feed is checked piece by piece: anything but an array counts as an empty list.
  const entries: unknown[] = Array.isArray(feed.items) ? feed.items : [];
  const items = entries.filter(isRecord).flatMap(entry => {
    const id = youtubeVideoId(entry.id);
    // An entry without a readable video id is left out, and the rest are still read.
    if (!id) return [];
    // Kept only if isSiteImage accepts the address; otherwise the candidate has an empty
    // thumbnail.
    const picture = textOf(entry.thumbnail);
    return {
      id,
      title: sourceTitle(id, textOf(entry.title)),
      channel: textOf(entry.channel),
      thumbnail: isSiteImage(picture) ? picture : '',
      source: 'playlist',
      playlist,
    };
  });
  return { title: textOf(feed.title), items };
}
