/** Shows a badge for as long as there is no network. */
export function networkStatus(): void {
  document.querySelector('.offline-badge')?.remove();
  if (navigator.onLine) return;
  const badge = document.createElement('div');
  badge.className = 'offline-badge';
  badge.textContent = '오프라인 · 내 기기에서 계속 편집할 수 있어요';
  document.body.append(badge);
}
