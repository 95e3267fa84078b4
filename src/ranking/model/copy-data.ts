import { youtubeVideoId } from '../../bridge/video-links';
import { onlyCorrections } from '../../language/display-translation';
import { koreanSlips } from '../../language/subtitle-translation-data';
import { topicSourceLanguage } from '../../language/topic-translation';
import type { RankingCopyRow, RankingCopyScene } from '../../model/planning';
import type { TranslationTarget } from '../../model/translation';
import { isDeviceName } from '../../shared/device-names';
import { emoji } from '../../shared/emoji';
import { cutText, withoutExtension } from '../../shared/text';
import { LONGEST_LABEL, type RankingProject, type RankingRow, selectedRankingRows } from './project-data';

// The titles and descriptions of the scenes: from their videos, or written by a language model. What the creator has
// typed stays.

/** The longest source title that a model is given. */
const LONGEST_SOURCE_TITLE = 500;

/** The titles of scenes whose videos have none. */
export const TITLES_BY_RULE: [string, ...string[]] = [
  '기억에 남는 명장면',
  '다시 보고 싶은 순간',
  '시선을 끄는 최고의 장면',
  '하이라이트 포인트',
  '인상 깊은 명장면',
  '눈을 뗄 수 없는 순간',
  '놓치면 아쉬운 장면',
  '숨은 디테일의 장면',
  '화제의 하이라이트',
  '모두가 감탄한 순간',
];

/** The name of a file without its extension. What follows a dot in a title stays, as in "1. 첫눈". */
const nameOfFile = (name: string) => name.replace(/\.(?:3gp|[a-z][a-z\d]{1,3})$/i, '');

/** Whether a title tells something about its video. The name that a device has given the file tells nothing. */
function isTelling(title = ''): boolean {
  const name = nameOfFile(title);
  return name.trim() !== '' && !TITLES_BY_RULE.includes(name) && !isDeviceName(name);
}

/** The title that the name of its file gives a row; one by rule, which no other row has, where the name tells nothing. */
export function titleFrom(name: string, row: RankingRow, { rows }: RankingProject): string {
  if (isTelling(name)) return cutText(nameOfFile(name), LONGEST_LABEL);
  const isFree = (title: string) => rows.every(other => other === row || other.label !== title);
  return TITLES_BY_RULE.find(isFree) ?? TITLES_BY_RULE[0];
}

/** A key that changes when a scene is added, removed, ranked anew or swapped for another video. */
export function rankingCopyKey(project: RankingProject): string {
  const nameOf = ({ sourceName, originalLabel, label }: RankingRow) => sourceName || originalLabel || label;
  return JSON.stringify(
    selectedRankingRows(project).map(row => [row.rank, row.sourceId || row.youtubeUrl, nameOf(row)]),
  );
}

/**
 * The texts that the studio itself has given the row: the name of its video, or AI copy. Any other is the creator's own.
 * A draft that is older than this record gets a guess.
 */
export function givenTexts(row: RankingRow): NonNullable<RankingRow['given']> {
  if (row.given) return row.given;
  const { label, note, sourceName, originalLabel, youtubeUrl, captionOrigin } = row;
  const names = [sourceName, withoutExtension(sourceName)].map(name => cutText(name, LONGEST_LABEL));
  const isGiven = originalLabel !== undefined || Boolean(youtubeUrl) || names.includes(label);
  return { ...(isGiven && { label }), ...(captionOrigin === 'ai-description' && { note }) };
}

export const isOwnLabel = (row: RankingRow): boolean => row.label !== '' && row.label !== givenTexts(row).label;

function isOwnNote(row: RankingRow): boolean {
  return Boolean(row.note) && !/추천\s*장면$/.test(row.note) && row.note !== givenTexts(row).note;
}

/**
 * Begins the texts of a row anew for another video of this name and title. What the studio has written about the one
 * before goes; what the creator has typed stays. `ofFile`: only a file has given it the title.
 */
export function beginTexts(row: RankingRow, sourceName: string, title: string, { ofFile = false } = {}): void {
  const keepsLabel = isOwnLabel(row);
  if (row.note === givenTexts(row).note) {
    row.note = '';
    delete row.captionOrigin;
  }
  if (!keepsLabel) row.label = title;
  row.given = keepsLabel ? {} : { label: title, ofFile };
  row.sourceName = sourceName;
  delete row.originalLabel;
  delete row.originalNote;
}

/** Whether the row's file is one that the creator has chosen, and not the original of its link. */
export const isChosenFile = ({ sourceId, youtubeUrl }: Pick<RankingRow, 'sourceId' | 'youtubeUrl'>) =>
  sourceId !== '' && !sourceId.startsWith(`youtube:${youtubeVideoId(youtubeUrl)}`);

/** The title of the video that a row links to, which holds for whatever file is chosen; nothing when a file has given it. */
export function linkedTitle(row: RankingRow): string {
  const title = row.originalLabel ?? row.label;
  const isNamedAlike = title === cutText(nameOfFile(row.sourceName), LONGEST_LABEL);
  const isOfFile = row.given?.ofFile ?? (isChosenFile(row) && isNamedAlike);
  return row.youtubeUrl && isTelling(title) && !isOfFile ? title : '';
}

/** What tells most about a row's video; nothing when only a camera has named it. */
function sourceTitle(row: RankingRow): string {
  const title = isOwnLabel(row) ? row.label : row.originalLabel;
  // A file of the creator's own may be called anything: what they have written, or link to, says what it shows.
  const found = isChosenFile(row) && row.youtubeUrl && (isOwnLabel(row) ? row.label : linkedTitle(row));
  const names = [found || '', row.sourceName, title, row.label];
  return cutText(names.find(isTelling) ?? '', LONGEST_SOURCE_TITLE);
}

/** The scenes that a model can write for: each has a title to go by, and a text that isn't the creator's own. */
const rowsForCopy = (project: RankingProject): RankingRow[] =>
  selectedRankingRows(project).filter(row => !(isOwnLabel(row) && isOwnNote(row)) && sourceTitle(row));

export const rankingCopyRows = (project: RankingProject): RankingCopyRow[] =>
  rowsForCopy(project).map(row => ({ rank: row.rank, sourceTitle: sourceTitle(row) }));

/** The language in which the scenes' copy is to be: that of the video, or of its title when it isn't translated. */
export function rankingCopyLanguage({
  outputLanguage = 'original',
  subtitle,
  title,
}: RankingProject): TranslationTarget {
  return outputLanguage === 'original' ? topicSourceLanguage(subtitle.trim() || title) : outputLanguage;
}

const takesCopy = (project: RankingProject) => project.aiSceneCopy !== false && rankingCopyRows(project).length > 0;

/** Whether the scenes of an untranslated video have copy in another language than its title. */
export function hasForeignCopy(project: RankingProject): boolean {
  const { sceneCopy, outputLanguage = 'original' } = project;
  if (!sceneCopy || outputLanguage !== 'original') return false;
  return takesCopy(project) && sceneCopy.language !== rankingCopyLanguage(project);
}

/** Whether AI copy is wanted, and is missing, out of date or spoilt. */
export function needsRankingCopy(project: RankingProject): boolean {
  if (!takesCopy(project)) return false;
  if (project.sceneCopy?.sourceKey !== rankingCopyKey(project) || hasForeignCopy(project)) return true;
  const isSpoilt = ({ label }: RankingRow) => emoji.test(label) || koreanSlips.test(label);
  return rowsForCopy(project).some(row => !isOwnLabel(row) && (row.originalLabel === undefined || isSpoilt(row)));
}

/** A copy of the ranking with the written scenes in it. */
export function applyRankingCopy(
  project: RankingProject,
  scenes: readonly RankingCopyScene[],
  language: TranslationTarget,
): RankingProject {
  const next = structuredClone(project);
  next.displayTranslation = onlyCorrections(next.displayTranslation);
  for (const { rank, title, description } of scenes) {
    const row = next.rows.find(row => row.rank === rank);
    if (!row) throw new Error('추천할 순위가 바뀌었어요.');
    const [keepsLabel, keepsNote] = [isOwnLabel(row), isOwnNote(row)];
    row.originalLabel ??= row.label;
    row.originalNote ??= row.note;
    if (!keepsLabel) row.label = title;
    if (!keepsNote) Object.assign(row, { note: description, captionOrigin: 'ai-description' });
    else if ((row.captionOrigin ?? 'ai-description') === 'ai-description') row.captionOrigin = 'manual-description';
    row.given = { ...row.given, label: title, note: description };
  }
  const sourceKey = rankingCopyKey(project);
  return { ...next, sceneCopy: { version: 1, sourceKey, language, kind: 'metadata-description' } };
}
