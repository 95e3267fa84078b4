/*
 * Shows the sheets about the app itself: storage, installation, description and licences. Their
 * text is put together on each call and handed to `sheet`. Only the installation has several
 * outcomes: a notice in the native app, the browser's own prompt, or a sheet with texts that
 * depend on whether the app already runs from the home screen.
 */
import { isNative } from '../../bridge/plugins';
import { html, type Markup } from '../../shared/html';
import { icon } from '../../shared/icons';
import { sheet } from '../frame/sheet';
import { state } from '../frame/state';
import { toast } from '../frame/toast';
import { type Step, stepList, tip } from './guide-sheet';

/**
 * The button closes the sheet through its `data-action`, so no handler is attached here.
 */
const understood = (mark?: Markup) =>
  html`<button type="button" class="button next wide" data-action="close-sheet">${mark}확인했어요</button>`;

/**
 * Counted in powers of 1024, so 5,242,880 bytes are shown as 5.0 MB.
 */
const MB = 1024 ** 2;
const GB = 1024 ** 3;

export async function storageSheet(): Promise<void> {
  // Without `navigator.storage` the whole chain gives `undefined`, as does an estimate that fails;
  // both end in `NaN`, which marks the usage as unknown. An estimate that merely lacks `usage`
  // counts as 0.
  const { usage = 0, quota } = (await navigator.storage?.estimate().catch(() => undefined)) ?? { usage: Number.NaN };
  const used = Number.isNaN(usage) ? '확인할 수 없음' : `${(usage / MB).toFixed(1)} MB`;
  // A quota that is missing or 0 is not shown as a number.
  const limit = quota ? `${(quota / GB).toFixed(1)} GB` : '브라우저에서 관리';
  const body = html`
    <p class="lead">영상은 서버로 전송하지 않고 이 브라우저에 저장해요.</p>
    <dl class="figures">
      <div><dt>이 사이트 사용량</dt><dd>${used}</dd></div>
      <div><dt>브라우저 저장 한도</dt><dd>${limit}</dd></div>
    </dl>
    ${tip('앱 캐시와 영상 파일을 포함한 대략적인 수치예요. 비공개 브라우징이나 저장 공간 부족 시 데이터가 삭제될 수 있으니 완성한 영상은 기기에 다운로드해주세요.')}
    ${understood()}`;
  sheet('내 기기 저장 공간', body);
}

/** Offers to put the app on the home screen, with the browser's own prompt where it gave one. */
export async function installApp(): Promise<void> {
  if (isNative()) return toast('kovimbra 앱이 이미 설치되어 있어요.');
  // Also ends here when the creator declined the prompt: having been asked is enough, and no
  // instructions follow.
  if (await promptInstall()) return;
  // Safari on iOS tells by `navigator.standalone` that a page runs from the home screen. Other
  // browsers may lack the property, hence the `in`.
  const installed =
    matchMedia('(display-mode: standalone)').matches || ('standalone' in navigator && navigator.standalone);
  const [title, body] = installed ? installedTexts : installTexts;
  const offline =
    '한 번 방문한 뒤에는 인터넷 없이도 예시 편집과 저장한 프로젝트를 열 수 있어요. 유튜브 미리보기는 인터넷 연결이 필요해요.';
  sheet(title, html`${body}${tip(offline)}${understood(icon('check'))}`);
}

/** The browser's offer can be used once. */
async function promptInstall(): Promise<boolean> {
  // Taken out of the state before the first wait, so a second tap meanwhile finds no offer and
  // gets the instructions instead of prompting twice.
  const offer = state.deferredInstall;
  state.deferredInstall = undefined;
  if (!offer) return false;
  try {
    await offer.prompt();
    // Waits until the creator has answered; which answer it was makes no difference.
    await offer.userChoice;
    return true;
  } catch {
    // A prompt that fails counts as no offer, so `installApp` goes on to its sheet.
    return false;
  }
}

/**
 * Title and body in the order in which `installApp` takes them apart.
 */
const installedTexts: [string, Markup] = [
  '이미 앱으로 열려 있어요',
  html`<p class="lead">홈 화면에서 언제든 kovimbra를 시작할 수 있어요.</p>`,
];

const installTexts: [string, Markup] = [
  '손 닿는 곳에 스튜디오를',
  html`
    <p class="lead">브라우저 메뉴에서 홈 화면에 추가하면<br>앱처럼 빠르게 열 수 있어요.</p>
    ${stepList([
      { mark: 'iOS', heading: 'iPhone · Safari', lines: ['하단 공유 버튼 → ‘홈 화면에 추가’ → 추가'] },
      {
        mark: 'AND',
        heading: 'Android · Chrome',
        lines: ['오른쪽 위 ⋮ 메뉴 → ‘홈 화면에 추가’', '또는 ‘앱 설치’ 선택'],
      },
    ])}`,
];

export function aboutSheet(): void {
  const steps: Step[] = [
    {
      mark: '01',
      heading: '영상에 나만의 말투를',
      lines: ['구간 선택, 6개 오리지널 그래픽, 직접 쓰는 자막, 화면 비율 변경, 720p 영상 저장.'],
    },
    {
      mark: '02',
      heading: '아이디어부터 한 문장씩',
      lines: ['블록형 대본 노트에 쓰고 자동 저장하세요. 연결한 프로젝트에 선택 문장을 자막으로 적용할 수 있어요.'],
    },
  ];
  const body = html`
    <p class="lead">길게 찍고, 짧게 남기는 나만의 편집 작업실.</p>
    ${stepList(steps)}
    ${tip('영상과 대본은 기기에 보관돼요. 유튜브에서 공유한 링크는 초안으로 받아두며, 실제 편집에는 원본 영상 파일이 필요해요.')}`;
  // Has no button in its body, unlike the storage and installation sheets.
  sheet('kovimbra 작업실', body);
}

export function licensesSheet(): void {
  const lines = [
    '폰트: Pretendard / SIL Open Font License.',
    '문서 편집기: ProseMirror / MIT License.',
    'Android 런타임: Capacitor / MIT License.',
    '영상 파일 처리: Mediabunny / Mozilla Public License 2.0.',
  ];
  // `tip` puts each licence on a line of its own within one paragraph.
  sheet('자료 출처와 라이선스', tip(...lines));
}
