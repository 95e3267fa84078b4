/*
 * Opens one scene of a ranking in the video editor and brings its edits back into the project. The
 * studio is locked for as long as the editor is open, and the close handler is what unlocks it,
 * also when opening fails. Each save puts the edited scene into the project, marks that as changed
 * and waits until it is stored.
 */
import type { EditorSession } from '../../editor/core/context';
import type { Project } from '../../model/project';
import type { TranscriptSegment } from '../../model/transcript';
import { icon } from '../../shared/icons';
import { untilSaved } from '../core/autosave';
import { changed, selectRank } from '../core/edits';
import { lock } from '../core/lock';
import { closeViewers, drawActiveRow, releasePlayer, showPosition } from '../core/stage';
import { isDisposed, rowWithId, type Studio } from '../core/state';
import type { RankingRow } from '../model/project-data';
import { applyRankingSceneEdit, FIRST_STYLE, rankingSceneProject, sceneEditKey } from '../model/scene-edit-data';
import { isSpeechOfOtherSource } from '../model/speech-data';
import { rankingTime, rankingTimeline } from '../model/timeline-data';
import { rankingLoadSource } from '../store/ranking-store';

/** Opens the scene of a row in the editor. The studio stays locked until that closes. */
export async function editScene(studio: Studio, rowId: string): Promise<void> {
  const row = rowWithId(studio, rowId);
  if (!row?.sourceId) throw new Error('이 순위의 원본을 먼저 연결해주세요.');
  selectRank(studio, row.rank);
  closeViewers(studio);
  releasePlayer(studio);
  const unlock = lock(studio);
  // Runs when the editor closes, and also when none came to be. A disposed studio only drops the
  // session, since there is nothing left to draw.
  const onClose = () => {
    studio.sceneEditor = undefined;
    if (isDisposed(studio)) return;
    studio.previewKind = 'scene';
    // The scene is looked up anew, because edits may have changed its offset on the timeline.
    const scene = rankingTimeline(studio.project).find(({ kind, row }) => kind === 'scene' && row.id === rowId);
    if (scene) showPosition(studio, scene.offset);
    unlock();
    drawActiveRow(studio);
  };
  try {
    studio.sceneEditor = await openScene(studio, row, onClose);
  } finally {
    // Without a session nobody else would call the handler, and the studio would stay locked. An
    // error from opening still reaches the caller.
    if (!studio.sceneEditor) onClose();
  }
}

async function openScene(studio: Studio, row: RankingRow, onClose: () => void): Promise<EditorSession | undefined> {
  // Names the scene by ids, so that later saves find it in whatever project object the studio then
  // holds.
  const identity = { projectId: studio.project.id, rowId: row.id, sourceId: row.sourceId };
  const [blob, { openEditor }] = await Promise.all([rankingLoadSource(row.sourceId), import('../../editor/session')]);
  if (isDisposed(studio)) return undefined;
  if (!blob?.size) throw new Error('이 순위의 원본을 다시 연결해주세요.');
  const scene = rankingSceneProject(studio.project, row);
  let appliedKey = sceneEditKey(scene);
  // One key tells what the project holds, the other what is known to be stored. They differ after
  // a save that failed.
  let savedKey = appliedKey;

  async function save(edited: Project): Promise<void> {
    if (isDisposed(studio)) throw new Error('편집 화면을 다시 열어주세요.');
    const key = sceneEditKey(edited);
    // Skips only what is both applied and stored. If storing edit B fails, the applied key is B
    // and the saved key still A, so saving B again makes another attempt.
    if (key === appliedKey && key === savedKey) return;
    studio.project = applyRankingSceneEdit(studio.project, identity, edited);
    appliedKey = key;
    changed(studio, `scene-editor:${identity.rowId}`);
    await untilSaved(studio);
    savedKey = key;
  }

  return openEditor(scene, {
    icon,
    toast: studio.context.toast,
    formatDuration: rankingTime,
    blob,
    saved: true,
    initialTab: 'trim',
    fixedRatio: '9:16',
    applyToScene: true,
    replacedStyle: studio.project.sceneLayout === 'shorts' ? FIRST_STYLE : undefined,
    transcript: knownSpeech(row),
    save,
    onClose,
  });
}

/** What was recognised in the row's video. Speech of a video that the row had before is none of this scene. */
function knownSpeech(row: RankingRow): TranscriptSegment[] | undefined {
  // Without this check the editor would show words that belong to another video.
  if (isSpeechOfOtherSource(row)) return undefined;
  const { speechCache, spokenCues } = row;
  // A copy, so the editor can't change the row's own cues. Cached segments win even when the list
  // is empty; the cues count only where there is no cache.
  return structuredClone(
    speechCache?.segments ?? spokenCues?.map(({ start, end, text, words }) => ({ start, end, text, words })),
  );
}
