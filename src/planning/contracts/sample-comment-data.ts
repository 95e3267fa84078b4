// No screen calls this yet.

import { MAX_SOURCE_SECONDS } from '../../bridge/media-limits';
import { textOf } from '../../copy/sentences';
import { AI_SAMPLE_COMMENT_BADGE } from '../../model/planning';
import type { Project } from '../../model/project';
import type { TimedText } from '../../model/translation';
import { isRequestId } from '../../shared/request-id';
import { isRecord, isRecordOf } from '../../shared/text';
import { STUDIO_MODEL } from './planner-routing';
import { readSegments, trimmedText } from './untrusted-text';

// A comment that the studio's model makes up as an example for a finished short. It never passes for a viewer's.

export interface SampleCommentRequest {
  requestId?: string;
  /** The finished short that the comment is for. */
  outputId: string;
  headline: string;
  segments: TimedText[];
}

interface SampleCommentReply {
  model: typeof STUDIO_MODEL;
  outputId: string;
  isAiExample: true;
  badge: typeof AI_SAMPLE_COMMENT_BADGE;
  authorLabel: string;
  reactionTag: string;
  comment: string;
  /** The words of the transcript that the comment rests on. */
  evidenceQuote: string;
}

/** The comment of one short while it is edited. */
export interface SampleCommentState {
  outputId: string;
  headline: string;
  segments: TimedText[];
  comment: string;
  authorLabel: string;
  badge: typeof AI_SAMPLE_COMMENT_BADGE;
  /** The words of the transcript that the comment rests on; empty until a reply brings them. */
  evidenceQuote: string;
  isAiExample: boolean;
  status: 'idle' | 'ready' | 'suggested' | 'edited' | 'rejected';
  /** Counts what the user changed, so that a late reply can't undo it. */
  revision: number;
  /** A request is running; the caller sets this. */
  busy: boolean;
  /** The Korean status line for the user. */
  message: string;
}

const MAX_COMMENT = 140;

const segmentRules = {
  latestEnd: MAX_SOURCE_SECONDS,
  longest: 1000,
  longestAll: 12_000,
  sentences: {
    otherKeys: '서버에는 제목과 시간 대본만 보낼 수 있어요.',
    times: '출력의 시간 대본 범위가 올바르지 않아요.',
    length: '예시 댓글용 대본이 너무 길어요.',
  },
};

const withoutBreaks = (value: unknown): string => trimmedText(value).replace(/[\r\n]+/g, ' ');

/** The request with its texts trimmed. Fails with the Korean sentence of the first rule that is broken. */
export function validateSampleCommentInput(input: unknown): SampleCommentRequest {
  if (!isRecord(input)) throw new Error('예시 댓글을 만들 출력 정보를 확인해주세요.');
  if (!isRecordOf(input, 'requestId', 'outputId', 'headline', 'segments')) {
    throw new Error(segmentRules.sentences.otherKeys);
  }
  const { requestId, segments } = input;
  const outputId = trimmedText(input.outputId);
  if (!outputId || outputId.length > 120) throw new Error('예시 댓글을 연결할 정확한 출력 ID가 필요해요.');
  if (requestId !== undefined && !isRequestId(requestId)) throw new Error('예시 댓글 요청 ID를 확인해주세요.');
  const headline = trimmedText(input.headline);
  if (!headline || headline.length > 200) throw new Error('선택한 출력의 제목을 확인해주세요.');
  if (!Array.isArray(segments) || !segments.length || segments.length > 200) {
    throw new Error('선택한 출력의 시간 대본이 필요해요.');
  }
  return { ...(requestId && { requestId }), outputId, headline, segments: readSegments(segments, segmentRules) };
}

/** The reply with its texts trimmed. Fails with the Korean sentence of the first rule that is broken. */
function validateSampleCommentResponse(
  reply: unknown,
  { outputId, segments }: Pick<SampleCommentRequest, 'outputId' | 'segments'>,
): SampleCommentReply {
  if (!isRecord(reply)) throw new Error('AI 예시 댓글 응답 형식을 확인해주세요.');
  if (reply.model !== STUDIO_MODEL) throw new Error('선택한 서버 AI 모델의 응답이 아니에요.');
  if (reply.outputId !== outputId) {
    throw new Error('다른 출력의 예시 댓글 응답이 도착했어요. 기존 문구를 유지합니다.');
  }
  if (reply.isAiExample !== true || reply.badge !== AI_SAMPLE_COMMENT_BADGE) {
    throw new Error('AI 예시 댓글 표시 정보가 누락됐어요.');
  }
  const comment = withoutBreaks(reply.comment);
  const isPlain = Array.from(comment).every(character => character >= ' ' && character !== '<' && character !== '>');
  if (!isPlain || comment.length < 6 || comment.length > MAX_COMMENT) {
    throw new Error('AI 예시 댓글 길이나 형식을 확인해주세요.');
  }
  const evidenceQuote = trimmedText(reply.evidenceQuote);
  if (!evidenceQuote || !textOf(segments).includes(evidenceQuote)) {
    throw new Error('선택한 출력의 실제 대본 근거가 아닌 예시 댓글은 사용할 수 없어요.');
  }
  const reactionTag = trimmedText(reply.reactionTag) || '핵심 반응';
  return {
    model: STUDIO_MODEL,
    outputId,
    isAiExample: true,
    badge: AI_SAMPLE_COMMENT_BADGE,
    authorLabel: `AI 예시 댓글 · ${reactionTag} (실제 시청자 댓글 아님)`,
    reactionTag,
    comment,
    evidenceQuote,
  };
}

/** The first state of a short's comment. Fails like `validateSampleCommentInput`. */
export function createSampleCommentState({
  initialComment = '',
  ...output
}: Omit<SampleCommentRequest, 'requestId'> & { initialComment?: string }): SampleCommentState {
  const { outputId, headline, segments } = validateSampleCommentInput(output);
  const isAiExample = initialComment !== '';
  return {
    outputId,
    headline,
    segments,
    comment: initialComment.trim(),
    authorLabel: AI_SAMPLE_COMMENT_BADGE,
    badge: AI_SAMPLE_COMMENT_BADGE,
    evidenceQuote: '',
    isAiExample,
    status: isAiExample ? 'ready' : 'idle',
    revision: 0,
    busy: false,
    message: '',
  };
}

/**
 * Takes the reply to a request that was sent with this `outputId` and `revision`. False when the user has changed
 * something since. An invalid reply fails and changes nothing.
 */
export function acceptSampleComment(
  state: SampleCommentState,
  outputId: string,
  revision: number,
  reply: unknown,
): boolean {
  if (state.outputId !== outputId || state.revision !== revision) return false;
  const { comment, authorLabel, badge, evidenceQuote } = validateSampleCommentResponse(reply, state);
  Object.assign(state, {
    comment,
    authorLabel,
    badge,
    evidenceQuote,
    isAiExample: true,
    status: 'suggested',
    message: 'AI 예시 댓글을 제안했어요. 실제 댓글이 아니므로 내용을 확인·수정한 뒤 사용하세요.',
  } satisfies Partial<SampleCommentState>);
  return true;
}

export function editSampleComment(state: SampleCommentState | undefined, text: string): SampleCommentState {
  if (!state) throw new Error('편집할 예시 댓글 상태가 없어요.');
  const comment = withoutBreaks(text);
  if (!comment || comment.length > MAX_COMMENT) throw new Error('예시 댓글은 1~140자로 입력해주세요.');
  return Object.assign(state, {
    comment,
    authorLabel: AI_SAMPLE_COMMENT_BADGE,
    badge: AI_SAMPLE_COMMENT_BADGE,
    isAiExample: true,
    status: 'edited',
    revision: state.revision + 1,
    message: '수정한 AI 예시 댓글을 반영했어요.',
  } satisfies Partial<SampleCommentState>);
}

export function rejectSampleComment(state: SampleCommentState | undefined, fallbackComment = ''): SampleCommentState {
  if (!state) throw new Error('거부할 예시 댓글 상태가 없어요.');
  return Object.assign(state, {
    comment: fallbackComment.trim(),
    evidenceQuote: '',
    isAiExample: false,
    status: 'rejected',
    revision: state.revision + 1,
    message: 'AI 예시 댓글을 거부하고 기존 문구로 되돌렸어요.',
  } satisfies Partial<SampleCommentState>);
}

/** The project with the comment as its caption; without an example its caption stays, and the example goes. */
export function applySampleCommentToProject(
  project: Project | undefined,
  state: SampleCommentState | undefined,
): Project {
  if (!project) throw new Error('적용할 프로젝트가 없어요.');
  const { aiSampleComment, ...others } = project;
  if (!state?.isAiExample || !state.comment) return others;
  const { outputId, badge, authorLabel, comment, evidenceQuote } = state;
  return {
    ...others,
    caption: comment,
    aiSampleComment: { enabled: true, outputId, badge, authorLabel, comment, evidenceQuote },
  };
}
