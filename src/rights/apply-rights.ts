import { normalizeBgm } from '../audio/music/bgm-data';
import { buildReinterpretationNote } from '../copy/commentary';
import { hasTimedSubtitles } from '../language/display-texts';
import type { Project } from '../model/project';
import type { SubtitleCue } from '../model/transcript';
import { tellingTitle } from '../shared/device-names';
import type { Markup } from '../shared/html';
import { keptSegments, playedLines } from '../timeline/kept-time';
import { overlapSeconds } from '../timeline/times';
import { generateCommentaryScript } from './commentary-script';
import { assessCreationCopyrightAndMonetization } from './creation-check';
import {
  buildFreeBgmAudioAdjustment,
  buildMonetizationGuideAdjustment,
  shortTitle,
  subtitleStep,
} from './creation-guide';
import { creationCopyrightPanelMarkup, type RightsPanelOptions } from './creation-panel';
import type { SourceMeta } from './source-meta';

/** What a button of the panel changes. An empty patch means that there is nothing to change, and the notice says so. */
export interface RightsChange {
  patch: Partial<Project>;
  notice: string;
}

/**
 * The rights panel, and one function for each of its buttons. The screen that shows the panel puts the patch into its
 * project, saves, and shows the notice.
 */
export const rightsCheck = { panel, adjustToGuide, addScript, addCommentary, replaceMusic };

/** The short with the lines that it plays only. */
function asPlayed(project: Partial<Project>): Partial<Project> {
  if (!project.subtitleCues) return project;
  const subtitleCues = playedLines(project);
  // A caption doesn't show while lines are on, also where the short plays none of them.
  const isBare = hasTimedSubtitles(project) && !subtitleCues.length;
  return { ...project, subtitleCues, ...(isBare && { caption: '' }) };
}

/**
 * The patch with its caption as a line where the short has lines and plays none of them. Those stay on, for the other
 * parts of the source.
 */
function amongLines(project: Partial<Project>, patch: Partial<Project>): Partial<Project> {
  const { caption, ...rest } = patch;
  const { subtitleCues = [] } = project;
  if (!caption || !hasTimedSubtitles(project)) return patch;
  const parts = keptSegments({ start: 0, end: 0, ...project, ...patch });
  const lines = parts.map(
    (part): SubtitleCue => ({
      ...part,
      text: caption,
      timing: 'manual-srt',
      source: 'commentary',
    }),
  );
  return {
    ...rest,
    subtitleCues: [...subtitleCues, ...lines].sort((a, b) => a.start - b.start),
    _subtitlesUserEdited: true,
  };
}

/** Checks the short and answers the panel that says how it stands. */
function panel(project: Partial<Project>, source: SourceMeta, options: RightsPanelOptions): Markup {
  return creationCopyrightPanelMarkup(assessCreationCopyrightAndMonetization(asPlayed(project), source), options);
}

/** Makes the changes that the guide asks for. A commentary that the creator has seen isn't written anew behind their back. */
function adjustToGuide(project: Partial<Project>, source: SourceMeta): RightsChange {
  const customReinterpretationNote = commentaryOf(project, source);
  const { patch, summary } = buildMonetizationGuideAdjustment(asPlayed(project), source, {
    customReinterpretationNote,
  });
  return { patch: amongLines(project, patch), notice: summary };
}

/** Puts a commentary script before the dialogue, in another wording with every call. */
function addScript(project: Partial<Project>, source: SourceMeta): RightsChange & { sentences: number } {
  const { start = 0, end = Number.POSITIVE_INFINITY, subtitleCues = [], _scriptCycle: cycleIndex = 0 } = project;
  const isInClip = (cue: SubtitleCue) => overlapSeconds(cue, { start, end }) > 0;
  const clip = { ...project, subtitleCues: subtitleCues.filter(isInClip) };
  const script = generateCommentaryScript(clip, source, { cycleIndex });
  // The range may grow again: lines beside it are kept for that.
  const others = subtitleCues.filter(cue => !isInClip(cue) && cue.source !== 'commentary');
  const { headline, caption, cues } = script;
  const reinterpretationNote = commentaryOf(clip, source);
  return {
    patch: {
      headline,
      caption,
      reinterpretationNote,
      // Where no rule found anything to say, it may still come later.
      reinterpretationEdited: reinterpretationNote !== '',
      showReinterpretation: true,
      subtitleCues: [...cues, ...others].sort((a, b) => a.start - b.start),
      _subtitlesUserEdited: true,
      autoSubtitles: true,
      hideSubtitles: false,
      _scriptCycle: cycleIndex + 1,
    },
    sentences: cues.length,
    notice: `해설 대본 ${cues.length}문장을 시간표 자막에 넣었어요! (${script.reinterpretationNote})`,
  };
}

/** The line below the video as it is, else one written by rule. */
function commentaryOf(project: Partial<Project>, source: SourceMeta): string {
  const { reinterpretationNote = '', caption = '', title, headline, recommendKind: kind } = project;
  const cues = playedLines(project).filter(cue => cue.source !== 'commentary');
  return (
    reinterpretationNote.trim() ||
    buildReinterpretationNote({
      cues,
      transcript: cues.map(({ text }) => text).join(' ') || caption,
      headline: headline || tellingTitle(title),
      title: tellingTitle(source.title || title),
      kind,
    })
  );
}

/** Shows `note` as the commentary. */
function addCommentary(project: Partial<Project>, source: SourceMeta, note: string): RightsChange {
  return {
    patch: {
      ...(!project.headline?.trim() && { headline: shortTitle(source.title || project.title) }),
      ...amongLines(project, subtitleStep(asPlayed(project), note)?.patch ?? {}),
      reinterpretationNote: note,
      reinterpretationEdited: true,
      showReinterpretation: true,
    },
    notice: `자체해석·해설 추가됨: "${note}"`,
  };
}

function replaceMusic(project: Partial<Project>): RightsChange {
  const { patch, summary } = buildFreeBgmAudioAdjustment(project);
  return { patch: patch.bgm ? { bgm: normalizeBgm(patch.bgm) } : {}, notice: summary };
}
