/*
 * Checks which texts a project hands over to be spoken, and what it shows once it has a voice.
 * Short projects are built from cues, `dubbingInput` turns them into a request, and `voiceOf`
 * makes a matching voice from that request, which `dubbingProject` then puts in place of the
 * subtitles. Translated cases first pass through `translateDisplayText`, because `dubbingInput`
 * reads the stored translation and doesn't translate by itself. The helpers hold no state, so the
 * tests can run in any order.
 */
import { describe, expect, test } from 'vitest';
import { captionVisualAtTime } from '../../language/captions';
import { translateDisplayText } from '../../language/display-translation';
import { shortOf } from '../../language/testing';
import type { Project } from '../../model/project';
import type { DubbingAsset } from '../../model/sound';
import type { SubtitleCue } from '../../model/transcript';
import { dubbingKey } from './dubbing-data';
import { clipCuts, dubbingInput, dubbingProject, hasOtherSentences, speaksLanguage } from './dubbing-project';
import { resultFor } from './testing';

const cue = (start: number, end: number, text: string, more: Partial<SubtitleCue> = {}) => ({
  start,
  end,
  text,
  ...more,
});
/**
 * Names no language, so the tests that use it as it is get theirs from the output or source
 * language of the project.
 */
const dubbing = { mode: 'translated', speaker: 'Sohee' } as const;
const korean = { aiLanguage: 'korean', dubbing };
/**
 * Cuts in which nothing is said are missing from the answer, so an index here is not an index into
 * the cuts of the project.
 */
const textsOf = (project: Project) => dubbingInput(project).cuts.map(({ texts }) => texts);

/**
 * The key has to come from the same request as the cues: `dubbingProject` refuses a voice whose
 * key differs from that of the project. The empty blob does no harm, as only the key and the cues
 * are read there.
 */
function voiceOf(project: Project): DubbingAsset {
  const request = dubbingInput(project);
  const { audioBase64: _, ...result } = resultFor(request);
  return { ...result, key: dubbingKey(request), blob: new Blob(), createdAt: 0 };
}

/**
 * `source` and `hidden` are undefined on most cues. `toEqual` ignores undefined properties, so the
 * expected lists name them only where they are set.
 */
const shownBy = (project: Project) =>
  dubbingProject(project, voiceOf(project)).subtitleCues?.map(({ text, source, hidden }) => ({ text, source, hidden }));

/** Translates word by word from a small dictionary. */
const translate = async (cues: { text: string }[]) =>
  cues.map(({ text }) => (text.includes('market') ? '우리는 시장에 갔습니다.' : '한국어 제목'));

describe('what is spoken', () => {
  // A source language may be given by its id or its code. 'auto' leads to no language that can be
  // spoken, so the choice falls through to the one in the dubbing settings.
  test.each<[Partial<Project>, string]>([
    [{ aiLanguage: 'en' }, 'en'],
    [{ aiLanguage: 'english' }, 'en'],
    [{ aiLanguage: 'auto', dubbing: { ...dubbing, language: 'en' } }, 'en'],
  ])('the language of %o is %s', (more, language) => {
    expect(dubbingInput(shortOf([cue(0, 2, 'Good morning')], more)).language).toBe(language);
  });

  test('without a language or a text nothing can be spoken', () => {
    const project = shortOf([cue(0, 2, '안녕')], { aiLanguage: 'auto' });
    expect(() => dubbingInput(project)).toThrow('먼저 제목·자막 언어에서');
    // The only cue ends at 2, before the range begins at 3. It is dropped rather than refused, and
    // the request fails because no cut has a line left.
    const silent = shortOf([cue(0, 2, '안녕')], { ...korean, start: 3, end: 8 });
    expect(() => dubbingInput(silent)).toThrow('이 구간에는 읽을 자막이 없어요.');
  });

  test('lines go to the cut that holds them, without emoji; what was cut out is silent', () => {
    // Out of order on purpose: the texts come back by start time, so the cut from 0 to 10 is read
    // before the one from 20 to 30.
    const cuts = [
      { start: 20, end: 30 },
      { start: 0, end: 10 },
      { start: 70, end: 80 },
    ];
    // The first cue ends 0.01 s behind its cut, within the 0.02 s that are forgiven. The second
    // touches no cut, and the last has no text left without its emoji.
    const cues = [cue(1, 10.01, '하나 🎉  둘'), cue(12, 14, '없는 말'), cue(22, 24, '셋'), cue(25, 26, '🎉')];
    expect(textsOf(shortOf(cues, { ...korean, cuts }))).toEqual([['하나 둘'], ['셋']]);
    // Ending at 10.03 is 0.03 s too late for the cut that ends at 10. The line overlaps the cut
    // without fitting in, so it is refused instead of being read in part.
    expect(() => textsOf(shortOf([cue(9, 10.03, '잘린 말')], { ...korean, cuts }))).toThrow('문장 중간에서 잘린');
  });

  test('a clip may end in the pause after a line, and begin in it', () => {
    // The subtitle stays until 6, but its word is said from 0.96 to 4. With 0.05 s taken off at
    // both ends the line counts as 1.01 to 3.95, so a range may end at 5, or begin at 1 or 5,
    // without cutting it.
    const words = [{ start: 0.96, end: 4, text: '하나', offset: 0 }];
    const cues = [cue(0, 6, '하나', { words }), cue(6, 8, '둘')];
    expect(textsOf(shortOf(cues, { ...korean, end: 5 }))).toEqual([['하나']]);
    expect(textsOf(shortOf(cues, { ...korean, start: 5 }))).toEqual([['둘']]);
    // A range that begins with the line begins at a tenth of a second.
    expect(textsOf(shortOf(cues, { ...korean, start: 1 }))).toEqual([['하나', '둘']]);
    // Second 3 lies within the spoken 1.01 to 3.95, so this start cuts into the word itself and
    // not into a pause.
    expect(() => textsOf(shortOf(cues, { ...korean, start: 3 }))).toThrow('문장 중간에서 잘린');
  });

  test('a caption needs a single cut', () => {
    const project = shortOf([], { ...korean, autoSubtitles: false, caption: '한 줄' });
    expect(textsOf(project)).toEqual([['한 줄']]);
    // Without a list of cuts `clipCuts` answers the whole range as one segment, which makes two
    // cuts here. A caption has no time that could tell which of them it belongs to.
    const cuts = [clipCuts({ start: 0, end: 2 }), clipCuts({ start: 4, end: 6 })].flat();
    expect(() => textsOf({ ...project, cuts })).toThrow('여러 구간에는 시간별 대사 자막을 먼저 만들어주세요.');
  });

  test('a sentence that goes on behind a cut is spoken in two parts', async () => {
    // No full stop ends the first cue, so both would make one sentence from 3 to 6. That fits
    // neither cut, as the first ends at 4 and the second begins at 4.5. Each part alone does fit.
    const cues = [cue(3, 3.85, 'we went to the market'), cue(4.65, 6, 'the market was big.')];
    const cuts = [
      { start: 0, end: 4 },
      { start: 4.5, end: 10 },
    ];
    const project = shortOf(cues, { ...korean, cuts, outputLanguage: 'ko' });
    const translated = await translateDisplayText(project, 'ko', { translate });
    // Both parts contain "market" and so get the same translation. Two entries show that the
    // sentence was split at the cut.
    expect(textsOf(translated)).toEqual([['우리는 시장에 갔습니다.'], ['우리는 시장에 갔습니다.']]);
  });

  test('every line must be in the language, not only one of them', () => {
    const mixed = shortOf([cue(0, 2, '오늘의 명장면', { source: 'commentary' }), cue(3, 4, 'Good morning')], korean);
    expect(speaksLanguage(mixed, 'ko')).toBe(false);
    // Now only the commentary is to be voiced, so the English line no longer counts.
    expect(speaksLanguage({ ...mixed, dubbing: { ...dubbing, preserveOriginalSpeech: true } }, 'ko')).toBe(true);
    // Emoji, digits and punctuation belong to no language and don't speak against Korean.
    expect(speaksLanguage(shortOf([cue(0, 2, '안녕 🎉'), cue(2, 3, '3, 2, 1!')]), 'ko')).toBe(true);
  });
});

describe('the dubbed short', () => {
  const commentary = cue(0, 2, '오늘의 명장면입니다.', { source: 'commentary' });

  test('only commentary: its sentences stand beside the lines of the source', () => {
    // The source is heard in English while the commentary is Korean. The language of the dubbing
    // settings goes before that of the source only because the original speech is kept.
    const own = {
      aiLanguage: 'english',
      dubbing: { ...dubbing, language: 'ko', preserveOriginalSpeech: true },
    } as const;
    const project = shortOf([cue(3, 4, 'Good morning'), commentary], own);
    expect(textsOf(project)).toEqual([['오늘의 명장면입니다.']]);
    // The commentary appears once, as the spoken sentence: its own subtitle is taken out before
    // the source lines are added.
    expect(shownBy(project)).toEqual([{ text: commentary.text, source: 'commentary' }, { text: 'Good morning' }]);
  });

  test('without commentary the choice means nothing: every line is shown once', () => {
    // No cue is commentary, so the original speech isn't kept whatever the setting says. A hidden
    // line is still spoken, and its spoken cue stays hidden.
    const project = shortOf([cue(0, 2, '하나'), cue(3, 4, '둘', { hidden: true })], {
      ...korean,
      dubbing: { ...dubbing, preserveOriginalSpeech: true },
    });
    expect(shownBy(project)).toEqual([{ text: '하나' }, { text: '둘', hidden: true }]);
  });

  test('a translated short says and shows each sentence once, also one of two languages', async () => {
    const project = shortOf([commentary, cue(3, 5, 'We went to the market.')], {
      ...korean,
      outputLanguage: 'ko',
      dubbing: { ...dubbing, preserveOriginalSpeech: true },
    });
    const translated = await translateDisplayText(project, 'ko', { translate });
    expect(shownBy(translated)?.map(({ text }) => text)).toEqual([commentary.text, '우리는 시장에 갔습니다.']);

    const { displayTranslation } = translated;
    const bilingual = {
      ...translated,
      displayTranslation: displayTranslation && { ...displayTranslation, bilingual: true },
    };
    // In two languages the source line stays in `subtitleCues` and its translation goes to
    // `translatedDisplayCues`. The translated page of the commentary carries no source, so it is
    // recognised by its start at 0 and left out.
    const shown = dubbingProject(bilingual, voiceOf(bilingual));
    expect(shown.subtitleCues?.map(({ text }) => text)).toEqual([commentary.text, 'We went to the market.']);
    expect(shown.translatedDisplayCues?.map(({ text }) => text)).toEqual(['우리는 시장에 갔습니다.']);
  });

  test('a typed caption shows all the time and as on the stage, in one language or two', async () => {
    // Emphasis is part of the check because timed subtitles lose it when they are dubbed, while a
    // typed caption has to keep it.
    const typed = { autoSubtitles: false, caption: 'We went to the market.', captionEmphasis: 'keywords' } as const;
    const project = shortOf([], { ...korean, ...typed, captionKeywords: 'market', outputLanguage: 'ko' });
    const translated = await translateDisplayText(project, 'ko', { translate });
    const { displayTranslation } = translated;
    const bilingual = {
      ...translated,
      displayTranslation: displayTranslation && { ...displayTranslation, bilingual: true },
    };
    for (const short of [translated, bilingual]) {
      const recorded = captionVisualAtTime(dubbingProject(short, voiceOf(short)), 59);
      const { caption, captionTranslation, captionEmphasis } = captionVisualAtTime(short, 59);
      // Makes sure that the translation is there at all, so that the comparison below can't
      // succeed on two empty captions.
      expect(caption).toContain('우리는 시장에 갔습니다.');
      expect(recorded).toMatchObject({ caption, captionTranslation, captionEmphasis });
    }
  });

  // The three cues make two sentences, of cues 0 and 1 and of cue 2. Hiding only cue 1 splits the
  // first, which gives three texts against the two in the voice. Hiding a whole sentence leaves
  // two, as hidden lines are spoken too.
  test.each([
    [[1], true],
    [[0, 1], false],
    [[2], false],
  ])('a translated voice whose lines %j are hidden has to be made anew: %s', async (hidden, isOther) => {
    const cues = [cue(0, 2, 'Yesterday we went'), cue(2, 4, 'to the market.'), cue(4, 6, 'It was late.')];
    const project = shortOf(cues, { ...korean, outputLanguage: 'ko' });
    const translated = await translateDisplayText(project, 'ko', { translate });
    const voice = voiceOf(translated);
    const subtitleCues = cues.map((line, index) => ({ ...line, hidden: hidden.includes(index) }));
    // The key is what tells `hasOtherSentences` which texts the applied voice reads. The old
    // translation stays in the project, as it does right after an edit.
    const changed = { ...translated, subtitleCues, dubbing: { ...dubbing, key: voice.key } };
    expect(hasOtherSentences(changed)).toBe(isOther);
    const again = await translateDisplayText(changed, 'ko', { translate });
    // Translating again confirms the forecast: the key changes just where the number of sentences
    // did.
    expect(dubbingKey(dubbingInput(again)) !== voice.key).toBe(isOther);
  });

  test('a voice of other texts is refused', () => {
    const project = shortOf([cue(0, 2, '하나')], korean);
    const voice = voiceOf(project);
    expect(() => dubbingProject({ ...project, subtitleCues: [cue(0, 2, '둘')] }, voice)).toThrow('번역 음성을 먼저');
    // The mode is looked at before the voice, so none is needed and the very same object comes
    // back.
    const silent = { ...project, dubbing: { ...dubbing, mode: 'original' } } as const;
    expect(dubbingProject(silent, undefined)).toBe(silent);
  });
});
