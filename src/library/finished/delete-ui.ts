import { deleteSavedVideo } from '../../bridge/output';
import { isNative } from '../../bridge/plugins';
import { type SavedVideo, withoutStamp } from '../../model/export-media';
import { html, type Markup } from '../../shared/html';
import type { RoomHost } from '../../shared/room';
import { finishSheet, whileBusyInSheet } from '../core/parts-ui';
import { reloadSavedVideos, shownVideos } from './list';

// Deleting one finished video, or all that the list shows. Neither can be undone.

export function askToDeleteVideo(host: RoomHost, { id, name }: SavedVideo): void {
  const tip = isNative()
    ? '폰에 저장된 이 완성 영상 파일을 삭제합니다. 삭제 후 되돌릴 수 없어요. 편집 프로젝트와 원본은 보관합니다.'
    : '이 브라우저 앱 보관함에서 완성 영상을 삭제합니다. 이미 다운로드한 파일은 파일 앱에서 직접 삭제해주세요.';
  const question = html`<span class="library-clamp">${withoutStamp(name)}</span>`;
  const confirm = html`data-saved-video-confirm-delete="${id}"`;
  host.confirmSheet('완성 영상을 삭제할까요?', question, confirm, '영상 삭제', {
    tip,
    errorId: 'saved-video-delete-error',
  });
}

export function deleteVideo(host: RoomHost, { id }: SavedVideo, button: HTMLElement): Promise<void> {
  return whileBusyInSheet(host, button, '영상을 삭제하지 못했어요.', async () => {
    await deleteSavedVideo(id);
    finishSheet(host, button);
    await reloadSavedVideos();
    host.toast('완성 영상을 삭제했어요.');
  });
}

/** The videos that the last question has counted, and how many of them are deleted. The list may have grown since. */
let clearing = { counted: [] as readonly SavedVideo[], deleted: 0 };

export function askToClearVideos(host: RoomHost): void {
  const { videos: counted, hasMore } = shownVideos();
  if (!counted.length) {
    host.toast('비울 완성 영상이 없어요.');
    return;
  }
  clearing = { counted, deleted: 0 };
  host.confirmSheet(
    '완성된 영상 목록을 비울까요?',
    html`현재 목록의 완성 영상 <b>${counted.length}개</b>${hasMore && '(불러온 항목 기준)'}를 기기에서 삭제합니다.`,
    html`data-action="confirm-clear-saved-videos"`,
    `완성 영상 ${counted.length}개 비우기`,
    { tip: clearingTip(counted), errorId: 'clear-saved-videos-error' },
  );
}

function clearingTip(videos: readonly SavedVideo[]): Markup | string {
  if (!isNative()) return '이 브라우저 보관함의 완성 영상을 비웁니다. 편집 프로젝트는 그대로 유지됩니다.';
  const names = videos.slice(0, 3).map(({ name }) => withoutStamp(name));
  return html`삭제 대상: 다운로드/kovimbra 폴더의 앱 저장 영상 (${names.join(', ')}${videos.length > 3 && ' 외'})<br>원본 영상·편집 프로젝트·다른 폴더의 파일은 삭제하지 않습니다. 삭제 후 되돌릴 수 없어요.`;
}

/** Deletes the counted videos in their order. After a failure, the next press goes on with the rest of them. */
export function clearVideos(host: RoomHost, button: HTMLElement): Promise<void> {
  const own = clearing;
  return whileBusyInSheet(host, button, '일부 영상을 삭제하지 못했어요.', async () => {
    try {
      for (const { id } of own.counted.slice(own.deleted)) {
        await deleteSavedVideo(id);
        own.deleted += 1;
      }
      finishSheet(host, button);
    } finally {
      await reloadSavedVideos();
    }
    host.toast(`완성 영상 ${own.deleted}개를 비웠어요.`);
  });
}
