import { html } from '../shared/html';
import { type ClickRow, type DispatchTable, onAction, onHook, openRoute } from './frame/dispatch';
import { goBack } from './frame/history';
import { render } from './frame/routes';
import { closeSheet, stepBackOrClose } from './frame/sheet';
import { state } from './frame/state';
import { toast } from './frame/toast';
import { launchEditor, startSample } from './screens/editor-launch';
import { pickFile } from './screens/import-files';
import { aboutSheet, confirmSheet, guideSheet, installApp, licensesSheet, storageSheet } from './screens/info-sheets';
import { menuSheet, onDeviceModelSheet, setAppUiLocale } from './screens/menu';
import { clearProjects, removeProject } from './screens/projects';
import { repaintProjectResults } from './screens/projects-page';

const navigationClicks: ClickRow[] = [onAction('nav-back', goBack), onHook('data-route', openRoute)];

const projectClicks: ClickRow[] = [
  onHook('data-project', openProject),
  onHook('data-delete', askToDeleteProject),
  onHook('data-confirm-delete', (id, button) => whileBusy(button, () => deleteProject(id))),
];

const localeClicks: ClickRow[] = [onHook('data-set-locale', id => setAppUiLocale(id))];

const generalClicks: ClickRow[] = [
  onAction('sheet-back', stepBackOrClose),
  onAction('close-sheet', () => closeSheet({ discardChain: true })),
  onAction('ondevice-ai-config', () => onDeviceModelSheet()),
  onAction('upload', () => pickFile()),
  onAction('sample', () => startSample()),
  onAction('guide', () => guideSheet()),
  onAction('storage', storageSheet),
  onAction('install', installApp),
  onAction('reset-search', resetSearch),
  onAction('about', aboutSheet),
  onAction('licenses', licensesSheet),
  onAction('clear', askToClearProjects),
  onAction('confirm-clear', button => whileBusy(button, deleteAllProjects)),
];

/** What every control of the app does. The order counts: the first row that matches handles the event. */
export const actions: DispatchTable = {
  clicks: [
    ...navigationClicks,
    ...projectClicks,
    ...localeClicks,
    onAction('menu', () => menuSheet()),
    onAction('create', () => pickFile()),
    ...generalClicks,
  ],
  forms: [],
  inputs: [
    {
      field: '#project-search',
      run(field) {
        state.search = field.value;
        repaintProjectResults();
      },
    },
  ],
  changes: [
    {
      field: '#project-sort',
      run(field) {
        state.sort = field.value === 'old' ? 'old' : 'new';
        repaintProjectResults();
      },
    },
    { field: '[data-app-locale]', run: field => setAppUiLocale(field.value) },
  ],
};

/** Keeps a button from starting its work a second time while the first is under way. */
async function whileBusy(button: HTMLElement, work: () => Promise<void>): Promise<void> {
  button.toggleAttribute('disabled', true);
  try {
    await work();
  } finally {
    button.toggleAttribute('disabled', false);
  }
}

function openProject(id: string): void {
  const project = state.projects.find(entry => entry.id === id);
  if (project) void launchEditor(project);
}

function askToDeleteProject(id: string): void {
  const project = state.projects.find(entry => entry.id === id);
  if (!project) return;
  confirmSheet(
    '프로젝트를 삭제할까요?',
    `‘${project.title}’와 기기에 저장된 원본 파일이 삭제돼요. 다운로드한 완성본은 유지돼요.`,
    html`data-confirm-delete="${id}"`,
    '삭제하기',
  );
}

async function deleteProject(id: string): Promise<void> {
  try {
    await removeProject(id);
  } catch {
    return toast('삭제할 수 없어요. 저장 권한을 확인해주세요.');
  }
  finishDeleting('프로젝트를 삭제했어요.');
}

function askToClearProjects(): void {
  confirmSheet(
    '모든 작업을 삭제할까요?',
    `저장한 프로젝트 ${state.projects.length}개와 모든 업로드 영상이 이 브라우저에서 삭제돼요. 이 작업은 되돌릴 수 없어요.`,
    html`data-action="confirm-clear"`,
    '모두 삭제',
  );
}

async function deleteAllProjects(): Promise<void> {
  try {
    await clearProjects();
  } catch {
    return toast('데이터를 삭제할 수 없어요. 저장 권한을 확인해주세요.');
  }
  finishDeleting('모든 프로젝트를 삭제했어요.');
}

function finishDeleting(message: string): void {
  closeSheet({ discardChain: true });
  render();
  toast(message);
}

function resetSearch(): void {
  const field = document.querySelector<HTMLInputElement>('#project-search');
  if (!field) return;
  field.value = '';
  state.search = '';
  repaintProjectResults();
  field.focus();
}
