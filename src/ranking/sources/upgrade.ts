/*
 * Looks for larger versions of originals that came from the video site and moves the rows over to
 * them. Each file is fetched, measured and stored under a new id first; the project is exchanged
 * once, after all downloads are through. Scene edits, speech, reviews and scene texts are tied to
 * the source by id or key, so these are rewritten along with the rows.
 */
import { importYouTubeOriginal } from '../../bridge/originals';
import { youtubeVideoId } from '../../bridge/video-links';
import type { SourceFacts } from '../../render/recording/source-player';
import { untilSaved } from '../core/autosave';
import { changedVisibly } from '../core/edits';
import { type Job, runJob } from '../core/lock';
import { closeViewers, releasePlayer } from '../core/stage';
import type { Studio } from '../core/state';
import { rankingCopyKey } from '../model/copy-data';
import { type RankingProject, type RankingRow, rankingRows } from '../model/project-data';
import { isSpeechOfOtherSource, speechKeyFor } from '../model/speech-data';
import { rankingEndingKey } from '../model/summary-data';
import { rankingLoadSource } from '../store/ranking-store';
import { metadata, storeSource } from './attach';
import { type FetchProgress, IMPORT_STOPPED, percentOf, siteSourceId } from './site-originals';

/** A larger copy of a row's original, which is stored and not yet in use. */
interface BetterCopy extends Pick<SourceFacts, 'duration' | 'width' | 'height'> {
  rowId: string;
  oldSourceId: string;
  sourceId: string;
}

/** The shown rows whose original came from the video site, for the very video that they link to. */
function upgradableRows(project: RankingProject): { row: RankingRow; videoId: string }[] {
  return rankingRows(project).flatMap(row => {
    // Both "youtube:abc" and "youtube:abc:quality:1" give the video id "abc", so a row that was
    // upgraded once can be checked again. A row whose link now names another video is left out.
    const [origin, videoId] = row.sourceId.split(':');
    return origin === 'youtube' && videoId && videoId === youtubeVideoId(row.youtubeUrl) ? [{ row, videoId }] : [];
  });
}

/** Fetches the site's originals again, and takes those that come larger. A run that fails changes no row. */
export async function upgradeOriginals(studio: Studio): Promise<void> {
  // A clone, so the rows being compared stay the same during the downloads.
  const targets = upgradableRows(structuredClone(studio.project));
  if (!targets.length) throw new Error('유튜브에서 가져와 연결한 원본이 없어요.');
  closeViewers(studio);
  releasePlayer(studio);
  const options = { label: '고화질 원본을 확인하는 중…', cancelLabel: '가져오기 취소', importing: true };
  await runJob(studio, options, async job => {
    const copies: BetterCopy[] = [];
    for (const [index, { row, videoId }] of targets.entries()) {
      const copy = await fetchBetterCopy(row, videoId, job, status => {
        const label = `${index + 1}/${targets.length} · ${status.message || '고화질 원본 확인 중…'}`;
        // Each row takes an equal share of the bar: the second of three, half loaded, reports (1 +
        // 0.5) / 3 = 0.5.
        job.report(label, (index + percentOf(status) / 100) / targets.length);
      });
      job.check(IMPORT_STOPPED);
      if (copy) copies.push(copy);
    }
    if (!copies.length) return studio.context.toast('더 높은 화질 원본이 제공되지 않아 기존 원본을 유지했어요.');

    // The only step that touches the project. An error or a stop during the downloads comes before
    // it and leaves the rows on their old files.
    studio.project = withBetterCopies(studio.project, copies);
    changedVisibly(studio);
    // The message of success waits until the change is stored.
    await untilSaved(studio);
    const unchanged = targets.length - copies.length;
    const rest = unchanged ? ` ${unchanged}개는 더 높은 화질이 제공되지 않았어요.` : '';
    studio.context.toast(`${copies.length}개 원본을 고화질로 연결했어요.${rest}`);
  });
}

async function fetchBetterCopy(
  row: RankingRow,
  videoId: string,
  { signal, check }: Job,
  onProgress: (status: FetchProgress) => void,
): Promise<BetterCopy | undefined> {
  const stored = await rankingLoadSource(row.sourceId);
  if (!stored) throw new Error(`${row.rank}위 원본을 다시 연결해주세요.`);
  const current = await metadata(stored, signal);
  const { blob } = await importYouTubeOriginal(videoId, { signal, onProgress });
  const { duration, width, height } = await metadata(blob, signal);
  check(IMPORT_STOPPED);
  // Compares the number of pixels, so 1920 × 1080 replaces 1280 × 720. An equal size brings
  // nothing and counts as no copy.
  if (width * height <= current.width * current.height) return undefined;
  // The chosen part must exist in the new file too. A scene that ends at 12 seconds can't move to
  // a file of 11, and the error ends the whole run.
  if (duration < row.end) throw new Error('고화질 원본 길이가 선택 구간보다 짧아 기존 원본을 유지했어요.');
  // A fresh id keeps the old file from being overwritten while the project still uses it. The
  // start of the id still names the video.
  const sourceId = `${siteSourceId(videoId)}:quality:${crypto.randomUUID()}`;
  await storeSource(sourceId, blob);
  return { rowId: row.id, oldSourceId: row.sourceId, sourceId, duration, width, height };
}

/** A copy of the project on the new files. They show the same videos, so all that was made for the old ones moves along. */
export function withBetterCopies(project: RankingProject, copies: readonly BetterCopy[]): RankingProject {
  const next = structuredClone(project);
  for (const { rowId, oldSourceId, sourceId, duration, width, height } of copies) {
    const row = next.rows.find(({ id }) => id === rowId);
    // Also fails when the row is gone. The clone is thrown away then, and the given project stays
    // untouched.
    if (row?.sourceId !== oldSourceId) throw new Error('연결 원본이 바뀌어 고화질 적용을 멈췄어요.');
    const { speechCache, sceneEdit } = row;
    // This and the review must be settled before the row gets its new source: both are judged
    // against the source that the row has now.
    const isOwnSpeech = !isSpeechOfOtherSource(row);
    const review = next.endingReview?.accepted.find(
      entry => entry.rowId === rowId && entry.key === rankingEndingKey(row),
    );

    Object.assign(row, { sourceId, duration, sourceWidth: width, sourceHeight: height });
    // An edit that was made for some other source keeps its id, and so isn't revived. The same
    // holds for speech and review below.
    if (sceneEdit?.sourceId === oldSourceId) sceneEdit.sourceId = sourceId;
    if (speechCache && isOwnSpeech) speechCache.key = speechKeyFor(sourceId, speechCache.key);
    // Made after the exchange, so the key describes the row on its new file.
    if (review) review.key = rankingEndingKey(row);
  }
  // The texts move along only if they fitted the project before. Outdated ones keep their old key
  // and stay outdated.
  if (next.sceneCopy?.sourceKey === rankingCopyKey(project)) next.sceneCopy.sourceKey = rankingCopyKey(next);
  return next;
}
