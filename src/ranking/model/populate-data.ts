import { shortLink, youtubeVideoId } from '../../bridge/video-links';
import type { CatalogVideo } from '../../model/catalog-video';
import type { OutputLanguage } from '../../model/translation';
import { japaneseScript } from '../../shared/script-classes';
import { cutText } from '../../shared/text';
import { LONGEST_SECONDS, tenthBelow } from '../../timeline/times';
import { beginTexts, TITLES_BY_RULE } from './copy-data';
import {
  LONGEST_LABEL,
  LONGEST_TITLE,
  newRanking,
  paddedRows,
  type RankingProject,
  type RankingRow,
  rankingRows,
  selectedRankingRows,
} from './project-data';
import { isShortRankingCandidate, RANKING_MIN_SCENES } from './summary-data';

// Drafts that are made from another one: empty for whole shorts, or filled by a topic.

/** A video that may fill a rank: one of the site by its `id` or `url`, or a stored source by its `sourceId`. */
export interface RankingCandidate
  extends Partial<Pick<CatalogVideo, 'id' | 'url' | 'title' | 'channel' | 'views' | 'duration'>>,
    Partial<Pick<RankingRow, 'sourceId' | 'sourceName' | 'start' | 'end'>> {}

const STOP_WORDS = new Set(
  '끝까지 보고 고른 나만의 베스트 모음 추천 쇼츠 순위 top 랭킹 영상 장면 컷 오늘의 화제의 명장면 의 에 을 를 이 가 은 는'.split(
    ' ',
  ),
);

const KEPT_SETTINGS = [
  'title',
  'subtitle',
  'budget',
  'order',
  'theme',
  'sceneLayout',
  'fit',
  'sound',
  'bgm',
  'rankCards',
  'outputLanguage',
  'aiSceneCopy',
  'rankingCaptionMode',
  'speechLanguage',
] as const;

/** A new, empty draft for whole shorts, with the look and the settings of a project. */
export function createShortRanking(project: RankingProject): RankingProject {
  const settings = KEPT_SETTINGS.filter(key => project[key] !== undefined).map(key => [key, project[key]]);
  const count = Math.max(RANKING_MIN_SCENES, project.count || 0);
  const draft = newRanking();
  return {
    ...draft,
    ...structuredClone(Object.fromEntries(settings)),
    count,
    rows: paddedRows(draft.rows, count),
    parentProjectId: project.id,
    activeRank: 1,
    shortSourcesOnly: true,
  };
}

interface TopicRanking {
  draft: RankingProject;
  /** The same draft before it was filled. */
  empty: RankingProject;
  /** The number of ranks that got a video. */
  added: number;
}

/** A new draft of the short videos that match a topic. Ranks for which there is none stay empty. */
export function createTopicRanking(
  project: RankingProject,
  candidates: readonly RankingCandidate[],
  topic: string,
  { searchTopic, searchLanguage }: { searchTopic?: string; searchLanguage?: OutputLanguage } = {},
): TopicRanking {
  const autoTopic = topic.trim();
  if (!autoTopic) throw new Error('새 후보를 찾을 주제를 입력해주세요.');
  const autoSearchTopic = searchTopic?.trim() || autoTopic;
  const blank = createShortRanking(project);
  const empty: RankingProject = {
    ...blank,
    subtitle: cutText(autoTopic, LONGEST_TITLE),
    autoTopic,
    autoSearchTopic,
    ...(searchLanguage && { autoSearchLanguage: searchLanguage }),
    sequence: project.sequence.flatMap(id => {
      const rank = project.rows.find(row => row.id === id)?.rank;
      return blank.rows.find(row => row.rank === rank)?.id ?? [];
    }),
  };
  const shorts = candidates
    .filter(candidate => candidate.title && isShortRankingCandidate(candidate))
    .flatMap((candidate): RankingCandidate[] => {
      if (candidate.sourceId) return [{ ...candidate, start: 0, end: candidate.duration }];
      const id = youtubeVideoId(candidate.url) ?? youtubeVideoId(candidate.id);
      return id ? [{ ...candidate, id, url: shortLink(id) }] : [];
    });
  const draft = autoPopulateRanking(empty, shorts, autoSearchTopic, { requireMatch: true, fillFallbackTitles: false });
  return { draft, empty, added: selectedRankingRows(draft).length };
}

/** A copy of the project whose empty ranks hold the candidates that suit a topic best, by default its own title. */
export function autoPopulateRanking(
  project: RankingProject,
  candidates: readonly RankingCandidate[] = [],
  topic = '',
  { requireMatch = false, fillFallbackTitles = true } = {},
): RankingProject {
  const filled = structuredClone(project);
  const subject = (topic || `${project.title} ${project.subtitle}`).trim();
  const chosen = selectedRankingRows(filled);
  const chosenIds = new Set(chosen.flatMap(row => [row.sourceId, youtubeVideoId(row.youtubeUrl)]).filter(Boolean));
  const unused = candidates.filter(({ id, sourceId }) => !chosenIds.has(id) && !chosenIds.has(sourceId));
  const best = bestFirst(unused, searchTerms(subject), requireMatch);
  for (const [index, row] of rankingRows(filled).entries()) {
    if (chosen.includes(row)) continue;
    const candidate = best.shift();
    if (candidate) fillRow(row, candidate, project.budget / project.count);
    else if (fillFallbackTitles) {
      row.label ||= cutText(`${subject} ${TITLES_BY_RULE[index % TITLES_BY_RULE.length]}`.trim(), LONGEST_LABEL);
    }
  }
  return filled;
}

/** The words of a topic that tell videos apart; all of its words when none does. */
function searchTerms(topic: string): string[] {
  const terms = topic
    .toLowerCase()
    .split(/[\s,·\-_/]+/)
    .filter(Boolean);
  const keywords = terms.filter(term => !STOP_WORDS.has(term) && (term.length >= 2 || japaneseScript.test(term)));
  return keywords.length ? keywords : terms;
}

/** The candidates in the order of their worth. Of several with one id or one title only the first counts. */
function bestFirst(
  candidates: readonly RankingCandidate[],
  terms: string[],
  requireMatch: boolean,
): RankingCandidate[] {
  const [seenKeys, seenTitles] = [new Set<string>(), new Set<string>()];
  const scored = candidates.flatMap(candidate => {
    const { id, sourceId, duration = 0 } = candidate;
    const title = candidate.title?.trim().toLowerCase();
    const key = id || sourceId || title;
    if (!title || !key || seenKeys.has(key) || seenTitles.has(title)) return [];
    const matchesIn = (text = '') => terms.filter(term => text.toLowerCase().includes(term)).length;
    const relevance = 15 * matchesIn(title) + 5 * matchesIn(candidate.channel);
    if (requireMatch && !relevance) return [];
    seenKeys.add(key);
    seenTitles.add(title);
    const views = candidate.views || 0;
    const bonus = Math.min(10, Math.log10(views + 1)) + (duration > 0 && duration <= 300 ? 2 : 0) + (sourceId ? 5 : 0);
    return [{ candidate, matches: Math.sign(relevance), score: relevance + bonus, views }];
  });
  scored.sort((a, b) => b.matches - a.matches || b.score - a.score || b.views - a.views);
  return scored.map(({ candidate }) => candidate);
}

/** `share` is the seconds of the budget that a stored source without a range of its own may take. */
function fillRow(row: RankingRow, candidate: RankingCandidate, share: number): void {
  const { id, url, title = '', sourceId, sourceName, duration = 0, start = 0, end } = candidate;
  Object.assign(row, { label: '', note: '', catalogDuration: Math.max(0, duration) });
  beginTexts(row, sourceName || title, cutText(title, LONGEST_LABEL));
  if (sourceId) {
    Object.assign(row, {
      sourceId,
      duration,
      start,
      end: end || tenthBelow(Math.min(duration, share, LONGEST_SECONDS)),
    });
  } else if (id) {
    row.youtubeUrl = url || (id.startsWith('ranking-source:') ? '' : shortLink(id));
  }
}
