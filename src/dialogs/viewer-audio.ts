interface ViewerVolume {
  muted: boolean;
  /** The volume, 0 to 100. */
  level: number;
}

export interface ViewerAudio {
  state(): ViewerVolume;
  /** Sets the volume: 0 to 100, as a number or as a slider's text. */
  setLevel(value: number | string): void;
  toggle(): void;
  dispose(): void;
}

/** Controls the loudness of a player, beginning at full volume. The file and the device's volume stay as they are. */
export function createViewerAudio(
  player: HTMLMediaElement,
  onChange: (volume: ViewerVolume) => void = () => {},
): ViewerAudio {
  /** The volume that comes back when the sound is switched on again. */
  let lastVolume = 1;
  const listening = new AbortController();
  const isSilent = () => player.muted || player.volume === 0;
  const state = () => ({ muted: isSilent(), level: Math.round(player.volume * 100) });
  const report = () => onChange(state());

  function set(volume: number, muted: boolean): void {
    if (volume > 0) lastVolume = volume;
    player.volume = volume;
    player.muted = muted;
    report();
  }

  player.defaultMuted = false;
  player.addEventListener('volumechange', report, { signal: listening.signal });
  set(1, false);

  return {
    state,
    setLevel(value) {
      const volume = Math.min(1, Math.max(0, Number(value) / 100));
      if (!listening.signal.aborted && Number.isFinite(Number(value))) set(volume, volume === 0);
    },
    toggle() {
      if (listening.signal.aborted) return;
      if (isSilent()) set(player.volume || lastVolume, false);
      else set(player.volume, true);
    },
    dispose: () => listening.abort(),
  };
}
