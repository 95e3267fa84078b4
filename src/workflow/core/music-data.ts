import { normalizeMusicClimaxConfig, readStoredMusicPhrase, resolveMusicPhraseMeta } from '../../copy/music-settings';
import type { Project } from '../../model/project';
import type { MusicClimaxConfig, RecommendKind, StoredMusicSettings } from '../../model/recommendation';
import type { WorkflowDraft } from '../../model/workflow';

// What the recommendations look for: talk, or the best part of a song.

export const activeKind = (draft: WorkflowDraft, original: Project | undefined): RecommendKind =>
  draft.recommendKind ?? original?.recommendKind ?? 'talk';

/** Each setting as the draft has it, else as the original has; the phrase, else, as it was chosen last. */
export function activeMusicConfig(draft: WorkflowDraft, original: Project | undefined): MusicClimaxConfig {
  const last = readStoredMusicPhrase();
  return normalizeMusicClimaxConfig({
    targetDuration: draft.musicTargetDuration ?? original?.musicTargetDuration,
    preRoll: draft.musicPreRoll ?? original?.musicPreRoll,
    phraseStyle: draft.musicPhraseStyle ?? original?.musicPhraseStyle ?? last.phraseStyle,
    customPhrase: draft.musicCustomPhrase ?? original?.musicCustomPhrase ?? last.customPhrase,
  });
}

export const phraseFields = ({ phraseStyle, customPhrase }: MusicClimaxConfig) =>
  ({ musicPhraseStyle: phraseStyle, musicCustomPhrase: customPhrase }) satisfies StoredMusicSettings;

export const musicFields = (music: MusicClimaxConfig): Required<StoredMusicSettings> => ({
  musicTargetDuration: music.targetDuration,
  musicPreRoll: music.preRoll,
  ...phraseFields(music),
});

export const phraseLabel = (music: MusicClimaxConfig) => resolveMusicPhraseMeta(music).shortLabel;

export const preRollLabel = ({ preRoll }: MusicClimaxConfig) => (preRoll ? `${preRoll}초` : '0초(바로 후렴)');

/** The project without the cards that were made for other settings. */
export function withoutRecommendations({ recommendations, selectedRecommendations, ...project }: Project): Project {
  return project;
}
