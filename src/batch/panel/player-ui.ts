import { bindBatchResultVideos } from '../../bridge/result-players';
import { releaseVideoDecoders } from '../../bridge/video-decoders';
import type { BatchClip, BatchOutput } from '../../model/batch-job';
import { pictureOfFile } from '../../render/recording/file-picture';
import { formatDuration } from '../../shared/durations';
import { html, type Markup, partOf } from '../../shared/html';
import { icon } from '../../shared/icons';
import { shortSeconds } from '../../timeline/short-length';
import type { PanelState } from '../core/state';

// The player of a finished short. Patches leave it alone, so it plays on while the panel changes around it.

const SEEK_STEPS = 1000;
/** Pixels of a film's picture, on a dense screen. */
const PICTURE_WIDTH = 540;

/** Another output is another element. Its poster comes when the player is bound, and its file at the first press. */
export function playerMarkup(clip: BatchClip, number: number, { exportRequestId }: BatchOutput): Markup {
  return html`
    <div class="batch-player" data-own data-batch-player="${clip.id}" data-output="${exportRequestId}">
      <video class="batch-picture" playsinline aria-label="${number}번 쇼츠 결과"></video>
      <span class="batch-play">${icon('play')}</span>
      <div class="batch-bar" data-batch-video-bar>
        <button type="button" class="button small" data-batch-play-toggle aria-label="${number}번 쇼츠 재생 또는 멈춤">▶ 재생</button>
        <input type="range" min="0" max="${SEEK_STEPS}" step="1" value="0" data-batch-seek aria-label="${number}번 쇼츠 재생 위치">
        <span class="hint" data-batch-time>0:00 / ${formatDuration(shortSeconds(clip))}</span>
      </div>
    </div>`;
}

/** Answers what follows every render: it binds the players that have come, and frees those that have gone. */
export function followPlayers(state: PanelState): () => void {
  const bound = new Set<HTMLVideoElement>();
  let pictures = Promise.resolve();
  return () => {
    const gone = [...bound].filter(video => !video.isConnected);
    releaseVideoDecoders(gone);
    for (const video of gone) bound.delete(video);

    for (const player of state.dialog.querySelectorAll<HTMLElement>('[data-batch-player]')) {
      const video = partOf<HTMLVideoElement>(player, 'video');
      const clipId = player.dataset.batchPlayer ?? '';
      const { address, output } = state.outputs.get(clipId) ?? {};
      if (video.src && video.src !== address) releaseVideoDecoders([video]);
      if (bound.has(video)) continue;
      bound.add(video);
      bindBatchResultVideos([video], () => bound);
      bindBar(player, video, () => state.outputs.get(clipId)?.address);
      if (output?.poster) video.poster = output.poster;
      // One after another, because each costs a decoder.
      else if (output) pictures = pictures.then(() => takePicture(video, output, state));
    }
  };
}

/** A film that was made in the clip's own editor comes without a picture, which is taken from its file then. */
async function takePicture(video: HTMLVideoElement, output: BatchOutput, { closing }: PanelState): Promise<void> {
  if (!video.isConnected) return;
  try {
    output.poster = (await pictureOfFile(output.blob, PICTURE_WIDTH, closing)).thumbnail;
    video.poster = output.poster;
  } catch {
    // A film that can't be played here has no picture either.
  }
}

/** A browser reads a file at once when a player has its address. `addressOf` answers that for the moment it is needed. */
function bindBar(player: HTMLElement, video: HTMLVideoElement, addressOf: () => string | undefined): void {
  const toggle = partOf(player, '[data-batch-play-toggle]');
  const slider = partOf<HTMLInputElement>(player, '[data-batch-seek]');
  const time = partOf(player, '[data-batch-time]');
  const duration = () => (Number.isFinite(video.duration) ? video.duration : 0);
  let isDragged = false;

  function sync(): void {
    const { currentTime, paused } = video;
    toggle.textContent = paused ? '▶ 재생' : '⏸ 멈춤';
    if (!isDragged) slider.valueAsNumber = duration() && Math.round((SEEK_STEPS * currentTime) / duration());
    if (duration()) time.textContent = `${formatDuration(currentTime)} / ${formatDuration(duration())}`;
  }

  function load(): void {
    if (!video.hasAttribute('src')) video.src = addressOf() ?? '';
    video.controls = true;
  }

  function play(): void {
    load();
    video.play().catch(() => undefined);
  }

  toggle.addEventListener('click', () => (video.paused ? play() : video.pause()));
  // The browser's own controls answer a press as soon as they are there.
  video.addEventListener('click', () => video.controls || play());
  video.addEventListener('emptied', () => {
    video.controls = video.hasAttribute('src');
  });
  slider.addEventListener('pointerdown', load);
  for (const type of ['pointerdown', 'pointerup', 'pointercancel', 'change']) {
    slider.addEventListener(type, () => {
      isDragged = type === 'pointerdown';
      if (type === 'change') sync();
    });
  }
  slider.addEventListener('input', () => {
    if (!duration()) return;
    video.currentTime = (slider.valueAsNumber / SEEK_STEPS) * duration();
    sync();
  });
  for (const type of ['play', 'pause', 'ended', 'emptied', 'loadedmetadata', 'timeupdate']) {
    video.addEventListener(type, sync);
  }
}
