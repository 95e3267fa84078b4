import type { BatchClip, BatchSession } from '../model/batch-job';
import type { Project } from '../model/project';

/** A well-formed video id for a number. */
export const videoId = (number: number): string => `video${String(number).padStart(6, '0')}`;

export const project = (fields: Partial<Project>): Project => ({
  id: crypto.randomUUID(),
  kind: 'file',
  title: '원본',
  caption: '',
  style: 'kinetic',
  ratio: '9:16',
  fit: 'cover',
  start: 0,
  end: 10,
  createdAt: 1,
  updatedAt: 1,
  ...fields,
});

/** A job with one clip for each list of saved files. A clip's first file is its current one. */
export function job(id: string, files: string[][], fields: Partial<BatchSession> = {}): BatchSession {
  const clips = files.map((ids, index): BatchClip => {
    const [savedMedia, ...exportMediaHistory] = ids.map(id => ({ kind: 'export' as const, id, name: 'a.mp4' }));
    return {
      ...project({ headline: `${id}의 제목` }),
      id: `${id}-${index}`,
      status: 'done',
      savedMedia,
      exportMediaHistory,
    };
  });
  return {
    id,
    name: `${id}.mp4`,
    duration: 95,
    createdAt: 1,
    requestedLength: 30,
    requestedCount: clips.length,
    style: 'kinetic',
    subtitleLanguage: 'original',
    clips,
    transcript: [],
    transcriptComplete: false,
    aiLanguage: 'korean',
    method: 'manual',
    ...fields,
  };
}
