/*
 * Opens a sheet under the studio's host with the caller's markup below a grip, and hands back the
 * sheet's own members plus a way to hear its button presses.
 */
import { stayAboveKeyboard } from '../../editor/widgets/above-keyboard';
import { type OwnSheet, openOwnSheet } from '../../shared/dialog';
import { pressedButton } from '../../shared/hooks';
import { html, type Markup } from '../../shared/html';
import type { Studio } from './state';
import './dialog.css';

/** A sheet that lies in the studio's host and goes with it. */
interface StudioDialog extends OwnSheet {
  /** Hears the presses on the buttons that are enabled. */
  onPress(listener: (button: HTMLButtonElement) => unknown): void;
}

export function openStudioDialog(studio: Studio, className: string, label: string, content: Markup): StudioDialog {
  const sheet = openOwnSheet(
    { parent: studio.host, className: `rank-dialog ${className}`, label, signal: studio.signal },
    html`<div class="sheet-grip" aria-hidden="true"></div>${content}`,
  );
  // This is the sheet's signal, not the studio's, so what is bound to it ends with this one sheet.
  const { dialog, signal } = sheet;
  stayAboveKeyboard(dialog, signal);
  return {
    ...sheet,
    onPress(listener) {
      const hear = (event: Event) => {
        const button = pressedButton(event);
        if (button) listener(button);
      };
      // One listener on the dialog also hears buttons whose markup is put in later.
      dialog.addEventListener('click', hear, { signal });
    },
  };
}
