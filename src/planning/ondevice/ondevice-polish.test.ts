/*
 * Drives the polish of one planned clip against a simulated phone whose `generate` replies are
 * scripted. A test builds a clip from plain lines, lines up replies, then compares the requests
 * that were sent and the clip that came back. The phone is installed anew before each test, while
 * the bridge and the polish are loaded once.
 */
import { beforeEach, expect, test } from 'vitest';
import { installPhone, type Phone } from '../../../simulator/phone/install';
import type { GenerateRequest } from '../../bridge/plugins';
import type { PlannedClip } from '../../model/planning';

let phone: Phone = installPhone();
/**
 * Loaded dynamically because static imports are evaluated first, before `installPhone()` above
 * could run.
 */
const { onDeviceLlmBridge: bridge } = await import('../../bridge/native-platform');
const { polishSelectedClipOnDevice } = await import('./ondevice-polish');

beforeEach(() => {
  phone = installPhone();
});

const options = { clipIndex: 0, totalClips: 1, glossary: ['콜라겐'], requestId: 'a-plan-of-one-clip' };

/**
 * Each line becomes a cue of length 1: three lines give cues 0–1, 1–2 and 2–3 in a clip that ends
 * at 3.
 */
function clipOf(lines: string[], headline = lines[0] ?? ''): PlannedClip {
  return {
    start: 0,
    end: lines.length,
    headline,
    hookCandidates: [],
    caption: '',
    transcript: lines.join(' '),
    subtitleCues: lines.map((text, start) => ({ start, end: start + 1, text })),
    autoSubtitles: true,
    captionEmphasis: 'spoken',
    captionEmphasisColor: '#ff785e',
    note: '폰 AI 편집 기획 · 방법이 담겨 있어요.',
  };
}

const textsOf = ({ subtitleCues }: PlannedClip) => subtitleCues.map(({ text }) => text);

/** The model writes these one after another. */
function dictate(...replies: (object | string)[]): GenerateRequest[] {
  const requests: GenerateRequest[] = [];
  phone.script('OnDeviceLlm', 'generate', argument => {
    const request = argument as GenerateRequest;
    // `push` returns the new length, so the first request takes reply 0. Once the replies run out,
    // an empty object corrects nothing.
    const reply = replies[requests.push(request) - 1] ?? {};
    return { requestId: request.requestId, content: typeof reply === 'string' ? reply : JSON.stringify(reply) };
  });
  return requests;
}

test('lines go eight at a time, the headline with the first, and a lost reply changes nothing', async () => {
  const lines = Array.from({ length: 17 }, (_, index) => `This is line number ${index}`);
  const requests = dictate('no JSON', { headline: 'Ignored here', lines: [{ i: 8, t: 'This is the line number 8' }] });
  const polished = await polishSelectedClipOnDevice(bridge, clipOf(lines), { ...options, language: 'english' });
  // 17 lines make prompts of 8, 8 and 1: 140 + 48 × 8 = 524 is cut to 520, and 140 + 48 = 188.
  expect(requests.map(({ maxTokens }) => maxTokens)).toEqual([520, 520, 188]);
  expect(requests.map(({ userPrompt }) => 'headline' in JSON.parse(userPrompt))).toEqual([true, false, false]);
  expect(textsOf(polished)).toEqual(lines.with(8, 'This is the line number 8'));
  expect(polished.headline).toBe(lines[0]);
});

test('only corrections of a line are taken, by the number that the model saw', async () => {
  const requests = dictate({
    headline: '세럼 바르는 방법',
    lines: [
      { i: 0, t: '세럼을 발라 주세요.' },
      { i: 1, t: '네' },
      { i: 1.5, t: '사이에 낀 줄이에요.' },
      { i: 9, t: '없는 줄이에요.' },
      { i: 2, t: 'This is English' },
    ],
  });
  const clip = clipOf(['[음악]', '세럼을 발라 주새요.', '그다음 크림을 천천히 발라요.', '마지막은 물이에요.']);
  const polished = await polishSelectedClipOnDevice(bridge, clip, { ...options, language: 'korean' });
  expect(JSON.parse(requests[0]?.userPrompt ?? '').lines[0]).toEqual({ i: 0, t: '세럼을 발라 주새요.' });
  // Only row 0 is taken: '네' is too short for its line, 1.5 and 9 match no cue, and the English
  // row fails the language check.
  expect(textsOf(polished)).toEqual(['세럼을 발라 주세요.', '그다음 크림을 천천히 발라요.', '마지막은 물이에요.']);
  expect(polished).toMatchObject({ headline: '세럼 바르는 방법', transcript: textsOf(polished).join(' ') });
});

test('a headline about other things gives way to one in the words of the clip', async () => {
  dictate('');
  const clip = clipOf(['세럼을 세안 뒤에 발라요.', '흡수가 잘 돼요.'], '캠핑 텐트 설치');
  const polished = await polishSelectedClipOnDevice(bridge, clip, options);
  expect(polished.headline).toContain('세럼');
});

test('a stop ends the polish', async () => {
  const stop = new AbortController();
  // The stop comes while the model is working, so the error passes through the `catch` that
  // otherwise keeps the lines.
  phone.script('OnDeviceLlm', 'generate', () => stop.abort());
  const polished = polishSelectedClipOnDevice(bridge, clipOf(['세럼이에요.']), { ...options, signal: stop.signal });
  await expect(polished).rejects.toMatchObject({ name: 'AbortError' });
});
