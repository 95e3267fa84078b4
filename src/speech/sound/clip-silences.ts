import { openNativeAudio } from '../../bridge/native-audio';
import { isNative } from '../../bridge/plugins';
import type { Project } from '../../model/project';
import { type KeptSegment, LONGEST_SECONDS, type TimeSpan } from '../../model/ranges';
import type { SilenceAnalysis } from '../../model/transcript';
import { followAbort, throwIfAborted } from '../../shared/abort';
import { CodedError } from '../../shared/coded-error';
import {
  type AudioReader,
  audibleInRange,
  channelsOf,
  MAX_DECODED_BYTES,
  MIN_SILENCE,
  SPEECH_MARGIN,
  speechSafeCuts,
  THRESHOLD_DB,
} from './silence-rules';
import { decodeAudio, MAX_PAGE_SECONDS } from './source-audio';

interface SilenceAnalyzerOptions {
  signal?: AbortSignal;
  /** The length of the source in seconds. */
  duration?: number;
  readerFactory?(source: Blob, options: { signal?: AbortSignal; duration?: number }): Promise<AudioReader>;
}

/** Finds the silences of one clip at a time. When its source can't be opened, every clip fails with that reason. */
export interface AutomaticSilenceAnalyzer {
  /** Finds the audible parts of the clip's whole range, whatever has been cut out of it already. */
  analyze(
    clip: Pick<Project, 'start' | 'end' | 'subtitleCues'>,
  ): Promise<{ cuts: KeptSegment[]; silenceAnalysis: SilenceAnalysis }>;
  close(): Promise<void>;
}

const STOPPED = '무음 분석을 중지했어요.';

/** Cuts the silences out of the clips of one source, which is opened once, for the first of them. */
export function createAutomaticSilenceAnalyzer(
  source: Blob,
  { signal, duration, readerFactory = openAudio }: SilenceAnalyzerOptions = {},
): AutomaticSilenceAnalyzer {
  const ending = followAbort(signal);
  const check = () => throwIfAborted(ending.signal, STOPPED);
  let opening: Promise<AudioReader> | undefined;

  async function audibleParts(range: TimeSpan): Promise<KeptSegment[]> {
    try {
      opening ??= readerFactory(source, { signal: ending.signal, duration });
      return await audibleInRange(await opening, range, check);
    } finally {
      // Whatever came of it: an analyzer that was closed meanwhile has stopped.
      check();
    }
  }

  return {
    async analyze({ start, end, subtitleCues }) {
      check();
      const length = end - start;
      // The thousandth and the fiftieth of a second forgive rounding.
      const fits = start >= 0 && length > 0 && length <= LONGEST_SECONDS + 0.001 && end <= (duration || end) + 0.02;
      if (!fits) throw new Error('무음 분석 구간을 확인해주세요.');

      const cuts = speechSafeCuts(await audibleParts({ start, end }), { start, end }, subtitleCues);
      if (!cuts.length) throw new CodedError('말소리 구간을 찾지 못했어요. 원본 소리와 자막을 확인해주세요.', 'speech');
      const kept = cuts.reduce((sum, cut) => sum + cut.end - cut.start, 0);
      const silenceAnalysis: SilenceAnalysis = {
        version: 1,
        start,
        end,
        removedSeconds: Math.max(0, length - kept),
        segments: cuts.length,
        thresholdDb: THRESHOLD_DB,
        minSilence: MIN_SILENCE,
        padding: SPEECH_MARGIN,
      };
      return { cuts, silenceAnalysis };
    },
    async close() {
      ending.abort();
      const reader = await opening?.catch(() => undefined);
      await reader?.close();
    },
  };
}

async function openAudio(
  source: Blob,
  { signal, duration = 0 }: { signal?: AbortSignal; duration?: number },
): Promise<AudioReader> {
  if (isNative()) return openNativeAudio(source, { signal });
  if (duration > MAX_PAGE_SECONDS || source.size > MAX_DECODED_BYTES) {
    throw new CodedError('긴 원본의 자동 무음 정리는 Android 앱에서 사용해주세요.', 'phone');
  }
  if (typeof OfflineAudioContext === 'undefined') throw new Error('이 기기에서 무음 분석을 지원하지 않아요.');
  const audio = await decodeAudio(source);
  const { sampleRate } = audio;
  let channels = channelsOf(audio);
  return {
    sampleRate,
    async read(start, end) {
      const first = Math.floor(start * sampleRate);
      return loudestOf(channels.map(channel => channel.subarray(first, Math.ceil(end * sampleRate))));
    },
    close() {
      channels = [];
    },
  };
}

/** One channel out of several: of each moment the sample that is farthest from silence. */
function loudestOf([first = new Float32Array(), ...others]: Float32Array[]): Float32Array {
  return first.map((sample, at) => others.reduce((loudest, channel) => further(loudest, channel[at] ?? 0), sample));
}

const further = (a: number, b: number) => (Math.abs(b) > Math.abs(a) ? b : a);
