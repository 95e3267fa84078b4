import type { VideoCaptions } from '../../bridge/plugins';
import type { Recommendation, RecommendKind } from '../../model/recommendation';
import type { RangeCallbacks, RecommendationCallbacks } from '../../trimmer/audio-trimmer';
import type { EditorState } from '../core/state';
import { showCards } from './card-list';
import { findCards, readWholeSource, takeCaptions } from './card-search';
import { changeKind, tuneMusic } from './music-tuning';
import { linesOfSource } from './source-lines';

declare module '../core/state' {
  interface EditorCalls extends Recommendations {}
}

interface Recommendations {
  /** Looks for cards anew and answers the cards as they are then. Never changes the clip. */
  refreshRecommendations(count?: number, kind?: RecommendKind): Recommendation[];
  takeVideoCaptions(captions: VideoCaptions): void;
  /** Writes the state of the cards into `p`. */
  syncProjectRecState(): void;
  /** Shows the cards as they are now in the trimmer. */
  showCards(): void;
  /** What the trimmer calls when its waveform is there, or when the creator wants other cards. */
  readonly analysisCallbacks: Required<
    Pick<RangeCallbacks, 'onWaveformReady'> &
      Pick<RecommendationCallbacks, 'onRecommendationKindChange' | 'onMusicTuningChange'>
  >;
}

/** The recommended segments of the source. */
export function recommendations(editor: EditorState): Recommendations {
  return {
    refreshRecommendations: (count = editor.waveRecCount, kind = editor.waveRecKind) => findCards(editor, count, kind),
    takeVideoCaptions: captions => takeCaptions(editor, captions),
    syncProjectRecState: () => storeCards(editor),
    showCards() {
      const { trimmer } = editor;
      trimmer?.batch(() => {
        // Those that the creator hasn't edited show what is said in the source.
        trimmer.setCues(linesOfSource(editor));
        showCards(editor);
      });
    },
    analysisCallbacks: {
      onRecommendationKindChange: kind => changeKind(editor, kind),
      onMusicTuningChange: tuning => tuneMusic(editor, tuning),
      onWaveformReady: () => void readWholeSource(editor),
    },
  };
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
