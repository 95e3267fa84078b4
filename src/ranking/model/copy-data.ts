import { koreanSlips } from '../../language/subtitle-translation-data';
import { topicSourceLanguage } from '../../language/topic-translation';
import type { RankingCopyRow, RankingCopyScene } from '../../model/planning';
import type { TranslationTarget } from '../../model/translation';
import { emoji } from '../../shared/emoji';
import { cutText, withoutExtension } from '../../shared/text';
import { LONGEST_LABEL, type RankingProject, type RankingRow, selectedRankingRows } from './project-data';

// The titles and descriptions that a language model writes for the scenes. What the creator has typed stays.

/** The longest source title that a model is given. */
const LONGEST_SOURCE_TITLE = 500;

/** The words in names that cameras, recorders and messengers give, such as "VID_20261226_193012.mp4". */
const DEVICE_WORDS = [
  'vid|video|img|pxl|mvi|mov|movie|dsc[fn]?|gopr|g[hx]|dji|clip|trim',
  'screen|recording|screenrecorder|rpreplay_final|kakaotalk|wa',
].join('|');
const deviceName = new RegExp(`^(?=.*\\d)(?:\\P{L}|(?<!\\p{L})(?:${DEVICE_WORDS})(?!\\p{L}))+$`, 'iu');
const endsInUuid = /[\da-f]{8}-(?:[\da-f]{4}-){3}[\da-f]{12}$/i;

/** Whether a device has given the name, so that it tells nothing about the video. */
const isDeviceName = (name: string) => [deviceName, endsInUuid].some(pattern => pattern.test(withoutExtension(name)));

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

/** What tells most about a row's video; nothing when only a camera has named it. */
function sourceTitle(row: RankingRow): string {
  const names = [row.sourceName, isOwnLabel(row) ? row.label : row.originalLabel, row.label];
  return cutText(names.find(name => name?.trim() && !isDeviceName(name)) ?? '', LONGEST_SOURCE_TITLE);
}

/** The scenes that a model can write for: each has a title to go by, and a text that isn't the creator's own. */
export function rankingCopyRows(project: RankingProject): RankingCopyRow[] {
  return selectedRankingRows(project)
    .filter(row => !(isOwnLabel(row) && isOwnNote(row)))
    .map(row => ({ rank: row.rank, sourceTitle: sourceTitle(row) }))
    .filter(({ sourceTitle }) => sourceTitle);
}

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
  return selectedRankingRows(project).some(
    row =>
      row.originalLabel !== undefined && !isOwnLabel(row) && (emoji.test(row.label) || koreanSlips.test(row.label)),
  );
}

/** A copy of the ranking with the written scenes in it. */
export function applyRankingCopy(
  project: RankingProject,
  scenes: readonly RankingCopyScene[],
  language: TranslationTarget,
): RankingProject {
  const { displayTranslation: _, ...next } = structuredClone(project);
  for (const { rank, title, description } of scenes) {
    const row = next.rows.find(row => row.rank === rank);
    if (!row) throw new Error('추천할 순위가 바뀌었어요.');
    const [keepsLabel, keepsNote] = [isOwnLabel(row), isOwnNote(row)];
    row.originalLabel ??= row.label;
    row.originalNote ??= row.note;
    if (!keepsLabel) row.label = title;
    if (!keepsNote) Object.assign(row, { note: description, captionOrigin: 'ai-description' });
    else if ((row.captionOrigin ?? 'ai-description') === 'ai-description') row.captionOrigin = 'manual-description';
    row.given = { label: title, note: description };
  }
  const sourceKey = rankingCopyKey(project);
  return { ...next, sceneCopy: { version: 1, sourceKey, language, kind: 'metadata-description' } };
}
