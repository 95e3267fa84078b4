/*
 * Saves one shared link together with a name and a memo. The first step turns away videos that are
 * already saved or excluded and otherwise opens a form; the second stores what the form holds.
 * Both end at the list of saved links when the video was known or has been saved, unless something
 * covers the page.
 */
import { defaultVideoTitle } from '../../bridge/video-links';
import { NO_SPACE } from '../../shared/durable-setting';
import { html, partOf } from '../../shared/html';
import { icon } from '../../shared/icons';
import { isPageCovered, type RoomHost } from '../../shared/room';
import { cutText } from '../../shared/text';
import { errorLine, finishSheet, showError, typedText, whileBusyInSheet } from '../core/parts-ui';
import { openSavedSources } from '../core/saved-view';
import { NOT_OPENED, saveSources, sources } from '../core/sources';

/**
 * Limits both the suggested title and the input, so the prefilled name fits its own field.
 */
const MAX_TITLE = 80;
const KNOWN = '이미 가져왔거나 제외한 영상이에요.';

/**
 * Leaves a covered page alone, so that what lies on top is not disturbed.
 */
const showLinks = async (host: RoomHost) => isPageCovered() || openSavedSources(host);

/** Asks for the name and the memo of a link that another app has shared, unless the library knows its video. */
export async function createYoutube(host: RoomHost, id: string, suggestedTitle = ''): Promise<void> {
  // The status and both lists are read only after loading has ended; earlier, a known video could
  // pass for a new one.
  await sources.ready;
  if (sources.status === 'failed') return host.toast(NOT_OPENED);
  if (sources.display.saved.has(id) || sources.exclusions.some(exclusion => exclusion.id === id)) {
    await showLinks(host);
    return host.toast(`${KNOWN} 제외 목록에서 확인할 수 있어요.`);
  }
  // A suggestion that is empty or only spaces gives way to the default title.
  const title = cutText(suggestedTitle.trim(), MAX_TITLE) || defaultVideoTitle(id);
  host.sheet(
    '링크 메모 저장',
    html`
      <form id="youtube-project-form" class="stack library-stack">
        <p class="lead">링크를 저장하고 편집 아이디어를 적어두세요.<br>링크 영상은 아이디어 초안으로 보관해요. 직접 편집할 영상은 기기에서 가져오세요.</p>
        <input type="hidden" name="youtubeId" value="${id}">
        <label class="field">보관할 영상 이름<input name="title" value="${title}" required maxlength="${MAX_TITLE}" autocomplete="off"></label>
        <label class="field">담고 싶은 한마디<textarea name="caption" rows="2" maxlength="120" placeholder="이 영상에서 꼭 담고 싶은 이야기는?"></textarea></label>
        ${errorLine}
        <button class="button next">${icon('folder')}링크 메모 저장</button>
      </form>`,
    { navPersist: false },
  );
}

export async function saveLinkMemo(host: RoomHost, form: HTMLFormElement, fields: FormData): Promise<void> {
  const [id, title, caption] = ['youtubeId', 'title', 'caption'].map(name => typedText(fields, name));
  // Stops before anything is stored, and the sheet stays open for another try.
  if (!title) return showError(form, '프로젝트 이름을 입력해주세요.');
  await whileBusyInSheet(host, partOf(form, 'button'), NO_SPACE, async () => {
    // The video may have been saved or excluded while the form was open. Then added is empty, and
    // the message says that it was known already.
    const { added } = await saveSources(host, [{ id, title, caption, source: 'shared' }]);
    finishSheet(host, form);
    host.toast(added.length ? '링크를 저장했어요. 같은 영상은 다시 가져오지 않아요.' : KNOWN);
    await showLinks(host);
  });
}
