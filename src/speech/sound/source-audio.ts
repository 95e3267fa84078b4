import type { SoundPiece } from '../../bridge/sound-track';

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
  const { soundPieces } = await import('../../bridge/sound-track');
  return inSourceTime(await soundPieces(source, sound.duration), sound);
}

/** A sound with every piece at its time, and silence between them. */
function inSourceTime(pieces: SoundPiece[], sound: AudioBuffer): AudioBuffer {
  const { numberOfChannels, sampleRate, length } = sound;
  const moves = pieces.map(({ start, decodedFrom }) => ({
    to: Math.round(start * sampleRate),
    from: Math.round(decodedFrom * sampleRate),
  }));
  const added = Math.max(...moves.map(({ to, from }) => to - from));
  if (!added) return sound;
  const whole = new AudioBuffer({ numberOfChannels, sampleRate, length: length + added });
  for (let channel = 0; channel < numberOfChannels; channel++) {
    const samples = sound.getChannelData(channel);
    moves.forEach(({ to, from }, index) => {
      whole.copyToChannel(samples.subarray(from, moves[index + 1]?.from), channel, to);
    });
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
