/*
 * Checks the rights of the short that draft and original would make together, and carries out the
 * buttons of that check. Panel and buttons both start from plannedShort and sourceOf, so a button
 * changes the same short that the panel judges. A button's work is an Adjustment, which answers a
 * patch and a notice; `apply` shares the patch out between draft and original and then shows the
 * notice. The script and commentary counters stay in the draft, so that repeated presses can go on
 * from the last one.
 */
import { buildReinterpretationNote } from '../../copy/commentary';
import type { Project } from '../../model/project';
import { type RightsChange, rightsCheck } from '../../rights/apply-rights';
import type { SourceMeta } from '../../rights/source-meta';
import { keptFold } from '../../shared/folds';
import { html, type Markup } from '../../shared/html';
import { playedLines } from '../../timeline/kept-time';
import { clamp } from '../../timeline/times';
import { workflowDraft } from '../core/draft';
import { knownTitle } from '../core/draft-data';
import { changeWithOriginal, workflowProject } from '../core/original';
import type { DraftPatch } from '../core/shared-fields';
import type { WorkflowHost } from '../core/workflow-host';

// The rights check of the short that step 4 is about to make, and what its buttons do to draft and original.

/** The short as the editor would open it. Its id tells that there is an original. */
function plannedShort(original: Project | undefined): Partial<Project> {
  const draft = workflowDraft();
  // Note and switch come from one side together: from the original if there is one, even if it has
  // neither, else from the draft. Mixing them could show a note with the other side's switch.
  const { reinterpretationNote, showReinterpretation } = original ?? draft;
  // With || an empty headline or caption in the draft gives way to the original's, and a scale of
  // 0 ends up as 1. The music uses ??, so only null or undefined in the draft gives way.
  return {
    ...original,
    headline: draft.headline || original?.headline || '',
    caption: draft.caption || original?.caption || '',
    reinterpretationNote,
    showReinterpretation,
    bgm: draft.bgm ?? original?.bgm,
    videoScale: draft.videoScale || original?.videoScale || 1,
    _scriptCycle: draft._scriptCycle,
  };
}

function sourceOf(host: WorkflowHost, original: Project | undefined): SourceMeta {
  const { id } = workflowDraft();
  const title = knownTitle(workflowDraft()) || original?.title || '';
  // Asks the library only if it is loaded already, as painting the panel shouldn't wait for it.
  // Otherwise the source is just id and title, without a description.
  return host.neighbours.ifLoaded('library')?.describeSource(id, title) ?? { id, title };
}

export function rightsPanel(host: WorkflowHost): Markup {
  const original = workflowProject(host);
  const short = plannedShort(original);
  // The action names are those that rightsRows listens for, so a name has to change in both
  // places.
  return rightsCheck.panel(short, sourceOf(host, original), {
    compact: true,
    foldAttr: keptFold('making-rights'),
    adjustAttr: html`data-action="workflow-monetize-adjust"`,
    scriptAttr: html`data-action="workflow-monetize-script"`,
    reinterpAttr: html`data-action="workflow-monetize-reinterp"`,
    bgmAttr: html`data-action="workflow-monetize-bgm"`,
    dubbingAttr: html`data-action="workflow-monetize-dubbing"`,
    scaleAttrPrefix: html`data-workflow-scale`,
    currentScale: short.videoScale,
  });
}

/**
 * Answers what should change and stores nothing itself. `apply` calls it with a short built from
 * the original that changeWithOriginal hands over.
 */
type Adjustment = (short: Partial<Project>, source: SourceMeta) => RightsChange;

/** The fields of a patch that the draft has too. The two counters are the draft's alone. */
const DRAFT_FIELDS = [
  'headline',
  'caption',
  'reinterpretationNote',
  'showReinterpretation',
  'bgm',
  'videoScale',
  '_scriptCycle',
  '_reinterpCycle',
] as const;

async function apply(host: WorkflowHost, adjust: Adjustment): Promise<void> {
  const { notice } = await changeWithOriginal(host, original => {
    const { patch, notice } = adjust(plannedShort(original), sourceOf(host, original));
    // The counters are taken out so that they don't get into the original. If nothing else is
    // left, the original isn't touched.
    const { _scriptCycle, _reinterpCycle, ...changed } = patch;
    // Goes by the presence of a field and not by its value, so an emptied text or a false reaches
    // the draft too.
    const draft: DraftPatch = Object.fromEntries(
      DRAFT_FIELDS.filter(field => field in patch).map(field => [field, patch[field]]),
    );
    if (!original || !Object.keys(changed).length) return { draft, notice };
    // No recommendation takes the place of a headline that the creator asked for.
    const asked = changed.headline && changed.headline !== original.headline && { _globalHeadlineEdited: true };
    return { draft, original: { ...original, ...changed, ...asked }, notice };
  });
  host.toast(notice);
}

/** Writes another line of commentary with every press. */
const nextCommentary: Adjustment = (short, source) => {
  // The first press gives 1. The number goes back into the draft with the patch, so the next press
  // gives 2.
  const cycleIndex = (workflowDraft()._reinterpCycle ?? 0) + 1;
  // Lines of earlier commentary are left out, so that a new one builds on what the video says and
  // not on its predecessors.
  const cues = playedLines(short).filter(cue => cue.source !== 'commentary');
  const said = cues.map(({ text }) => text).join(' ');
  // The transcript falls back from the spoken lines to the source's description and then to the
  // caption. Lines of nothing but blanks count as unspoken because of the trim.
  const line = buildReinterpretationNote({
    cues,
    transcript: said.trim() || source.description || short.caption,
    headline: short.headline || source.title,
    title: source.title,
    previousNote: short.reinterpretationNote?.trim(),
    cycleIndex,
  });
  const { patch, notice } = rightsCheck.addCommentary(short, source, line || '핵심 포인트 요약 · 자체 편집 해설 버전');
  // The short's own headline comes first, so that one in the answered patch replaces it. The
  // counter comes last and can't be replaced.
  return { patch: { headline: short.headline, ...patch, _reinterpCycle: cycleIndex }, notice };
};

/** Without an original there is no timetable into which the script's lines could go. */
const script: Adjustment = (short, source) => {
  const { patch, notice } = rightsCheck.addScript(short, source);
  const kept = '해설 대본의 제목·자막 문구·하단 해설을 넣었어요. 원본을 연결하면 시간표 자막도 넣을 수 있어요.';
  return { patch, notice: short.id ? notice : kept };
};

export const adjustToGuide = (host: WorkflowHost) => apply(host, rightsCheck.adjustToGuide);
export const addScript = (host: WorkflowHost) => apply(host, script);
export const addCommentary = (host: WorkflowHost) => apply(host, nextCommentary);
export const replaceMusic = (host: WorkflowHost) => apply(host, rightsCheck.replaceMusic);

export function setScale(host: WorkflowHost, value: string): Promise<void> {
  // Rounds to whole percents, so that the stored scale and the notice agree: '1.256' becomes 126
  // and is stored as 1.26. '9' is held at 250, '0.1' at 50, and 0 or unreadable text counts as 1,
  // which is 100.
  const percent = Math.round(100 * clamp(Number(value) || 1, 0.5, 2.5));
  return apply(host, () => ({ patch: { videoScale: percent / 100 }, notice: `영상 배율을 ${percent}%로 설정했어요.` }));
}
