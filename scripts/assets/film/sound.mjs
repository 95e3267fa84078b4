// The sound of the sample films: a narrator, a few plucked notes under each sentence, and real silence between them.
import { execFileSync } from 'node:child_process';

export const RATE = 48_000;
const VOICE_RATE = 22_050;

/** One chord under each sentence, as semitones from the D below middle C. */
const CHORDS = [
  [0, 7, 12, 16, 19, 16],
  [-3, 4, 9, 12, 16, 12],
  [-7, 5, 9, 12, 17, 12],
  [-5, 2, 7, 11, 14, 19],
  [-3, 4, 9, 16, 12, 21],
  [0, 7, 12, 16, 19, 24],
];

/** A sentence read by Debian's `espeak-ng`, from its first to its last sound, evenly loud and without the sharpest overtones. */
export function speak(text, speed) {
  const wave = execFileSync('espeak-ng', ['-v', 'ko+f2', '-s', String(speed), '-p', '42', '--stdout', text]);
  const heard = new Int16Array(
    wave.buffer.slice(wave.byteOffset + 44, wave.byteOffset + wave.length - (wave.length % 2)),
  );
  const loud = sample => Math.abs(sample) > 250;
  const from = heard.findIndex(loud);
  const spoken = heard.subarray(from, heard.findLastIndex(loud));

  const samples = new Float32Array(Math.floor((spoken.length * RATE) / VOICE_RATE));
  let once = 0;
  let twice = 0;
  let rumble = 0;
  for (let index = 0; index < samples.length; index++) {
    const at = (index * VOICE_RATE) / RATE;
    const left = Math.floor(at);
    const value = (spoken[left] ?? 0) + ((spoken[left + 1] ?? 0) - (spoken[left] ?? 0)) * (at - left);
    once += (value / 32_768 - once) * 0.42;
    twice += (once - twice) * 0.42;
    rumble += (twice - rumble) * 0.012;
    samples[index] = twice - rumble;
  }
  const loudness = Math.sqrt(samples.reduce((sum, value) => sum + value * value, 0) / samples.length);
  return samples.map(value => Math.tanh((value / loudness) * 0.22));
}

function pluck(track, start, pitch, loudness, side) {
  const frequency = 146.83 * 2 ** (pitch / 12);
  const length = Math.floor(RATE * 2.5);
  const first = Math.floor(start * RATE);
  for (let index = 0; index < length && first + index < track.left.length; index++) {
    const time = index / RATE;
    const turn = 2 * Math.PI * frequency * time;
    const tone =
      Math.sin(turn) * Math.exp(-time / 0.5) +
      Math.sin(turn * 2) * 0.35 * Math.exp(-time / 0.22) +
      Math.sin(turn * 3.01) * 0.12 * Math.exp(-time / 0.09);
    const value = tone * Math.min(1, time / 0.006) * loudness;
    track.left[first + index] += value * (1 - side);
    track.right[first + index] += value * side;
  }
}

/**
 * Two channels of sound for sentences with their start in seconds. The notes fade with the sentence, so that what is
 * between two sentences is silence to a listener and to a measuring program.
 */
export function compose(sentences, seconds) {
  const total = Math.round(seconds * RATE);
  const voice = new Float32Array(total);
  const notes = { left: new Float32Array(total), right: new Float32Array(total) };
  const open = new Float32Array(total);

  sentences.forEach(({ start, samples }, number) => {
    voice.set(samples.subarray(0, Math.max(0, total - Math.floor(start * RATE))), Math.floor(start * RATE));
    const end = start + samples.length / RATE;
    const last = number === sentences.length - 1;
    const chord = CHORDS[number % CHORDS.length];
    for (let at = start - 0.1, step = 0; at < end - 0.1; at += 0.31, step++) {
      pluck(notes, Math.max(0, at), chord[step % chord.length], step ? 0.07 : 0.1, 0.3 + 0.4 * (step % 2));
    }
    if (last)
      for (const [step, pitch] of [0, 12, 19, 28].entries()) pluck(notes, end + 0.1 + step * 0.09, pitch, 0.08, 0.5);
    const fade = last ? seconds - end - 0.1 : 0.22;
    for (let index = Math.max(0, Math.floor((start - 0.12) * RATE)); index < total; index++) {
      const time = index / RATE;
      const share = Math.min(1, (time - start + 0.12) / 0.02, (end + fade - time) / fade);
      open[index] = Math.max(open[index], share);
    }
  });

  const mixed = new Int16Array(total * 2);
  for (let index = 0; index < total; index++) {
    const near = voice[index] * 0.6;
    const room = (voice[index - 1300] ?? 0) * 0.06 + (voice[index - 2110] ?? 0) * 0.04;
    const gate = open[index] ** 2;
    mixed[index * 2] = 32_767 * (near + room + notes.left[index] * gate);
    mixed[index * 2 + 1] = 32_767 * (near + room * 0.7 + notes.right[index] * gate);
  }
  return Buffer.from(mixed.buffer);
}
