/*
 * Gives an editor its methods for finding, showing and storing cards; all but the storing is
 * handed on to other modules.
 */
import type { EditorState } from '../core/state';
import { showCards } from './card-list';
import { findCards, readWholeSource, takeCaptions } from './rec-search';
import { changeKind, tuneMusic } from './rec-tuning';

type Recommendations = Pick<
  EditorState,
  'refreshRecommendations' | 'takeVideoCaptions' | 'syncProjectRecState' | 'showCards' | 'analysisCallbacks'
>;

/** The recommended segments of the source. */
export function recommendations(editor: EditorState): Recommendations {
  return {
    // The defaults are read at each call, so a caller that has just set `waveRecKind` can search
    // without arguments.
    refreshRecommendations: (count = editor.waveRecCount, kind = editor.waveRecKind) => findCards(editor, count, kind),
    takeVideoCaptions: captions => takeCaptions(editor, captions),
    syncProjectRecState: () => storeCards(editor),
    showCards: () => showCards(editor),
    analysisCallbacks: {
      onRecommendationKindChange: kind => changeKind(editor, kind),
      onMusicTuningChange: tuning => tuneMusic(editor, tuning),
      onWaveformReady: () => void readWholeSource(editor),
    },
  };
}

/**
 * `fillIn` runs this before it compares the project with the last saved text; otherwise session
 * state not yet copied would be missing from that comparison.
 */
function storeCards(editor: EditorState): void {
  const { p, waveRecommendations: cards } = editor;
  // An empty list leaves the cards stored earlier in place. The deep copy keeps later changes to a
  // card, such as a new headline, out of the project until the next call.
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
