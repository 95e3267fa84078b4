/*
 * These tests follow an example comment from the model's reply through the user's edits to the
 * project. The state is changed in place, and its revision decides whether a reply still counts.
 * Refused replies must leave the state as it was, and the project handed in is never altered.
 */
import { expect, test } from 'vitest';
import { AI_SAMPLE_COMMENT_BADGE } from '../../model/planning';
import type { Project } from '../../model/project';
import {
  acceptSampleComment,
  applySampleCommentToProject,
  createSampleCommentState,
  editSampleComment,
  rejectSampleComment,
  validateSampleCommentInput,
} from './sample-comment-data';

const output = {
  outputId: 'short-1',
  headline: '세럼 바르는 법',
  segments: [{ start: 0, end: 5, text: '세안 직후에 바르세요.' }],
};
/**
 * The blank reaction tag makes the default one appear in the author label, and the line break in
 * the comment becomes a space.
 */
const reply = {
  model: 'qwen2.5:7b',
  outputId: 'short-1',
  isAiExample: true,
  badge: AI_SAMPLE_COMMENT_BADGE,
  reactionTag: ' ',
  comment: '세안 직후라니\n몰랐어요',
  evidenceQuote: '세안 직후에',
};
const project = { caption: '원래 문구', aiSampleComment: { comment: '옛 예시' } } as Project;

test('a suggestion reaches the project as an example, not as a viewer', () => {
  const state = createSampleCommentState(output);
  expect(acceptSampleComment(state, 'short-1', 0, reply)).toBe(true);
  const applied = applySampleCommentToProject(project, state);
  expect(applied.caption).toBe('세안 직후라니 몰랐어요');
  expect(applied.aiSampleComment).toMatchObject({
    badge: AI_SAMPLE_COMMENT_BADGE,
    authorLabel: 'AI 예시 댓글 · 핵심 반응 (실제 시청자 댓글 아님)',
  });
  expect(project.caption).toBe('원래 문구');
});

test('a late reply never undoes what the user did', () => {
  // The edit raises the revision from 0 to 1 and the rejection to 2, so replies to requests sent
  // at 0 and at 1 both come too late.
  const state = createSampleCommentState(output);
  editSampleComment(state, '제가 쓴 문구');
  expect(acceptSampleComment(state, 'short-1', 0, reply)).toBe(false);
  expect(state).toMatchObject({ comment: '제가 쓴 문구', status: 'edited', revision: 1 });
  rejectSampleComment(state);
  expect(acceptSampleComment(state, 'short-1', 1, reply)).toBe(false);
  // After a rejection the caption stays, and the example that the project already had is removed.
  expect(applySampleCommentToProject(project, state)).toEqual({ caption: '원래 문구' });
  expect(() => editSampleComment(state, ' \n ')).toThrow('1~140자');
});

// The comment with the control character is long enough, so that character alone gets it refused.
// The last quote differs from the transcript by one extra space.
test.each<[string, object]>([
  ['다른 출력의', { outputId: 'short-2' }],
  ['표시 정보가 누락', { badge: '댓글' }],
  ['길이나 형식을', { comment: '<b>몰랐어요</b>' }],
  ['길이나 형식을', { comment: '몰랐\u0007어요 정말' }],
  ['실제 대본 근거가 아닌', { evidenceQuote: '세안  직후에' }],
])('a reply is refused and changes nothing: %s', (sentence, fault) => {
  const state = createSampleCommentState(output);
  expect(() => acceptSampleComment(state, 'short-1', 0, { ...reply, ...fault })).toThrow(sentence);
  expect(state).toEqual(createSampleCommentState(output));
});

test('only headline and timed texts are sent', () => {
  expect(() => validateSampleCommentInput({ ...output, title: '세럼' })).toThrow('서버에는 제목과 시간 대본만');
  // The end lies a hundredth of a second past six hours; here no tolerance is added.
  const late = [{ start: 0, end: 21_600.01, text: '끝' }];
  expect(() => validateSampleCommentInput({ ...output, segments: late })).toThrow('시간 대본 범위가');
});
