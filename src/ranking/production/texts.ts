import { isNative } from '../../bridge/plugins';
import { translateHere } from '../../editor/widgets/device-translator';
import { displayTextEntries, hasOwnScene } from '../../language/display-texts';
import { translateDisplayText } from '../../language/display-translation';
import { displayLanguageName } from '../../language/language-policy';
import { topicSourceLanguage } from '../../language/topic-translation';
import { cutText } from '../../shared/text';
import { untilSaved } from '../core/autosave';
import { changedVisibly } from '../core/edits';
import type { Job } from '../core/lock';
import type { Studio } from '../core/state';
import { applyRankingCopy, needsRankingCopy, rankingSourceTitle } from '../model/copy-data';
import { type RankingProject, rankingRows, selectedRankingRows } from '../model/project-data';
import { prepareSpeechForProduction } from './speech';

const STOPPED = '중지했어요.';

/** The longest source title that a model is given. */
const LONGEST_SOURCE_TITLE = 500;

/**
 * Brings titles, spoken captions and translations up to date. Each is an edit of its own, so what was finished stays
 * after a stop, and a draft with nothing to do keeps its revision.
 */
export async function prepareTextForProduction(studio: Studio, job: Job): Promise<void> {
  if (needsRankingCopy(studio.project)) await writeSceneCopy(studio, job);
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
  const { outputLanguage: target = 'original', subtitle, title } = studio.project;
  const language = target === 'original' ? topicSourceLanguage(subtitle.trim() || title) : target;
  const rows = selectedRankingRows(studio.project).map(row => ({
    rank: row.rank,
    sourceTitle: cutText(rankingSourceTitle(row), LONGEST_SOURCE_TITLE),
  }));
  job.report('AI 추천 제목·아래 설명을 만드는 중…', 0);
  const recommend = isNative()
    ? (await import('../../planning/ondevice/ondevice-copy')).recommendRankingCopyWithOnDevice
    : (await import('../../planning/server/studio-client')).recommendRankingCopyWithServer;
  const scenes = await recommend(rows, language, { signal: job.signal });
  job.check(STOPPED);
  studio.project = applyRankingCopy(studio.project, scenes, language);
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
