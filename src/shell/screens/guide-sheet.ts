/*
 * Turns steps and tips into markup, and shows the guide made of them. The sheets with information
 * about the app use the same `stepList` and `tip`, so a change to the markup here shows there as
 * well.
 */
import { html } from '../../shared/html';
import { icon } from '../../shared/icons';
import type { SheetOptions } from '../../shared/room';
import { sheet } from '../frame/sheet';

export interface Step {
  /**
   * Hidden from screen readers, so the heading has to make sense without it.
   */
  mark: string;
  heading: string;
  lines: string[];
}

/**
 * Puts the break before each line but the first: two lines get one `<br>`, a single line none.
 */
const lineBreaks = (lines: readonly string[]) => lines.map((line, index) => html`${index > 0 && html`<br>`}${line}`);

export const stepList = (steps: readonly Step[]) => html`
  <ol class="steps">
    ${steps.map(
      ({ mark, heading, lines }) =>
        html`<li><b aria-hidden="true">${mark}</b><div><h3>${heading}</h3><p>${lineBreaks(lines)}</p></div></li>`,
    )}
  </ol>`;

export const tip = (...lines: string[]) => html`<p class="tip">${lineBreaks(lines)}</p>`;

const guideSteps: Step[] = [
  {
    mark: '01',
    heading: '1. 영상 선택',
    lines: [
      '기기에 있는 MP4·MOV·WebM 파일을 선택하세요.',
      '유튜브 링크는 편집 아이디어와 함께 초안으로 저장할 수 있어요.',
    ],
  },
  {
    mark: '02',
    heading: '2. 구간·자막 편집',
    lines: ['시작과 끝을 정하고, 자막을 직접 입력하세요.', '디자인과 화면 비율도 자유롭게 바꿀 수 있어요.'],
  },
  {
    mark: '03',
    heading: '3. 완성 영상 저장',
    lines: ['편집 내용을 기기에 저장하거나 영상으로 내보내세요. 내보내기는 실제 재생 시간만큼 걸려요.'],
  },
];

export function guideSheet(options: SheetOptions = {}): void {
  const body = html`
    <p class="lead">세 단계로 만드는 나만의 쇼츠.</p>
    ${stepList(guideSteps)}
    ${tip('유튜브 링크는 아이디어 초안으로 저장됩니다. 영상을 가져온 뒤 구간을 고르고, 자막과 그래픽을 직접 편집하세요.')}
    <button type="button" class="button next wide" data-action="sample">${icon('scissors')}예시 영상으로 시작하기</button>`;
  // Coming back opens the guide anew with `fromBack` set. The caller's options are spread last, so
  // a `reopen` among them replaces this one.
  sheet('사용 방법', body, { reopen: again => guideSheet({ fromBack: true, ...again }), ...options });
}
