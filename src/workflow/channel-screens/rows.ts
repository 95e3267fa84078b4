/*
 * Ties the data attributes of the channel controls to the functions that answer them. An action is
 * matched by its name and passes on the button where the function needs it, while a hook is
 * matched by its attribute, whose value arrives as the platform or the key.
 */
import { onAction, onHook, type Rows } from '../../shared/room';
import { whileHere } from '../../shared/while-here';
import type { WorkflowHost } from '../core/workflow-host';

// The controls of the my-channel sheet and of the channel page. Their code comes with the first of them that is used.

export const loadChannelPage = () => import('./page-ui');
const sheet = () => whileHere(import('./sheet-ui'));
/**
 * A module that has loaded is kept by the runtime, so calling import again at a later press
 * doesn't load it twice.
 */
const actions = () => import('./actions');

/**
 * The attribute names have to match those in page-ui.ts, sheet-ui.ts and actions.ts. A remove hook
 * just opens the question, and the confirm hook on the sheet's button does the removal. The
 * account hooks pass the whole press on, because the platform is read from the button.
 */
export function channelRows(host: WorkflowHost): Rows {
  return {
    clicks: [
      onAction('workflow-open-my-channel-sheet', async () => (await sheet()).openMyChannelSetupSheet(host)),
      onAction('workflow-save-my-channel-sheet', async button => (await sheet()).saveMyChannelFromSheet(host, button)),
      onAction('workflow-switch-yt-account', async () => (await actions()).openAccountSwitcher(host)),
      onAction('workflow-open-channel', async () => (await actions()).openChannel(host)),
      onAction('workflow-open-studio', async () => (await actions()).openStudio(host)),
      onAction('workflow-save-channel', async () => (await actions()).saveTypedChannel(host)),
      onAction('workflow-restore-yt-channels', async () => (await actions()).restorePresets(host)),
      onAction('workflow-save-social', async button => (await actions()).saveAccount(host, button)),
      onHook('data-workflow-platform', async platform => (await actions()).choosePlatform(host, platform)),
      onHook('data-workflow-yt-preset', async key => (await actions()).chooseChannel(host, key)),
      onHook('data-workflow-yt-remove', async key => (await actions()).askToRemoveChannel(host, key)),
      onHook('data-confirm-yt-remove', async key => (await actions()).removeChannel(host, key)),
      onHook('data-workflow-social-select', async (...press) => (await actions()).chooseAccount(host, ...press)),
      onHook('data-workflow-social-remove', async (...press) => (await actions()).askToRemoveAccount(host, ...press)),
      onHook('data-confirm-social-remove', async (...press) => (await actions()).removeAccount(host, ...press)),
    ],
  };
}
