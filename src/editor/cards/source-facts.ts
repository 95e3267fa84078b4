import { type MusicPhraseMeta, resolveMusicPhraseMeta } from '../../copy/music-settings';
import type { MusicSignals } from '../../model/recommendation';
import { detectMusicSignals, type Speech } from '../../recommend/waveform-recommendations';
import { tellingTitle } from '../../shared/device-names';
import type { EditorState } from '../core/state';

// What is known of the source before its cards are looked for.

/** The title of the source video, else the project's; empty where that is only the name of a file. */
export const sourceTitleHint = ({ p }: EditorState): string => p.sourceYoutubeTitle || tellingTitle(p.title);

/** What the best part of a song is called. */
export const currentMusicPhrase = (editor: EditorState): MusicPhraseMeta =>
  resolveMusicPhraseMeta({ phraseStyle: editor.waveMusicPhraseStyle, customPhrase: editor.waveMusicCustomPhrase });

/** Why the source seems to be a song; undefined when it doesn't, is treated as one, or the hint was dismissed. */
export function currentMusicSuggestion(editor: EditorState): MusicSignals | undefined {
  const { p, waveRecKind, musicHintDismissed, editorTranscript = p.subtitleCues } = editor;
  if (waveRecKind === 'music' || musicHintDismissed) return undefined;
  const signals = musicSignals(sourceTitleHint(editor), p.sourceTags, editorTranscript);
  return signals.isLikelyMusic ? signals : undefined;
}

const judgements = new WeakMap<Speech, { source: string; signals: MusicSignals }>();

/**
 * Judges whether a source is a song, once per transcript: every paint of the trimmer asks, and a long one takes a
 * while.
 */
function musicSignals(title: string, tags: string[] = [], transcript: Speech = []): MusicSignals {
  const source = JSON.stringify([title, tags]);
  const known = judgements.get(transcript);
  if (known?.source === source) return known.signals;
  const signals = detectMusicSignals({ title, tags, transcript });
  judgements.set(transcript, { source, signals });
  return signals;
}
