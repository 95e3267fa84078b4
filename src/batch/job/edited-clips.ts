import { type BatchClip, type BatchSession, productionUpdate } from '../../model/batch-job';
import type { Project } from '../../model/project';
import { editorRenderKey } from '../../model/render-key';
import { clipOf, editedClip, withClip, withoutOutput } from './job-clips';

// How an edit comes into a job: a clip whose video would show it has to be made again, and says so.

/** What an edit leaves on its clip and its job. */
export interface EditTexts {
  savedMessage: string;
  /** Goes before that for a clip that has a file on the device. */
  kept?: string;
  production: string;
  error: string;
  /** The opener doesn't hear of this edit. */
  quiet?: true;
}

const plain = {
  kept: '변경 전 완성 파일은 유지됩니다.',
  savedMessage: '수정본을 다시 만들어 저장해주세요.',
  production: '편집한 결과를 다시 만들어 저장해주세요.',
};

export const edits = {
  field: { ...plain, error: '수정 내용을 반영하려면 다시 만들어주세요.', quiet: true },
  editor: { ...plain, error: '편집 내용을 반영하려면 다시 만들어주세요.' },
  subtitles: { ...plain, error: '자막 표시 설정을 반영하려면 다시 만들어주세요.' },
  guide: {
    savedMessage: '수익창출 가이드 조정이 반영됐어요. [변경 반영 · 다시 생성]을 눌러 새 영상으로 만드세요.',
    production: '수익창출 가이드 조정을 새 영상에 반영해 주세요.',
    error: '수익창출 가이드 조정을 반영하려면 다시 생성해주세요.',
  },
  script: (sentences: number) => ({
    savedMessage: `해설 대본 ${sentences}문장을 자막에 넣었어요. [변경 반영 · 다시 생성]으로 영상에 적용하세요.`,
    production: '새 해설 대본을 영상에 반영해 주세요.',
    error: '해설 대본을 반영하려면 다시 생성해주세요.',
  }),
  commentary: {
    savedMessage: '자체해석·해설 문구를 추가했어요. [변경 반영 · 다시 생성]을 눌러 새 영상으로 만드세요.',
    production: '자체해석·해설 문구를 새 영상에 반영해 주세요.',
    error: '자체해석·해설 문구를 반영하려면 다시 생성해주세요.',
  },
  scale: (percent: number) => ({
    savedMessage: `영상 배율 ${percent}%가 설정됐어요. [변경 반영 · 다시 생성]을 눌러 반영하세요.`,
    production: '배율 변경을 새 영상에 반영해 주세요.',
    error: `영상 배율 ${percent}%를 반영하려면 다시 생성해주세요.`,
  }),
  music: {
    savedMessage: '무료 BGM 교체가 반영됐어요. [변경 반영 · 다시 생성]을 눌러 새 영상으로 만드세요.',
    production: '무료 BGM 교체를 새 영상에 반영해 주세요.',
    error: '무료 BGM 교체를 반영하려면 다시 생성해주세요.',
  },
  subtitleLanguage: {
    kept: '기존 저장 영상은 유지됩니다.',
    savedMessage: '자막을 반영하려면 다시 생성해 저장해주세요.',
    production: '선택한 자막 표시로 다시 생성해주세요.',
    error: '선택한 자막 표시로 다시 생성해주세요.',
  },
} satisfies Record<string, EditTexts | ((figure: number) => EditTexts)>;

/**
 * The job with a changed clip that has to be made again, as its video shows the change. The translation stays: its
 * fingerprint marks it as stale, and the lines that didn't change keep their corrections.
 */
export function withStaleClip(
  batch: BatchSession,
  clipId: string,
  change: (clip: BatchClip) => BatchClip,
  { savedMessage, kept = '', production, error }: EditTexts,
): BatchSession {
  const stale = (clip: BatchClip): BatchClip => {
    const waiting = withoutOutput(change(clip));
    const message = waiting.exportMediaHistory?.length ? `${kept} ${savedMessage}`.trim() : savedMessage;
    return { ...waiting, status: 'waiting', error, savedMessage: message };
  };
  return asEdited(productionUpdate(withClip(batch, clipId, stale), 'rendering', { error: production }));
}

const asEdited = (batch: BatchSession): BatchSession =>
  batch.production ? { ...batch, production: { ...batch.production, state: 'edited' } } : batch;

/** Whether the video of a clip would show what the editor has changed. */
export function rendersAnew(before: BatchClip, edited: Project): boolean {
  // Collecting a range takes the marks of the silence trim off the clip, and leaves its cuts: the video is the same.
  const { autoSilence = before.autoSilence, silenceAnalysis = before.silenceAnalysis } = edited;
  return editorRenderKey({ ...edited, autoSilence, silenceAnalysis }) !== editorRenderKey(before);
}

/** The job with a clip as the editor has it by now. */
export function withEditedClip(batch: BatchSession, clipId: string, project: Project): BatchSession {
  const edit = (clip: BatchClip) => editedClip(clip, project);
  const isStale = rendersAnew(clipOf(batch, clipId), project);
  const job = isStale ? withStaleClip(batch, clipId, edit, edits.editor) : withClip(batch, clipId, edit);
  return withoutDraft(job);
}

export function withoutDraft({ draft, ...batch }: BatchSession): BatchSession {
  return batch;
}
