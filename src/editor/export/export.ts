/*
 * Turns the open project into a file by playing and recording the stage, and decides what the main
 * button makes. An export passes its refusals, translates the texts, passes the refusals again and
 * then begins a run, whose abort controller is kept in the editor's exportRun. Waiting steps
 * inside the run race against its signal, and what it took is given back by handlers on that
 * signal. Success, failure and cancelling all go through endRun, and the result sheet opens only
 * after it.
 */
import { recordingSound } from '../../audio/music-and-voice';
import { needsSubtitleTranslation } from '../../language/subtitle-language';
import type { EditorOutput } from '../../model/editor-output';
import type { Project } from '../../model/project';
import type { KeptSegment } from '../../model/ranges';
import { canRecord } from '../../render/recording/file-recorder';
import { type Take, takePosition } from '../../render/recording/recording';
import { hasUnreadableSound } from '../../render/recording/source-check';
import { seekPlayer } from '../../render/recording/source-player';
import { ensureTextFonts } from '../../render/text/text-settings';
import { abortError, isAbort, onAbort, raceAbort } from '../../shared/abort';
import { html } from '../../shared/html';
import { messageOf } from '../../shared/text';
import { keepScreenOn } from '../../shared/wake-lock';
import { keptSegments, segmentsInside } from '../../timeline/kept-time';
import { shortSeconds } from '../../timeline/short-length';
import { fitsOneShort, LONGEST_SECONDS } from '../../timeline/times';
import { cardBesideClip, tickedCards } from '../cards/card-list';
import { isWritingTexts } from '../core/busy';
import { clipTotals, type NextVideo, nextVideo } from '../core/main-button';
import type { EditorAudioGraph, EditorClick, EditorState } from '../core/state';
import { recordStage } from './export-recording';
import { createExportSound, wakeStageSound } from './export-sound';
import { translateForExport } from './export-texts';
import { exportFilename, newEditorOutput } from './output-data';
import { shortIdOf, storeEditorOutput } from './outputs';
import { coverEditor, uncoverEditor } from './overlay';
import './export.css';

/**
 * Adds both methods to the editor's type by declaration merging; exporting supplies them at run
 * time.
 */
declare module '../core/state' {
  interface EditorCalls extends VideoExport {}
}

interface VideoExport {
  exportVideo(): Promise<void>;
  cancelExport(): void;
}

/** Turns the open project into a video file, in real time and on the stage itself. */
export function exporting(editor: EditorState): VideoExport {
  return {
    exportVideo: () => exportVideo(editor),
    // Without a run in progress this does nothing.
    cancelExport: () => editor.exportRun && endRun(editor, editor.exportRun),
  };
}

export const exportClicks: EditorClick[] = [
  { attribute: 'data-edit', word: 'export', run: makeVideo },
  {
    attribute: 'data-edit',
    word: 'make-card',
    run: editor => editor.runRecommendedGeneration([cardBesideClip(editor)], { combine: false }),
  },
  { attribute: 'data-edit', word: 'cancel-export', run: editor => editor.cancelExport() },
];

async function makeVideo(editor: EditorState): Promise<void> {
  const { of, isCombined: combine } = nextVideo(clipTotals(editor), Boolean(editor.context.applyToScene));
  // Ticks can be doubled and in any order: [2, 0, 2] becomes [0, 2], so the cards are made in
  // their own order.
  const ticked = [...new Set(tickedCards(editor))].sort((a, b) => a - b);
  const ways: Record<NextVideo['of'], () => Promise<void>> = {
    scene: () => returnToRanking(editor),
    ranges: () => editor.generateFromManualSelections({ combine }),
    cards: () => editor.runRecommendedGeneration(ticked, { combine }),
    clip: () => editor.exportVideo(),
  };
  await ways[of]();
}

/**
 * The editor closes only once the scene is stored. After a failure it stays open, so the work
 * isn't lost.
 */
async function returnToRanking(editor: EditorState): Promise<void> {
  if (isWritingTexts(editor)) return;
  try {
    await editor.persist();
  } catch (error) {
    editor.toast(messageOf(error, '장면을 적용하지 못했어요. 다시 시도해주세요.'));
    return;
  }
  await editor.close();
}

async function exportVideo(editor: EditorState): Promise<void> {
  const { video } = editor;
  // The check awaits nothing, which keeps the waking of the sound below inside the tap.
  if (!video || isRefused(editor)) return;
  const graph = wakeStageSound(editor, video);
  // A translation takes its time: the project and the page can be others by then.
  if (!(await translateForExport(editor)) || isRefused(editor)) return;

  const run = beginRun(editor);
  let output: EditorOutput;
  try {
    output = await makeOutput(editor, video, graph, run);
  } catch (error) {
    // After an abort, whatever error surfaces may just be its consequence, so the signal's reason
    // decides. A cancel stays silent, while any other reason is told.
    const cause = run.signal.aborted ? run.signal.reason : error;
    if (!isAbort(cause)) editor.toast(messageOf(cause, '영상을 내보낼 수 없어요. 다시 시도해주세요.'));
    return;
  } finally {
    // A finished run is aborted as well: that is what releases the screen lock and gives the sound
    // back to the speakers.
    endRun(editor, run);
  }
  // Comes after endRun, which removes the overlay of the progress. A run cancelled while its file
  // was being stored has thrown by now and shows no sheet.
  editor.showExportResult(output);
}

/**
 * Stops a range preview even when nothing is refused. It runs twice per export, before and after
 * the translation.
 */
function isRefused(editor: EditorState): boolean {
  editor.rangePreview?.stop();
  if (isWritingTexts(editor)) return true;
  const sentence = refusal(editor);
  if (sentence) editor.toast(sentence);
  return Boolean(sentence);
}

/**
 * The first reason that applies is the one told; undefined lets the export go on. The length is
 * judged last, once there is a segment to measure.
 */
function refusal(editor: EditorState): string | undefined {
  const { p } = editor;
  if (p.manualRangesEmpty && !editor.manualSelections.length) return '만들 구간을 먼저 추가해주세요.';
  if (needsSubtitleTranslation(p)) return '자막 쓰기의 원문 자막으로 만들기를 선택한 뒤 다시 만들어주세요.';
  if (!editor.ready || editor.exporting || editor.analyzing) return '영상이 준비될 때까지 잠시 기다려주세요.';
  if (!canRecord()) {
    return '이 브라우저는 영상 내보내기를 지원하지 않아요. 최신 Chrome 또는 Safari를 이용해주세요.';
  }
  if (document.hidden) return '영상을 내보내려면 이 앱 또는 탭을 화면에 열어주세요.';
  if (!exportedSegments(p).length) return NO_SEGMENT;
  const seconds = exportedSeconds(p);
  if (!fitsOneShort(seconds)) {
    return `영상 길이가 ${seconds.toFixed(1)}초예요. 최대 ${LONGEST_SECONDS}초까지 만들 수 있으니 구간을 줄여주세요.`;
  }
}

const NO_SEGMENT = '내보낼 영상 구간을 다시 선택해주세요.';

const exportedSegments = (project: Project): KeptSegment[] => segmentsInside(keptSegments(project), project);

/**
 * Measures the segments that are really recorded, in place of the project's own cuts, so the limit
 * and the progress sheet agree with the file.
 */
const exportedSeconds = (project: Project): number => shortSeconds({ ...project, cuts: exportedSegments(project) });

// One run. All that it takes goes back at the moment when its signal aborts, so the next one can begin at once.

function beginRun(editor: EditorState): AbortController {
  const run = new AbortController();
  // Besides allowing a cancel, this marks which run owns the editor; endRun compares against it.
  editor.exportRun = run;
  editor.exporting = true;
  // The lock is taken now, and the function that releases it waits for the abort.
  onAbort(run.signal, keepScreenOn());
  editor.stopExportPreview();
  showProgress(editor);
  editor.paintRecovery();
  return run;
}

function endRun(editor: EditorState, run: AbortController): void {
  // A cancelled run gets here twice, from the cancel and later from the finally in exportVideo. By
  // then a new run may have begun, which the late call must not end.
  if (editor.exportRun !== run) return;
  // Abort handlers run synchronously, so the run's resources are back before exporting turns false
  // and another export is let in.
  run.abort(abortError('내보내기를 취소했어요.'));
  editor.video?.pause();
  editor.exportRun = undefined;
  editor.exporting = false;
  editor.syncStageAudio();
  editor.updatePlayback();
  uncoverEditor(editor);
  editor.paintRecovery();
}

function showProgress(editor: EditorState): void {
  const { p } = editor;
  const seconds = exportedSeconds(p).toFixed(1);
  coverEditor(
    editor,
    'export-progress',
    html`<div>
      <i class="spinner"></i>
      <h2 tabindex="-1">영상을 만드는 중이에요</h2>
      <output id="export-percent">준비 중…</output>
      <p>선택한 ${seconds}초${Boolean(p.cuts?.length) && ' (무음 정리 적용)'} 구간을 영상으로 만드는 중이에요.<br>완료될 때까지 이 화면을 열어두세요.</p>
      <progress max="1" value="0" aria-label="영상 내보내기 진행률"></progress>
      <button type="button" class="button" data-edit="cancel-export">내보내기 취소</button>
    </div>`,
  );
}

function paintProgress({ find }: EditorState, fraction: number): void {
  const bar = find<HTMLProgressElement>('.export-progress progress');
  const output = find('#export-percent');
  const percent = Math.round(100 * fraction);
  if (bar) bar.value = fraction;
  // The bar follows every call, but the text changes only with the whole percent: 0.251 and 0.254
  // both read 25%.
  if (!output || output.textContent === `${percent}%`) return;
  // A screen reader would say nothing else: it reads out the quarters.
  output.ariaLive = percent % 25 ? 'off' : 'polite';
  output.textContent = `${percent}%`;
}

/**
 * Prepares the stage, records it and files the result. The steps depend on their order: the player
 * stands at the first segment and the fonts are there before the sound is taken from the speakers
 * and the recording starts.
 */
async function makeOutput(
  editor: EditorState,
  video: HTMLVideoElement,
  graph: EditorAudioGraph,
  run: AbortController,
): Promise<EditorOutput> {
  const { signal } = run;
  // The video needs no stored project, and may be the only way to get the work out of a full device.
  const storing = editor.persist().catch(error => {
    editor.toast(`작업은 보관하지 못했지만 영상은 계속 만들어요. ${messageOf(error, '')}`.trim());
  });
  // A failed store has been caught above, so only an abort can throw here.
  await raceAbort(signal, storing);
  // What is recorded is what the file is remembered by, whatever reaches the project meanwhile.
  const project = structuredClone(editor.p);
  const voice = await raceAbort(signal, recordingSound.loadDubbing(project));
  // The picture is drawn from this version, while the mix and the output's record use the plain
  // copy.
  const shown = recordingSound.dubbingProject(project, voice);
  const cuts = exportedSegments(project);
  const [cut] = cuts;
  // Checked again because the project could change while the steps above were awaited.
  if (!cut) throw new Error(NO_SEGMENT);

  const take: Take = { player: video, project: shown, cuts, cut };
  video.pause();
  await seekPlayer(video, cut.start, signal, {
    seconds: 10,
    sentence: '영상 구간을 불러올 수 없어요. 다시 시도해주세요.',
  });
  await raceAbort(signal, ensureTextFonts(shown));
  editor.bgmPreview.stop();
  // The position is read from the same take that is recorded, so the mix can ask at any time where
  // the recording stands.
  const source = { player: video, source: editor.context.blob, voice, project, position: () => takePosition(take) };
  const sound = await raceAbort(signal, createExportSound(source, graph, signal));
  // A player that the mix has muted is meant to be silent.
  const lacksSound = !video.muted && (await raceAbort(signal, hasUnreadableSound(video, editor.context.blob)));
  // Gets the controller and not just the signal, so the recording can end the run with a reason of
  // its own.
  const recording = await recordStage(take, sound, run, fraction => paintProgress(editor, fraction));

  const { file, seconds, isCutShort } = recording;
  const output = newEditorOutput(project, editor.exportOwner, file, exportFilename(project, file.type), seconds);
  // If no short id can be had, the output's own id serves, and the finished file isn't lost over
  // it.
  output.shortId = await raceAbort(
    signal,
    shortIdOf(output).catch(() => output.id),
  );
  if (lacksSound) output.soundUnreadable = true;
  if (isCutShort) {
    output.cutShort = true;
    editor.toast('브라우저가 재생을 중단했어요. 내보낸 영상을 확인해주세요.');
  }
  // From here on the video exists: who cancels now finds it in the footer.
  editor.recentExport = output;
  editor.recoveryDismissed = false;
  // A failed store only leads to a notice; the output is still returned and shown.
  const stored = storeEditorOutput(output).catch(() =>
    editor.toast('완성본 보관을 마치지 못했어요. 파일 저장을 누르면 다시 시도해요.'),
  );
  await raceAbort(signal, stored);
  return output;
}
