import type { WorkflowEditorOptions } from '../../model/neighbours';
import { workflowDraft } from '../core/draft';
import { applyTypedLink } from '../core/flow';
import { askForOriginal, changeWithOriginal, linkedWorkflowSource, workflowProject } from '../core/original';
import { withDraft } from '../core/shared-fields';
import type { WorkflowHost } from '../core/workflow-host';

/** Whether an original is linked, or one of the draft's video is kept, which is linked then. */
export async function hasOriginal(host: WorkflowHost): Promise<boolean> {
  return Boolean(workflowProject(host) ?? (await linkedWorkflowSource(host)));
}

/** Saves the draft's choices into its original and opens the editor on that. Answers whether it is open. */
export async function openWorkflowEditor(host: WorkflowHost, options: WorkflowEditorOptions = {}): Promise<boolean> {
  applyTypedLink(host);
  const source = await linkedWorkflowSource(host);
  if (!source) {
    askForOriginal(host, '먼저 원본 영상 선택에서 편집할 영상을 연결해주세요.');
    return false;
  }
  await changeWithOriginal(host, original => ({ original: original && withDraft(original, workflowDraft()) }));
  const saved = workflowProject(host);
  return saved !== undefined && host.launchEditor(saved, options);
}

/** The editor on the video that comes with the app, with the draft's template and texts. */
export function practise(host: WorkflowHost): Promise<boolean> {
  const { style, headline, caption } = workflowDraft();
  return host.launchEditor({
    ...host.newProject('sample', style),
    // A new project may have that of its channel instead.
    style,
    headline,
    caption: caption || '직접 고른 장면, 나만의 한 문장.',
  });
}
