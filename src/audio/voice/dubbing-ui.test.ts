import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { installPhone, type Phone, PhoneError } from '../../../simulator/phone/install';
import { shortOf } from '../../language/testing';
import type { Project } from '../../model/project';
import { editorRenderKey } from '../../model/render-key';
import type { DubbingGenerator } from '../../model/sound';
import type { SubtitleCue } from '../../model/transcript';
import { testEngine } from './testing';

let phone: Phone = installPhone();
/**
 * Static imports would run before `installPhone` above. Importing these here lets both modules
 * load with the phone already in place.
 */
const { openDubbing } = await import('./dubbing-ui');
const { loadDubbing } = await import('./dubbing-store');

let opened: ReturnType<typeof openDubbing> | undefined;

beforeEach(() => {
  localStorage.clear();
  // Assigned to the shared variable so that a test scripts the phone that is installed now. The
  // download takes a moment, which lets its progress be seen.
  phone = installPhone({ downloadSeconds: 0.2 });
});
afterEach(() => opened?.close());

/** The dialog over a short, which it changes as the editor would. */
function openOver(project: Project, dubWithServer: DubbingGenerator = testEngine()) {
  const translate = vi.fn(async (cues: { text: string }[]) => cues.map(() => '좋은 아침입니다.'));
  // Changes the project in place, because `getProject` keeps answering this object.
  const onApply = vi.fn(async (change: object) => void Object.assign(project, change));
  opened = openDubbing({ getProject: () => project, renderKey: editorRenderKey, onApply, translate, dubWithServer });
  const { dialog } = opened;
  const part = <Part extends Element = HTMLElement>(selector: string): Part => {
    const found = dialog.querySelector<Part>(selector);
    if (!found) throw new Error(`No ${selector}.`);
    return found;
  };
  return {
    dialog,
    onApply,
    translate,
    part,
    tap: (action: string) => part(`[data-dub="${action}"]`).click(),
    choose(list: string, value: string) {
      const field = part<HTMLSelectElement>(`[data-dub-${list}]`);
      field.value = value;
      // Setting a value from code fires no event, so the change is sent by hand. It bubbles, as a
      // real one does, to reach listeners further up.
      field.dispatchEvent(new Event('change', { bubbles: true }));
    },
    status: () => part('[role="status"]').textContent,
    problem: () => part('[role="alert"]').textContent,
    // Apply is enabled only while a voice fits the choices made, so this waits for the end of the
    // making.
    ready: () => expect.poll(() => part<HTMLButtonElement>('[data-dub="apply"]').disabled).toBe(false),
  };
}

const short = (text: string, more: Partial<SubtitleCue> = {}) =>
  shortOf([{ start: 0, end: 3, text, ...more }], { end: 3 });

describe('a voice', () => {
  test('is made on the phone, heard, applied and found by the next recording', async () => {
    const project = short('폰에서 말해요');
    const { choose, tap, ready, part, dialog, status, translate } = openOver(project);
    choose('engine', 'ondevice');
    tap('generate');
    await ready();
    expect(status()).toBe('음성을 들어보고 적용하세요. 원본 소리는 새 완성본에서 꺼집니다.');
    const player = part<HTMLAudioElement>('audio');
    // An audio element has no duration until its metadata is loaded, hence the poll. The voice is
    // as long as the short, 3 seconds.
    await expect.poll(() => Math.round(player.duration)).toBe(3);
    expect(player.hidden).toBe(false);

    tap('apply');
    await expect.poll(() => dialog.isConnected).toBe(false);
    expect(project).toMatchObject({ outputLanguage: 'original', aiLanguage: 'ko', dubbing: { engine: 'ondevice' } });
    // `loadDubbing` computes the key from the project as it is after applying. It finds the voice
    // only if the applied settings lead to the same request that the voice was made from.
    expect(await loadDubbing(project)).toMatchObject({ key: project.dubbing?.key, engine: 'ondevice' });
    expect(translate).not.toHaveBeenCalled();

    project.bgm = { preset: 'warm-lofi', mode: 'replace', volume: 0.5 };
    const again = openOver(project);
    expect(again.part<HTMLSelectElement>('[data-dub-engine]').value).toBe('ondevice');
    again.tap('original');
    await expect.poll(() => project.dubbing?.mode).toBe('original');
    // Music in place of the source would leave it silent.
    expect(project.bgm).toEqual({ preset: 'warm-lofi', mode: 'mix', volume: 0.5 });
  });

  test('of the studio engine waits for its model', async () => {
    const { choose, tap, ready, part } = openOver(short('모델을 받아요'));
    const seen: string[] = [];
    // The messages follow each other quickly and a poll could miss one, so every change of the
    // status is written down.
    new MutationObserver(() => seen.push(part('[role="status"]').textContent)).observe(part('[role="status"]'), {
      childList: true,
    });
    choose('engine', 'supertonic');
    tap('generate');
    await ready();
    expect(seen).toContain('Supertonic-2 폰 AI 모델 다운로드 중 (최초 1회 · 약 251MB)…');
    expect(seen).toContain('Supertonic-2 모델 다운로드 중… 50% (4/9)');
    expect(seen).toContain('폰 AI 신경망(Supertonic-2) 음성 합성 중…');
  });

  test('speaks a translation when one line is foreign', async () => {
    const project = shortOf([
      { start: 0, end: 3, text: '오늘의 명장면입니다.', source: 'commentary' },
      { start: 4, end: 6, text: 'Good morning.' },
    ]);
    const { part, choose, tap, ready, translate, dialog } = openOver(project);
    const box = part<HTMLInputElement>('[data-dub-preserve-orig]');
    // The short has commentary beside other speech, and the dialog proposes to keep that speech.
    expect(box.checked).toBe(true);
    tap('generate');
    await ready();
    // Only the commentary is voiced so far, and it is Korean already.
    expect(translate).not.toHaveBeenCalled();

    // The other choice needs another voice.
    box.click();
    // The voice just made reads the commentary alone, so it can't be applied to the new choice.
    expect(part<HTMLButtonElement>('[data-dub="apply"]').disabled).toBe(true);
    choose('voice', 'Ryan');
    tap('generate');
    await ready();
    // Both lines are spoken now, but only the foreign one is sent to be translated.
    expect(translate.mock.lastCall?.[0].map(({ text }) => text)).toEqual(['Good morning.']);
    tap('apply');
    await expect.poll(() => dialog.isConnected).toBe(false);
    expect(project).toMatchObject({ outputLanguage: 'ko', displayTranslation: { target: 'ko' } });
    expect(openOver(project).part<HTMLSelectElement>('[data-dub-voice]').value).toBe('Ryan');
  });

  test('that comes after a change is not heard', async () => {
    const { choose, tap, part, status, problem } = openOver(short('늦게 와요'));
    choose('engine', 'ondevice');
    let answer: (() => void) | undefined;
    // Holds the phone's answer back until the test lets it go, so that a choice can change while
    // the voice is being made.
    phone.script('OnDeviceTts', 'synthesize', async (_, real) => {
      await new Promise<void>(resolve => {
        answer = resolve;
      });
      return real();
    });
    tap('generate');
    // `answer` is set once the phone was really asked. Changing the voice earlier would not test a
    // late reply.
    await expect.poll(() => answer).toBeDefined();
    choose('voice', 'Aiden');
    answer?.();
    // That nothing happens can't be polled for, so the late voice gets some time in which it could
    // wrongly appear.
    await new Promise(resolve => setTimeout(resolve, 300));
    expect([status(), problem()]).toEqual(['', '']);
    expect(part<HTMLAudioElement>('audio').hidden).toBe(true);
    expect(part<HTMLButtonElement>('[data-dub="generate"]').disabled).toBe(false);
  });
});

test('failures are told: of the phone alone, of the server with a way out', async () => {
  // `fetch` fails with a TypeError when it can't reach a server. The dialog tells this in its own
  // words and points to the phone's engine, while a message of the phone is shown as it is.
  const { choose, tap, problem } = openOver(short('실패해요'), async () => {
    throw new TypeError('Failed to fetch');
  });
  tap('generate');
  await expect
    .poll(problem)
    .toBe(
      "Qwen3-TTS 서버에 연결하지 못했어요. (오프라인 생성이 필요하면 위 음성 엔진에서 '폰 내장 TTS'를 선택해주세요.)",
    );
  choose('engine', 'ondevice');
  // Another choice takes the old failure away, so the next message can only come from the phone.
  expect(problem()).toBe('');
  phone.script('OnDeviceTts', 'synthesize', () => {
    throw new PhoneError('폰에 한국어 음성이 없어요.');
  });
  tap('generate');
  await expect.poll(problem).toBe('폰에 한국어 음성이 없어요.');
});

test('after an edit only samples play, and they are not included', async () => {
  const project = short('편집해요');
  const { tap, problem, status, onApply } = openOver(project);
  // Edits the project behind the open dialog, which was opened for a short that ended at 3. Its
  // render key no longer matches.
  project.end = 2;
  for (const action of ['generate', 'original']) {
    tap(action);
    await expect.poll(problem).toBe('편집 내용이 바뀌었어요. 창을 닫고 다시 열어주세요.');
  }
  expect(onApply).not.toHaveBeenCalled();
  // A sample doesn't depend on the project, so it is still allowed after the edit, and it clears
  // the message of the refused actions.
  tap('sample');
  await expect.poll(status).toBe('이 목소리의 샘플은 앱에 들어 있지 않아요.');
  expect(problem()).toBe('');
});

test('a failed apply leaves the dialog open and the voice as it was; the back button closes it alone', async () => {
  const project = short('저장이 안 돼요');
  // Applies a voice of the server first, so that there is something that the failed apply below
  // could damage.
  const first = openOver(project);
  first.tap('generate');
  await first.ready();
  first.tap('apply');
  await expect.poll(() => first.dialog.isConnected).toBe(false);

  const { choose, tap, ready, problem, onApply, dialog } = openOver(project);
  choose('engine', 'ondevice');
  // Fails only the next apply.
  onApply.mockRejectedValueOnce(new Error('기기 저장 공간이 부족해요.'));
  tap('generate');
  await ready();
  tap('apply');
  await expect.poll(problem).toBe('기기 저장 공간이 부족해요.');
  // Both engines share one key for this text, so finding the server's voice shows that the phone's
  // didn't stay in its place.
  expect(await loadDubbing(project)).toMatchObject({ engine: 'qwen' });
  // The new voice isn't lost with the failure: it can be applied again without being made anew.
  await ready();
  const back = new Event('cancel', { cancelable: true, bubbles: true });
  const heard = vi.fn();
  // Listens where the editor behind the dialog could hear the event. No call means that the dialog
  // kept it to itself, so one press of back closes one thing.
  document.body.addEventListener('cancel', heard, { once: true });
  dialog.dispatchEvent(back);
  expect([back.defaultPrevented, heard.mock.calls.length, dialog.isConnected]).toEqual([true, 0, false]);
});
