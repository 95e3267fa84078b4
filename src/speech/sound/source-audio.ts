/** Samples per second of all sound that is analysed as speech. */
export const SPEECH_RATE = 16000;

/** The longest source that a page decodes: it keeps the whole sound in memory. */
export const MAX_PAGE_SECONDS = 600;
export const MAX_PAGE_BYTES = 100 * 1024 ** 2;

/**
 * The whole sound of a source in the source's own time, every channel, at the given rate. A source without sound, or of a
 * format that the platform can't read, fails with an `EncodingError`.
 */
export async function decodeAudio(source: Blob, sampleRate = SPEECH_RATE): Promise<AudioBuffer> {
  // An offline graph holds no sound card, so there is nothing to close.
  const decoder = new OfflineAudioContext(1, 1, sampleRate);
  const sound = await decoder.decodeAudioData(await source.arrayBuffer());
  const { soundStart } = await import('../../bridge/sound-track');
  return startingAt(Math.min(await soundStart(source), MAX_PAGE_SECONDS), sound);
}

/** A sound with silence before it. */
function startingAt(seconds: number, sound: AudioBuffer): AudioBuffer {
  const { numberOfChannels, sampleRate, length } = sound;
  const before = Math.round(seconds * sampleRate);
  if (!before) return sound;
  const whole = new AudioBuffer({ numberOfChannels, sampleRate, length: before + length });
  for (let channel = 0; channel < numberOfChannels; channel++) {
    whole.copyToChannel(sound.getChannelData(channel), channel, before);
  }
  return whole;
}

/** The sound as one channel at 16 kHz. */
export async function speechSamples(audio: AudioBuffer): Promise<Float32Array<ArrayBuffer>> {
  if (audio.numberOfChannels === 1 && audio.sampleRate === SPEECH_RATE) return audio.getChannelData(0);
  const graph = new OfflineAudioContext(1, Math.ceil(audio.duration * SPEECH_RATE), SPEECH_RATE);
  const player = new AudioBufferSourceNode(graph, { buffer: audio });
  player.connect(graph.destination);
  player.start();
  return (await graph.startRendering()).getChannelData(0);
}
