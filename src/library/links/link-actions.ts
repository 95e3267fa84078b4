/*
 * Carries out the actions on saved links: copying, following or finding channels, choosing a
 * template, making shorts, uploading, writing a memo and deleting. Each action looks its link up
 * afresh by id, since the button may have outlived the link. Work that belongs to another room is
 * loaded through the host's neighbours when it is needed, and changes to the stored links go
 * through withSources. Deleting takes two steps, where one function only asks and another does the
 * work once confirmed.
 */
import { writeClipboardText } from '../../bridge/native-platform';
import { watchLink } from '../../bridge/video-links';
import { refuseExample } from '../../model/catalog-video';
import type { SavedSource } from '../../model/sources';
import { captionPresets, savedTemplate } from '../../model/templates';
import { html } from '../../shared/html';
import { type RoomHost, whileBusy } from '../../shared/room';
import { whileHere } from '../../shared/while-here';
import { chosenForUpload, finishSheet } from '../core/parts-ui';
import { clearSourceBookmarks, removeSourceBookmark, setSourceTemplate } from '../core/source-store';
import { savedSource, savedSources, sources, withSources } from '../core/sources';

// What the controls of the links tab do. Most do nothing for a link that has been deleted meanwhile.

export { watchOnSite } from '../core/parts-ui';

/**
 * For the actions that should tell the user when the link is gone. The others call savedSource
 * themselves and return quietly.
 */
function linkOrFail(host: RoomHost, id: string): SavedSource {
  const link = savedSource(host, id);
  if (!link) throw new Error('저장한 영상을 찾지 못했어요.');
  return link;
}

export async function copyLink(host: RoomHost, id: string): Promise<void> {
  // Comes before the clipboard is written, so a missing link or a refused example leaves its old
  // content in place.
  refuseExample(linkOrFail(host, id).id);
  await writeClipboardText(watchLink(id));
  host.toast('영상 링크를 복사했어요.');
}

export async function followChannel(host: RoomHost, id: string, button: HTMLElement): Promise<void> {
  const link = savedSource(host, id);
  if (!link) return;
  // A pressed button means that the channel is already followed. The call below may then simply go
  // to it, so no label about checking the channel is shown.
  const label = button.ariaPressed === 'true' ? undefined : '채널 확인 중…';
  await whileBusy(button, { toast: host.toast, label, failure: '채널을 등록하지 못했어요.' }, async () => {
    const discovery = await host.neighbours.load('discovery');
    await discovery.followChannelFromVideoRecord(link, { allowNavigateIfFollowed: true });
    host.render();
  });
}

/**
 * Shared by the search from one link and the search from many; they differ only in the seeds.
 */
function findChannelsLike(host: RoomHost, seeds: SavedSource[], button: HTMLElement): Promise<void> {
  return whileBusy(button, { toast: host.toast, failure: '유사 채널을 검색하지 못했어요.' }, async () =>
    (await host.neighbours.load('discovery')).openSimilarChannelsSheet(seeds),
  );
}

export async function findSimilarChannels(host: RoomHost, id: string, button: HTMLElement): Promise<void> {
  const link = savedSource(host, id);
  if (link) await findChannelsLike(host, [link], button);
}

/** So many of the newest links stand for all of them in a search for channels. */
const SEED_LINKS = 15;

export async function findAllSimilarChannels(host: RoomHost, button: HTMLElement): Promise<void> {
  // With 40 bookmarks only the first 15 are looked up; with 4, all of them. The slice comes before
  // the lookup, so the search may get fewer seeds than the limit.
  const seeds = savedSources(host, sources.bookmarks.slice(0, SEED_LINKS));
  if (!seeds.length) return host.toast('먼저 유튜브 영상을 저장해주세요.');
  await findChannelsLike(host, seeds, button);
}

export async function savedTemplateSheet(host: RoomHost, id: string): Promise<void> {
  // The workflow is loaded before the link is looked up, so that a link deleted during the wait is
  // noticed and no sheet opens for it.
  const { templateChoiceGrid } = await whileHere(host.neighbours.load('workflow'));
  const link = savedSource(host, id);
  if (!link) return;
  host.sheet(
    '적용 템플릿 고르기',
    html`
      <div class="stack library-stack">
        <p class="lead library-clamp">${link.title}</p>
        ${templateChoiceGrid(savedTemplate(link).id, 'saved', id)}
      </div>`,
  );
}

/** Gives a template to a link, and to the short that is being made of its video. */
export function chooseTemplate(host: RoomHost, templateId: string, button: HTMLElement): Promise<void> {
  // The button names the link through its data, while the template comes as an argument.
  const { sourceId = '' } = button.dataset;
  return whileBusy(button, host, async () => {
    // Checked before anything is stored, so an unknown template id changes neither the link nor
    // its short.
    const template = captionPresets.find(({ id }) => id === templateId);
    if (!template) throw new Error('템플릿을 확인해주세요.');
    // The link is stored first. If that throws, the short in the workflow is not touched and the
    // sheet is not finished.
    await withSources(() => setSourceTemplate(sourceId, templateId));
    await (await host.neighbours.load('workflow')).applyTemplateToVideo(sourceId, templateId);
    finishSheet(host, button);
    host.render();
    host.toast(`${template.name} 템플릿을 적용했어요.`);
  });
}

export function makeShorts(host: RoomHost, id: string, button: HTMLElement): Promise<void> {
  return whileBusy(button, host, async () => (await host.neighbours.load('workflow')).prepareSavedShorts(id));
}

export function sendSavedSourceToUpload(host: RoomHost, id: string, button: HTMLElement): Promise<void> {
  return whileBusy(button, host, async () => {
    // Looked up inside the busy work, so that the error for a missing link is handled by whileBusy
    // like any other failure.
    const link = linkOrFail(host, id);
    await (await host.neighbours.load('workflow')).sendToUpload({ kind: 'link', link });
    host.toast(chosenForUpload(link.title));
  });
}

/** Opens the editor on the project that holds the link's memo, which is made at the first time. */
export async function editMemo(host: RoomHost, id: string): Promise<void> {
  const link = savedSource(host, id);
  if (!link) return;
  const { title, caption = '', projectId } = link;
  // A link without a project id, or with the id of a project that no longer exists, gets a new
  // project filled with its title and memo. Otherwise the existing project opens as it is, and the
  // link's own title and caption are not copied into it again.
  const project =
    host.projects().find(memo => memo.id === projectId) ??
    host.saveProject({ ...host.newProject('youtube'), youtubeId: id, title, caption });
  await host.launchEditor(project);
}

/**
 * Deletes nothing. The id goes along as an attribute of the confirmation, for deleteLink to act
 * on.
 */
export function askToDeleteLink(host: RoomHost, id: string): void {
  const link = savedSource(host, id);
  if (!link) return;
  host.confirmSheet(
    '보관한 링크를 삭제할까요?',
    html`<span class="library-clamp">‘${link.title}’</span> 링크를 보관함에서 삭제합니다. 편집 프로젝트와 원본 영상, 중복 가져오기 이력은 보관합니다.`,
    html`data-source-confirm-delete="${id}"`,
    '링크 삭제',
  );
}

export function deleteLink(host: RoomHost, id: string, button: HTMLElement): Promise<void> {
  return whileBusy(button, host, async () => {
    // Must succeed before the sheet is finished and the page drawn again; if it throws, neither
    // happens.
    await withSources(() => removeSourceBookmark(id));
    finishSheet(host, button);
    host.render();
  });
}

export function askToClearLinks(host: RoomHost): void {
  // The number seen at the time of asking. clearLinks doesn't receive it and clears whatever is
  // stored when it runs.
  const count = sources.bookmarks.length;
  if (!count) {
    host.toast('비울 저장 영상 링크가 없어요.');
    return;
  }
  host.confirmSheet(
    '저장한 영상을 모두 비울까요?',
    html`보관함에 저장된 유튜브 영상 링크 <b>${count}개</b>를 모두 비웁니다.`,
    html`data-action="confirm-clear-saved-links"`,
    `링크 ${count}개 비우기`,
    { tip: '편집 중인 프로젝트와 원본 영상, 기기에 저장된 완성 영상 파일은 삭제되지 않고 그대로 보존됩니다.' },
  );
}

export function clearLinks(host: RoomHost, button: HTMLElement): Promise<void> {
  return whileBusy(button, host, async () => {
    // The second argument replaces the general failure text with one about clearing.
    await withSources(clearSourceBookmarks, '저장한 영상을 비우지 못했어요.');
    finishSheet(host, button);
    host.render();
    host.toast('저장한 영상 목록을 모두 비웠어요.');
  });
}
