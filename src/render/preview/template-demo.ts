/*
 * Plays a sample clip in a hidden player and draws its frames, composed with a template's heading
 * and captions, onto a canvas in a modal dialog. The player's events drive the drawing: a loop
 * runs while it plays, and a pause or a seek draws once more. Buttons and the template choice act
 * on the player, the zoom pane or the current template, and the picture follows from there. One
 * abort signal ends a demo's listeners, player and dialog together, and a module-wide reference to
 * the open demo lets the next one close it first.
 */
import type { CaptionPreset } from '../../model/look';
import { orderedTemplates } from '../../model/templates';
import { onAbort } from '../../shared/abort';
import { playTime } from '../../shared/durations';
import { html, type Markup, partOf, selectOptions, setMarkup } from '../../shared/html';
import { messageOf } from '../../shared/text';
import { layoutDesign } from '../frame/layout-design';
import { composeFrame } from '../frame/layout-renderer';
import type { FrameView } from '../picture/picture';
import { addHiddenPlayer, removePlayer } from '../recording/source-player';
import { ensureTextFonts } from '../text/text-settings';
import { zoomPane } from './zoom-pane';
import './template-demo.css';

const CLIP = 'assets/template-sample.mp4';
/** The length of the sample clip in seconds, until the clip itself tells. */
const CLIP_SECONDS = 12;
/** Seconds for which a phrase stands. Each holds one of the keywords. */
const PHRASE = 4;
/**
 * In order of appearance: the time divided by PHRASE is the index, so three phrases fill the 12
 * seconds of CLIP_SECONDS. A longer clip keeps the last one.
 */
const PHRASES = [
  '샘플 영상으로 자막 배치를 확인해요.',
  '같은 영상도 디자인에 따라 달라져요.',
  '마음에 드는 템플릿을 선택해보세요.',
];

const READY = '직접 제작한 샘플 영상 · 선택한 디자인의 제목·영상·자막을 함께 확인하세요.';

/** What the demo shows at `time`, in seconds of the clip. */
export function sampleView({ id, headline, layout }: CaptionPreset, time: number): FrameView {
  return {
    style: id,
    headline: headline || '나만의 핵심 장면',
    caption: PHRASES[Math.min(PHRASES.length - 1, Math.floor(time / PHRASE))],
    captionEmphasis: 'keywords',
    captionKeywords: '샘플,디자인,템플릿',
    captionEmphasisColor: layout?.emphasisColor ?? layout?.accent,
    channelName: '샘플 채널',
    fit: 'contain',
    ratio: '9:16',
  };
}

interface TemplateDemoOptions {
  icon(name: string): Markup;
  /** The demo opens as a still to look at closely, instead of playing at once. */
  inspection?: boolean;
}

/**
 * The `data-demo` names tie this markup to the code: parts are looked up by them, and a pressed
 * button finds its action under the same name. The title stays empty until showTemplate fills it,
 * and playback controls stay disabled until the clip has loaded.
 */
function demoMarkup(template: CaptionPreset, { icon, inspection }: TemplateDemoOptions): Markup {
  return html`
    <header>
      <div><small>${inspection ? '템플릿 확대 보기' : '디자인 샘플'}</small><h2 data-demo="title"></h2></div>
      <button type="button" class="icon-button" data-demo="close" aria-label="샘플 영상 닫기">${icon('x')}</button>
    </header>
    <label class="demo-choice">미리볼 템플릿 <select data-demo="template">${selectOptions(orderedTemplates(), template.id)}</select></label>
    <div class="demo-tools" role="group" aria-label="샘플 확대 도구">
      <button type="button" class="button small" data-demo="out" aria-label="샘플 축소">−</button>
      <output data-demo="zoom" aria-live="polite">100%</output>
      <button type="button" class="button small" data-demo="in" aria-label="샘플 확대">＋</button>
      <button type="button" class="button small" data-demo="fit">화면 맞춤</button>
      <button type="button" class="button small" data-demo="heading">제목 크게</button>
      <button type="button" class="button small" data-demo="caption">자막 크게</button>
    </div>
    <p class="demo-help">＋/− 또는 두 손가락으로 확대 · 드래그로 이동</p>
    <div class="demo-viewport" data-demo="viewport" role="group" aria-label="확대한 샘플 화면">
      <canvas data-demo="frame" width="720" height="1280" role="img"></canvas>
    </div>
    <div class="demo-row">
      <button type="button" class="button small" data-demo="play" aria-label="샘플 재생" disabled>재생</button>
      <input type="range" data-demo="seek" min="0" max="${CLIP_SECONDS}" step="0.05" value="0" aria-label="샘플 재생 위치" disabled>
      <span data-demo="time">0:00 / 0:12</span>
      <button type="button" class="button small" data-demo="sound" disabled>소리 켜기</button>
    </div>
    <p class="demo-status" data-demo="status" role="status">샘플 영상을 준비하는 중…</p>
    <button type="button" class="button wide" data-demo="close">닫고 템플릿 선택</button>`;
}

/**
 * Closes the demo that is open; undefined while there is none.
 */
let closeActive: (() => void) | undefined;

export function closeTemplateDemo(): void {
  closeActive?.();
}

/** Shows a template on a sample clip. Another demo that is open closes. */
export function openTemplateDemo(opened: CaptionPreset, options: TemplateDemoOptions): { close(): void } {
  closeTemplateDemo();
  const controller = new AbortController();
  const { signal } = controller;
  const close = () => controller.abort();
  closeActive = close;
  let template = opened;

  const dialog = document.createElement('dialog');
  dialog.className = 'full-screen template-demo';
  dialog.ariaLabel = options.inspection ? '템플릿 확대 보기' : '템플릿 샘플 영상';
  setMarkup(dialog, demoMarkup(opened, options));
  document.body.append(dialog);
  const part = <Part extends HTMLElement = HTMLButtonElement>(name: string) =>
    partOf<Part>(dialog, `[data-demo="${name}"]`);
  const frame = part<HTMLCanvasElement>('frame');
  const surface = frame.getContext('2d', { alpha: false });
  const seek = part<HTMLInputElement>('seek');
  const player = addHiddenPlayer(dialog);
  // Runs once, however often `close` is called, since a signal aborts a single time. The dialog's
  // own "close" listener hangs on the same signal, so closing the dialog here doesn't come back
  // around.
  onAbort(signal, () => {
    removePlayer(player);
    dialog.close();
    dialog.remove();
    if (closeActive === close) closeActive = undefined;
  });
  // Fonts and playback are awaited, so a message can arrive after the demo has closed; it is
  // dropped then.
  const tell = (message: string) => {
    if (!signal.aborted) part('status').textContent = message;
  };

  // Picture

  function draw(): void {
    if (signal.aborted || !surface) return;
    // The duration is NaN until the clip's metadata is there, hence the fallback to CLIP_SECONDS
    // below.
    const { currentTime: time, duration } = player;
    composeFrame(surface, { view: sampleView(template, time), picture: player });
    // Setting the value from code fires no "input" event, so this doesn't seek the player in turn.
    seek.value = String(time);
    part('time').textContent = `${playTime(time)} / ${playTime(duration || CLIP_SECONDS)}`;
  }

  /** The request for the next drawing, while the clip plays. */
  let pending = 0;
  // Cancelling first keeps it to one loop when "playing" fires again, as it does after a stall.
  // The loop ends by itself once the player is paused.
  function follow(): void {
    cancelAnimationFrame(pending);
    if (signal.aborted || player.paused) return;
    draw();
    pending = requestAnimationFrame(follow);
  }

  // Draws at once with the fonts at hand and again when the template's own have loaded. If another
  // template was chosen in the meantime, the late result or error is ignored.
  async function showTemplate(shown: CaptionPreset): Promise<void> {
    template = shown;
    part('title').textContent = shown.name;
    frame.ariaLabel = `${shown.name} 샘플 영상`;
    draw();
    try {
      // The view at 0 holds just the first phrase, so the full list goes along for the later ones.
      await ensureTextFonts(sampleView(shown, 0), PHRASES);
      if (template === shown) draw();
    } catch (error) {
      if (template === shown) tell(messageOf(error, '글꼴을 불러오지 못했어요.'));
    }
  }

  // Clip

  async function play(): Promise<void> {
    try {
      if (player.ended) player.currentTime = 0;
      // Rejects when the browser forbids playing without a user's gesture, so the message asks for
      // a press of the button.
      await player.play();
    } catch {
      tell('재생 버튼을 눌러 샘플을 확인하세요.');
    }
  }

  function showPlaying(): void {
    part('play').textContent = player.paused ? '재생' : '일시정지';
    part('play').ariaLabel = player.paused ? '샘플 재생' : '샘플 일시정지';
  }

  function start(): void {
    for (const control of [part('play'), part('sound'), seek]) control.disabled = false;
    seek.max = String(player.duration);
    tell(READY);
    // Shows the loaded frame right away; the seek or the playback started below draws again
    // through its own event. A clip of 0.1 seconds would be sought to 0.05 instead of 0.08.
    draw();
    // The very first frame of a clip is often dark.
    if (options.inspection) player.currentTime = Math.min(0.08, player.duration / 2);
    else void play();
  }

  const clipEvents: Record<string, () => void> = {
    loadeddata: start,
    playing() {
      tell(READY);
      showPlaying();
      follow();
    },
    // The loop stops without drawing once the player is paused, so the frame it stopped at is
    // drawn here.
    pause() {
      showPlaying();
      draw();
    },
    seeked: draw,
    ended: () => tell('샘플 재생이 끝났어요. 재생 버튼으로 다시 볼 수 있어요.'),
    error: () => tell('샘플 영상을 열지 못했어요. 화면을 닫고 다시 시도해주세요.'),
  };
  for (const [type, listener] of Object.entries(clipEvents)) player.addEventListener(type, listener, { signal });

  // Controls

  dialog.showModal();
  // Comes after showModal, because a dialog that isn't open has no layout and its viewport no
  // size.
  const pane = zoomPane({
    viewport: part('viewport'),
    frame,
    signal,
    // The limits match clampTemplateZoom, which keeps a zoom between 1 and 3.
    onZoom(zoom) {
      part('zoom').textContent = `${Math.round(100 * zoom)}%`;
      part('out').disabled = zoom <= 1;
      part('in').disabled = zoom >= 3;
    },
  });
  pane.fit();
  const controls: Record<string, () => void> = {
    close,
    in: () => pane.layOut(pane.zoom + 0.5),
    out: () => pane.layOut(pane.zoom - 0.5),
    fit: pane.fit,
    heading: () => pane.layOut(2.5, { x: 0.5, y: 0.12 }),
    // Aims a little below the top of the caption position, at most at 0.9 of the height: a
    // captionY of 0.7 gives 0.77, one of 0.86 gives 0.9. The template is read at each press, so a
    // changed choice counts.
    caption: () => pane.layOut(2.5, { x: 0.5, y: Math.min(0.9, layoutDesign(template).captionY + 0.07) }),
    // Leaves the button's label alone; the player's "playing" and "pause" events set it, whatever
    // caused them.
    play() {
      if (player.paused) void play();
      else player.pause();
    },
    sound() {
      player.muted = !player.muted;
      // The label names what the next press does, not the present state.
      part('sound').textContent = player.muted ? '소리 켜기' : '소리 끄기';
    },
  };
  dialog.addEventListener(
    'click',
    ({ target }) => {
      // A press may land on an icon inside a button, so the nearest enclosing button is taken. A
      // name without an entry in `controls` does nothing.
      const button = target instanceof Element && target.closest('button');
      if (button) controls[button.dataset.demo ?? '']?.();
    },
    { signal },
  );
  seek.addEventListener('input', () => Object.assign(player, { currentTime: Number(seek.value) }), { signal });
  part('template').addEventListener(
    'change',
    ({ target }) => {
      const id = target instanceof HTMLSelectElement && target.value;
      // Back to the whole frame, since a spot enlarged in one design may show something else in
      // the next.
      pane.fit();
      void showTemplate(orderedTemplates().find(preset => preset.id === id) ?? opened);
    },
    { signal },
  );
  // Escape closes a modal dialog without any of the buttons; this gives that way out the same
  // cleanup.
  dialog.addEventListener('close', close, { signal });
  // Nothing resumes on return: the clip stays paused until it is played again. Pointers are
  // forgotten because their release may happen where this page doesn't hear of it.
  const leave = () => {
    pane.forgetPointers();
    player.pause();
  };
  document.addEventListener('visibilitychange', leave, { signal });
  window.addEventListener('blur', leave, { signal });

  void showTemplate(opened);
  // Set after the listeners are in place, so that "loadeddata" and "error" find them.
  player.src = CLIP;
  player.load();
  return { close };
}
