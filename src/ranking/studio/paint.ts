/*
 * Brings the whole screen in line with the studio's state. `paint` first derives what several
 * panels need, such as whether the ranking can be played, then builds the markup of the panels and
 * patches it in, and last sets the properties of controls and containers directly. It keeps
 * nothing between calls, so a handler changes the studio and calls it again.
 */
import { quickLanguageButtons } from '../../editor/widgets/translation-ui';
import { html, partOf } from '../../shared/html';
import { patchMarkup } from '../../shared/patch';
import { historyMarkup } from '../core/controls';
import { isBusy, isDisposed, type Studio } from '../core/state';
import { rankingProductionState } from '../production/production-data';
import { cardSettingsMarkup } from './cards-ui';
import { draftsMarkup } from './drafts-ui';
import { healthMarkup, jumpsMarkup, largeViewMarkup, resultMarkup } from './preview-ui';
import { dockMarkup, isNextToMake, productionMarkup } from './production-ui';
import { editEntryMarkup, scenesMarkup, shownLabels } from './scenes-ui';
import { musicBox, orderMarkup, settingsMarkup } from './settings-ui';

/** What takes no input while the screen is busy. The preview column stays live, for its cancel button. */
const LOCKED = '.rank-editing, .rank-head-actions, .rank-quick, .rank-drafts';

const TRANSPORT = '.rank-scrub, [data-rank-action="preview"], [data-rank-action="preview-start"], [data-rank-seek]';

/** Patches each panel by itself: dialogs lie in the host, and the large viewer may have borrowed the live controls. */
export function paint(studio: Studio): void {
  // Reads that were started earlier can finish after the studio has ended and still ask for a
  // repaint.
  if (isDisposed(studio)) return;
  const { host, project } = studio;
  // A selector may match several places, or none; a loop over none does nothing.
  const all = <Part extends HTMLElement>(selector: string) => host.querySelectorAll<Part>(selector);
  const busy = isBusy(studio);
  const state = rankingProductionState(project);
  const { total, valid } = state.summary;
  const canPlay = valid && !busy;
  const labelOf = shownLabels(project);

  // All markup is built before the first patch, so an error in one builder leaves the screen as it
  // was instead of half updated.
  const parts = {
    '.rank-quick': editEntryMarkup(studio, labelOf),
    '.rank-save-status': html`${studio.saveStatus}`,
    '.rank-history': historyMarkup(studio),
    '.rank-settings': settingsMarkup(studio),
    '.rank-production': productionMarkup(studio, state),
    '.rank-scenes': scenesMarkup(studio, labelOf),
    '.rank-order': orderMarkup(studio),
    '.rank-cards': cardSettingsMarkup(studio),
    '.rank-jumps': jumpsMarkup(project, canPlay),
    '.rank-languages': quickLanguageButtons(project, busy),
    '.rank-live-music': musicBox(studio, '배경음악 바로 교체', { compact: true }),
    '.rank-large': largeViewMarkup(studio, canPlay),
    '.rank-health': healthMarkup(project, state),
    '.rank-result': resultMarkup(studio),
    '.rank-error': html`${studio.error}`,
    '.rank-draft-list': draftsMarkup(studio),
    '.rank-dock': dockMarkup(studio, state),
  };
  for (const [selector, markup] of Object.entries(parts)) for (const part of all(selector)) patchMarkup(part, markup);

  // `inert` takes clicks and focus away from everything inside, so the controls in there need no
  // disabling of their own.
  for (const part of all(LOCKED)) part.inert = busy;
  for (const control of all<HTMLButtonElement>(TRANSPORT)) control.disabled = !canPlay;
  // An empty ranking has a total of 0, which would leave the slider without a range; it gets 1
  // instead.
  partOf<HTMLInputElement>(host, '.rank-scrub').max = String(total > 0 ? total : 1);
  partOf(host, '[data-rank-action="short-ranking"]').classList.toggle('next', !state.selected);
  // A missing `autoFitEnabled` counts as on: the button is locked for an unready ranking just when
  // the setting is exactly `false`.
  const render = partOf<HTMLButtonElement>(host, '[data-rank-action="render"]');
  // With the fit switched on, production may still mend what stands in the way.
  render.disabled = busy || (!state.canRender && project.autoFitEnabled === false);
  render.classList.toggle('next', isNextToMake(studio, state));
}
