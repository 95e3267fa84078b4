/*
 * Turns a press on a clip's card into a patch and a notice: the patch goes through
 * `resetClipOutput`, and the notice is shown as a toast. Recommended texts take a longer way, from
 * the spoken words through the phone's model or a rule. Because that can take minutes, the clip is
 * looked up again before the text is put in, and the text is dropped if the clip has moved on. The
 * other changes are worked out at once.
 */
import { isNative } from '../../bridge/plugins';
import { buildReinterpretationNote } from '../../copy/commentary';
import { buildRecommendationHeadline } from '../../copy/headline';
import { videoScale } from '../../editor/core/stage-data';
import { canShowSubtitles } from '../../language/display-texts';
import type { BatchClip } from '../../model/batch-job';
import type { SegmentCopyEntry } from '../../model/segment-copy';
import { type RightsChange, rightsCheck } from '../../rights/apply-rights';
import { CodedError } from '../../shared/coded-error';
import { tellingTitle } from '../../shared/device-names';
import { overlapSeconds } from '../../timeline/times';
import { findClip, isClosed, jobOf, locked, type PanelState, sourceMetaOf } from '../core/state';
import { type EditTexts, edits } from '../job/edited-clips';
import { withSegmentCopy } from '../job/job-clips';
import { resetClipOutput } from './reset';

// The quick changes of a card: recommended texts, and the buttons of its rights panel.

const phoneWriters = () => import('../../planning/ondevice/ondevice-headline');

/** What a text is written from: the words of the clip, or of one of its segments. */
function materialOf(state: PanelState, clip: BatchClip, segment?: SegmentCopyEntry) {
  const pool = clip.subtitleCues?.length ? clip.subtitleCues : jobOf(state).transcript;
  // A line that barely reaches into a segment belongs to its neighbour. One that overlaps a
  // segment by 0.02 s is left out there, though the same overlap is enough for a whole clip.
  const cues = pool.filter(cue => (segment ? overlapSeconds(cue, segment) >= 0.05 : overlapSeconds(cue, clip) > 0));
  const spoken = cues.map(({ text }) => text).join(' ');
  const { outputLanguage = 'original' } = clip;
  return {
    cues,
    sourceText: spoken.trim() || clip.transcript || clip.caption || '',
    language: outputLanguage === 'original' ? 'ko' : outputLanguage,
  };
}

/** How the clip or the segment keeps each of the two texts, and what the creator is told of a new one. */
const kinds = {
  headline: {
    field: 'headline',
    cycle: '_headlineCycle',
    write: writeHeadline,
    marks: { _headlineRecommended: true },
    wasRecommended: '_headlineRecommended',
    empty: '대사에서 추천 제목을 찾지 못했어요.',
    first: '상단 제목을 추천했어요.',
    again: '상단 제목을 새 제목으로 재추천했어요.',
  },
  note: {
    field: 'reinterpretationNote',
    cycle: '_reinterpCycle',
    write: writeNote,
    marks: { _reinterpRecommended: true, showReinterpretation: true, reinterpretationEdited: true },
    wasRecommended: '_reinterpRecommended',
    empty: '대사에서 추천문구를 찾지 못했어요.',
    first: '하단 해설을 추천문구로 바꿨어요.',
    again: '하단 해설을 새 문구로 재추천했어요.',
  },
} as const;

interface TextRequest {
  clip: BatchClip;
  /**
   * Absent when the text belongs to the clip as a whole.
   */
  segment?: SegmentCopyEntry;
  /** The text that the new one is to differ from. */
  previous: string;
  /**
   * 0 for a first recommendation and one higher with each repeat; it is stored beside the text so
   * that the next request can go on from it.
   */
  cycleIndex: number;
}

async function writeHeadline(state: PanelState, { clip, segment, previous, cycleIndex }: TextRequest): Promise<string> {
  const { cues, sourceText, language } = materialOf(state, clip, segment);
  const options = { cues, previousHeadline: previous, cycleIndex };
  const sourceTitle = tellingTitle(clip.title);
  // Outside the native app a rule writes the title at once; the phone's writers are loaded only
  // when they are needed.
  if (!isNative()) return buildRecommendationHeadline(sourceText, sourceTitle, options);
  // A segment without a title of its own falls back to the source's title, not to the title of the
  // clip.
  const currentHeadline = (segment ?? clip).headline || sourceTitle;
  const request = { ...options, currentHeadline, sourceTitle, sourceText };
  return (await phoneWriters()).recommendHeadlineWithOnDevice(request, language, { signal: state.closing });
}

async function writeNote(state: PanelState, request: TextRequest): Promise<string> {
  if (!isNative()) return noteByRule(state, request);
  const { language, ...material } = noteMaterial(state, request);
  return (await phoneWriters()).recommendCommentaryWithOnDevice(material, language, { signal: state.closing });
}

/**
 * The rule takes no language, so that is separated from the rest of the material.
 */
function noteByRule(state: PanelState, request: TextRequest, title?: string): string {
  const { sourceText, language, ...material } = noteMaterial(state, request);
  return buildReinterpretationNote({ ...material, transcript: sourceText, title });
}

function noteMaterial(state: PanelState, { clip, segment, previous, cycleIndex }: TextRequest) {
  // Unlike the title's request, this tries the clip's title before that of the source.
  const headline = segment?.headline || clip.headline || tellingTitle(clip.title);
  return { ...materialOf(state, clip, segment), headline, previousNote: previous, cycleIndex };
}

/**
 * The clip as it is once a text has been written for it, which can take minutes. It answers nothing when the text comes
 * too late: the clip is at work or gone, or what `read` reads of it is no longer `before`.
 */
function stillWaiting(
  state: PanelState,
  clipId: string,
  read: (clip: BatchClip) => string | undefined,
  before: string | undefined,
): BatchClip | undefined {
  // With the panel closed there is nobody to tell, so the text is dropped without a toast.
  if (isClosed(state)) return undefined;
  const clip = findClip(state, clipId);
  // A borrowed clip is open in the editor, whose copy would not know of the new text.
  if (clip && !locked(state) && state.borrowedId !== clipId && read(clip) === before) return clip;
  state.host.toast('그사이 작업이 바뀌어 추천 문구를 넣지 않았어요. 다시 눌러주세요.');
  return undefined;
}

/** Recommends a title or a commentary. `chip` reads "{clip id}:{shared, or a segment}:{headline or note}:{rec or rerec}". */
export async function recommendCopy(state: PanelState, chip: string): Promise<void> {
  const [clipId = '', scope, name, mode] = chip.split(':');
  const clip = findClip(state, clipId);
  if (!clip) return;
  const kind = name === 'headline' ? kinds.headline : kinds.note;
  // A scope that is not a number becomes NaN and finds no segment, so the text is kept by the clip
  // itself. With "2" it goes to the third segment.
  const segmentOf = ({ segmentCopy }: BatchClip) => segmentCopy?.[Number(scope)];
  const holderOf = (owner: BatchClip) => segmentOf(owner) ?? owner;

  const holder = holderOf(clip);
  // Kept untrimmed, since it is later compared with the stored text exactly.
  const before = holder[kind.field];
  const isAgain = mode === 'rerec' || holder[kind.wasRecommended];
  // On a fresh clip the first press gives 0. The next one finds the mark of a recommendation and
  // gives 1, even if the chip does not ask for a repeat.
  const cycleIndex = (holder[kind.cycle] ?? 0) + (isAgain ? 1 : 0);
  // A first recommendation has nothing to differ from, even when the creator has typed a text.
  const previous = isAgain ? (before?.trim() ?? '') : '';
  const text = await kind.write(state, { clip, segment: segmentOf(clip), previous, cycleIndex });
  if (!text) throw new CodedError(kind.empty, 'speech');

  if (!stillWaiting(state, clipId, owner => holderOf(owner)[kind.field], before)) return;
  const patch = { ...kind.marks, [kind.field]: text, [kind.cycle]: cycleIndex };
  // Works on the clip as it is when the change is made, so other fields that changed during the
  // writing are kept.
  const withText = (owner: BatchClip) =>
    segmentOf(owner) ? withSegmentCopy(owner, Number(scope), patch) : { ...owner, ...patch };
  await resetClipOutput(state, clipId, withText, edits.field);
  state.host.toast(mode === 'rerec' ? kind.again : kind.first);
}

/** Puts a change into the clip and says so. One that changes nothing leaves the finished file alone. */
async function takeChange(
  state: PanelState,
  { id }: BatchClip,
  { patch, notice }: RightsChange,
  texts: EditTexts,
): Promise<void> {
  // Only the id of the given clip is used; the patch is laid over the clip as the job holds it
  // then.
  if (Object.keys(patch).length) await resetClipOutput(state, id, clip => ({ ...clip, ...patch }), texts);
  state.host.toast(notice);
}

export function adjustToGuide(state: PanelState, clip: BatchClip): Promise<void> {
  const { patch, notice } = rightsCheck.adjustToGuide(clip, sourceMetaOf(state));
  // With an empty patch this is false and spreads to nothing, so the patch stays empty and the
  // finished file is kept.
  const edited = Object.keys(patch).length > 0 && { reinterpretationEdited: true };
  return takeChange(state, clip, { patch: { ...patch, ...edited }, notice }, edits.guide);
}

export function addScript(state: PanelState, clip: BatchClip): Promise<void> {
  const { patch, sentences } = rightsCheck.addScript(clip, sourceMetaOf(state));
  const notice = `해설 대본 ${sentences}문장을 시간표 자막에 넣었어요! [자체 더빙·해설 추가]로 AI 음성도 입힐 수 있어요.`;
  return takeChange(state, clip, { patch, notice }, edits.script(sentences));
}

/** Writes another commentary with every call: by the phone's model, else by rule. */
export async function addCommentary(state: PanelState, clip: BatchClip): Promise<void> {
  const before = clip.reinterpretationNote;
  const cycleIndex = (clip._reinterpCycle ?? 0) + 1;
  const request = { clip, previous: before?.trim() ?? '', cycleIndex };
  // A failure of the phone's model counts as no text, and the rule takes over below. If the panel
  // was closed meanwhile, the next check ends the call.
  const written = isNative() ? await writeNote(state, request).catch(() => '') : '';
  const current = stillWaiting(state, clip.id, ({ reinterpretationNote }) => reinterpretationNote, before);
  if (!current) return;
  const note =
    written ||
    noteByRule(state, request, tellingTitle(jobOf(state).name || clip.title)) ||
    '핵심 포인트 요약 · 자체 편집 해설 버전';
  // Worked out from the clip as it is after the wait, not from the one that was passed in.
  const { patch, notice } = rightsCheck.addCommentary(current, sourceMetaOf(state), note);
  // The stored cycle keeps the patch from being empty, so this change always resets the output.
  await takeChange(state, current, { patch: { ...patch, _reinterpCycle: cycleIndex }, notice }, edits.commentary);
}

export function scaleVideo(state: PanelState, clip: BatchClip, value: string): Promise<void> {
  const scale = videoScale({ videoScale: Number(value) });
  // Rounding removes the remainder of floating-point arithmetic: 100 times 1.1 is slightly more
  // than 110.
  const percent = Math.round(100 * scale);
  const notice = `영상 배율을 ${percent}%로 조정했어요. [변경 반영 · 다시 생성]을 눌러 반영하세요.`;
  return takeChange(state, clip, { patch: { videoScale: scale }, notice }, edits.scale(percent));
}

export function replaceMusic(state: PanelState, clip: BatchClip): Promise<void> {
  return takeChange(state, clip, rightsCheck.replaceMusic(clip), edits.music);
}

export function toggleSubtitles(state: PanelState, clip: BatchClip): Promise<void> {
  // What is visible now decides the direction: subtitles that can be seen are hidden, otherwise
  // they are switched on.
  const hideSubtitles = !canShowSubtitles(clip);
  const areLinesOff = !hideSubtitles && canShowSubtitles({ ...clip, hideSubtitles });
  const notice = hideSubtitles
    ? '자막을 안 보이게 설정했어요. [변경 반영 · 다시 생성]을 눌러 반영하세요.'
    : '자막을 다시 표시하도록 설정했어요.';
  return takeChange(
    state,
    clip,
    { patch: { hideSubtitles, ...(areLinesOff && { autoSubtitles: true }) }, notice },
    edits.subtitles,
  );
}
