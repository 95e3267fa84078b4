// Sound with the rhythm and the rough colour of speech: enough for players, waveforms and the search for silence.

const sampleRate = 16000;
const syllablesPerSecond = 5.5;

/** Hertz of the two strongest overtones of a few vowels. */
const vowels = [
  [750, 1200],
  [400, 2100],
  [300, 2500],
  [450, 850],
  [330, 750],
] as const;

const pitches: Record<string, number> = { Sohee: 205, Ono_Anna: 225, Aiden: 120, Ryan: 105 };

/** Samples of the spoken lines on a track of the given length; silence between them. */
export function speak(lines: { text: string; start: number; end: number }[], seconds: number, speaker: string) {
  const track = new Float32Array(Math.round(seconds * sampleRate));
  const pitch = pitches[speaker] ?? 160;
  for (const { text, start, end } of lines) {
    const syllables = Math.max(1, Math.round((end - start) * syllablesPerSecond));
    const length = (end - start) / syllables;
    for (let index = 0; index < syllables; index++) {
      const letter = text.charCodeAt(Math.floor((index / syllables) * text.length));
      const vowel = vowels[letter % vowels.length] ?? vowels[0];
      // The voice falls towards the end of the sentence.
      sing(track, start + index * length, length, pitch * (1.08 - (0.2 * index) / syllables), vowel);
    }
  }
  return track;
}

function sing(track: Float32Array, start: number, length: number, pitch: number, vowel: readonly [number, number]) {
  const first = Math.round(start * sampleRate);
  const count = Math.round(length * sampleRate);
  const overtones = Array.from({ length: Math.floor(3500 / pitch) }, (_, index) => {
    const frequency = (index + 1) * pitch;
    const near = vowel.reduce((sum, formant) => sum + 1 / (1 + ((frequency - formant) / 120) ** 2), 0);
    return { step: (2 * Math.PI * frequency) / sampleRate, level: near + 0.15 / (index + 1) };
  });
  const loudness = 0.35 / overtones.reduce((sum, { level }) => sum + level, 0);
  for (let at = 0; at < count && first + at < track.length; at++) {
    const swell = Math.sin((Math.PI * (at + 0.5)) / count) ** 0.6;
    const tone = overtones.reduce((sum, { step, level }) => sum + level * Math.sin(step * at), 0);
    track[first + at] = loudness * swell * tone;
  }
}

/** A mono WAV file of signed 16-bit samples. */
export function wavFile(track: Float32Array): ArrayBuffer {
  const bytes = track.length * 2;
  const file = new ArrayBuffer(44 + bytes);
  const view = new DataView(file);
  const word = (at: number, text: string) => {
    for (let index = 0; index < 4; index++) view.setUint8(at + index, text.charCodeAt(index));
  };
  word(0, 'RIFF');
  view.setUint32(4, 36 + bytes, true);
  word(8, 'WAVE');
  word(12, 'fmt ');
  view.setUint32(16, 16, true);
  view.setUint16(20, 1, true);
  view.setUint16(22, 1, true);
  view.setUint32(24, sampleRate, true);
  view.setUint32(28, sampleRate * 2, true);
  view.setUint16(32, 2, true);
  view.setUint16(34, 16, true);
  word(36, 'data');
  view.setUint32(40, bytes, true);
  track.forEach((level, index) => {
    view.setInt16(44 + index * 2, Math.round(level * 32767), true);
  });
  return file;
}
