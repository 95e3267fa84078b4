/*
 * Leads a saved video or link towards the upload step. One way sends a finished video there with
 * its file and the facts of the work behind it; the other opens a sheet to pick from. The sheet
 * refreshes the shared lists of videos and bookmarks first and then draws from those lists, not
 * from the replies.
 */
import { type SavedVideo, titleOfVideoFile, withoutStamp } from '../../model/export-media';
import { html, type Markup } from '../../shared/html';
import { icon } from '../../shared/icons';
import { type RoomHost, tellFailure, whileBusy } from '../../shared/room';
import { whileHere } from '../../shared/while-here';
import { chosenForUpload } from '../core/parts-ui';
import { refreshSources, savedSources, sources } from '../core/sources';
import { loadedVideos, loadNewestVideos } from './list';
import { readSavedVideo, videoFacts } from './video-file';
import { workBehind } from './work-behind';

// The ways from the library to the upload step.

/** So many videos, and so many links, are offered in the sheet. */
const OFFERED = 30;

/** Makes a finished video the one to upload, and tells of a failure itself. */
export function sendSavedVideoToUpload(host: RoomHost, video: SavedVideo): Promise<void> {
  return tellFailure({ toast: host.toast, failure: '영상을 업로드로 가져오지 못했어요.' }, async () => {
    // Both are read at once. An unreadable or empty file comes back as undefined and is told
    // below, while a failure to find the work rejects and ends the sending.
    const [file, work] = await Promise.all([readSavedVideo(video), workBehind(host, video)]);
    if (!file) throw new Error('완성 영상 파일을 읽지 못했어요. 저장영상보기에서 재생되는지 확인해주세요.');
    const { id, duration = 0 } = video;
    const name = titleOfVideoFile(video.name);
    // The order of the spreads counts: the id and title of this video win over those of the work.
    // An unknown length of 0 adds nothing, so a duration that the work brings is kept.
    const project = { ...work, exportId: String(id), title: name, ...(duration > 0 && { duration }) };
    await (await host.neighbours.load('workflow')).sendToUpload({ kind: 'video', file, name, project });
    // Reached only when the workflow has taken the video; a rejection before it goes to
    // `tellFailure`.
    host.toast(chosenForUpload(name));
  });
}

export function uploadPickSavedSheet(host: RoomHost, button: HTMLElement): Promise<void> {
  return whileBusy(button, host, async () => {
    // What can't be read is offered as it was read last.
    await whileHere(Promise.allSettled([loadNewestVideos(OFFERED), refreshSources()]));
    host.sheet('업로드할 저장 영상 가져오기', pickMarkup(host));
  });
}

function pickMarkup(host: RoomHost): Markup {
  // Can hold more than is offered, because a refresh keeps older videos that were read before.
  // With 45 read, the heading says 45 and the list has 30 rows.
  const finished = loadedVideos().videos;
  const videos = finished
    .slice(0, OFFERED)
    .map(video =>
      choice(html`data-upload-choose-saved="${video.id}"`, withoutStamp(video.name), videoFacts(video, 'MB')),
    );
  // Cut before the lookup, so at most 30 bookmarks are turned into rows, while the heading counts
  // them all.
  const links = savedSources(host, sources.bookmarks.slice(0, OFFERED)).map(({ id, title }) =>
    choice(html`data-upload-choose-source="${id}"`, title, `유튜브 ID: ${id}`),
  );
  return html`
    <div class="stack library-stack">
      <p class="lead">기기에 저장된 완성 영상이나 보관한 유튜브 영상을 선택하면 업로드 화면으로 가져와 제목과 설명을 자동 생성합니다.</p>
      ${choices(`완성된 영상 (${finished.length}개)`, videos)}
      ${choices(`저장한 유튜브 링크 (${sources.bookmarks.length}개)`, links)}
      ${
        videos.length + links.length === 0 &&
        html`
          <div class="empty">
            ${icon('video-library')}
            <h3>저장된 영상이 없어요</h3>
            <p>영상 찾기에서 편집할 영상을 고르거나 쇼츠를 완성해보세요.</p>
            <button type="button" class="button next" data-flow-jump="1">영상 찾기</button>
          </div>`
      }
    </div>`;
}

/**
 * Gives false for no rows, which leaves out the heading too.
 */
const choices = (heading: string, rows: Markup[]) =>
  rows.length > 0 &&
  html`<section class="inset stack"><h3>${heading}</h3><ul class="library-list library-scroll">${rows}</ul></section>`;

/**
 * The hook is markup, not text, because it stands in the tag as a whole attribute with its value.
 */
const choice = (hook: Markup, title: string, facts: Markup | string) => html`
  <li>
    <button type="button" class="library-entry" ${hook}>
      <span><b class="library-clamp">${title}</b><span class="hint">${facts}</span></span>
      <span class="library-mark">선택</span>
    </button>
  </li>`;
