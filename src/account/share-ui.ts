import { writeClipboardText } from '../bridge/native-platform';
import { shareText } from '../bridge/output';
import { STORE_HOST } from '../shared/account-settings';
import { html } from '../shared/html';
import { type ClickRow, onAction, type RoomHost, type SheetOptions, tellFailure } from '../shared/room';
import { APPLICATION_ID } from './sign-in/account-connection';

const APP_SHARE_TITLE = 'kovimbra';
const APP_SHARE_URL = `https://${STORE_HOST}/store/apps/details?id=${APPLICATION_ID}`;
const APP_SHARE_MESSAGE = `kovimbra — 긴 영상을 짧은 쇼츠로! AI 구간 추천·자막·오프라인 신경망 더빙·무료 배경음악까지 휴대폰에서 바로 만들어보세요.\n${APP_SHARE_URL}`;

export function shareRows(host: RoomHost): ClickRow[] {
  const { toast } = host;
  const copy = async (text: string, done: string) => {
    await writeClipboardText(text);
    toast(done);
  };
  const onCopy = (word: string, text: string, done: string) =>
    onAction(word, () => tellFailure({ toast, failure: '복사하지 못했어요.' }, () => copy(text, done)));
  const share = async () => {
    if (await shareText(APP_SHARE_TITLE, APP_SHARE_MESSAGE, '앱 링크 공유하기', APP_SHARE_URL)) return;
    await copy(APP_SHARE_MESSAGE, '소개 문구와 링크를 복사했어요. 원하는 앱에 붙여넣어 공유하세요.');
  };
  return [
    onAction('open-share-hub', () => openShareHubSheet(host)),
    onAction('share-app-promo', () => tellFailure({ toast, failure: '공유를 열지 못했어요.' }, share)),
    onCopy('copy-app-link', APP_SHARE_URL, 'Play 스토어 다운로드 링크를 복사했어요.'),
    onCopy('copy-app-promo', APP_SHARE_MESSAGE, '앱 소개 문구와 링크를 복사했어요.'),
  ];
}

function openShareHubSheet(host: RoomHost, options: SheetOptions = {}): void {
  if (!STORE_HOST) throw new Error('공유를 열지 못했어요.');
  const body = html`
    <section class="share-card">
      <h3>📱 ${APP_SHARE_TITLE} 앱 추천 링크</h3>
      <p class="tip">${APP_SHARE_MESSAGE}</p>
      <button type="button" class="button next wide" data-action="share-app-promo">📤 카카오톡·메신저로 링크 공유하기</button>
      <div class="pair">
        <button type="button" class="button small" data-action="copy-app-link">🔗 링크만 복사</button>
        <button type="button" class="button small" data-action="copy-app-promo">📋 문구+링크 복사</button>
      </div>
    </section>`;
  const reopen = (again?: SheetOptions) => openShareHubSheet(host, { fromBack: true, ...again });
  host.sheet('📤 앱 공유하기', body, { reopen, ...options });
}
