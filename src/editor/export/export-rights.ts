import { isNative } from '../../bridge/plugins';
import { buildReinterpretationNote } from '../../copy/commentary';
import { type RightsChange, rightsCheck } from '../../rights/apply-rights';
import type { SourceMeta } from '../../rights/source-meta';
import { tellingTitle } from '../../shared/device-names';
import { html, type Markup } from '../../shared/html';
import { messageOf } from '../../shared/text';
import { playedLines } from '../../timeline/kept-time';
import { changed } from '../core/changed';
import { videoScale } from '../core/stage-data';
import type { EditorClick, EditorState } from '../core/state';
import { trimStep } from '../core/trim-step';
import { openVoiceDialog } from '../sound/voice-dialog';
import { uncoverEditor } from './overlay';

// The panel that tells whether the short may be published and earn, and the changes that it offers.

const sourceOf = ({ context, p }: EditorState): SourceMeta =>
  context.sourceMeta?.() ?? { title: p.title, id: p.youtubeId ?? '' };

/** The rights panel for the project as it is now. */
export function rightsPanel(editor: EditorState): Markup {
  const { p } = editor;
  return rightsCheck.panel(p, sourceOf(editor), {
    adjustAttr: html`data-edit="monetization-guide-adjust"`,
    scriptAttr: html`data-edit="monetization-script-gen"`,
    reinterpAttr: html`data-edit="monetization-reinterp-add"`,
    bgmAttr: html`data-edit="monetization-bgm-replace"`,
    dubbingAttr: html`data-edit="monetization-dubbing"`,
    scaleAttrPrefix: html`data-export-scale`,
    currentScale: p.videoScale ?? 1,
  });
}

/**
 * Puts a change into the project as one step of undo, and stores it; it stays where it can't be stored now. `next` says
 * what to press on this sheet, and is added to the notice.
 */
async function takeChange(editor: EditorState, { patch, notice }: RightsChange, next = ''): Promise<void> {
  if (Object.keys(patch).length) {
    trimStep(editor, () => {
      Object.assign(editor.p, patch);
      changed(editor, 'look', 'music');
    });
    try {
      await editor.persist();
    } catch (error) {
      editor.toast(messageOf(error, '작업을 보관하지 못했어요. 다시 시도해주세요.'));
      return;
    }
  }
  editor.toast(notice + next);
}

async function addCommentary(editor: EditorState): Promise<void> {
  const finish = editor.startTextWork();
  if (!finish) return;
  const note = await newCommentary(editor).finally(finish);
  if (editor.abort.signal.aborted) return;
  const change = rightsCheck.addCommentary(editor.p, sourceOf(editor), note);
  await takeChange(editor, change, ' · [수정 반영해 다시 만들기]를 눌러 반영하세요.');
}

/** Writes a commentary, another with every call: by the phone's model, else by rule. */
async function newCommentary({ p, abort }: EditorState): Promise<string> {
  const { title, outputLanguage } = p;
  const cues = playedLines(p);
  const sourceText =
    cues
      .map(({ text }) => text)
      .join(' ')
      .trim() ||
    p.caption ||
    '';
  p._reinterpCycle = (p._reinterpCycle ?? 0) + 1;
  const request = {
    headline: p.headline || tellingTitle(title),
    cues,
    previousNote: p.reinterpretationNote?.trim(),
    cycleIndex: p._reinterpCycle,
  };
  if (isNative()) {
    const { recommendCommentaryWithOnDevice } = await import('../../planning/ondevice/ondevice-headline');
    const language = outputLanguage === 'original' ? 'ko' : outputLanguage;
    const { signal } = abort;
    // A phone without the model still gets its line, and so does one whose model repeats itself.
    const note = await recommendCommentaryWithOnDevice({ ...request, sourceText }, language, { signal }).catch(
      () => '',
    );
    if (note && note !== request.previousNote) return note;
  }
  return (
    buildReinterpretationNote({ ...request, transcript: sourceText, title }) || '핵심 포인트 요약 · 자체 편집 해설 버전'
  );
}

async function scaleVideo(editor: EditorState, value: string): Promise<void> {
  const scale = videoScale({ videoScale: Number(value) });
  const percent = Math.round(100 * scale);
  const notice = `영상 배율을 ${percent}%로 조정했어요. [수정 반영해 다시 만들기]를 눌러 반영하세요.`;
  await takeChange(editor, { patch: { videoScale: scale }, notice });
}

function addScript(editor: EditorState): Promise<void> {
  const change = rightsCheck.addScript(editor.p, sourceOf(editor));
  return takeChange(editor, change, ' [수정 반영해 다시 만들기] 또는 [자체 더빙·해설 추가]를 눌러주세요.');
}

export const rightsClicks: EditorClick[] = [
  { attribute: 'data-edit', word: 'monetization-script-gen', run: addScript },
  { attribute: 'data-edit', word: 'monetization-reinterp-add', run: addCommentary },
  {
    attribute: 'data-edit',
    word: 'monetization-guide-adjust',
    run: editor => takeChange(editor, rightsCheck.adjustToGuide(editor.p, sourceOf(editor))),
  },
  {
    attribute: 'data-edit',
    word: 'monetization-bgm-replace',
    run: editor => takeChange(editor, rightsCheck.replaceMusic(editor.p)),
  },
  { attribute: 'data-export-scale', run: scaleVideo },
  {
    attribute: 'data-edit',
    word: 'monetization-dubbing',
    run(editor) {
      editor.stopExportPreview();
      uncoverEditor(editor);
      editor.paintRecovery();
      return openVoiceDialog(editor);
    },
  },
];
