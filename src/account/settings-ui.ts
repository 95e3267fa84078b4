import { isNative } from '../bridge/plugins';
import { html, type Markup } from '../shared/html';
import { icon } from '../shared/icons';
import type { AccountContext } from './account-host';
import { accountPanel } from './account-ui';
import { uiText } from './app-locale';
import { linkRow, row } from './row-ui';

/** The settings page. */
export function morePage(host: AccountContext): Markup {
  const group = (title: string, ...rows: Markup[]) =>
    html`<section class="group"><h2>${title}</h2><div class="rows">${rows}</div></section>`;
  const count = html`<span class="badge">${host.projects().length}개</span>`;
  return html`
    <header class="page-head">
      <h1>${uiText('menu.more', host.locale())}</h1>
      <p>기기 저장 공간과 사용 방법을 확인하세요. (언어 선택은 상단 햄버거 메뉴 ≡ 에서 변경할 수 있어요.)</p>
    </header>
    <div id="account-settings">${accountPanel(host.account.read())}</div>
    <div class="group rows">${row('clock', '제작 관리 · 업로드 달력', html`data-action="creator"`)}</div>
    ${group(
      '스튜디오',
      row('clock', '제작 관리 · 달력·성과', html`data-action="creator"`),
      ...(isNative() ? [row('phone', 'AI 설정', html`data-action="ondevice-ai-config"`)] : []),
      row('search', '자료 서버 연결', html`data-action="youtube-api-config"`),
      linkRow('document', '대본 노트', html`href="#script"`),
      row('folder', '저장한 프로젝트', html`data-route="projects"`, count),
      row('phone', '홈 화면에 추가', html`data-action="install"`),
      row('shield', '내 기기 저장 공간', html`data-action="storage"`),
    )}
    ${group(
      '도움말',
      row('help', '모바일 편집 가이드', html`data-action="guide"`),
      row('info', '이 스튜디오에 대하여', html`data-action="about"`),
      row('info', '자료 출처와 라이선스', html`data-action="licenses"`),
      linkRow('shield', '개인정보처리방침', html`href="privacy.html" target="_blank" rel="noopener"`),
      linkRow('document', '서비스 이용약관', html`href="terms.html" target="_blank" rel="noopener"`),
    )}
    <section class="group">
      <h2>데이터 관리</h2>
      <div class="rows">
        <button type="button" class="row danger" data-action="clear">${icon('trash')}<span>모든 프로젝트 삭제</span>${icon('chevron')}</button>
      </div>
    </section>
    <footer class="note">kovimbra · v2.19.177<br>긴 영상, 새로운 이야기.</footer>`;
}
