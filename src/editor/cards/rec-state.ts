import { resolveMusicPhraseMeta } from '../../copy/music-settings';
import type { MusicSignals } from '../../model/recommendation';
import { detectMusicSignals, type Speech } from '../../recommend/waveform-recommendations';
import { overlapSeconds } from '../../timeline/times';
import type { EditorState } from '../core/state';
import { isEditedCard, showCards } from './card-list';
import { findCards, readWholeSource, takeCaptions } from './rec-search';
import { changeKind, tuneMusic } from './rec-tuning';

type Recommendations = Pick<
  EditorState,
  | 'sourceTitleHint'
  | 'currentMusicPhrase'
  | 'currentMusicSuggestion'
  | 'defaultRecIndex'
  | 'refreshRecommendations'
  | 'takeVideoCaptions'
  | 'keptRangeCues'
  | 'hasSavedTrimEdits'
  | 'syncProjectRecState'
  | 'showCards'
  | 'analysisCallbacks'
>;

/** The recommended segments of the source, and what is known of it to find them. */
export function recommendations(editor: EditorState): Recommendations {
  const { p } = editor;
  return {
    sourceTitleHint: () => p.sourceYoutubeTitle || p.title || '',
    currentMusicPhrase: () =>
      resolveMusicPhraseMeta({
        phraseStyle: editor.waveMusicPhraseStyle,
        customPhrase: editor.waveMusicCustomPhrase,
      }),
    currentMusicSuggestion(transcript = editor.editorTranscript ?? p.subtitleCues) {
      if (editor.waveRecKind === 'music' || editor.musicHintDismissed) return undefined;
      const signals = musicSignals(editor.sourceTitleHint(), p.sourceTags, transcript);
      return signals.isLikelyMusic ? signals : undefined;
    },
    defaultRecIndex(cards = editor.waveRecommendations) {
      const peak = editor.waveRecKind === 'music' ? cards.findIndex(card => card.isPeakClimax) : 0;
      return Math.max(0, peak);
    },
    refreshRecommendations: (count = editor.waveRecCount, kind = editor.waveRecKind) => findCards(editor, count, kind),
    takeVideoCaptions: captions => takeCaptions(editor, captions),
    keptRangeCues: () => keptRangeCues(editor),
    hasSavedTrimEdits: () => isShaped(editor),
    syncProjectRecState: () => storeCards(editor),
    showCards: () => showCards(editor),
    analysisCallbacks: {
      onRecommendationKindChange: kind => changeKind(editor, kind),
      onMusicTuningChange: tuning => tuneMusic(editor, tuning),
      onWaveformReady: () => void readWholeSource(editor),
    },
  };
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

function keptRangeCues({ p, duration, editorTranscript = [], activePlaybackCuts }: EditorState): Speech {
  const kept = activePlaybackCuts() ?? [{ start: p.start || 0, end: p.end || duration || 60 }];
  const speech: Speech = p.subtitleCues?.length ? p.subtitleCues : editorTranscript;
  return speech.filter(line => kept.some(segment => overlapSeconds(line, segment) >= 0.05));
}

/** Whether the creator has chosen what the clip is made of. A new project has the range from 0 to 10 s. */
function isShaped({ p, manualSelections, waveRecommendations }: EditorState): boolean {
  const isNewRange = Math.abs(p.start || 0) <= 0.05 && Math.abs((p.end || 10) - 10) <= 0.25;
  return (
    !isNewRange ||
    Boolean(p.cuts?.length || p.trimHistory?.past.length || manualSelections.length || p._subtitlesUserEdited) ||
    waveRecommendations.some(isEditedCard)
  );
}

function storeCards(editor: EditorState): void {
  const { p, waveRecommendations: cards } = editor;
  if (cards.length) p.recommendations = structuredClone(cards);
  p.selectedRecommendations = [...editor.selectedWaveRecs];
  p.expandedRecommendations = [...editor.expandedWaveRecs];
  p.recommendCount = editor.waveRecCount;
  p.recommendKind = editor.waveRecKind;
  p.musicTargetDuration = editor.waveMusicTarget;
  p.musicPreRoll = editor.waveMusicPreRoll;
  p.musicPhraseStyle = editor.waveMusicPhraseStyle;
  p.musicCustomPhrase = editor.waveMusicCustomPhrase;
}
