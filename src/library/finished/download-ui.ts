/*
 * Offers the ways to copy a finished video out of the list, and runs the one that is pressed. The
 * sheet writes the video's id and a mode into the data attributes of each button, and the run
 * reads the mode back from the button, so both must agree on the strings 'folder', 'downloads' and
 * 'open'. Errors in the run are left to whileBusy, which is given the text for a failure.
 */
import { folderFileName } from '../../bridge/file-names';
import { openNativeVideo } from '../../bridge/native-files';
import { saveOutput, saveSavedVideoToFolder } from '../../bridge/output';
import { isNative } from '../../bridge/plugins';
import { type SavedVideo, withoutStamp } from '../../model/export-media';
import { html } from '../../shared/html';
import { type RoomHost, whileBusy } from '../../shared/room';
import { finishSheet } from '../core/parts-ui';
import { reloadSavedVideos } from './list';
import { megabytes, readSavedVideo } from './video-file';

// Copying a finished video to where the creator wants it.

export function openSavedVideoDownloadSheet(host: RoomHost, video: SavedVideo): void {
  const way = (mode: string, label: string) =>
    html`<button type="button" class="button ${mode === 'folder' && 'next'}" data-confirm-video-download="${video.id}" data-download-mode="${mode}">${label}</button>`;
  host.sheet(
    '완성 영상 폰 폴더 다운로드',
    html`
      <div class="stack library-stack">
        <p class="lead"><b>${withoutStamp(video.name)}</b> (${megabytes(video)} MB)</p>
        ${way('folder', '📂 원하는 폰 폴더 직접 골라서 저장')}
        ${way('downloads', '📥 다운로드 폴더(kovimbra)에 사본 저장')}
        ${isNative() && way('open', '갤러리·동영상 앱에서 열기')}
      </div>
      <p class="tip">‘원하는 폰 폴더 직접 골라서 저장’을 누르면 내장 메모리·Download·Movies·새 폴더 등 원하는 위치를 직접 선택해 저장할 수 있어요.</p>`,
  );
}

export function runSavedVideoDownload(host: RoomHost, video: SavedVideo, button: HTMLElement): Promise<void> {
  const mode = button.dataset.downloadMode;
  return whileBusy(button, { toast: host.toast, failure: '폰 폴더에 저장하지 못했어요.' }, async () => {
    if (mode === 'open') {
      finishSheet(host, button);
      return openNativeVideo(video.id);
    }
    // A mode other than 'downloads' goes to the folder way here, even a missing one. The sheet
    // closes only after the copy, so a copy that throws leaves it open.
    const message = await (mode === 'downloads' ? copyToDownloads(video) : saveSavedVideoToFolder(video));
    finishSheet(host, button);
    // A folder picker that the creator has closed leaves no message.
    if (message) host.toast(message);
    if (mode === 'downloads') await reloadSavedVideos();
  });
}

async function copyToDownloads(video: SavedVideo): Promise<string> {
  const file = await readSavedVideo(video);
  // Throwing, rather than returning an empty text, keeps runSavedVideoDownload from closing the
  // sheet as if the copy were done.
  if (!file) throw new Error('영상 파일을 읽지 못했어요.');
  return saveOutput(file, folderFileName(video.name), { titleOnly: true });
}
