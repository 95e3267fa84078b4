import type { GenerateRequest } from '../../src/bridge/plugins';
import type { TranslationTarget } from '../../src/model/translation';
import { describeScenes, describeUpload, pickClip, translate, writeCommentary, writeHeadline } from './writer';

/** A task of the phone's model: the form in which the system prompt wants its reply, and the reply. */
interface Task {
  form: string;
  answer(question: Question, systemPrompt: string): unknown;
}

/** What the user prompts hold, taken together. */
interface Question {
  candidates: { id: number; text: string }[];
  lines: { i: number; t: string }[];
  language: TranslationTarget;
  rows: { rank: number; sourceTitle: string }[];
  headline: string;
  transcript: string;
  sourceTitle: string;
  sourceText: string;
}

const tasks: readonly Task[] = [
  { form: '{"clip":', answer: ({ candidates }) => ({ clip: pickClip(candidates) }) },
  { form: '"lines":[', answer: ({ headline, lines }) => ({ headline, lines }) },
  { form: '{"scenes":[', answer: ({ rows, language }) => ({ scenes: describeScenes(rows, language) }) },
  { form: '{"title":', answer: question => describeUpload(question, question.language) },
  {
    form: '{"headline":',
    answer: ({ sourceTitle, sourceText }, prompt) => ({
      headline: writeHeadline(sourceText || sourceTitle, languageOf(prompt)),
    }),
  },
  {
    form: '{"commentary":',
    answer: ({ headline, sourceText }, prompt) => ({
      commentary: writeCommentary(sourceText || headline, languageOf(prompt)),
    }),
  },
];

/** Korean prompts name no language. */
function languageOf(prompt: string): TranslationTarget {
  if (/\b(?:into|in|natural) English\b/.test(prompt)) return 'en';
  return /\b(?:into|in|natural) Japanese\b/.test(prompt) ? 'ja' : 'ko';
}

/** The reply to a prompt. Without a form in its system prompt the last line of the user's comes back. */
export function answer({ systemPrompt, userPrompt, maxTokens }: GenerateRequest): string {
  if (systemPrompt.includes('{"text":')) {
    return JSON.stringify({ text: translate(userPrompt, languageOf(systemPrompt)) });
  }
  const task = tasks.find(({ form }) => systemPrompt.includes(form));
  if (task) return JSON.stringify(task.answer(JSON.parse(userPrompt), systemPrompt));
  const sentence = userPrompt.trim().split(/\n+/).at(-1) ?? '';
  return sentence.split(/\s+/).slice(0, maxTokens).join(' ');
}
