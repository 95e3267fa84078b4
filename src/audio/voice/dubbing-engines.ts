import { onDeviceTtsBridge, supertonicTtsBridge } from '../../bridge/native-platform';
import { isNative, type OnDeviceTtsPlugin } from '../../bridge/plugins';
import type { DubbingEngine, DubbingGenerator, DubbingRequest, DubbingVoicePreferences } from '../../model/sound';
import { raceAbort } from '../../shared/abort';
import { CodedError } from '../../shared/coded-error';
import { readSetting, writeSetting } from '../../shared/settings';
import { isRecord } from '../../shared/text';
import { dubbingStopped, isTtsVoice, TTS_MODEL, TTS_PROFILE, TTS_REVISION } from './dubbing-data';

/** The speech engines in the order of the picker. */
export const DUBBING_ENGINES: readonly { id: DubbingEngine; name: string }[] = [
  { id: 'qwen', name: '🤖 Qwen3-TTS (Modal GPU 고품질 AI 성우 · 기본)' },
  { id: 'supertonic', name: '⚡ 폰 AI 신경망 TTS (Supertonic-2 · 오프라인 고음질)' },
  { id: 'ondevice', name: '📱 폰 내장 TTS (오프라인 · 0MB · 즉시 생성)' },
];

/** The engine that really speaks: in a browser the studio server stands in for the phone's own voice. */
export function engineHere(engine: DubbingEngine): DubbingEngine {
  return engine === 'ondevice' && !isNative() ? 'qwen' : engine;
}

interface DubbingGeneratorOptions {
  /** The studio server's client. */
  dubWithServer: DubbingGenerator;
  /** Hears about a model that has to be downloaded first. */
  onStatus?(message: string): void;
}

/** The engine as this device has it. Fails with a sentence when it needs the phone app. */
export function dubbingGenerator(
  engine: DubbingEngine,
  { dubWithServer, onStatus }: DubbingGeneratorOptions,
): DubbingGenerator {
  switch (engineHere(engine)) {
    case 'qwen':
      return dubWithServer;
    case 'ondevice':
      return async (request, { signal, onProgress }) => {
        onProgress?.({ phase: 'synthesizing', elapsedSeconds: 0 });
        return speakOn(onDeviceTtsBridge, request, signal);
      };
    case 'supertonic':
      if (!isNative()) throw new CodedError('Supertonic-2 폰 AI 음성은 Android 앱에서 사용할 수 있어요.', 'phone');
      return async (request, { signal, onProgress }) => {
        const speaks = () => onProgress?.({ phase: 'synthesizing', elapsedSeconds: 0 });
        const stopListening = await followModelDownload(speaks, onStatus);
        try {
          return await speakOn(supertonicTtsBridge, request, signal);
        } finally {
          stopListening();
        }
      };
  }
}

/** Has the phone speak a request. It can't be stopped meanwhile: after an abort it finishes unheard. */
async function speakOn(
  phone: Pick<OnDeviceTtsPlugin, 'synthesize'>,
  { language, speaker, cuts }: DubbingRequest,
  signal: AbortSignal | undefined,
): Promise<unknown> {
  const reply = await raceAbort(signal, phone.synthesize({ language, speaker, cuts }), dubbingStopped);
  return { ...reply, model: TTS_MODEL, revision: TTS_REVISION, profile: TTS_PROFILE, speaker, language };
}

/**
 * Tells of the download by which the phone fetches a missing model before it speaks. `onReady` is called as soon as the
 * model is there.
 */
async function followModelDownload(onReady: () => void, onStatus: (message: string) => void = () => undefined) {
  const { downloaded } = await supertonicTtsBridge.status().catch(() => ({ downloaded: false }));
  if (downloaded) {
    onReady();
    return () => undefined;
  }
  onStatus('Supertonic-2 폰 AI 모델 다운로드 중 (최초 1회 · 약 251MB)…');
  const listener = await supertonicTtsBridge
    .addListener('supertonicDownloadProgress', ({ percent = 0, doneFiles = 0, totalFiles = 9 }) => {
      if (percent < 100) onStatus(`Supertonic-2 모델 다운로드 중… ${percent}% (${doneFiles}/${totalFiles})`);
      else onReady();
    })
    .catch(() => undefined);
  return () => void listener?.remove().catch(() => undefined);
}

const PREFERENCES_KEY = 'kovimbra-dubbing-voices-v1';

export function readVoicePreferences(): DubbingVoicePreferences {
  const stored = readSetting(PREFERENCES_KEY);
  if (!isRecord(stored)) return {};
  const engine = DUBBING_ENGINES.find(({ id }) => id === stored._engine)?.id;
  const voices = (['ko', 'en', 'ja'] as const).flatMap(language => {
    const voice = stored[language];
    return isTtsVoice(voice) ? [[language, voice]] : [];
  });
  return { ...(engine && { _engine: engine }), ...Object.fromEntries(voices) };
}

/** Stores changes to the choice of engine and voices; what isn't named stays as it was. */
export function writeVoicePreferences(changes: DubbingVoicePreferences): void {
  writeSetting(PREFERENCES_KEY, { ...readVoicePreferences(), ...changes });
}
