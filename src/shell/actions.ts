/*
 * Ties the hooks that controls carry in their markup to what a press on them does. app.ts hands
 * the table to addRows at start-up, and the listener of installDispatch works from it. Steps
 * between views, the file picker and the sample are imported with the shell, while the sheets load
 * by dynamic import at the press.
 */
import { onAction, onHook, type Rows } from '../shared/room';
import { whileHere } from '../shared/while-here';
import { openRoute } from './frame/dispatch';
import { goBack } from './frame/history';
import { closeSheet, stepBackOrClose } from './frame/sheet';
import { startSample } from './screens/editor-launch';
import { pickFile } from './screens/import-files';

/**
 * app.ts imports this module too after the first page, so a later press shares that load instead
 * of starting another.
 */
const guide = () => whileHere(import('./screens/guide-sheet'));
const sheets = () => whileHere(import('./screens/info-sheets'));

/** What the controls of the frame do, and those that any screen may carry. */
export const generalRows: Rows = {
  clicks: [
    onAction('nav-back', goBack),
    onHook('data-route', openRoute),
    onAction('sheet-back', stepBackOrClose),
    onAction('close-sheet', () => closeSheet({ discardChain: true })),
    onAction('upload', () => pickFile()),
    onAction('sample', () => startSample()),
    onAction('guide', async () => (await guide()).guideSheet()),
    onAction('storage', async () => (await sheets()).storageSheet()),
    onAction('install', async () => (await sheets()).installApp()),
    onAction('about', async () => (await sheets()).aboutSheet()),
    onAction('licenses', async () => (await sheets()).licensesSheet()),
  ],
};
