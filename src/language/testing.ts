import type { Project } from '../model/project';
import type { SubtitleCue } from '../model/transcript';

/** A short for tests: 60 s with these subtitles and no other text but its title. */
export function shortOf(subtitleCues: SubtitleCue[], more: Partial<Project> = {}): Project {
  return {
    id: 'short',
    kind: 'file',
    title: '제목',
    createdAt: 0,
    updatedAt: 0,
    start: 0,
    end: 60,
    caption: '',
    style: '',
    ratio: '9:16',
    fit: 'cover',
    autoSubtitles: true,
    subtitleCues,
    ...more,
  };
}
