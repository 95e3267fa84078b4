/*
 * Runs speech recognition against a simulated phone, where a native reader hands the worker one
 * window of sound at a time. The calls that the phone records show how often the source was read
 * and that its reader was closed.
 */
import { expect, test } from 'vitest';
import { installPhone } from '../../../simulator/phone/install';
import { speak, wavFile } from '../../../simulator/phone/voice';

const phone = installPhone();
/**
 * Static imports run before any statement here, so the module is loaded dynamically to meet a
 * phone that is already installed.
 */
const { findAiHighlights } = await import('./ai-highlights');

const lines = [5, 30].map(start => ({ text: '안녕하세요', start: start + 0.5, end: start + 3 }));
const talk = new Blob([wavFile(speak(lines, 40, 'Sohee'))]);
/** Options for a source that is longer than a browser may decode; only its first seconds are heard. */
const options = { duration: 3600, range: { start: 5, end: 40 }, transcriptOnly: true as const };
const calls = (name: string) => phone.calls.filter(({ operation }) => operation === name).length;

test('on the phone a long source is heard one window at a time', async () => {
  const messages: string[] = [];
  const { segments } = await findAiHighlights(talk, {
    ...options,
    onProgress: ({ message }) => messages.push(message),
  });
  expect(segments.map(({ start }) => start)).toEqual([5.5, 30.5]);
  expect(messages[0]).toBe('폰 안에서 분할 분석을 준비하는 중 · 100%');
  // Two windows, and what is said just after the first.
  expect([calls('read'), calls('close')]).toEqual([3, 1]);
});

test('a window that the phone cannot read ends the run and lets go of the source', async () => {
  const repair = phone.script('AudioChunks', 'read', () => {
    throw new Error('원본의 소리를 읽지 못했어요.');
  });
  // Counted before the run, since the earlier test closes a reader too.
  const closed = calls('close');
  await expect(findAiHighlights(talk, options)).rejects.toThrow('원본의 소리를 읽지 못했어요.');
  expect(calls('close')).toBe(closed + 1);
  repair();
});
