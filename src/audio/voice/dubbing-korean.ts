import { onlyCorrections, translateDisplayText } from '../../language/display-translation';
import { sourceLanguage } from '../../language/language-policy';
import type { Project } from '../../model/project';
import type { KeptSegment } from '../../model/ranges';
import type { DubbingAsset, DubbingEngine, DubbingGenerator, DubbingProgress, TtsVoiceId } from '../../model/sound';
import type { TranscriptSegment } from '../../model/transcript';
import type { Translate } from '../../model/translation';
import { throwIfAborted } from '../../shared/abort';
import type { findAiHighlights } from '../../speech/recognition/ai-highlights';
import { totalSeconds } from '../../timeline/kept-time';
import { fitsOneShort, LONGEST_SECONDS } from '../../timeline/times';
import { alignCuesToCuts, isPredominantlyKorean, type SpokenCue } from './dubbing-cues';
import { defaultTtsVoice, MAX_DUBBING_CUTS, wrongCuts } from './dubbing-data';
import { clipCuts, speaksLanguage } from './dubbing-project';
import { prepareDubbing } from './dubbing-store';

export interface KoreanDubbingProgress {
  stage: 'asr' | 'translate' | 'tts';
  step: 1 | 2 | 3;
  /** The number of steps. The last one, rendering and saving, is the caller's. */
  totalSteps: 4;
  message: string;
  /** How far recognition is, 0 to 1; absent in the other steps. */
  fraction?: number;
}

export interface KoreanDubbingOptions {
  /** The file of the source, needed only for a clip whose speech has to be recognised. */
  source?: Blob;
  /** The length of the source in seconds; needed together with `source`. */
  sourceDuration?: number;
  /** The transcript of the whole source; it stands in for missing subtitles. */
  batchTranscript?: TranscriptSegment[];
  /** The engine that speaks; "qwen" when absent. */
  engine?: DubbingEngine;
  speaker?: TtsVoiceId;
  findAiHighlights?: typeof findAiHighlights;
  translate: Translate;
  synthesize: DubbingGenerator;
  signal?: AbortSignal;
  onProgress?(progress: KoreanDubbingProgress): void;
}

const STOPPED = '한국어 더빙을 중지했어요.';

/**
 * A copy of the clip that speaks Korean, and its voice, which the caller stores with `storeDubbing` when it takes the
 * clip. A clip whose silence is trimmed gets its whole range back, as a voice leaves no silence to trim.
 */
export async function prepareKoreanDubbingClip<Clip extends Project>(
  clip: Clip,
  options: KoreanDubbingOptions,
): Promise<{ clip: Clip; asset: DubbingAsset; cuts: KeptSegment[] }> {
  const { engine = 'qwen', speaker = defaultTtsVoice('ko'), translate, synthesize, signal, onProgress } = options;
  throwIfAborted(signal, STOPPED);
  const whole = structuredClone(clip);
  if (whole.autoSilence) {
    delete whole.cuts;
    delete whole.silenceAnalysis;
  }
  const cuts = clipCuts(whole);
  checkCuts(cuts);
  const cues = await speechOf(whole, cuts, options);
  const report = (stage: 'translate' | 'tts', message: string) =>
    onProgress?.({ stage, step: stage === 'translate' ? 2 : 3, totalSteps: 4, message });

  let korean: Clip = {
    ...whole,
    subtitleCues: cues,
    autoSubtitles: true,
    caption: cues[0]?.text ?? '',
    outputLanguage: 'original',
    aiLanguage: 'ko',
    displayTranslation: onlyCorrections(whole.displayTranslation),
    dubbing: { mode: 'translated', speaker, language: 'ko', engine, preserveOriginalSpeech: false },
  };
  // One foreign line among Korean ones could not be read as it is.
  const isKorean = isPredominantlyKorean(cues) && speaksLanguage(korean, 'ko');
  if (isKorean) {
    report('translate', '2/4 한국어 대본이 준비되어 있어요.');
  } else {
    report('translate', '2/4 외국어 대사를 한국어로 번역하는 중…');
    korean = { ...korean, outputLanguage: 'ko', aiLanguage: clip.aiLanguage ?? 'auto' };
    korean = await translateDisplayText(korean, 'ko', {
      translate,
      signal,
      onProgress: message => report('translate', `2/4 ${message || '한국어 번역 중…'}`),
    });
    throwIfAborted(signal, STOPPED);
  }

  report('tts', '3/4 한국어 AI 더빙 음성을 만드는 중…');
  const asset = await prepareDubbing(korean, {
    signal,
    generate: synthesize,
    onProgress: progress => report('tts', `3/4 ${voiceMessage(progress)}`),
  });
  throwIfAborted(signal, STOPPED);
  const dubbing = korean.dubbing && { ...korean.dubbing, key: asset.key };
  return { clip: { ...korean, dubbing }, asset, cuts };
}

/** Fails for cuts that a voice would refuse, before minutes of recognition and translation are spent. */
function checkCuts(cuts: KeptSegment[]): void {
  if (!cuts.length) throw new Error('더빙할 영상 구간을 확인해주세요.');
  if (!fitsOneShort(totalSeconds(cuts))) {
    throw new Error(`한국어 더빙은 ${LONGEST_SECONDS}초 이내 구간에서 만들 수 있어요.`);
  }
  if (cuts.length > MAX_DUBBING_CUTS) throw new Error(wrongCuts);
}

/** The clip's subtitles, else what the transcript of the source has for it, else what is recognised now. */
async function speechOf(clip: Project, cuts: KeptSegment[], options: KoreanDubbingOptions): Promise<SpokenCue[]> {
  const known = clip.subtitleCues?.length ? clip.subtitleCues : (options.batchTranscript ?? []);
  const cues = alignCuesToCuts(known, cuts);
  if (cues.length) return cues;
  const heard = alignCuesToCuts(await recognise(clip, cuts, options), cuts);
  if (heard.length) return heard;
  throw new Error('이 구간에서 말소리를 찾지 못했어요. 먼저 자막이나 해설 대본을 입력해 주세요.');
}

async function recognise(
  { aiLanguage }: Project,
  cuts: KeptSegment[],
  { source, sourceDuration = 0, findAiHighlights, signal, onProgress }: KoreanDubbingOptions,
): Promise<TranscriptSegment[]> {
  if (!source || !findAiHighlights) throw new Error('음성 인식을 실행할 원본 영상이 필요해요.');
  // Korean is what anything unknown counts as, so it is left to the recogniser.
  const spoken = sourceLanguage(aiLanguage);
  const language = spoken === 'korean' ? 'auto' : spoken;
  const segments: TranscriptSegment[] = [];
  for (const [index, range] of cuts.entries()) {
    throwIfAborted(signal, STOPPED);
    const report = (message: string, fraction?: number) =>
      onProgress?.({
        stage: 'asr',
        step: 1,
        totalSteps: 4,
        message: `1/4 구간 ${index + 1}/${cuts.length} ${message}`,
        ...(fraction !== undefined && { fraction }),
      });
    report('음성 인식 중 (Whisper)…');
    const transcription = await findAiHighlights(source, {
      duration: sourceDuration,
      range,
      count: 1,
      length: range.end - range.start,
      language,
      transcriptOnly: true,
      signal,
      onProgress: ({ message, fraction }) => report(message ? `· ${message}` : '음성 인식 중…', fraction),
    });
    throwIfAborted(signal, STOPPED);
    segments.push(...transcription.segments);
  }
  return segments;
}

function voiceMessage({ phase, elapsedSeconds = 0 }: DubbingProgress): string {
  if (phase === 'queued') return '한국어 음성 서버 차례를 기다리는 중…';
  if (phase === 'synthesizing') return '한국어 AI 더빙 음성 합성 중…';
  return `한국어 음성 생성 중 · ${elapsedSeconds}초 경과`;
}
