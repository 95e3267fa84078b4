/*
 * Handles the studio actions that concern a whole draft: opening another one, putting its texts
 * into another language, stepping through edits, and producing, watching or handing over its
 * video. The table at the end ties every action word or attribute to a handler. Handlers that
 * switch drafts build or load a project object and pass it to loadProject, while those that edit
 * the open draft change studio.project and then report it through changed or changedVisibly.
 * Several handlers wait in between, and studio.project can be replaced meanwhile, so they compare
 * the draft's id or check that the studio is still there before going on.
 */
import { translateHere } from '../../editor/widgets/device-translator';
import { openTextTranslation } from '../../editor/widgets/translation-ui';
import { outputLanguage } from '../../language/language-policy';
import { quickTranslateProject } from '../../language/quick-translation';
import type { OutputLanguage } from '../../model/translation';
import { whileDisabled } from '../../shared/room';
import { untilSaved } from '../core/autosave';
import { changed, changedVisibly, loadProject, restoreEdit } from '../core/edits';
import { fittedRanking, openFitted } from '../core/fit';
import { whileLocked } from '../core/lock';
import { saveCurrentOutput } from '../core/output-save';
import { drawActiveRow, releasePlayer, restoreLargeFrame, stop } from '../core/stage';
import { isBusy, isDisposed, isOnProject, onRankAction, type Studio, type StudioClick } from '../core/state';
import { openRankingEnding } from '../ending/ending-ui';
import { findClip } from '../finder/finder-ui';
import { hasForeignCopy } from '../model/copy-data';
import { rankingOutputProject } from '../model/output-data';
import { createShortRanking } from '../model/populate-data';
import { newRanking, type RankingProject } from '../model/project-data';
import { rankingSpeechLanguage } from '../model/speech-data';
import { RANKING_MIN_SCENES } from '../model/summary-data';
import { withSceneCopy } from '../production/model-help';
import { produceVideo } from '../production/produce';
import { isVideoFile, storeSource } from '../sources/attach';
import { rankingLoad } from '../store/ranking-store';

// Other drafts, the languages of the texts, and the finished video.

const DEMO_SOURCE = 'authored-ranking-demo-v1';

/** The sample video changes its scene every two seconds. */
const DEMO_SCENE_SECONDS = 2;

/**
 * The position in the list is the rank: the first entry goes to rank 1. The closing moment
 * therefore stands first and the beginning of the story last, which reads in the right order when
 * playback counts down to rank 1.
 */
const demoRows = [
  { label: '기억에 남는 마무리', note: '다시 보고 싶은 한 장면' },
  { label: '잠깐의 여유', note: '천천히 봐도 좋은 순간' },
  { label: '다른 시선', note: '시선을 살짝 바꿔보면' },
  { label: '빛나는 디테일', note: '작은 차이가 만드는 분위기' },
  { label: '이야기의 시작', note: '모든 이야기는 여기에서' },
];

/**
 * Builds the sample draft in a fixed order: fetch the video, check it, store it under DEMO_SOURCE,
 * then load a draft whose rows refer to that id. Loading first would leave the rows pointing at a
 * source that may not be stored yet.
 */
async function openDemo(studio: Studio): Promise<void> {
  // A failed request, an error status and an unreadable body all end as undefined, so the check
  // below answers the three with one message.
  const reply = await fetch('assets/template-sample.mp4').catch(() => undefined);
  const sample = reply?.ok ? await reply.blob().catch(() => undefined) : undefined;
  // Throwing here comes before anything is stored or loaded, so a failed download leaves the open
  // draft in place.
  if (!isVideoFile(sample)) throw new Error('예시 원본을 열지 못했어요.');
  await storeSource(DEMO_SOURCE, sample);
  // A fit would lengthen the scenes until each ran through those of the others.
  const texts = { title: '작은 순간을 발견하는', subtitle: '오늘의 장면 베스트' };
  const draft = { ...newRanking(), ...texts, autoFitEnabled: false };
  // Rows past the five sample texts have no entry and stay as newRanking made them.
  draft.rows = draft.rows.map((row, index) => {
    const texts = demoRows[index];
    // Index 0 uses seconds 0 to 2 and index 4 uses 8 to 10, so the five scenes never overlap and
    // stay within the 12 seconds given as the duration.
    const start = DEMO_SCENE_SECONDS * index;
    const source = { sourceId: DEMO_SOURCE, sourceName: '앱에 포함된 창작 예시', duration: 12 };
    return texts ? { ...row, ...texts, ...source, start, end: start + DEMO_SCENE_SECONDS } : row;
  });
  await loadProject(studio, draft);
  // Loading takes time, and the message is true only if the studio has ended up on this very
  // draft.
  if (isOnProject(studio, draft.id)) studio.context.toast('새 예시 초안을 만들었어요. 기존 초안은 보관돼요.');
}

async function startShortRanking(studio: Studio): Promise<void> {
  // The count comes after the spread, so it wins over whatever count createShortRanking gives.
  const draft = { ...createShortRanking(studio.project), count: RANKING_MIN_SCENES };
  // The lock covers the loading alone. The finder opens for rank 1 after it has been released, and
  // not at all if another draft is open by then.
  await whileLocked(studio, () => loadProject(studio, draft));
  if (isOnProject(studio, draft.id)) await findClip(studio, 1);
}

async function openDraft(studio: Studio, id: string): Promise<void> {
  // The open draft may be newer than its stored record.
  if (id === studio.project.id) return;
  // An id without a stored record gives nothing to load, and the open draft stays. The studio may
  // also have been closed while the record was being read.
  const draft = await rankingLoad(id);
  if (draft && !isDisposed(studio)) await loadProject(studio, draft);
}

function reviewEndings(studio: Studio): void {
  stop(studio);
  openRankingEnding({
    ...dialogOptions(studio),
    // The dialog hands over a complete draft, which is loaded as a separate one. The message waits
    // for the load, so a load that fails does not announce a new draft.
    async onApply(draft) {
      await loadProject(studio, draft);
      studio.context.toast(`완결 확인 ${draft.count}개로 새 초안을 만들었어요. 기존 초안과 파일은 보관돼요.`);
    },
  });
}

/**
 * What the dialogs share. The project is the one that was open when the dialog started, whereas
 * getProject reads the studio anew at every call: studio.project is reassigned by edits such as
 * rewordQuickly, so a kept reference can go stale.
 */
function dialogOptions(studio: Studio) {
  const { host, project, signal } = studio;
  return { parent: host, project, getProject: () => studio.project, signal };
}

/**
 * A language without an entry falls back to the Korean message in translateQuickly, so a further
 * language needs its own line here.
 */
const languageToasts: Partial<Record<OutputLanguage, string>> = {
  ja: '🇯🇵 일본어 제목·자막으로 바꿨어요!',
  en: '🇺🇸 영어 제목·자막으로 바꿨어요!',
};

/**
 * Translates in up to two passes. The first rewrites the project for the chosen language; the
 * second adds scene copy if the result has foreign copy. Each pass goes through rewordQuickly with
 * its own check for edits, and both report under one group, such as quick-lang:ja. If the first
 * one throws, neither the second nor the closing message runs.
 */
async function translateQuickly(studio: Studio, value: string, button: HTMLElement): Promise<void> {
  const language = outputLanguage(value);
  const { signal } = studio;
  const reword = (write: Reword) => rewordQuickly(studio, button, `quick-lang:${language}`, write);
  // A phone may have to download its model first, which takes minutes.
  const onProgress = (message: string) => {
    if (!isDisposed(studio)) studio.context.toast(message);
  };
  stop(studio);
  await reword(project => quickTranslateProject(project, language, { translate: translateHere, signal, onProgress }));
  // This has to read studio.project again, because the first pass has put a new object there.
  if (hasForeignCopy(studio.project)) await reword(project => withSceneCopy(project, signal));
  if (!isDisposed(studio)) studio.context.toast(languageToasts[language] ?? '🇰🇷 한국어(원문) 표시로 바꿨어요!');
}

/**
 * Must resolve to a whole project, not just the changed texts, since rewordQuickly puts the result
 * in the place of the open one.
 */
type Reword = (project: RankingProject) => Promise<RankingProject>;

/** The screen stays open meanwhile, so the new texts count only for the very state that they were made from. */
async function rewordQuickly(studio: Studio, button: HTMLElement, group: string, write: Reword): Promise<void> {
  // Both are needed: the id tells another draft, the revision tells an edit of the same one. Text
  // made from revision 7 is refused if the draft stands at 8 when it arrives.
  const { id, revision } = studio.project;
  const reworded = await whileDisabled(button, () => write(studio.project));
  if (isDisposed(studio)) return;
  if (studio.project.id !== id || studio.project.revision !== revision || isBusy(studio)) {
    throw new Error('원문이 바뀌었어요. 다시 번역해주세요.');
  }
  // A video that was made meanwhile has changed no revision.
  const { outputId } = studio.project;
  // The result was made from the earlier state, so the current outputId is laid over it. If there
  // is none, the spread adds nothing and the value in the result stays.
  studio.project = { ...reworded, ...(outputId && { outputId }) };
  changed(studio, group);
  if (!restoreLargeFrame(studio)) drawActiveRow(studio);
  // Waiting here keeps the second pass and the final message of translateQuickly behind the save.
  await studio.persist;
}

function openTranslation(studio: Studio): void {
  stop(studio);
  openTextTranslation({
    ...dialogOptions(studio),
    async onSelect(language) {
      // Choosing the language that is already set is no edit, so it neither redraws nor saves.
      if (language === studio.project.outputLanguage) return;
      studio.project.outputLanguage = language;
      changedVisibly(studio);
      await studio.persist;
    },
    async onApply(translation) {
      studio.project.displayTranslation = translation;
      changedVisibly(studio);
      // The message follows the save, so it does not appear if the save rejects.
      await untilSaved(studio);
      studio.context.toast('제목·자막 표시 언어를 적용했어요. 새 영상을 만들어주세요.');
    },
  });
}

function produceWithKoreanSpeech(studio: Studio): Promise<void> {
  const { project } = studio;
  project.rankingCaptionMode = 'speech';
  project.outputLanguage = 'ko';
  // Worked out last, because rankingSpeechLanguage is given the project and should see the caption
  // mode and output language set just above.
  project.speechLanguage = rankingSpeechLanguage(project);
  changedVisibly(studio);
  return produceVideo(studio);
}

/**
 * The player is released even if there is no output to watch; in that case onWatch is not called.
 */
function watchOutput(studio: Studio): unknown {
  releasePlayer(studio);
  return studio.output && studio.context.onWatch(studio.output);
}

/**
 * Attribute entries receive the attribute's value, and the button after it; onRankAction handlers
 * receive the button directly. short-ranking takes the lock inside its own handler, because
 * wrapping it here would also hold the lock while the finder opens. Three action words start the
 * same production.
 */
export const projectClicks: StudioClick[] = [
  onRankAction('new', studio =>
    whileLocked(studio, () => loadProject(studio, { ...newRanking(), shortSourcesOnly: true })),
  ),
  onRankAction('short-ranking', startShortRanking),
  onRankAction('demo', studio => whileLocked(studio, () => openDemo(studio))),
  { attribute: 'data-rank-project', run: (studio, id) => whileLocked(studio, () => openDraft(studio, id)) },
  onRankAction('review-ending', reviewEndings),
  onRankAction('auto-fit', studio => openFitted(studio, fittedRanking(studio))),
  onRankAction('undo', studio => restoreEdit(studio, 'undo')),
  onRankAction('redo', studio => restoreEdit(studio, 'redo')),

  { attribute: 'data-quick-translate', run: translateQuickly },
  onRankAction('translate-text', openTranslation),
  onRankAction('translate-speech', produceWithKoreanSpeech),

  ...['production', 'produce', 'render'].map(word => onRankAction(word, produceVideo)),
  onRankAction('watch', watchOutput),
  onRankAction('saved-videos', studio => {
    // The player is released first, also where the context offers no onSavedVideos and the call
    // does nothing.
    releasePlayer(studio);
    return studio.context.onSavedVideos?.();
  }),
  onRankAction('save', saveCurrentOutput),
  onRankAction(
    'upload',
    ({ output, context }) => output && context.onOutput(output.blob, output.name, rankingOutputProject(output)),
  ),
];
