import { displayTextProject } from '../../language/display-projection';
import { loadFont } from '../../render/text/font-faces';
import { ensureTextFonts } from '../../render/text/text-settings';
import { rankCardFamily, rankCardSettings } from '../model/cards-data';
import { type RankingProject, type RankingRow, rankingRows } from '../model/project-data';
import { ownScene } from '../model/scene-edit-data';

// A frame never waits for a font, and the app's font comes in pieces: those of all texts are loaded beforehand. Both
// loaders fail with a sentence.

/** The words that the painters add by themselves. */
const OWN_WORDS = 'TOP #0123456789.s초秒위位 장면을 연결하면 여기에 바로 보여요';

function lettersOf(project: RankingProject): string {
  const shown = displayTextProject(project);
  const rows = rankingRows(shown).flatMap(({ label, note, spokenCues = [] }) => [
    label,
    note,
    ...spokenCues.map(({ text }) => text),
  ]);
  return [...new Set([OWN_WORDS, shown.title, shown.subtitle, rankCardSettings(shown).label, ...rows].join(''))].join(
    '',
  );
}

export async function loadCardFont(project: RankingProject): Promise<void> {
  const family = rankCardFamily(rankCardSettings(project).font);
  const sample = `Ranking 12345 한글${lettersOf(project)}`;
  if (!(await loadFont(`800 24px ${family}`, sample))) {
    throw new Error('순위 화면 글꼴을 불러오지 못했어요. 다시 시도해주세요.');
  }
}

/** Loads the font of the layouts, and those of the rows' scene edits. */
export async function loadSceneFonts(project: RankingProject, rows: readonly RankingRow[]): Promise<void> {
  const edits = rows.flatMap(row => ownScene(row) ?? []);
  await Promise.all([ensureTextFonts({}, lettersOf(project)), ...edits.map(edit => ensureTextFonts(edit))]);
}
