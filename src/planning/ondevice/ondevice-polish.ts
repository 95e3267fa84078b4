/*
 * Corrects the subtitle cues and headline of a planned clip with the phone's language model,
 * between passes of rule-based spelling fixes for Korean. The cues go to the model in batches, one
 * after another, and the `Texts` that come out of one batch go into the next. A reply is only a
 * set of suggestions: a row must name a cue of its batch, keep a plausible length and pass the
 * language check, or the text stays as it was. A Korean clip finally has its headline and note
 * compared with the transcript.
 */
import type { OnDeviceLlmPlugin } from '../../bridge/plugins';
import { buildReinterpretationNote } from '../../copy/commentary';
import { matchesSourceLanguage } from '../../language/language-policy';
import type { PlannedClip, PlanningProgress } from '../../model/planning';
import type { SourceLanguage, SubtitleCue } from '../../model/transcript';
import { isRecord, oneLine } from '../../shared/text';
import { applyPolishedCueText, polishContextualKoreanCues } from '../../speech/spelling/cue-polish';
import { reconcilePolishedCueWithOriginal } from '../../speech/spelling/cue-reconcile';
import { snapGlossaryLoanwordOrthography } from '../../speech/spelling/glossary-spelling';
import { buildGroundedHeadlineFromCues, ungroundedHeadlineWords } from '../../speech/spelling/grounded-headline';
import { filterRelevantGlossary } from '../../speech/spelling/source-glossary';
import { type DeviceTaskOptions, recordIn, runNativeGenerate } from './ondevice-runtime';

/** The words that stand before the reason for a clip. */
export const DEVICE_NOTE = '폰 AI 편집 기획 · ';

/**
 * `correctedTexts` accepts line numbers in a window of this same width, so prompt and check have
 * to change together.
 */
const LINES_PER_PROMPT = 8;

interface PolishOptions extends Pick<DeviceTaskOptions<PlanningProgress>, 'signal' | 'onProgress'> {
  /** The clip's place in the plan, from 0. */
  clipIndex: number;
  /**
   * Used only for the "(1/3)" in progress messages, which a plan of one clip leaves out.
   */
  totalClips: number;
  /** The spoken language; Korean when absent. */
  language?: SourceLanguage;
  glossary: string[];
  /** The request id of the plan. */
  requestId: string;
}

/**
 * Corrects what speech recognition misheard in a planned clip. Fails only when it is stopped: lines that the model can't
 * correct stay as they are.
 */
export async function polishSelectedClipOnDevice(
  bridge: OnDeviceLlmPlugin,
  clip: PlannedClip,
  options: PolishOptions,
): Promise<PlannedClip> {
  // Without cues the same clip object is returned, and the model isn't asked.
  if (!clip.subtitleCues.length) return clip;
  const { language = 'korean', glossary, signal } = options;
  const isKorean = language === 'korean';
  const snapped = clip.subtitleCues.map(cue =>
    isKorean ? applyPolishedCueText(cue, snapGlossaryLoanwordOrthography(cue.text, glossary)) : cue,
  );
  // The contextual pass can drop cues, so the model's line numbers count in this list and not in
  // `clip.subtitleCues`. From here to the end of the loop cues are replaced but not added or
  // removed, which keeps the numbers valid.
  let texts: Texts = {
    headline: clip.headline,
    cues: isKorean ? polishContextualKoreanCues(snapped, glossary) : snapped,
  };
  for (let first = 0; first < texts.cues.length; first += LINES_PER_PROMPT) {
    try {
      // `texts` is assigned only after a reply was read and checked, so a failed batch leaves the
      // result of the earlier ones whole.
      texts = correctedTexts(await askForCorrections(bridge, texts, first, options), texts, first, options);
    } catch (error) {
      // Any other failure costs just this batch, and the loop goes on with the next eight lines.
      if (signal?.aborted) throw error;
    }
  }

  // Runs a second time because the model's lines are new text that the first pass hasn't seen.
  const cues = isKorean ? polishContextualKoreanCues(texts.cues, glossary) : texts.cues;
  // Rebuilt so that it agrees with the corrected cues; if they are all blank, the old transcript
  // stays.
  const transcript =
    cues
      .map(({ text }) => text)
      .join(' ')
      .trim() || clip.transcript;
  const headline = snapGlossaryLoanwordOrthography(texts.headline, glossary);
  const polished = { ...clip, subtitleCues: cues, transcript, headline };
  return isKorean ? groundedClip(polished, glossary) : polished;
}

/**
 * What one batch hands to the next. `correctedTexts` returns a new object and leaves the old one
 * unchanged.
 */
interface Texts {
  headline: string;
  cues: SubtitleCue[];
}

/**
 * Sends the batch that begins at `first` and returns the record in the reply. A failure of the
 * generation is left to the caller's loop.
 */
async function askForCorrections(
  bridge: OnDeviceLlmPlugin,
  { headline, cues }: Texts,
  first: number,
  { clipIndex, totalClips, language = 'korean', glossary, requestId, signal, onProgress }: PolishOptions,
): Promise<Record<string, unknown>> {
  // `i` is the position in the whole list, so the second batch starts at 8 and not at 0.
  const lines = cues.slice(first, first + LINES_PER_PROMPT).map(({ text }, index) => ({ i: first + index, t: text }));
  const title = first ? {} : { headline };
  // Glossary terms are chosen by the words of this batch alone, which keeps unrelated terms out of
  // the prompt.
  const said = [title.headline, ...lines.map(({ t }) => t)].filter(Boolean).join(' ');
  const terms = filterRelevantGlossary(glossary, said, { limit: 8 });
  const tag = totalClips > 1 ? ` (${clipIndex + 1}/${totalClips})` : '';
  const report = (message: string, progress: PlanningProgress = {}) =>
    onProgress?.({ phase: 'checking', attempt: 1, elapsedSeconds: 0, ...progress, message });

  report(`폰 AI가 선택된 구간 자막·제목 오타를 다듬는 중${tag}…`);
  // The id names clip and batch, since replies are matched by it: clip 0 with `first` 8 ends in
  // "-p1c8". The plan's id is cut to 40 characters before that.
  const { content } = await runNativeGenerate(bridge, {
    requestId: `${requestId.slice(0, 40)}-p${clipIndex + 1}c${first}`,
    systemPrompt: systemPrompt(language, !first),
    userPrompt: JSON.stringify({ ...(terms.length && { glossary: terms }), ...title, lines }),
    maxTokens: Math.min(520, 140 + 48 * lines.length),
    unloadAfter: false,
    signal,
    onProgress({ elapsedMs = 0, tokens }) {
      const elapsedSeconds = Math.floor(elapsedMs / 1000);
      report(`폰 AI가 선택 구간 자막 맞춤법을 다듬는 중${tag}… (${elapsedSeconds}초)`, { elapsedSeconds, tokens });
    },
  });
  return recordIn(content);
}

/** The texts with those corrections of a reply that can be used. */
function correctedTexts(
  reply: Record<string, unknown>,
  texts: Texts,
  first: number,
  { language, glossary }: PolishOptions,
): Texts {
  // Without a `language` in the options this check is skipped.
  const isWritten = (text: string) => !language || matchesSourceLanguage(text, language);
  // Only the first batch carries the headline. For later ones the empty title fails the length
  // test below, and the current headline stays.
  const title = first ? '' : snapGlossaryLoanwordOrthography(lineOf(reply.headline), glossary);
  const isTitle = title.length >= 4 && title.length <= 60 && isWritten(title);

  // Rows are compared with `texts.cues` and written to this copy. If a reply names a line twice,
  // both rows are judged against the same text and the last usable one wins.
  const cues = [...texts.cues];
  for (const row of Array.isArray(reply.lines) ? reply.lines : []) {
    const { i, t } = isRecord(row) ? row : {};
    // A missing or null number becomes NaN, which fails the range test; `Number(null)` would be 0
    // and hit the first line. A number written as a string still counts.
    const index = Number(i ?? Number.NaN);
    // With `first` 8, numbers from 8 to below 16 pass. A fraction such as 8.5, or a number past
    // the last cue, finds no cue.
    const cue = index >= first && index < first + LINES_PER_PROMPT ? texts.cues[index] : undefined;
    const line = cue && correctedLine(cue.text, lineOf(t), { language, glossary });
    if (line && isWritten(line)) cues[index] = applyPolishedCueText(cue, line);
  }
  return { headline: isTitle ? title : texts.headline, cues };
}

const lineOf = (value: unknown): string => (typeof value === 'string' ? oneLine(value) : '');

/** The model's correction of a line; empty when it is another sentence. */
function correctedLine(
  current: string,
  written: string,
  { language = 'korean', glossary }: Pick<PolishOptions, 'language' | 'glossary'>,
): string {
  if (!written) return '';
  const snapped = snapGlossaryLoanwordOrthography(written, glossary);
  const line = language === 'korean' ? reconcilePolishedCueWithOriginal(current, snapped, glossary) : snapped;
  // The length tells a correction from a rewrite. A line of 20 characters may become 7 to 64 long,
  // one of 40 characters 14 to 94; the 64 gives short lines room.
  const least = Math.max(1, Math.floor(0.35 * current.length));
  const most = Math.max(2 * current.length + 14, 64);
  return line.length >= least && line.length <= most ? line : '';
}

/** The clip with a headline, a reason and a commentary that speak of what is said in it. */
function groundedClip(clip: PlannedClip, glossary: string[]): PlannedClip {
  const { subtitleCues: cues, transcript } = clip;
  const terms = filterRelevantGlossary(glossary, transcript);
  // One word that the transcript doesn't bear out is tolerated; two make the text foreign to the
  // clip.
  const isForeign = (text: string) => ungroundedHeadlineWords(text, transcript, terms).length >= 2;
  // A rebuilt headline shorter than 4 characters is dropped for the one that the clip has.
  const grounded = isForeign(clip.headline) ? buildGroundedHeadlineFromCues(cues) : '';
  const headline = grounded.length >= 4 ? grounded : clip.headline;
  // The fixed opening words are taken off so that only the reason itself is judged.
  const given = clip.note.replace(DEVICE_NOTE, '');
  const reason = isForeign(given) ? `${headline} 핵심 대사 구간입니다.` : given;
  // Built last, because it takes the final headline and reason.
  const reinterpretationNote = buildReinterpretationNote({ cues, transcript, headline, reason });
  // A reason that stays keeps its note unchanged, with or without the opening words. Without a new
  // commentary, one already in the clip remains.
  return {
    ...clip,
    headline,
    note: reason === given ? clip.note : DEVICE_NOTE + reason,
    ...(reinterpretationNote && { reinterpretationNote }),
  };
}

/**
 * `headline` is the instruction for the title, while `title` and `line` are the sample values
 * inside the JSON that shows the model its format.
 */
interface PolishPrompt {
  rules: string;
  headline: string;
  form: string;
  title: string;
  line: string;
}

const prompts: Readonly<Record<SourceLanguage, PolishPrompt>> = {
  english: {
    rules: `You are an ASR subtitle typo fixer. Reply ONLY with one valid JSON object.
Keep every line index (i) and count unchanged, preserving original English meaning, length, and word order.
Fix only clear speech-recognition spelling/homophone typos using context and glossary without adding new products or translating.`,
    headline: 'Keep headline (<=40 chars) in natural English matching the actual spoken lines below.',
    form: 'Output format',
    title: 'corrected headline',
    line: 'corrected subtitle',
  },
  japanese: {
    rules: `あなたは音声認識(ASR)字幕の誤字修正担当です。純粋なJSONオブジェクト1つのみを出力してください。
linesの番号(i)と件数を絶対に変更せず、元の日本語の意味・長さ・語順をそのまま保ってください。
文脈とglossaryに合わせて音声認識の誤変換や表記ゆれのみを自然に直し、翻訳や別商品の追加はしないでください。`,
    headline: 'headline(24文字以内)は下記の実際の発話内容に合う自然な日本語に整えてください。',
    form: '出力形式',
    title: '修正後のタイトル',
    line: '修正後の字幕',
  },
  korean: {
    rules: `당신은 음성인식(ASR) 자막 오타 교정기입니다. 반드시 순수 JSON 객체 하나만 출력하세요.
lines의 줄 번호(i)와 개수를 절대 합치거나 빼지 말고 각 줄의 원래 뜻·길이·어순을 그대로 유지하세요.
문맥과 glossary에 맞춰 잘못 인식된 외래어·브랜드·제품명, 비문이 된 구어체 어미, 띄어쓰기 오타만 고치세요(예: "암암 설정"→"알림 설정", "콜라갠 파우더"→"콜라겐 파우더", "발라 주새요"→"발라 주세요"). glossary에도 원래 줄에도 없는 브랜드나 제품명으로는 절대 바꾸지 마세요.`,
    headline:
      'headline(24자 이내)은 반드시 아래 lines의 실제 대사 소재와 일치하도록 오타만 자연스럽게 다듬고, 이미 자연스럽고 대사와 일치하면 그대로 유지하세요.',
    form: '출력 형식',
    title: '교정된 제목',
    line: '교정된 자막',
  },
};

/**
 * Batches without a headline get neither its instruction nor its key in the sample, so the format
 * asked for matches the lines that are sent.
 */
function systemPrompt(language: SourceLanguage, hasHeadline: boolean): string {
  const { rules, headline, form, title, line } = prompts[language];
  const lines = `"lines":[{"i":0,"t":"${line}"},...]`;
  return hasHeadline
    ? `${rules}\n${headline}\n${form}: {"headline":"${title}",${lines}}`
    : `${rules}\n${form}: {${lines}}`;
}
