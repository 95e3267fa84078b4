import type { EditorState } from './state';

/**
 * Whether something reads or writes the lines of the clip just now. Then a notice says that `retry` has to wait for it.
 */
export function isAtWork(
  { subtitleTranslating, analyzing, exporting, toast }: EditorState,
  retry = '자막을 수정해주세요.',
): boolean {
  const isBusy = subtitleTranslating || analyzing || exporting;
  if (isBusy) toast(`진행 중인 작업이 끝난 뒤 ${retry}`);
  return isBusy;
}

/** Whether texts of the clip are being written, which a video that is made now would lack. Then a notice says so. */
export function isWritingTexts({ subtitleTranslating, toast }: EditorState): boolean {
  if (subtitleTranslating) toast('한글 자막 번역이 끝난 뒤 영상을 만들어주세요.');
  return subtitleTranslating;
}
