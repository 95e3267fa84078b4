import type { BgmSettings, CustomBgmSummary } from '../../model/sound';
import type { Hook } from '../../shared/hooks';
import { readSettingText, writeSettingText } from '../../shared/settings';
import { messageOf } from '../../shared/text';
import { clamp } from '../../timeline/times';
import { type BgmTab, bgmSummaryLabel, hasActiveBgm, normalizeBgm, UNNAMED_BGM } from './bgm-data';
import type { BgmPreviewPlayer } from './bgm-player';
import { deleteCustomBgm, listCustomBgm, pickExternalBgmFile, saveCustomBgm } from './bgm-store';
import { filterBgmControlsDom } from './bgm-ui';

// What the controls of the music picker do, on every screen that shows one.

/** The setting that holds "0" while the music tools stand open. */
export const BGM_COLLAPSED_KEY = 'kovimbra-bgm-collapsed';

export const isBgmCollapsed = () => readSettingText(BGM_COLLAPSED_KEY) !== '0';

/** How the first music of a project is mixed: it takes the place of the source's sound. */
const FIRST_MUSIC = { mode: 'replace', volume: 0.75 };

const NOT_PLAYED = '음악을 재생하지 못했어요.';

/** What a screen keeps for its picker. */
export interface MusicTools {
  readonly bgmPreview: BgmPreviewPlayer;
  customBgmList: CustomBgmSummary[];
  bgmCategory: BgmTab;
  bgmCollapsed: boolean;
  toast(message: string): void;
}

/** The control through which the music was changed. */
type MusicChange = 'preset' | 'custom' | 'mode' | 'delete' | 'file' | 'vol';

/** What differs from one screen to another. */
interface MusicScreen<Screen> {
  project(screen: Screen): { bgm?: BgmSettings };
  /** Gives the project its music, or none, and shows that. */
  setMusic(screen: Screen, bgm: BgmSettings | undefined, change: MusicChange): void;
  /** Finds the pickers that are on the screen. */
  pickers(screen: Screen): Element[];
  paintPickers(screen: Screen): void;
  /** Stops the picture, so that the music is heard alone. */
  pause(screen: Screen): void;
  /** Tells whether music that was just chosen is to be played alone. */
  listensToChoice(screen: Screen): boolean;
  isClosed(screen: Screen): boolean;
  /** Tells the creator that music could not be played or imported. */
  tell(screen: Screen, sentence: string, what: 'play' | 'import'): void;
}

interface MusicRows<Screen> {
  clicks: (Hook & { run(screen: Screen, value: string, control: HTMLElement): unknown })[];
  /** The slider of the volume acts while it is slid. */
  volume: { field: string; run(screen: Screen, slider: HTMLInputElement): void };
  file: { field: string; run(screen: Screen, input: HTMLInputElement): Promise<void> };
}

/** The rows of the picker's controls for one kind of screen. */
export function musicRows<Screen extends MusicTools>(host: MusicScreen<Screen>): MusicRows<Screen> {
  const musicOf = (screen: Screen) => host.project(screen).bgm;
  const unheard = (screen: Screen) => (error: unknown) => host.tell(screen, messageOf(error, NOT_PLAYED), 'play');

  function choose(screen: Screen, track: Partial<BgmSettings>, change: MusicChange): void {
    host.setMusic(screen, normalizeBgm({ ...FIRST_MUSIC, ...musicOf(screen), ...track }), change);
  }

  function remove(screen: Screen, change: MusicChange): void {
    screen.bgmPreview.stop();
    host.setMusic(screen, undefined, change);
  }

  function listenToChoice(screen: Screen): void {
    if (host.listensToChoice(screen)) screen.bgmPreview.play(musicOf(screen), 0).catch(unheard(screen));
  }

  function choosePreset(screen: Screen, id: string): void {
    if (id === 'none') {
      remove(screen, 'preset');
      screen.toast('원본 소리를 그대로 사용해요.');
      return;
    }
    choose(screen, { preset: id as BgmSettings['preset'] }, 'preset');
    listenToChoice(screen);
    screen.toast(`무료 음악 '${bgmSummaryLabel(musicOf(screen))}' 적용 · 미리듣기 중`);
  }

  function chooseImported(screen: Screen, customId: string, row: HTMLElement): void {
    const customName = row.dataset.bgmCustomName || UNNAMED_BGM;
    choose(screen, { preset: 'custom', customId, customName }, 'custom');
    listenToChoice(screen);
    screen.toast(`내 음악 '${customName}'으로 바꿨어요.`);
  }

  function setMode(screen: Screen, value: string): void {
    if (!hasActiveBgm(host.project(screen))) return;
    const mode = value === 'mix' ? 'mix' : 'replace';
    choose(screen, { mode }, 'mode');
    screen.toast(
      mode === 'mix' ? '원본 소리와 배경음악을 함께 재생해요.' : '원본 소리를 끄고 배경음악으로 교체했어요.',
    );
  }

  /** Keeps a music file on the device and chooses it. Answers its name; nothing when that failed or the screen has closed. */
  async function importMusic(screen: Screen, file: File): Promise<string | undefined> {
    try {
      const { id, name } = await saveCustomBgm(file, file.name);
      const tracks = await listCustomBgm();
      if (host.isClosed(screen)) return undefined;
      screen.customBgmList = tracks;
      choose(screen, { preset: 'custom', customId: id, customName: name }, 'file');
      return name;
    } catch (error) {
      host.tell(screen, messageOf(error, '음악 파일을 불러오지 못했어요.'), 'import');
      return undefined;
    }
  }

  function fold(screen: Screen, collapsed: boolean): void {
    screen.bgmCollapsed = collapsed;
    writeSettingText(BGM_COLLAPSED_KEY, collapsed ? '1' : '0');
    host.paintPickers(screen);
  }

  async function takeUpload(screen: Screen, file: File): Promise<void> {
    const name = await importMusic(screen, file);
    if (name === undefined) return;
    screen.bgmCategory = 'custom';
    fold(screen, false);
    listenToChoice(screen);
    screen.toast(`외부 음악 '${name}' 업로드·적용 완료!`);
  }

  async function deleteTrack(screen: Screen, id: string): Promise<void> {
    const isDeleted = await deleteCustomBgm(id).catch(error => {
      throw new Error(messageOf(error, '음악을 삭제하지 못했어요.'));
    });
    if (!isDeleted) throw new Error('음악을 삭제하지 못했어요.');
    screen.customBgmList = await listCustomBgm();
    if (host.isClosed(screen)) return;
    const bgm = musicOf(screen);
    if (bgm?.preset === 'custom' && bgm.customId === id) remove(screen, 'delete');
    else host.paintPickers(screen);
    screen.toast('업로드한 외부 음악을 목록에서 삭제했어요.');
  }

  async function listen(screen: Screen): Promise<void> {
    host.pause(screen);
    await screen.bgmPreview.toggle(musicOf(screen)).catch(unheard(screen));
    host.paintPickers(screen);
  }

  function showCategory(screen: Screen, category: string): void {
    screen.bgmCategory = category as BgmTab;
    for (const picker of host.pickers(screen)) filterBgmControlsDom(picker, screen.bgmCategory);
  }

  function setVolume(screen: Screen, slider: HTMLInputElement): void {
    if (!hasActiveBgm(host.project(screen))) return;
    const percent = clamp(Math.round(slider.valueAsNumber || 75), 10, 100);
    screen.bgmPreview.setVolume(percent / 100);
    choose(screen, { volume: percent / 100 }, 'vol');
    for (const picker of host.pickers(screen)) {
      const [label, badge] = [picker.querySelector('.bgm-vol-label b'), picker.querySelector('.bgm-tool-badge')];
      if (label) label.textContent = `${percent}%`;
      if (badge) badge.textContent = bgmSummaryLabel(musicOf(screen));
    }
  }

  async function takeFile(screen: Screen, input: HTMLInputElement): Promise<void> {
    const file = input.files?.[0];
    // The same file can be chosen again.
    input.value = '';
    const name = file && (await importMusic(screen, file));
    if (name) screen.toast(`내 음악 '${name}'으로 교체했어요!`);
  }

  const action = 'data-bgm-action';
  return {
    clicks: [
      { attribute: 'data-bgm-cat', run: showCategory },
      { attribute: 'data-bgm-preset', run: choosePreset },
      { attribute: 'data-bgm-custom', run: chooseImported },
      { attribute: 'data-bgm-mode', run: setMode },
      { attribute: 'data-bgm-delete', run: deleteTrack },
      { attribute: action, word: 'upload-file', run: screen => pickExternalBgmFile(file => takeUpload(screen, file)) },
      { attribute: action, word: 'toggle-collapse', run: screen => fold(screen, !screen.bgmCollapsed) },
      { attribute: action, word: 'preview', run: listen },
    ],
    volume: { field: '[data-bgm-volume]', run: setVolume },
    file: { field: '[data-bgm-file]', run: takeFile },
  };
}
