import { translateHere } from '../../editor/widgets/device-translator';
import { displayTextEntries, hasOwnScene } from '../../language/display-texts';
import { translateDisplayText } from '../../language/display-translation';
import { displayLanguageName } from '../../language/language-policy';
import { untilSaved } from '../core/autosave';
import { changedVisibly } from '../core/edits';
import type { Job } from '../core/lock';
import type { Studio } from '../core/state';
import { needsRankingCopy } from '../model/copy-data';
import { type RankingProject, rankingRows } from '../model/project-data';
import { withSceneCopy } from './model-help';
import { prepareSpeechForProduction } from './speech';

const STOPPED = '중지했어요.';

/**
 * Brings titles, spoken captions and translations up to date. Each is an edit of its own, so what was finished stays
 * after a stop, and a draft with nothing to do keeps its revision. Without a model the titles stay as they are.
 */
export async function prepareTextForProduction(studio: Studio, job: Job, hasModel: boolean): Promise<void> {
  if (hasModel && needsRankingCopy(studio.project)) await writeSceneCopy(studio, job);
  if (studio.project.rankingCaptionMode === 'speech') await prepareSpeechForProduction(studio, job);
  const translated = await inOutputLanguage(structuredClone(studio.project), job);
  job.check(STOPPED);
  if (JSON.stringify(translated) !== JSON.stringify(studio.project)) {
    studio.project = translated;
    changedVisibly(studio);
  }
  await untilSaved(studio);
}

async function writeSceneCopy(studio: Studio, job: Job): Promise<void> {
  job.report('AI 추천 제목·아래 설명을 만드는 중…', 0);
  const written = await withSceneCopy(studio.project, job.signal);
  job.check(STOPPED);
  studio.project = written;
  changedVisibly(studio);
  await studio.persist;
}

/** Translates a copy of the draft, in place as far as its scene edits go. */
async function inOutputLanguage(draft: RankingProject, job: Job): Promise<RankingProject> {
  const target = draft.outputLanguage ?? 'original';
  const options = { signal: job.signal, translate: translateHere, onProgress: (text: string) => job.report(text) };
  for (const row of rankingRows(draft)) {
    if (!row.sceneEdit || !hasOwnScene(row)) continue;
    // A scene without any text has nothing to translate.
    const wanted = displayTextEntries(row.sceneEdit).length ? target : 'original';
    row.sceneEdit = { ...(await translateDisplayText(row.sceneEdit, wanted, options)), outputLanguage: wanted };
  }
  if (target === 'original') return draft.displayTranslation ? translateDisplayText(draft, target) : draft;
  job.report(`${displayLanguageName(target)} 제목·자막을 적용하는 중…`);
  return translateDisplayText(draft, target, options);
}
