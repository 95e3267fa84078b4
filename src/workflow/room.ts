/*
 * Puts the workflow room together from its parts: the pages, the services for other rooms, and the
 * tables of controls. Each part gets the same `host` and reads the draft when it's called, so
 * nothing here holds a copy of it. A click goes through a row to a function that changes the draft
 * or an original; changes that come from elsewhere reach the page through `host.render`. Code for
 * the channel page and for some work on originals is awaited when it's needed, so those paths are
 * asynchronous.
 */
import type { WorkflowServices } from '../model/neighbours';
import { followTemplates } from '../model/templates';
import { html, type Markup } from '../shared/html';
import { onAction, onHook, type Page, type Room, type Rows } from '../shared/room';
import { workflowCallbacks } from './callbacks';
import { channelRows, loadChannelPage } from './channel-screens/rows';
import { isOwnConnectedChannel } from './channels/connected-channels';
import { followDraft, workflowDraft } from './core/draft';
import { goFlowStep, workflowPickSource } from './core/flow';
import { keepChoices, linkedWorkflowSource } from './core/original';
import type { WorkflowHost } from './core/workflow-host';
import { automaticRows } from './making/automatic';
import { channelDesignRows } from './making/channel-design-ui';
import { linkRows } from './making/link-ui';
import { musicRows } from './making/music-ui';
import { openWorkflowEditor } from './making/open-editor';
import { loadOriginals, originalRows } from './making/original-ui';
import { rightsRows } from './making/rights-ui';
import { makingRows, showTexts, workflowCreationContent } from './making-ui';
import { homePage, workflowStandalonePage } from './steps-ui';
import { applyTemplateToVideo, applyWorkflowTemplate, useCreatorChannel } from './templates/apply';
import { choiceRows, showChosenTemplate, templateChoiceGrid, workflowTemplateContent } from './templates/choice-ui';
import { followFavorites, libraryRows, templatesPage } from './templates/library-ui';
import { templateSheetRows } from './templates/sheet-rows';
import { copyRows } from './upload/copy-actions';
import { ensureAutoUploadCopy } from './upload/copy-writer';
import { restoreOutput } from './upload/output';
import { sendToUpload, syncWorkflowOutput } from './upload/receive-video';
import { followOutputLength, uploadRows, workflowUploadContent } from './upload/step-ui';
import './workflow.css';

/** The way from a found video to a saved short: home, the templates, and the pages of the steps. */
export function workflowRoom(host: WorkflowHost): Room<WorkflowServices> {
  // The page shows what another window has changed.
  for (const follow of [followDraft, followTemplates, followFavorites]) follow(host.render);
  // Each of these makes its rows once, for this host. A new group of controls does nothing until
  // it stands in this list.
  const tables = [
    stepRows,
    libraryRows,
    templateSheetRows,
    choiceRows,
    makingRows,
    automaticRows,
    originalRows,
    linkRows,
    musicRows,
    rightsRows,
    channelDesignRows,
    uploadRows,
    copyRows,
    channelRows,
  ].map(rows => rows(host));
  // A table names only the kinds of rows it has, and the others count as empty lists. The order of
  // the tables is kept in each joined list.
  return {
    pages: pages(host),
    services: services(host),
    clicks: tables.flatMap(({ clicks = [] }) => clicks),
    forms: tables.flatMap(({ forms = [] }) => forms),
    inputs: tables.flatMap(({ inputs = [] }) => inputs),
    changes: tables.flatMap(({ changes = [] }) => changes),
    start: () => restoreOutput(host),
  };
}

function stepRows(host: WorkflowHost): Rows {
  // The hook passes on the value of its attribute, so a button with `data-flow-jump="4"` ends at
  // the same step as the `create` action.
  return {
    clicks: [onHook('data-flow-jump', step => goFlowStep(host, step)), onAction('create', () => goFlowStep(host, 4))],
  };
}

function pages(host: WorkflowHost): Room['pages'] {
  /** What was typed in step 4 is in the original before that can be opened from another page, or in another window. */
  function keepTexts(signal: AbortSignal): () => void {
    // One function for both ways out: the listener calls it when the window loses focus, until
    // `signal` ends it, and the page's `mount` returns it.
    const keep = () => keepChoices(host);
    window.addEventListener('blur', keep, { signal });
    return keep;
  }
  return {
    home: {
      nav: 'home',
      // Views are functions, so each drawing reads the draft and the originals anew.
      view: () => homePage(host),
      mount(main, signal) {
        followOutputLength(host, main, signal);
        showChosenTemplate(main);
        // The home page has step 4 among its sections, so it needs the same care for typed texts
        // as the page of that step.
        return keepTexts(signal);
      },
      refresh: showTexts,
    },
    templates: { nav: 'templates', view: templatesPage },
    'template-select': {
      nav: 'templates',
      view: () =>
        workflowStandalonePage(3, '확대 보기로 확인하고 원하는 템플릿을 선택하세요.', workflowTemplateContent(host)),
    },
    'shorts-create': {
      nav: 'home',
      view: () =>
        workflowStandalonePage(4, '자동 생성 후 결과별로 재생하고 수동 조정하세요.', workflowCreationContent(host)),
      mount: (_, signal) => keepTexts(signal),
      refresh: showTexts,
    },
    'channel-connect': channelPage(host),
    upload: {
      nav: 'home',
      view: () =>
        workflowStandalonePage(
          6,
          '완성 영상을 확인하고 제목·설명을 복사하거나 기기에 저장하세요.',
          workflowUploadContent(host),
        ),
      // The write of the texts isn't awaited, so the page is usable while the model works. There
      // are no texts of step 4 here, hence nothing to return for the way out.
      mount(...visit) {
        followOutputLength(host, ...visit);
        void ensureAutoUploadCopy(host);
        return undefined;
      },
      // A video can also arrive while the page is already open. Then `mount` doesn't run again,
      // and this is what starts its texts.
      refresh: () => void ensureAutoUploadCopy(host),
    },
  };
}

/** No control leads to this page, so its code comes with the visit. */
function channelPage(host: WorkflowHost): Page {
  // Starts as the waiting line and is replaced by the real content after loading. It outlives the
  // visit, so a later one draws the real content at once.
  let content = (): Markup => html`<p class="loading" role="status">화면을 여는 중…</p>`;
  return {
    nav: 'home',
    view: () => workflowStandalonePage(5, '게시할 SNS를 선택하고 사용할 계정·채널을 확인하세요.', content()),
    async mount() {
      content = (await loadChannelPage()).workflowChannelContent;
      // Without this second drawing the waiting line would stay, because `view` has already run
      // with the old `content`.
      host.render();
      return undefined;
    },
  };
}

/**
 * What other rooms may call. The wrappers bind `host`, so callers need not know of it.
 */
function services(host: WorkflowHost): WorkflowServices {
  return {
    callbacks: workflowCallbacks(host),
    workflowDraft,
    templateChoiceGrid,
    goFlowStep: step => goFlowStep(host, step),
    workflowPickSource: video => workflowPickSource(host, video),
    prepareSavedShorts: async videoId => (await loadOriginals()).prepareSavedShorts(host, videoId),
    linkedWorkflowSource: () => linkedWorkflowSource(host),
    // The result is dropped on purpose: the caller can wait for the editor to open, but gets no
    // value from it.
    openWorkflowEditor: async options => void (await openWorkflowEditor(host, options)),
    openSharedVideo: async (...video) => (await loadOriginals()).openSharedVideo(host, ...video),
    applyWorkflowTemplate: templateId => applyWorkflowTemplate(host, templateId),
    applyTemplateToVideo: (...choice) => applyTemplateToVideo(host, ...choice),
    useCreatorChannel: channel => useCreatorChannel(host, channel),
    syncWorkflowOutput: (...video) => syncWorkflowOutput(host, ...video),
    sendToUpload: target => sendToUpload(host, target),
    // The draft and the user are read at each call. While the account room isn't loaded there's no
    // user, and the draft is all there is to compare with.
    isMyChannelEntry: channel =>
      isOwnConnectedChannel(channel, {
        draft: workflowDraft(),
        user: host.neighbours.ifLoaded('account')?.readAccount().user,
      }),
  };
}
