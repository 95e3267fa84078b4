/*
 * Routes clicks, input and change events from the studio's host to the handlers that the other
 * modules list in tables. A click is matched by its button's attribute, a field by its selector,
 * and the first match in a table wins. While the studio is busy, fields are ignored and only
 * cancelling and stopping get through.
 */
import { matches, pressedButton } from '../../shared/hooks';
import { bringIntoView, fail, isBusy, type Studio, type StudioField } from '../core/state';
import { clockChange, clockClicks, clockInput } from './clock-designer';
import { lookChanges, lookClicks, lookInputs } from './look-actions';
import { previewClicks, scrubField } from './preview';
import { projectClicks } from './project-actions';
import { chooseRank, sceneChanges, sceneClicks, sceneInputs } from './scene-actions';

// One listener per kind of event serves every control of the studio, also those in its dialogs.

const clicks = [...sceneClicks, ...projectClicks, ...lookClicks, ...previewClicks, ...clockClicks];

const fields = {
  input: [clockInput, scrubField, ...lookInputs, ...sceneInputs],
  change: [clockChange, ...lookChanges, ...sceneChanges],
};

export function listenToControls(studio: Studio): void {
  const { host, signal } = studio;
  // Awaiting the handler catches rejected promises as well as direct throws, so both end in fail.
  const guarded = (handle: (event: Event) => unknown) => async (event: Event) => {
    try {
      await handle(event);
    } catch (error) {
      fail(studio, error);
    }
  };
  host.addEventListener(
    'click',
    guarded(event => handleClick(studio, event)),
    { signal },
  );
  for (const [type, rows] of Object.entries(fields)) {
    host.addEventListener(
      type,
      guarded(event => handleField(studio, rows, event)),
      { signal },
    );
  }
}

function handleField(studio: Studio, rows: readonly StudioField[], { target }: Event): unknown {
  if (isBusy(studio) || !(target instanceof Element)) return undefined;
  return rows.find(({ field }) => target.matches(field))?.run(studio, target as HTMLInputElement);
}

function handleClick(studio: Studio, event: Event): unknown {
  if (!(event.target instanceof Element)) return undefined;
  // The nearest button or tab decides: a button inside a tab that has no data-rank-tab of its own
  // is treated as a button, not as a choice of rank.
  const tab = event.target.closest<HTMLElement>('button, [data-rank-tab]')?.dataset.rankTab;
  if (tab) return isBusy(studio) || chooseRank(studio, Number(tab));

  const button = pressedButton(event);
  const row = button && clicks.find(hook => matches(hook, button));
  if (!button || !row) return undefined;
  if (isBusy(studio) && row.word !== 'cancel' && row.word !== 'stop') {
    // A press on production during work scrolls to the progress instead.
    return row.word === 'production' && bringIntoView(studio, '.rank-progress', 'center');
  }
  // Cleared before the action runs, so an error raised by that action is not wiped at once.
  if (studio.isErrorFresh) {
    studio.isErrorFresh = false;
    studio.paint();
  }
  return row.run(studio, button.getAttribute(row.attribute) ?? '', button);
}
