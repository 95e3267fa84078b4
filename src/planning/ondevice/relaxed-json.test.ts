/*
 * Pins down which damaged model replies parseRelaxedJsonObject repairs into an object and which it
 * refuses with a SyntaxError.
 */
import { expect, test } from 'vitest';
import { parseRelaxedJsonObject } from './relaxed-json';

/**
 * The braces and escaped quotes inside these strings would mislead a parser that counted brackets
 * without regard to strings.
 */
const clip = { clip: { candidateId: 3, headline: '바다 {여행}', hooks: ['"좋아요"'] } };
const text = JSON.stringify(clip);

test.each([
  ['in prose, after thoughts', `<think>{"id": 1}</think>\n물론이죠!\n${text}\n도움이 되었길 바랍니다.`, clip],
  ['in a fence', `\`\`\`JSON\n${text}\n\`\`\``, clip],
  ['without its last bracket', text.slice(0, -1), clip],
  ['with commas too many and a line break in a text', '{"a": ["1\n2", ], "b": "x,}", }', { a: ['1 2'], b: 'x,}' }],
  ['with a record left open in a list', '{"scenes":[{"rank":1,"title":"가"]}', { scenes: [{ rank: 1, title: '가' }] }],
  ['with a bracket too many', '{"a": [1]]}}', { a: [1] }],
  ['cut off in its second line', '{"lines":[{"i":0,"t":"하나"},{"i":1,"t":"두', { lines: [{ i: 0, t: '하나' }] }],
])('reads a reply %s', (_, reply, value) => {
  expect(parseRelaxedJsonObject(reply)).toEqual(value);
});

// Two complete objects are refused, with neither chosen, and a half-written text in the only field
// leaves nothing to keep.
test.each(['{"text":"반쯤 쓴 문', 'JSON이 없는 답', `${text}\n${text}`, ''])('takes nothing from %j', reply => {
  expect(() => parseRelaxedJsonObject(reply)).toThrow(SyntaxError);
});
