import {
  type BatchClip,
  type BatchSession,
  type ProductionPhase,
  type ProductionState,
  productionUpdate,
} from '../../model/batch-job';
import { codeOf } from '../../shared/coded-error';

// A job keeps its failures as they came. They become the creator's sentences only when they are shown.

const RECORD_AGAIN = '영상은 저장됐어요. 작업 기록 저장을 다시 시도해주세요.';
export const MAKE_EDIT = '수정 내용을 새 영상에 반영해 주세요.';
export const SOURCE_MISSING = '원본을 찾지 못했어요. 파일을 다시 선택해주세요.';

/** What a failure says itself, in any language. A full store may say nothing but its name. */
function rawMessage(failure: unknown): string {
  if (!(failure instanceof Error)) return String(failure ?? '');
  return failure.name === 'QuotaExceededError' ? '저장 공간이 부족해요.' : failure.message;
}

/** A code in small letters says that the sentence is ours, and tells the creator what to do. */
const isOurs = (failure: unknown) => /^[a-z]+$/.test(String(codeOf(failure) ?? ''));

/** The text that is kept of a failure. It names no model. */
export function errorMessage(failure: unknown): string {
  const message = rawMessage(failure) || '저장 공간 또는 원본 영상을 확인해주세요.';
  const kept = message.replace(/qwen(?:\s*2\.5(?:\s*7b)?)?/gi, 'AI');
  // A text alone has lost the code by which these are known.
  return kindOf(failure) ? productionFailureMessage(failure) : kept;
}

const MISMATCH = '다른 작업의 응답';

/** The failures that are known by their code, with words of the row that is theirs. */
const kinds = new Map<unknown, string>([
  ['RESPONSE_MISMATCH', MISMATCH],
  ['UNKNOWN_SELECTION', MISMATCH],
  ['EMPTY_SELECTIONS', '내용이 완결되지'],
]);

const kindOf = (failure: unknown) => kinds.get(codeOf(failure));

/** The first row that matches gives the sentence; one without a sentence lets the message through. */
const failures: readonly (readonly [pattern: RegExp, shown?: string])[] = [
  [
    /내용이 완결되지|내용이 완결되는 추천|끝까지 완결/,
    '내용이 끝까지 완결되는 구간을 찾지 못했어요. 대본을 확인하거나 직접 구간을 골라주세요.',
  ],
  [/내용 완결성 검수|내용 검수 입력/, '구간의 내용을 검증하지 못했어요. 대본을 확인한 뒤 다시 시도해주세요.'],
  [new RegExp(MISMATCH), '응답을 확인하지 못했어요. 현재 작업에서 다시 시도해주세요.'],
  [/영상은 저장됐어요.*작업 기록/s, RECORD_AGAIN],
  [/대기 요청이 많/, '대기 요청이 많아요. 잠시 후 다시 시도해주세요.'],
  [/대기 시간이/, '대기가 길어졌어요. 같은 작업으로 다시 시도해주세요.'],
  [/유튜브 자막|자막.*가져오/s, '유튜브 자막을 가져오지 못했어요. 자막 제공 여부를 확인한 뒤 다시 시도해주세요.'],
  [
    /모바일 데이터|Wi-Fi를 연결/i,
    '모바일 데이터(4G/5G)에서는 대용량 유튜브 가져오기가 제한돼요. Wi-Fi를 연결하거나 폰에 보관된 원본 영상을 선택해주세요.',
  ],
  [/저장 공간|기기 공간|용량|quota|disk.?full|ENOSPC/i, '저장 공간이 부족해요. 공간을 확보한 뒤 다시 시도해주세요.'],
  [
    /메모리가 부족|다른 앱을 닫고|폰 AI 모델을 불러오지/,
    '메모리가 부족해요. 실행 중인 다른 앱을 닫고 다시 시도해주세요.',
  ],
  [/폰 AI 모델 다운로드/, '폰 AI 모델을 받지 못했어요. 네트워크 연결을 확인한 뒤 이어받기 해주세요.'],
  [/원본.*(없|찾지|연결)|source.*(missing|not found)/is, '원본 영상을 연결한 뒤 다시 시도해주세요.'],
  // Where there is no server, waiting doesn't help: the sentence says what does.
  [/AI 서버에 연결하지 못했어요/],
  [
    /서버.*연결|연결.*실패|네트워크|network|failed to fetch|connection/is,
    '연결이 원활하지 않아요. 잠시 후 다시 시도해주세요.',
  ],
  [/시간.*초과|timeout|timed out/is, '처리가 지연되고 있어요. 잠시 후 다시 시도해주세요.'],
  [/번역 음성|더빙|제목·자막 언어에서/],
  [
    /재생할 수 없|지원하지 않는.*(영상|형식)|unsupported|codec/is,
    '이 영상을 처리하지 못했어요. 다른 원본 영상을 선택해주세요.',
  ],
];

/**
 * The sentence that the creator reads for an error, or for the text that a job has kept of one. `sentences` are those of
 * the job: its texts that are shown as they are.
 */
export function productionFailureMessage(failure: unknown, sentences: readonly string[] = []): string {
  const message = rawMessage(failure);
  if (isOurs(failure) || sentences.includes(message)) return message;
  const known = `${message} ${kindOf(failure) ?? ''}`;
  const row = failures.find(([pattern]) => pattern.test(known));
  return row ? (row[1] ?? message) : '영상을 완성하지 못했어요. 다시 시도해주세요.';
}

/** The job with a failure, or with the creator's stop, at a step of its production; by default at the present one. */
export function withFailure(
  batch: BatchSession,
  failure: unknown,
  {
    phase = batch.production?.phase ?? 'rendering',
    cancelled = false,
  }: { phase?: ProductionPhase; cancelled?: boolean } = {},
): BatchSession {
  const error = errorMessage(failure);
  const { sentences = [] } = batch;
  const isSentence =
    productionFailureMessage(failure) === error && productionFailureMessage(error, sentences) !== error;
  const told = isSentence ? { ...batch, sentences: [...sentences, error] } : batch;
  return productionUpdate(told, phase, { error, cancelled });
}

/** Logs a failure, and answers the sentence for its toast. */
export function userError(error: unknown): string {
  console.warn('Video production error', error);
  return productionFailureMessage(error);
}

export interface ProductionNotice {
  tone: 'info' | 'error';
  title: string;
  message: string;
  /** What the notice's button does. */
  action: 'resume-output' | 'retry';
  button: string;
}

export interface ProductionPresentation {
  steps: { label: string; state: 'past' | 'active' | '' }[];
  notice?: ProductionNotice;
}

const STEP_LABELS = ['영상 준비', '영상 만들기', '저장하기'];
const stepOfPhase = { source: 0, asr: 0, planning: 0, silence: 1, rendering: 1, saving: 2 };

/**
 * How far a job is in three steps, and what the creator can do when it stands still. `isUnrecorded` says that a file is
 * on the device while the stored job doesn't know of it yet.
 */
export function productionPresentation(batch: BatchSession | undefined, isUnrecorded = false): ProductionPresentation {
  const { phase = 'source', state } = batch?.production ?? {};
  const current = state === 'done' ? STEP_LABELS.length : stepOfPhase[phase];
  const stateOf = (step: number) => (step < current ? 'past' : step === current ? 'active' : '');
  return {
    steps: STEP_LABELS.map((label, step) => ({ label, state: stateOf(step) })),
    notice: isUnrecorded ? unrecordedNotice : batch?.production && noticeOf(batch, batch.production),
  };
}

const unrecordedNotice: ProductionNotice = {
  tone: 'error',
  title: '다시 시도해주세요',
  message: RECORD_AGAIN,
  action: 'resume-output',
  button: '다시 시도',
};

function noticeOf(
  { clips, sentences }: BatchSession,
  { phase, state, error }: ProductionState,
): ProductionNotice | undefined {
  if (state === 'edited') {
    const message = '수정 내용을 반영하려면 새 영상으로 만들어 주세요.';
    return { tone: 'info', title: '수정 내용이 있어요', message, action: 'resume-output', button: '수정 영상 만들기' };
  }
  if (!error) return undefined;
  const action = stepOfPhase[phase] > 0 && clips.length ? 'resume-output' : 'retry';
  if (state !== 'cancelled') {
    const message = productionFailureMessage(error, sentences);
    return { tone: 'error', title: '다시 시도해주세요', message, action, button: '다시 시도' };
  }
  if (phase === 'saving' && clips.length && clips.every(({ status }) => status === 'done')) {
    const message = '저장한 영상은 그대로예요. 남은 영상만 저장할 수 있어요.';
    return { tone: 'info', title: '저장을 멈췄어요', message, action, button: '남은 영상 저장' };
  }
  return { tone: 'info', title: '제작을 멈췄어요', message: '이어서 만들 수 있어요.', action, button: '이어서 만들기' };
}

/** A planner's note without the name of the model at its start. */
export function planningNoteText(note: string | undefined): string {
  return (note ?? '').replace(/^\s*qwen(?:\s*2\.5)?(?:\s*:?\s*7b)?\s*[·:|–—-]\s*/i, 'AI 편집 기획 · ');
}

/** The line under a card that says where its file stands; empty when there is nothing to say. */
export function batchFileStatusText(
  { savedMessage, savedExport, status }: BatchClip,
  { production, sentences }: Pick<BatchSession, 'production' | 'sentences'>,
  isUnrecorded = false,
): string {
  if (!savedMessage) return '';
  if (savedExport) {
    if (isUnrecorded) return RECORD_AGAIN;
    // Jobs of earlier versions kept the request after it had been met.
    return savedMessage === RECORD_AGAIN ? '기기에 저장했어요.' : savedMessage;
  }
  if (status === 'rendering') return '';
  if (production?.state === 'edited') return MAKE_EDIT;
  // Only a finished file can have failed to be saved. All else says what an edit has left.
  return status === 'done' ? productionFailureMessage(savedMessage, sentences) : savedMessage;
}
