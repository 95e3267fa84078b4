import { saves } from '../bridge/receipts';
import { dropWorkflowOutputs, storeWorkflowOutput } from '../bridge/workflow-store';
import type { CreatorSeed } from '../model/creator';
import type { CreatorServices } from '../model/neighbours';
import type { ReceiveVideo } from '../model/video-hand-over';
import { html, partOf } from '../shared/html';
import { onAction, type Room, type RoomHost } from '../shared/room';
import { readSettingText, settingKeys } from '../shared/settings';
import { claim } from '../shared/window-lock';
import { readCreatorData, storedCreator } from './calendar/creator-document';
import { FORMS_KEY } from './calendar/forms-data';
import { takeForms } from './calendar/window-forms';

/** The lock of the handed-over videos. Every window that has taken one shares it until it closes. */
const TAKEN_VIDEOS = 'taken-videos';

/** The creator's calendar. The first page loads this door for the stored document; the studio comes with its page. */
export function creatorRoom(host: RoomHost): Room<CreatorServices> {
  /** What the next visit opens on. */
  let pendingSeed: CreatorSeed = {};
  // Without the object database the calendar works on what the key-value store has.
  const restored = storedCreator.restore().catch(() => undefined);
  /** Settles when no start of another window counts what this one takes among the videos that are left over. */
  let holding: Promise<unknown> | undefined;

  function openCreator(seed: CreatorSeed = {}): void {
    // A video whose visit hasn't begun yet waits for the next one.
    pendingSeed = { media: pendingSeed.media, ...seed };
    const tabs = { creatorTab: seed.tab ?? 'calendar' };
    host.navigate('creator', { tabs, returnTo: { returnBatchId: seed.fromBatchId }, remount: true });
  }

  const creatorOutput: ReceiveVideo = async (file, name, project = {}) => {
    const { id: projectId = '', exportId, fromBatchId, headline, record } = project;
    if (!(file instanceof Blob) || !file.size) throw new Error('연결할 완성 영상을 확인해주세요.');
    holding ??= claim(TAKEN_VIDEOS, { isShared: true, wait: true });
    await holding;
    // The job of a clip learns of a file from the editor alone, which has to go on offering the save.
    const details = { isCurrent: false, record: fromBatchId ? undefined : record };
    const { id } = await storeWorkflowOutput(file, name, projectId, details);
    const media = { kind: 'workflow', id, name, projectId, exportId, size: file.size, headline } as const;
    openCreator({ media, fromBatchId });
  };

  /** Tells posts of the shorts that were saved after they had been planned. */
  async function followSaves(): Promise<void> {
    const jobs = unsavedJobs();
    if (!jobs.length) return;
    const { loadBatch } = await host.neighbours.load('batch');
    const batches = (await Promise.all(jobs.map(loadBatch))).filter(batch => batch !== undefined);
    (await import('./calendar/saved-clips')).linkSavedClips(batches);
    host.render();
  }

  async function mountCreatorPage(main: HTMLElement, signal: AbortSignal): Promise<undefined> {
    const element = partOf(main, '#creator-host');
    const seed = { ...pendingSeed, tab: host.tabs().creatorTab };
    const { hostCreatorStudio } = await import('./studio-page').catch(cause => {
      throw new Error('제작 관리를 열지 못했어요.', { cause });
    });
    await Promise.all([restored, takeForms()]);
    if (signal.aborted) return;
    pendingSeed = {};
    await hostCreatorStudio(element, host, { seed, signal });
  }

  return {
    pages: {
      creator: {
        nav: 'creator',
        view: () => html`
          <div id="creator-host" class="creator-studio" data-own>
            <p class="loading" role="status">제작 관리 자료를 불러오는 중…</p>
          </div>`,
        mount: mountCreatorPage,
        open: () => openCreator(),
      },
    },
    clicks: [onAction('creator', () => openCreator())],
    services: {
      readCreatorData: () => readCreatorData(),
      async linkClipFile(record, file) {
        if (unsavedJobs().includes(record.batchId)) {
          (await import('./calendar/saved-clips')).linkClipFile(record, file);
        }
      },
      openCreator,
      creatorOutput,
    },
    async start() {
      const hasNews = await restored;
      if (hasNews) host.render();
      // Posts may be missing in a document that couldn't be restored, and their videos with them.
      if (hasNews !== undefined) await dropUnlinkedOutputs().catch(() => undefined);
      const follow = () => followSaves().catch(console.warn);
      saves.addEventListener('end', follow);
      await follow();
    },
  };
}

/** The ids of the batch jobs with a short that has a post, and no file that the post knows of. */
function unsavedJobs(): string[] {
  const unsaved = readCreatorData().posts.filter(({ media }) => media?.kind === 'batch' && !media.exportId);
  return [...new Set(unsaved.map(({ media }) => media?.batchId ?? ''))];
}

/**
 * Removes handed-over videos that no post plays and none that is begun names. While another window has taken one, that may
 * be on its way into a form.
 */
async function dropUnlinkedOutputs(): Promise<void> {
  const letGo = await claim(TAKEN_VIDEOS);
  try {
    // A post that is saved meanwhile stands in the document before its form goes.
    const begun = settingKeys(FORMS_KEY).map(readSettingText).join();
    const linked = new Set(readCreatorData().posts.map(({ media }) => media?.id));
    await dropWorkflowOutputs(id => linked.has(id) || begun.includes(id));
  } finally {
    letGo();
  }
}
