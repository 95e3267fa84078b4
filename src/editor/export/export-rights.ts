import { isNative } from '../../bridge/plugins';
import { buildReinterpretationNote } from '../../copy/commentary';
import type { RightsChange, RightsCheck, SourceMeta } from '../../rights/rights-check';
import { html, type Markup } from '../../shared/html';
import { messageOf } from '../../shared/text';
import { trimStep } from '../cards/card-list';
import { videoScale } from '../core/stage-data';
import type { EditorClick, EditorState } from '../core/state';
import { openVoiceDialog } from '../sound/voice-dialog';
import { uncoverEditor } from './overlay';

// The panel that tells whether the short may be published and earn, and the changes that it offers.

const sourceOf = ({ context, p }: EditorState): SourceMeta =>
  context.sourceMeta ?? { title: p.title, id: p.youtubeId ?? '' };

/** Nothing where the caller has no rights check. Its details stay open when it is painted again. */
export function rightsPanel(editor: EditorState): Markup | undefined {
  const { context, p } = editor;
  return context.rights?.panel(p, sourceOf(editor), {
    adjustAttr: html`data-edit="monetization-guide-adjust"`,
    scriptAttr: html`data-edit="monetization-script-gen"`,
    reinterpAttr: html`data-edit="monetization-reinterp-add"`,
    bgmAttr: html`data-edit="monetization-bgm-replace"`,
    dubbingAttr: html`data-edit="monetization-dubbing"`,
    scaleAttrPrefix: html`data-export-scale`,
    currentScale: p.videoScale ?? 1,
    compact: !editor.q<HTMLDetailsElement>('#export-copyright-panel details')?.open,
  });
}

/**
 * What changes the range or the lines is one step of undo. The change stays where it can't be stored now.
 * `next`: what to press on this sheet, added to the notice.
 */
async function takeChange(editor: EditorState, { patch, notice }: RightsChange, next = ''): Promise<void> {
  if (Object.keys(patch).length) {
    trimStep(editor, () => Object.assign(editor.p, patch));
    editor.syncStageAudio();
    editor.refreshExportResult();
    editor.renderControls();
    editor.updateVisual();
    try {
      await editor.persist();
    } catch (error) {
      editor.toast(messageOf(error, '작업을 보관하지 못했어요. 다시 시도해주세요.'));
      return;
    }
  }
  editor.toast(notice + next);
}

async function addCommentary(editor: EditorState, rights: RightsCheck): Promise<void> {
  const finish = editor.startTextWork();
  if (!finish) return;
  const note = await newCommentary(editor).finally(finish);
  if (editor.abort.signal.aborted) return;
  const change = rights.addCommentary(editor.p, sourceOf(editor), note);
  await takeChange(editor, change, ' · [수정 반영해 다시 만들기]를 눌러 반영하세요.');
}

/** Another line with every call: the phone's model writes it, else it is written by rule. */
async function newCommentary({ p, abort }: EditorState): Promise<string> {
  const { subtitleCues: cues = [], title, outputLanguage } = p;
  const sourceText =
    cues
      .map(({ text }) => text)
      .join(' ')
      .trim() ||
    p.caption ||
    '';
  p._reinterpCycle = (p._reinterpCycle ?? 0) + 1;
  const wish = {
    headline: p.headline || title,
    cues,
    previousNote: p.reinterpretationNote?.trim(),
    cycleIndex: p._reinterpCycle,
  };
  if (isNative()) {
    const { recommendCommentaryWithOnDevice } = await import('../../planning/ondevice/ondevice-headline');
    const language = outputLanguage === 'original' ? 'ko' : outputLanguage;
    const { signal } = abort;
    // A phone without the model still gets its line, and so does one whose model repeats itself.
    const note = await recommendCommentaryWithOnDevice({ ...wish, sourceText }, language, { signal }).catch(() => '');
    if (note && note !== wish.previousNote) return note;
  }
  return (
    buildReinterpretationNote({ ...wish, transcript: sourceText, title }) || '핵심 포인트 요약 · 자체 편집 해설 버전'
  );
}

async function scaleVideo(editor: EditorState, value: string): Promise<void> {
  const scale = videoScale({ videoScale: Number(value) });
  const percent = Math.round(100 * scale);
  const notice = `영상 배율을 ${percent}%로 조정했어요. [수정 반영해 다시 만들기]를 눌러 반영하세요.`;
  await takeChange(editor, { patch: { videoScale: scale }, notice });
}

const changes: Record<string, (editor: EditorState, rights: RightsCheck) => Promise<void>> = {
  'monetization-script-gen': (editor, rights) =>
    takeChange(
      editor,
      rights.addScript(editor.p, sourceOf(editor)),
      ' [수정 반영해 다시 만들기] 또는 [자체 더빙·해설 추가]를 눌러주세요.',
    ),
  'monetization-reinterp-add': addCommentary,
  'monetization-guide-adjust': (editor, rights) => takeChange(editor, rights.adjustToGuide(editor.p, sourceOf(editor))),
  'monetization-bgm-replace': (editor, rights) => takeChange(editor, rights.replaceMusic(editor.p)),
};

export const rightsClicks: EditorClick[] = [
  ...Object.entries(changes).map(
    ([word, change]): EditorClick => ({
      attribute: 'data-edit',
      word,
      run: editor => editor.context.rights && change(editor, editor.context.rights),
    }),
  ),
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
