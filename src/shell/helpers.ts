import { SERVER_PORT, storedServerAddress } from '../shared/server-address';

/** Whole minutes and seconds, each with at least two digits. What is no number counts as 0. */
export function formatDuration(seconds: unknown): string {
  const whole = Math.max(0, Math.floor(Number(seconds) || 0));
  return [Math.floor(whole / 60), whole % 60].map(part => String(part).padStart(2, '0')).join(':');
}

/** The length of a finished video in words, at least one second. */
export function formatUploadDurationLabel(seconds: unknown): string {
  const whole = Math.max(1, Math.round(Number(seconds) || 0));
  const minutes = Math.floor(whole / 60);
  const words = [minutes && `${minutes}분`, whole % 60 && `${whole % 60}초`].filter(Boolean).join(' ');
  return `재생 길이 ${words} (${formatDuration(whole)})`;
}

/** Address of the public catalog server, without trailing slashes. */
export function kovimbraPublicBase(): string {
  const own = location.port === SERVER_PORT ? location.origin : import.meta.env.VITE_CATALOG_SERVER;
  return (storedServerAddress() || own).replace(/\/+$/, '');
}

const inputsWithoutText = new Set([
  'range',
  'checkbox',
  'radio',
  'button',
  'submit',
  'reset',
  'file',
  'color',
  'hidden',
]);

/** True for everything that brings up the on-screen keyboard. */
export function isTextFieldElement(element: unknown): element is HTMLElement {
  if (element instanceof HTMLTextAreaElement) return true;
  if (element instanceof HTMLInputElement) return !inputsWithoutText.has(element.type);
  return element instanceof HTMLElement && element.getAttribute('contenteditable') === 'true';
}

/** Brings the field that is being typed in back into sight. The editor looks after its own fields. */
export function scrollFocusedFieldAboveKeyboard(): void {
  const field = document.activeElement;
  if (!isTextFieldElement(field) || field.closest('#editor')) return;
  requestAnimationFrame(() => {
    if (document.activeElement === field) field.scrollIntoView({ block: 'center', behavior: 'smooth' });
  });
}

/** By then the on-screen keyboard has begun to open. */
const KEYBOARD_MS = 120;

export function installKeyboardScroll(): void {
  document.addEventListener('focusin', ({ target }) => {
    if (isTextFieldElement(target) && !target.closest('#editor')) {
      setTimeout(scrollFocusedFieldAboveKeyboard, KEYBOARD_MS);
    }
  });
  window.visualViewport?.addEventListener('resize', scrollFocusedFieldAboveKeyboard);
}

/** Shows a badge for as long as there is no network. */
export function networkStatus(): void {
  document.querySelector('.offline-badge')?.remove();
  if (navigator.onLine) return;
  const badge = document.createElement('div');
  badge.className = 'offline-badge';
  badge.textContent = '오프라인 · 내 기기에서 계속 편집할 수 있어요';
  document.body.append(badge);
}
