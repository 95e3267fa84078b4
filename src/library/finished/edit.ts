/*
 * Plays a finished video in the viewer and leads from there back to the work behind it. An edit
 * looks for that work in a fixed order: a short in a project, then a ranking, then a clip of a
 * batch job. The first one found is opened, and a sheet explains the failure when there is none.
 * The ranking and batch tools are asked for only when the search gets to them.
 */
import { openNativeVideo } from '../../bridge/native-files';
import { savedVideoSource } from '../../bridge/output';
import { isNative } from '../../bridge/plugins';
import { openVideoViewer, type ViewerAction } from '../../dialogs/video-viewer';
import type { ShortsBatchRequest } from '../../model/batch-maker';
import { newEditingPlanContext } from '../../model/editing-plan';
import { type SavedVideo, withoutStamp } from '../../model/export-media';
import { html } from '../../shared/html';
import { icon } from '../../shared/icons';
import type { RoomHost } from '../../shared/room';
import { whileHere } from '../../shared/while-here';
import { completedVideoEditTarget } from './originals-data';
import { showCompletedOriginal } from './originals-ui';
import { sendSavedVideoToUpload } from './upload-ui';
import { shortBehind } from './work-behind';

// Playing a finished video, and taking it back into the tool that made it.

/** What is to change: the short as it is, its spoken lines and captions, or everything but the original. */
export type EditMode = 'edit' | 'captions' | 'replan';

export function showSavedVideo(host: RoomHost, video: SavedVideo): void {
  // Closes the viewer before the next screen opens, so that the two don't lie on top of each
  // other. Showing the original and opening the video app are not wrapped in this.
  const leaving = (label: string, run: () => Promise<void>): ViewerAction => ({
    label,
    run(viewer) {
      viewer.close();
      return run();
    },
  });
  // The way back calls showSavedVideo afresh, because the viewer that the user left is closed by
  // then.
  const edit = (mode: EditMode) => () => editSavedVideo(host, video, mode, () => showSavedVideo(host, video));
  openVideoViewer({
    source: video.blob ?? savedVideoSource(video),
    title: withoutStamp(video.name),
    icon,
    toast: host.toast,
    actions: [
      { label: '원본 영상 확인', run: () => showCompletedOriginal(host, video) },
      leaving('편집하기', edit('edit')),
      leaving('대사·자막 수정', edit('captions')),
      leaving('새 편집안 만들기', edit('replan')),
      ...(isNative() ? [{ label: '동영상 앱에서 열기', run: () => openNativeVideo(video.id) }] : []),
      leaving('이 영상으로 업로드하기', () => sendSavedVideoToUpload(host, video)),
    ],
  });
}

const rankingHints: Partial<Record<EditMode, string>> = {
  replan: '저장된 구성으로 새 초안을 열었어요. 순서와 구간을 직접 조정하세요.',
  captions: '원본 초안의 순위 이름과 한 줄 설명을 수정하세요.',
};

/** Opens the short, the ranking or the clip behind a video. `onReturn` is run when the batch maker closes onto this page. */
export async function editSavedVideo(
  host: RoomHost,
  video: SavedVideo,
  mode: EditMode,
  onReturn?: () => void,
): Promise<void> {
  // A new plan doesn't start from the finished short, so 'replan' skips this search and
  // shortBehind isn't even called. The id goes through String because it can be a number at run
  // time, whatever its type says.
  const made = mode !== 'replan' && (await whileHere(shortBehind(host, String(video.id))));
  if (made) {
    const { project, short } = made;
    await host.launchEditor(project, { short, ...(mode === 'captions' && { initialTab: 'caption' }) });
    return;
  }
  const ranking = await whileHere(host.neighbours.load('ranking'));
  // A falsy answer means that no ranking was opened, and the search goes on to the batch jobs.
  if (await ranking.openSavedRanking(video, { fresh: mode === 'replan' })) {
    // There is no hint for 'edit', so a ranking opened that way shows no toast.
    const hint = rankingHints[mode];
    if (hint) host.toast(hint);
    return;
  }

  const maker = await whileHere(host.neighbours.load('batch'));
  const target = completedVideoEditTarget(video, await maker.listBatches());
  const source = target && (await maker.loadBatchSource(target.batch.id));
  if (!target || !source) return workNotFoundSheet(host);
  const { batch, clip } = target;
  // A new plan takes its settings from the job and the clip, together with the source film. The
  // other modes name the existing clip by its ids, and differ from each other only in
  // editCaptions.
  const request: ShortsBatchRequest =
    mode === 'replan'
      ? { ...newEditingPlanContext(batch, clip), source }
      : { batchId: batch.id, editClipId: clip.id, editCaptions: mode === 'captions', directEditOnly: true };
  // The way back is skipped when the user has left the batch maker for another page, or the viewer
  // would open over that page.
  await maker.openShortsBatch({ ...request, onPanelClose: ({ navigatedAway }) => navigatedAway || onReturn?.() });
}

function workNotFoundSheet(host: RoomHost): void {
  host.sheet(
    '원본 편집 작업을 찾지 못했어요',
    html`
      <div class="stack library-stack">
        <p class="lead">이 영상과 연결된 원본 작업이 없거나 원본이 보관되어 있지 않아요. 완성 영상에 포함된 자막을 수정하려면 원본 작업이 필요합니다.</p>
        <button type="button" class="button next" data-work-tab="projects">내 프로젝트에서 원본 찾기</button>
        <button type="button" class="button" data-action="close-sheet">닫기</button>
      </div>`,
    { navPersist: false },
  );
}
