/*
 * Equips the editing stage: it adds the buttons and the enlarged preview, keeps the sound of the
 * stage in step with the project, and answers the clicks and sliders there. All parts share one
 * `EditorState`. A click changes that state or the video element and then asks the editor to
 * redraw or to sync the sound. Muting and background music are derived afresh from the state in
 * `syncStageAudio`, so whatever changes a condition for them has to be followed by that call. The
 * enlarged preview exists only once `mountStageTools` has run for a project that isn't a link,
 * which is why it is reached with `?.`.
 */
import { hasActiveBgm, isOriginalMutedByBgm } from '../../audio/music/bgm-data';
import { bgmControlsMarkup } from '../../audio/music/bgm-ui';
import { hasTimedSubtitles } from '../../language/display-texts';
import { isAbort } from '../../shared/abort';
import { html, setMarkup } from '../../shared/html';
import { patchMarkup } from '../../shared/patch';
import { playedSeconds } from '../../timeline/kept-time';
import { renderBlurBoxesSoon } from '../blur/blur-overlay';
import { isAtWork } from '../core/busy';
import { repaint } from '../core/changed';
import { activePlaybackCuts, shownProject, startOfPlayback } from '../core/stage-data';
import type { EditorClick, EditorField, EditorState } from '../core/state';
import { createEditorPreview } from '../widgets/zoom-viewer';
import { renderScaleTool, scaleClicks, scaleSlider } from './stage-scale';

/**
 * Declaration merging adds these calls to the interface of the core module, so they can be made
 * through the editor without importing this module.
 */
declare module '../core/state' {
  interface EditorCalls extends StageToolCalls {}
}

interface StageToolCalls {
  renderScaleTool(): void;
  renderBgmTool(): void;
  syncStageAudio(): void;
}

/** Scale, sound and the buttons of the stage. */
export function stageTools(editor: EditorState): StageToolCalls {
  return {
    renderScaleTool: () => renderScaleTool(editor),
    renderBgmTool: () => renderBgmTool(editor),
    syncStageAudio: () => syncStageAudio(editor),
  };
}

/**
 * A class on the dialog and not a field of the project: switching the view is no edit, and
 * mounting the stage resets it.
 */
const TEMPLATE_VIEW = 'trim-show-template';

/** Adds the buttons of the stage and its large view. A link has neither. */
export function mountStageTools(editor: EditorState): void {
  const { dialog, icon, frame } = editor;
  // The dialog outlives its projects.
  dialog.classList.remove(TEMPLATE_VIEW, 'upright-source');
  const stage = editor.find('.editor-stage');
  // Comes after the classes are removed, so that a link too starts without the view of the project
  // before it.
  if (editor.isYoutube || !stage) return;
  const buttons = document.createElement('div');
  buttons.className = 'stage-buttons';
  setMarkup(
    buttons,
    html`
      <button type="button" data-edit="enlarge-preview" aria-label="편집 미리보기 크게 보기">${icon('play')}크게 보기</button>
      <button type="button" class="stage-template-button" data-edit="toggle-trim-template">9:16 템플릿</button>
      <button type="button" data-edit="auto-blur-box">✨ 자동 블러</button>
      <button type="button" data-edit="add-blur-box">＋ 블러 추가</button>
      <div class="stage-quick-edit" role="group" aria-label="제목·자막 수정과 설정 저장">
        <button type="button" data-edit="edit-preview-title">위 제목 수정</button>
        <button type="button" data-edit="edit-preview-caption">아래 자막 수정</button>
        <button type="button" data-edit="save">설정·내용 저장</button>
      </div>`,
  );
  stage.append(buttons);
  editor.previewInspector = createEditorPreview({
    editor: dialog,
    frame,
    playback: editor.find('.playback-row') ?? undefined,
    icon,
    // A function, because the shown project and its ratio can change while the preview exists.
    getRatio: () => ratioOf(shownProject(editor).ratio),
    preservePlayback: true,
    // False without a player, and for a video that has run to its end.
    isPlaying: () => Boolean(editor.video && !editor.video.paused && !editor.video.ended),
    onPause: () => editor.video?.pause(),
    // Resumes only what was paused midway. `play()` on an ended video would start it again from
    // the beginning.
    onResume() {
      const { video } = editor;
      if (video?.paused && !video.ended) video.play().catch(() => undefined);
    },
    // Goes through the button, so the checks and the choice of the starting point in
    // `togglePlayback` hold here too.
    onToggle: () => editor.find('.playback-row [data-edit="play"]')?.click(),
  });
}

/** Reads a ratio such as "16:9" as a number. */
function ratioOf(ratio: string): number {
  const [width = 9, height = 16] = ratio.split(':').map(Number);
  // "16:9" gives about 1.78. Text that isn't a number gives NaN, which is falsy, so the result
  // falls back to 9/16 = 0.5625.
  return width / height || 9 / 16;
}

/**
 * Derives the sound from the present state and keeps no history except `bgmStagePlaying`, so
 * calling it again with nothing changed asks for the same result. During an export it leaves the
 * sound alone.
 */
function syncStageAudio(editor: EditorState): void {
  const { video, stageMuted, audio, bgmPreview, singleCuePlay } = editor;
  if (!video || editor.exporting) return;
  const project = shownProject(editor);
  const mute = editor.find('.playback-row [data-edit="mute"]');
  if (mute) {
    mute.ariaLabel = stageMuted ? '음소거 해제' : '음소거';
    setMarkup(mute, editor.icon(stageMuted ? 'mute' : 'volume'));
  }
  // A line is played to be heard: music neither replaces it nor plays along.
  const music = !singleCuePlay && hasActiveBgm(project);
  // The creator's mute wins. Otherwise the original is silent only where music plays and the
  // project lets it replace the sound.
  video.muted = stageMuted || (music && isOriginalMutedByBgm(project));
  if (audio) {
    // Scheduled changes of the gain would still take effect after a directly set value, so they
    // are cleared first.
    audio.origGain.gain.cancelScheduledValues(0);
    audio.origGain.gain.value = video.muted ? 0 : 1;
  }
  if (music && !stageMuted && !video.paused) {
    // Marks the music as started by the stage. `renderBgmTool` reads this so as not to show it as
    // a preview begun in the panel.
    editor.bgmStagePlaying = true;
    // The music runs through the cuts, as in the file. Without it the stage plays on.
    bgmPreview.play(project.bgm, playedSeconds(project, video.currentTime)).catch(() => undefined);
  } else if (editor.bgmStagePlaying) {
    // Reached only when the stage started the music, so a preview from the panel isn't cut off by
    // a sync.
    editor.bgmStagePlaying = false;
    bgmPreview.stop();
  }
}

/**
 * `find` is taken off the editor and called bare, so it has to work without `this`.
 */
function renderBgmTool({ find, p, customBgmList, bgmPreview, bgmStagePlaying, ...state }: EditorState): void {
  const section = find('.trim-bgm-tool');
  if (!section) return;
  const options = {
    isPreviewing: bgmPreview.isPlaying && !bgmStagePlaying,
    compact: true,
    category: state.bgmCategory,
    collapsed: state.bgmCollapsed,
  };
  patchMarkup(section, bgmControlsMarkup(p.bgm, customBgmList, options));
}

/**
 * `toggle` answers whether the class is set afterwards. The label then names the view that the
 * next press brings.
 */
function toggleTemplateView(editor: EditorState, button: HTMLElement): void {
  const isShown = editor.dialog.classList.toggle(TEMPLATE_VIEW);
  button.textContent = isShown ? '화면 확대' : '9:16 템플릿';
  editor.updateCaptionPreview();
  // The boxes stand on the picture, which has its new size with the next frame.
  renderBlurBoxesSoon(editor);
}

/**
 * Leads from the preview to the place where the text is edited. Timed subtitles have an editor of
 * their own; a headline or a plain caption is a field in the caption tab.
 */
function editText(editor: EditorState, field: 'headline' | 'caption'): void {
  const { p } = editor;
  if (isAtWork(editor, '문구를 수정해주세요.')) return;
  editor.previewInspector?.close();
  editor.video?.pause();
  if (field === 'caption' && hasTimedSubtitles(p)) {
    editor.editTimedSubtitles();
    return;
  }
  // Remembered only when coming from another tab, so a second jump within the caption tab doesn't
  // overwrite the way back.
  if (editor.tab !== 'caption') editor.jumpedFromTab = editor.tab;
  editor.tab = 'caption';
  // The tab has to be painted before its field, such as `#edit-headline`, can take the focus.
  repaint(editor);
  editor.focusEditorField(`#edit-${field}`);
}

/**
 * Pausing also ends the playing of a single line. Starting ends it as well, but without a pause,
 * since the video is to run on.
 */
function togglePlayback(editor: EditorState): void {
  const { video } = editor;
  if (!video || !editor.ready || editor.exporting) return;
  if (!video.paused) {
    editor.stopSingleCuePlay();
    return;
  }
  editor.stopSingleCuePlay({ pauseVideo: false });
  const isFree = editor.rangePreview?.active || editor.playbackScope === 'full';
  // Unless a range is previewed or the full source is played, playback begins at a point chosen
  // from the active cuts. Without cuts the project's own start and end serve as the only part.
  if (!isFree) video.currentTime = startOfPlayback(activePlaybackCuts(editor.p) ?? [editor.p], video.currentTime);
  video.play().catch(error => {
    // `play()` rejects with an abort when a pause or a new load interrupts it. That is no failure
    // the creator has to hear of.
    if (!isAbort(error)) editor.toast('재생 버튼을 다시 눌러주세요.');
  });
}

export const stageClicks: EditorClick[] = [
  ...scaleClicks,
  {
    attribute: 'data-edit',
    word: 'enlarge-preview',
    run(editor) {
      if (!editor.ready || editor.exporting) return;
      editor.previewInspector?.open();
      editor.updateCaptionPreview();
    },
  },
  {
    attribute: 'data-edit',
    word: 'toggle-trim-template',
    run: (editor, _, button) => toggleTemplateView(editor, button),
  },
  { attribute: 'data-edit', word: 'edit-preview-title', run: editor => editText(editor, 'headline') },
  { attribute: 'data-edit', word: 'edit-preview-caption', run: editor => editText(editor, 'caption') },
  { attribute: 'data-edit', word: 'play', run: togglePlayback },
  {
    attribute: 'data-edit',
    word: 'mute',
    run(editor) {
      // Only the wish is stored. Whether the video is really muted also depends on the music,
      // which the sync works out.
      editor.stageMuted = !editor.stageMuted;
      editor.syncStageAudio();
    },
  },
];

/** The sliders of the stage, which act while they are dragged. */
export const stageInputs: EditorField<HTMLInputElement>[] = [
  scaleSlider,
  { field: '#video-scrub', run: (editor, slider) => editor.seekStage(slider.valueAsNumber) },
];
