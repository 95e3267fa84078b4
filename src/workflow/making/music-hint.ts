import type { Project } from '../../model/project';
import type { MusicSignals } from '../../model/recommendation';
import type { WorkflowDraft } from '../../model/workflow';
import { detectMusicSignals } from '../../recommend/music-signals';

/** Hours of speech take a tenth of a second to judge. Every save copies the lines, so their texts are the key. */
let judged: { key: string; signals: MusicSignals } | undefined;

/** Whether the chosen source looks like a song. */
export function sourceMusicSignals(draft: WorkflowDraft, original: Project | undefined): MusicSignals {
  const title = original?.sourceYoutubeTitle || original?.title || draft.title;
  const transcript = original?.sourceTranscript?.length ? original.sourceTranscript : (original?.subtitleCues ?? []);
  const key = [title, ...transcript.map(({ text }) => text)].join('\n');
  if (judged?.key !== key)
    judged = { key, signals: detectMusicSignals({ title, tags: original?.sourceTags, transcript }) };
  return judged.signals;
}
