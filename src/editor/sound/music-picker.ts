import { type BgmTab, bgmSummaryLabel, hasActiveBgm, normalizeBgm, UNNAMED_BGM } from '../../audio/music/bgm-data';
import { deleteCustomBgm, listCustomBgm, pickExternalBgmFile, saveCustomBgm } from '../../audio/music/bgm-store';
import { filterBgmControlsDom } from '../../audio/music/bgm-ui';
import type { BgmSettings } from '../../model/sound';
import { writeSettingText } from '../../shared/settings';
import { messageOf } from '../../shared/text';
import { clamp } from '../../timeline/times';
import type { EditorClick, EditorField, EditorState } from '../core/state';

// What the music picker of the trim tab does.

/** The setting that holds "0" while the music tools stand open. */
export const BGM_COLLAPSED_KEY = 'kovimbra-bgm-collapsed';

/** How the first music of a project is mixed: it takes the place of the source's sound. */
const FIRST_MUSIC = { mode: 'replace', volume: 0.75 };

function chooseMusic(editor: EditorState, track: Partial<BgmSettings>): void {
  editor.p.bgm = normalizeBgm({ ...FIRST_MUSIC, ...editor.p.bgm, ...track });
  editor.stageMuted = false;
  showMusic(editor);
}

function removeMusic(editor: EditorState): void {
  editor.bgmStagePlaying = false;
  editor.bgmPreview.stop();
  editor.p.bgm = undefined;
  showMusic(editor);
}

function showMusic(editor: EditorState): void {
  editor.syncStageAudio();
  editor.renderBgmTool();
  editor.updateVisual();
}

/** Plays the chosen music alone, unless the stage is playing: that takes the new music along by itself. */
function listenToChoice(editor: EditorState): void {
  if (editor.video && !editor.video.paused) return;
  editor.bgmStagePlaying = false;
  editor.bgmPreview.play(editor.p.bgm, 0).catch(error => tell(editor, error, '음악을 재생하지 못했어요.'));
}

const tell = ({ toast }: EditorState, error: unknown, fallback: string) => toast(messageOf(error, fallback));

function choosePreset(editor: EditorState, id: string): void {
  if (id === 'none') {
    removeMusic(editor);
    editor.toast('원본 소리를 그대로 사용해요.');
    return;
  }
  chooseMusic(editor, { preset: id as BgmSettings['preset'] });
  listenToChoice(editor);
  editor.toast(`무료 음악 '${bgmSummaryLabel(editor.p.bgm)}' 적용 · 미리듣기 중`);
}

function setMode(editor: EditorState, value: string): void {
  if (!hasActiveBgm(editor.p)) return;
  const mode = value === 'mix' ? 'mix' : 'replace';
  editor.p.bgm = normalizeBgm({ ...editor.p.bgm, mode });
  showMusic(editor);
  editor.toast(mode === 'mix' ? '원본 소리와 배경음악을 함께 재생해요.' : '원본 소리를 끄고 배경음악으로 교체했어요.');
}

/**
 * Keeps a music file on the device and chooses it. Answers its name; undefined when that failed or the editor has
 * closed.
 */
async function importMusic(editor: EditorState, file: File): Promise<string | undefined> {
  try {
    const { id, name } = await saveCustomBgm(file, file.name);
    const tracks = await listCustomBgm();
    if (editor.abort.signal.aborted) return undefined;
    editor.customBgmList = tracks;
    chooseMusic(editor, { preset: 'custom', customId: id, customName: name });
    return name;
  } catch (error) {
    tell(editor, error, '음악 파일을 불러오지 못했어요.');
    return undefined;
  }
}

async function takeImported(editor: EditorState, file: File): Promise<void> {
  const name = await importMusic(editor, file);
  if (name === undefined) return;
  editor.bgmCollapsed = false;
  editor.bgmCategory = 'custom';
  writeSettingText(BGM_COLLAPSED_KEY, '0');
  editor.renderBgmTool();
  listenToChoice(editor);
  editor.toast(`외부 음악 '${name}' 업로드·적용 완료!`);
}

async function deleteTrack(editor: EditorState, id: string): Promise<void> {
  const isDeleted = await deleteCustomBgm(id).catch(error => {
    throw new Error(messageOf(error, '음악을 삭제하지 못했어요.'));
  });
  if (!isDeleted) throw new Error('음악을 삭제하지 못했어요.');
  editor.customBgmList = await listCustomBgm();
  if (editor.abort.signal.aborted) return;
  const { bgm } = editor.p;
  if (bgm?.preset === 'custom' && bgm.customId === id) removeMusic(editor);
  else editor.renderBgmTool();
  editor.toast('업로드한 외부 음악을 목록에서 삭제했어요.');
}

async function listen(editor: EditorState): Promise<void> {
  editor.video?.pause();
  editor.bgmStagePlaying = false;
  await editor.bgmPreview.toggle(editor.p.bgm).catch(error => tell(editor, error, '음악을 재생하지 못했어요.'));
  editor.renderBgmTool();
}

export const musicClicks: EditorClick[] = [
  {
    attribute: 'data-bgm-cat',
    run(editor, category) {
      editor.bgmCategory = category as BgmTab;
      filterBgmControlsDom(editor.find('.trim-bgm-tool'), editor.bgmCategory);
    },
  },
  { attribute: 'data-bgm-preset', run: choosePreset },
  {
    attribute: 'data-bgm-custom',
    run(editor, customId, row) {
      const customName = row.dataset.bgmCustomName || UNNAMED_BGM;
      chooseMusic(editor, { preset: 'custom', customId, customName });
      listenToChoice(editor);
      editor.toast(`내 음악 '${customName}'으로 바꿨어요.`);
    },
  },
  { attribute: 'data-bgm-mode', run: setMode },
  { attribute: 'data-bgm-delete', run: deleteTrack },
  {
    attribute: 'data-bgm-action',
    word: 'upload-file',
    run: editor => pickExternalBgmFile(file => takeImported(editor, file)),
  },
  {
    attribute: 'data-bgm-action',
    word: 'toggle-collapse',
    run(editor) {
      editor.bgmCollapsed = !editor.bgmCollapsed;
      writeSettingText(BGM_COLLAPSED_KEY, editor.bgmCollapsed ? '1' : '0');
      editor.renderBgmTool();
    },
  },
  { attribute: 'data-bgm-action', word: 'preview', run: listen },
];

/** The slider of the music's volume. The picker isn't drawn anew under the finger. */
export const musicVolume: EditorField<HTMLInputElement> = {
  field: '[data-bgm-volume]',
  run(editor, slider) {
    if (!hasActiveBgm(editor.p)) return;
    const percent = clamp(Math.round(slider.valueAsNumber || 75), 10, 100);
    editor.p.bgm = normalizeBgm({ ...editor.p.bgm, volume: percent / 100 });
    editor.bgmPreview.setVolume(percent / 100);
    const [label, badge] = [editor.find('.bgm-vol-label b'), editor.find('.bgm-tool-badge')];
    if (label) label.textContent = `${percent}%`;
    if (badge) badge.textContent = bgmSummaryLabel(editor.p.bgm);
    editor.updateVisualSoon();
  },
};

export const musicFile: EditorField<HTMLInputElement> = {
  field: '[data-bgm-file]',
  async run(editor, input) {
    const file = input.files?.[0];
    // The same file can be chosen again.
    input.value = '';
    const name = file && (await importMusic(editor, file));
    if (name) editor.toast(`내 음악 '${name}'으로 교체했어요!`);
  },
};
