/*
 * Short Korean and English lines run through the sentence patterns and the checks built on them.
 * Pattern rows pair a fitting text with a near miss, and passage rows expect the exact reason,
 * empty when the passage stands on its own. The last test quotes one passage to check answers and
 * closings.
 */
import { expect, test } from 'vitest';
import {
  contentClosureIssue,
  dependent,
  example,
  payoff,
  unfinished,
  validAnswerEvidence,
  validClosingEvidence,
} from './content-sentences';

// Near misses guard word boundaries: "Soap" begins with "So" and "candle" contains "can".
test.each([
  [example, '예를 들면요.', 'for examples'],
  [dependent, '자 그리고 오늘은', '자그리고 오늘은'],
  [dependent, '뭐 이런 경우에는', '이를테면 세럼입니다'],
  [dependent, 'So it works', 'Soap works'],
  [unfinished, '좋은 방법인데요.', '좋은 방법입니다.'],
  [unfinished, 'It works because...', 'It works'],
  [payoff, 'You can do it', 'A candle'],
])('%s fits "%s", not "%s"', (pattern, fitting, other) => {
  expect(pattern.test(fitting)).toBe(true);
  expect(pattern.test(other)).toBe(false);
});

const answer = '세럼은 세안 직후에 발라야 흡수가 잘 됩니다.';

// The first matching reason wins, so a row must not trigger an earlier one. Six repeats of the
// 25-character answer push the hand-off out of the last 139 characters, where it would count.
test.each([
  ['', [answer]],
  ['앞 문맥에 의존하는 시작', ['그래서 세럼을 바릅니다.']],
  ['앞 문맥에 의존하는 시작', ['아 이제 30만 원 받으시는 분도 있습니다.']],
  // The next subject counts only after something was said.
  ['답이 끝나지 않은 마지막 문장', ['다음 영상에서 알려 드릴게요.']],
  ['하나의 결론 뒤 다음 설명을 시작한 구간', [answer, '다음 영상에서 알려 드릴게요.']],
  ['', [answer, '이제 크림을 살펴보면 이렇습니다.', `${answer} `.repeat(6)]],
  ['답이 끝나지 않은 마지막 문장', [answer, '왜 그럴까요?"']],
  [
    '비용을 예고만 하고 실제 금액 설명에 도달하지 못한 구간',
    ['지금부터 제가 알려 드릴 비용은 업체마다 다릅니다.', answer],
  ],
  ['', ['지금부터 제가 알려 드릴 비용은 30만 원입니다.', answer]],
  ['용어 소개만 시작하고 설명이 끝나지 않은 마지막 문장', [answer, '이걸 일단 앰플이라고', '얘기도 해요.']],
  ['답이 끝나지 않은 마지막 문장', [answer, '제품을 갖고 왔습니다.']],
  ['이유를 가리키기만 하고 설명을 남겨 둔 끝', ['세럼이 비싼 이유가 바로 여기 있습니다.']],
  ['비유를 시작하고 결론에 도달하지 못한 구간', ['피부를 벽에 비유해 보겠습니다.', '벽돌이 쌓여 있습니다.']],
  ['', ['피부를 벽에 비유해 보겠습니다.', '벽돌 사이를 메우는 원리입니다.']],
  ['비유나 상상의 한계를 언급하고 설명이 끝나지 않은 끝', ['물론 조금은 귀찮을 거예요.']],
  ['채널 운영 예고나 마무리 인사로 본론 답이 없는 구간', ['영상을 언젠가는 만들 겁니다.']],
])('%s: %j', (issue, lines) => {
  const cues = lines.map((text, index) => ({ start: index, end: index + 1, text }));
  expect(contentClosureIssue({ text: lines.join(' '), cues })).toBe(issue);
});

test('an answer is quoted from the candidate and says something', () => {
  const text = `왜 먼저 바를까요?  ${answer} 감사합니다 여러분.`;
  const isValid = (quote: unknown) => validAnswerEvidence({ text }, quote);
  expect(isValid(answer.replace(' ', '  '))).toBe(true);
  expect(isValid(answer.replace(' ', ''))).toBe(false);
  // Seven characters, one under the minimum of eight.
  expect(isValid('발라야 흡수가')).toBe(false);
  expect(['왜 먼저 바를까요?', '감사합니다 여러분.', undefined].some(isValid)).toBe(false);
  // The thanks after the answer keep it from closing the text.
  expect(validClosingEvidence({ text }, answer)).toBe(false);
  expect(validClosingEvidence({ text: answer }, answer)).toBe(true);
});
