/*
 * Keeps one job per request id, from create to close. Pieces are appended in order until the
 * announced size is reached; only then do peaks and read answer, both from the same decoded 16 kHz
 * mono samples. Positions arrive in seconds and are turned into sample indexes, and results leave
 * as base64 of the raw array bytes.
 */
import type { AudioChunksPlugin } from '../../src/bridge/plugins';
import { base64Of, bytesOf } from '../../src/shared/base64';
import { decodeAudio } from '../../src/speech/sound/source-audio';
import { type Native, PhoneError } from './plugin';

const sampleRate = 16000;

interface Job {
  size: number;
  received: number;
  pieces: Blob[];
  /** Mono, decoded once on the first question. */
  sound?: Promise<Int16Array>;
}

/** Puts a source together from its pieces, decodes the sound once and answers samples and peaks of any time range. */
export function audioChunks(): Native<AudioChunksPlugin> {
  const jobs = new Map<string, Job>();

  function jobOf(requestId: string): Job {
    const job = jobs.get(requestId);
    if (!job) throw new PhoneError('음성 분석 작업이 없어요.', 'CANCELLED');
    return job;
  }

  // The promise itself is kept, so questions that come during decoding share one run, and a failed
  // decoding fails again for each later question of the job.
  async function soundOf(requestId: string): Promise<Int16Array> {
    const job = jobOf(requestId);
    if (job.received < job.size) throw new PhoneError('원본이 아직 다 오지 않았어요.', 'INCOMPLETE');
    job.sound ??= decode(new Blob(job.pieces));
    const sound = await job.sound;
    // The job may have been closed while decoding went on; asking again turns that into CANCELLED.
    jobOf(requestId);
    return sound;
  }

  return {
    async create({ requestId, size }) {
      // Written as a negation so that NaN is refused too.
      if (!(size > 0 && size <= 2 ** 31)) throw new PhoneError('원본 크기를 확인해주세요.', 'BAD_SIZE');
      if (jobs.has(requestId)) throw new PhoneError('이미 있는 작업이에요.', 'BAD_REQUEST');
      jobs.set(requestId, { size, received: 0, pieces: [] });
    },
    async append({ requestId, offset, data }) {
      const job = jobOf(requestId);
      const bytes = bytesOf(data);
      // Pieces must follow without gap, overlap or repeat, and none may run past the announced
      // size.
      if (offset !== job.received || offset + bytes.length > job.size) {
        throw new PhoneError('원본 조각의 위치가 맞지 않아요.', 'BAD_OFFSET');
      }
      job.received += bytes.length;
      job.pieces.push(new Blob([bytes]));
    },
    async peaks({ requestId, start, end, bins }) {
      return { peaks: base64Of(peaksOf(await soundOf(requestId), start, end, bins).buffer) };
    },
    async read({ requestId, start, end }) {
      const sound = await soundOf(requestId);
      // Here slice copies the range, so its buffer holds nothing else; a subarray would send the
      // whole sound.
      return { sampleRate, pcm: base64Of(sound.slice(sampleAt(start), sampleAt(end)).buffer) };
    },
    async close({ requestId }) {
      jobs.delete(requestId);
    },
  };
}

/**
 * Clamped at 0, since slice would count a negative index from the end. 1.5 seconds is sample
 * 24000.
 */
const sampleAt = (seconds: number) => Math.max(0, Math.round(seconds * sampleRate));

async function decode(source: Blob): Promise<Int16Array> {
  const buffer = await decodeAudio(source, sampleRate).catch(() => {
    throw new PhoneError('원본의 소리를 읽지 못했어요.', 'NO_SOUND');
  });
  const mono = new Float32Array(buffer.length);
  for (let channel = 0; channel < buffer.numberOfChannels; channel++) {
    buffer.getChannelData(channel).forEach((level, at) => {
      mono[at] = (mono[at] ?? 0) + level / buffer.numberOfChannels;
    });
  }
  // A full level of 1 gives 32768, which would wrap to -32768 in 16 bits; the clamp makes it
  // 32767.
  return new Int16Array(mono.map(level => Math.max(-32768, Math.min(32767, Math.round(level * 32768)))));
}

/** The loudest sample of each slice, 0 to 1; silence past the end. */
function peaksOf(sound: Int16Array, start: number, end: number, bins: number): Float32Array {
  const from = sampleAt(start);
  const width = (sampleAt(end) - from) / bins;
  return Float32Array.from({ length: bins }, (_, bin) => {
    const first = from + Math.floor(bin * width);
    // Each slice gets at least one sample. One second in 100 bins is 160 samples each; with a
    // width of 0.5, bins 0 and 1 both read sample 0.
    const last = Math.max(first + 1, from + Math.floor((bin + 1) * width));
    let peak = 0;
    for (let at = first; at < last && at < sound.length; at++) peak = Math.max(peak, Math.abs(sound[at] ?? 0));
    return peak / 32768;
  });
}
