import { bindBatchResultVideos, releaseVideoDecoders } from '../../bridge/video-decoders';
import type { BatchClip, BatchOutput } from '../../model/batch-job';
import { formatDuration } from '../../shared/durations';
import { html, type Markup, partOf } from '../../shared/html';
import { keptSeconds } from '../../timeline/kept-time';
import type { PanelState } from '../core/state';

// The player of a finished short. Patches leave it alone, so it plays on while the panel changes around it.

const SEEK_STEPS = 1000;

/** Another output is another element. The file and its poster come when the player is bound. */
export function playerMarkup(clip: BatchClip, number: number, { exportRequestId }: BatchOutput): Markup {
  return html`
    <div class="batch-player" data-own data-batch-player="${clip.id}" data-output="${exportRequestId}">
      <video class="batch-picture" controls playsinline preload="none" aria-label="${number}번 쇼츠 결과"></video>
      <div class="batch-bar" data-batch-video-bar>
        <button type="button" class="button small" data-batch-play-toggle aria-label="${number}번 쇼츠 재생 또는 멈춤">▶ 재생</button>
        <input type="range" min="0" max="${SEEK_STEPS}" step="1" value="0" data-batch-seek aria-label="${number}번 쇼츠 재생 위치">
        <span class="hint" data-batch-time>0:00 / ${formatDuration(keptSeconds(clip))}</span>
      </div>
    </div>`;
}

/** Answers what follows every render: it binds the players that have come, and frees those that have gone. */
export function followPlayers({ dialog, outputs }: PanelState): () => void {
  const addresses = new Map<HTMLVideoElement, string>();
  return () => {
    const gone = [...addresses.keys()].filter(video => !video.isConnected);
    releaseVideoDecoders(gone);
    for (const video of gone) addresses.delete(video);

    for (const player of dialog.querySelectorAll<HTMLElement>('[data-batch-player]')) {
      const video = partOf<HTMLVideoElement>(player, 'video');
      const held = outputs.get(player.dataset.batchPlayer ?? '');
      if (!held || addresses.get(video) === held.address) continue;
      if (!addresses.has(video)) {
        bindBatchResultVideos([video], () => addresses.keys());
        bindBar(player, video);
      }
      addresses.set(video, held.address);
      if (held.output.poster) video.poster = held.output.poster;
      video.src = held.address;
    }
  };
}

function bindBar(player: HTMLElement, video: HTMLVideoElement): void {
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

  toggle.addEventListener('click', () => {
    if (video.paused) video.play().catch(() => undefined);
    else video.pause();
    sync();
  });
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
