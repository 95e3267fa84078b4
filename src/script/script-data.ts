import { cleanFileName } from '../bridge/file-names';
import { cutText } from '../shared/text';
import type { Paragraph } from './document/schema';

/** The key of the idea note, which belongs to no project. */
export const SCRATCH = 'scratch';
export const SCRATCH_TITLE = '나의 아이디어 노트';

export const MAX_TITLE_LENGTH = 80;
export const MAX_CAPTION_LENGTH = 120;
const MAX_NAME_LENGTH = 70;

export type ScriptStatus = 'editing' | 'saving' | 'saved' | 'error';

export interface ScriptStats {
  characters: number;
  blocks: number;
}

export type TemplateName = 'hook' | 'storyboard';

export const writingTemplates: Record<TemplateName, readonly Paragraph[]> = {
  hook: [
    ['h2', '첫 3초, 시선을 붙잡는 한마디'],
    ['text', '알고 보면 전혀 다른 이야기가 숨어 있어요.'],
    ['h2', '가장 중요한 순간'],
    ['text', '어떤 장면을 보여줄지 여기에 적어보세요.'],
    ['h2', '마지막에 남길 한 줄'],
    ['text', '짧지만 오래 기억되는 이야기.'],
  ],
  storyboard: [
    ['h2', '01 · 시작 장면'],
    ['text', '화면: 시선을 끄는 장면을 적어보세요.'],
    ['text', '내레이션: 첫 문장을 적어보세요.'],
    ['h2', '02 · 이야기 전개'],
    ['text', '화면: 핵심 장면과 전환을 적어보세요.'],
    ['text', '자막: 꼭 강조하고 싶은 문장을 적어보세요.'],
    ['h2', '03 · 마무리'],
    ['text', '화면: 여운을 남길 마지막 장면.'],
  ],
};

/** Counts a body that is given as one text for each block. White space is no character. */
export function scriptStats(lines: readonly string[]): ScriptStats {
  return { characters: lines.join('').replace(/\s/g, '').length, blocks: lines.length };
}

/** The script as a file. Only its title is marked, as a heading. */
export function markdownFile(title: string, content: string): { file: Blob; name: string } {
  return {
    file: new Blob([`# ${title}\n\n${content}\n`], { type: 'text/markdown;charset=utf-8' }),
    name: `${cutText(cleanFileName(title), MAX_NAME_LENGTH) || 'kovimbra-script'}.md`,
  };
}
