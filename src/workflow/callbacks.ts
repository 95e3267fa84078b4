/*
 * Answers the requests that lead out of the workflow's screens, loading the code that serves a
 * request when it comes, so that building the callbacks loads nothing; onOutput alone stays in the
 * workflow and goes to receiveWorkflowOutput.
 */
import { isNative } from '../bridge/plugins';
import type { WorkflowCallbacks } from '../model/video-hand-over';
import { whileHere } from '../shared/while-here';
import type { WorkflowHost } from './core/workflow-host';
import { receiveWorkflowOutput } from './upload/receive-video';

/** The ways out of the editor, the batch maker and the ranking studio. */
export function workflowCallbacks(host: WorkflowHost): WorkflowCallbacks {
  const { load } = host.neighbours;
  return {
    async onServerConnection() {
      // The early return keeps a browser from importing the on-device model sheet, which is opened
      // in the native app alone.
      if (!isNative()) return (await whileHere(load('discovery'))).youtubeApiSheet();
      const { openOnDeviceModelSheet } = await whileHere(import('../planning/ondevice/ondevice-sheet'));
      openOnDeviceModelSheet({ toast: host.toast, showSheet: host.sheet });
    },
    onSavedVideos: async from => (await load('library')).openSavedSources('finished', from),
    onCalendar: async (...video) => (await load('creator')).creatorOutput(...video),
    onPlanSeries: async series => (await load('creator')).openCreator({ tab: 'calendar', ...series }),
    onOutput: (...video) => receiveWorkflowOutput(host, ...video),
  };
}
