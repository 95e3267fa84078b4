/*
 * Places the rights panel on the page and connects its buttons, without loading the panel's code
 * before a source is chosen. Painting shows nothing until that code is there, while a press waits
 * for it and then calls it. Dubbing is the exception: it goes to the editor and doesn't need the
 * panel's code.
 */
import type { MarkupValue } from '../../shared/html';
import { onAction, onHook, type Rows } from '../../shared/room';
import { workflowDraft } from '../core/draft';
import { onDemand } from '../core/on-demand';
import { pointToOriginal, workflowProject } from '../core/original';
import type { WorkflowHost } from '../core/workflow-host';
import { hasOriginal, openWorkflowEditor } from './open-editor';

const loadPanel = () => import('./rights-panel');
const panel = onDemand(loadPanel);

/** The rights panel, whose code comes when a source is chosen. */
export function rightsControls(host: WorkflowHost): MarkupValue {
  // Without a source the left side is false, so panel(host) isn't called and starts no load.
  return Boolean(workflowDraft().id || workflowProject(host)) && panel(host)?.rightsPanel(host);
}

export function rightsRows(host: WorkflowHost): Rows {
  return {
    clicks: [
      onAction('workflow-monetize-adjust', async () => (await loadPanel()).adjustToGuide(host)),
      onAction('workflow-monetize-script', async () => (await loadPanel()).addScript(host)),
      onAction('workflow-monetize-reinterp', async () => (await loadPanel()).addCommentary(host)),
      onAction('workflow-monetize-bgm', async () => (await loadPanel()).replaceMusic(host)),
      onAction('workflow-monetize-dubbing', () => openDubbing(host)),
      onHook('data-workflow-scale', async scale => (await loadPanel()).setScale(host, scale)),
    ],
  };
}

async function openDubbing(host: WorkflowHost): Promise<void> {
  // This may link a kept original, so dubbing can go on even if none was linked at the press.
  if (!(await hasOriginal(host))) {
    return pointToOriginal(host, '먼저 기기에 저장된 원본 영상을 연결한 뒤 더빙을 추가해주세요.');
  }
  // The notice speaks of a button in the editor, so it shows only once that is open.
  const isOpen = await openWorkflowEditor(host, { initialTab: 'text' });
  if (isOpen) host.toast('상단의 [원본 소리 끄고 더빙 음성 넣기] 버튼으로 폰에서 바로 음성을 만들 수 있어요.');
}
