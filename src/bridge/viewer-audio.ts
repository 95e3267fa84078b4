export interface ViewerVolume {
  muted: boolean;
  /** 0 to 100. */
  level: number;
}

export interface ViewerAudio {
  state(): ViewerVolume;
  /** 0 to 100, as a number or as a slider's text. */
  setLevel(value: number | string): void;
  toggle(): void;
  dispose(): void;
}

/** The loudness of a player, from full volume on. The file and the volume of the device stay as they are. */
export function createViewerAudio(
  player: HTMLMediaElement,
  onChange: (volume: ViewerVolume) => void = () => {},
): ViewerAudio {
  /** Where the sound comes back to. */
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
