import { normalizeRecommendKind } from '../copy/cue-text';
import {
  DEFAULT_MUSIC_PHRASE_STYLE,
  normalizeMusicClimaxConfig,
  outdatesRecommendations,
  readStoredMusicPhrase,
} from '../copy/music-settings';
import type { Project } from '../model/project';
import type { MusicClimaxConfig } from '../model/recommendation';
import { captionPreset } from '../model/templates';
import { MAX_SELECTIONS } from '../timeline/manual-clips';
import { partsOf, resolveClockMode } from '../timeline/short-length';
import { clamp } from '../timeline/times';
import { isPlannedClip } from './cards/fill-in';
import type { Editable, EditorContext, EditorTab } from './core/context';
import type { CopyTargetId, EditorState, Recommending, Trimming } from './core/state';
import { EDITOR_TABS } from './markup';

/** The part of the record with which every editor begins: nothing is under way. */
export const idleState = () =>
  ({
    jumpedFromExportResult: false,
    closing: false,
    storesFillings: false,
    playbackScope: 'selection',
    stageMuted: false,
    bgmStagePlaying: false,
    customBgmList: [],
    bgmCategory: 'all',
    blurItemOpen: true,
    exporting: false,
    recoveryDismissed: false,
    analyzing: false,
    captionStatus: '',
    subtitleTranslating: false,
    subtitleStatus: '',
    hadPriorEdits: false,
  }) satisfies Partial<EditorState>;

/** The working copy. Cards that were made for another kind or another length of song part don't come along. */
export function openedProject(project: Editable, context: EditorContext): Editable {
  const p = structuredClone(project);
  const { id, layout } = captionPreset(p.style);
  const music = musicSettings(p, context);
  const kind = normalizeRecommendKind(context.recommendKind ?? p.recommendKind);
  if (outdatesRecommendations(p, kind, music)) {
    p.recommendKind = kind;
    delete p.recommendations;
    delete p.selectedRecommendations;
  }
  const isPlanned = isPlannedClip({ p, context });
  if (!isPlanned) Object.assign(p, { style: id, ratio: layout ? '9:16' : p.ratio });
  // Of earlier versions, only a planned clip can be a joined one: its clocks or its texts tell.
  const isJoined = isPlanned && (resolveClockMode(p) === 'between' || (p.segmentCopy?.length ?? 0) > 1);
  // Its parts are noted before a line is cut out, which would pass for one more border.
  p.joinedAt ??= isJoined
    ? partsOf(p)
        .slice(0, -1)
        .map(({ end }) => end)
    : [];
  return Object.assign(p, {
    musicTargetDuration: music.targetDuration,
    musicPreRoll: music.preRoll,
    musicPhraseStyle: music.phraseStyle,
    musicCustomPhrase: music.customPhrase,
  });
}

function musicSettings(p: Project, context: EditorContext): MusicClimaxConfig {
  const last = readStoredMusicPhrase();
  return normalizeMusicClimaxConfig({
    targetDuration: context.musicTargetDuration ?? p.musicTargetDuration,
    preRoll: context.musicPreRoll ?? p.musicPreRoll,
    phraseStyle: context.musicPhraseStyle ?? p.musicPhraseStyle ?? last.phraseStyle,
    customPhrase: context.musicCustomPhrase ?? p.musicCustomPhrase ?? last.customPhrase,
  });
}

export function openedTab({ kind }: Project, { initialTab }: EditorContext): EditorTab {
  if (EDITOR_TABS.some(({ id }) => id === initialTab) && initialTab) return initialTab;
  return kind === 'youtube' ? 'caption' : 'trim';
}

/** The cards and their settings as the working copy `p` has stored them. */
export function openedRecommending(p: Editable, { transcript }: EditorContext): Recommending {
  const cards = structuredClone(p.recommendations ?? []);
  const ticked = (p.selectedRecommendations ?? [])
    .filter(index => index >= 0 && (!cards.length || index < cards.length))
    .slice(0, 5);
  const selectedWaveRecs = ticked.length ? ticked : [0];
  const speech = transcript?.length ? transcript : p.sourceTranscript;
  return {
    waveRecKind: normalizeRecommendKind(p.recommendKind),
    waveMusicTarget: p.musicTargetDuration ?? 26,
    waveMusicPreRoll: p.musicPreRoll ?? 3,
    waveMusicPhraseStyle: p.musicPhraseStyle ?? DEFAULT_MUSIC_PHRASE_STYLE,
    waveMusicCustomPhrase: p.musicCustomPhrase ?? '',
    musicHintDismissed: false,
    waveRecCount: clamp(p.recommendCount || 3, 1, 5),
    waveRecommendations: cards,
    selectedWaveRecs,
    expandedWaveRecs: new Set(p.expandedRecommendations),
    waveRecStatus: '',
    editorTranscript: speech?.length ? speech : undefined,
    recTranscriptRequested: false,
    fullPeaksScanned: false,
    activeCopyTarget: openedCopyTarget(p, cards.length, selectedWaveRecs),
  };
}

function openedCopyTarget(p: Project, cards: number, ticked: number[]): CopyTargetId {
  if (cards > 1 && ticked.length > 1) return 'shared';
  // The parts of a short that was joined earlier have texts of their own.
  if ((p.segmentCopy?.length ?? 0) > 1) return p.segmentCopyMode === 'shared' ? 'shared' : 'seg:0';
  return cards > 1 ? `rec:${ticked[0] ?? 0}` : 'shared';
}

/** The collected ranges, each with an id, and the one that the project's own range is. */
export function openedRanges(p: Project): Pick<Trimming, 'manualSelections' | 'activeManualIndex'> {
  const manualSelections = (p.manualSelections ?? [])
    .slice(0, MAX_SELECTIONS)
    .map(range => ({ joinedAt: [], ...range, selectionId: range.selectionId || crypto.randomUUID() }));
  const isSame = (a: number, b: number) => Math.abs(a - b) <= 0.001;
  const byId = manualSelections.findIndex(({ selectionId }) => selectionId === p.manualSelectionId);
  const byTimes = manualSelections.findIndex(({ start, end }) => isSame(start, p.start) && isSame(end, p.end));
  return { manualSelections, activeManualIndex: byId < 0 ? byTimes : byId };
}
