/*
 * Checks both ends of the AI's work on ranking titles: the rows that are sent, and the scenes that
 * come back. Rank is the key that joins the two, so it has to be unique in the request and in the
 * reply. Each text of a scene also goes through the check for translations, against the title of
 * its row.
 */
import { isTranslationTarget } from '../../language/language-policy';
import { validateTranslations } from '../../language/subtitle-translation-data';
import type { RankingCopyRequest, RankingCopyRow, RankingCopyScene } from '../../model/planning';
import type { TranslationTarget } from '../../model/translation';
import { isRequestId } from '../../shared/request-id';
import { isRecord, isRecordOf, isTextUpTo } from '../../shared/text';
import { ONDEVICE_LLM_MODEL, STUDIO_MODEL } from './planner-routing';

const MAX_ROWS = 10;
const writers: readonly unknown[] = [STUDIO_MODEL, ONDEVICE_LLM_MODEL];

/** The request with its titles trimmed. Fails with the Korean sentence of the first rule that is broken. */
export function validateRankingCopyInput(request: unknown): RankingCopyRequest {
  // A request with a wrong shape or a key too many becomes an empty record, so it fails with the
  // sentence about settings below.
  const { rows, language, requestId } = isRecordOf(request, 'rows', 'language', 'requestId') ? request : {};
  if (!isTranslationTarget(language) || !Array.isArray(rows) || !rows.length || rows.length > MAX_ROWS) {
    throw new Error('AI 제목·설명 설정을 확인해주세요.');
  }
  if (requestId && !isRequestId(requestId)) throw new Error('AI 제목 요청 ID를 확인해주세요.');
  // `isRow` runs first, so the ranks are known to be numbers when the set counts them. Ranks 1, 2,
  // 2 give a set of 2 for 3 rows and are refused.
  if (!rows.every(isRow) || new Set(rows.map(({ rank }) => rank)).size < rows.length) {
    throw new Error('추천할 원문 제목·대사를 확인해주세요.');
  }
  return {
    rows: rows.map(({ rank, sourceTitle, sourceText }) => ({
      rank,
      sourceTitle: sourceTitle.trim(),
      ...(sourceText && { sourceText }),
    })),
    language,
    ...(isRequestId(requestId) && { requestId }),
  };
}

function isRow(row: unknown): row is RankingCopyRow {
  if (!isRecordOf(row, 'rank', 'sourceTitle', 'sourceText')) return false;
  const { rank, sourceTitle, sourceText = '' } = row;
  if (!Number.isInteger(rank) || Number(rank) < 1 || Number(rank) > 100) return false;
  return isTextUpTo(500, sourceTitle) && typeof sourceText === 'string' && sourceText.length <= 3000;
}

/** The scenes in the order of the rows. Fails with the Korean sentence of the first rule that is broken. */
export function validateRankingCopy(
  reply: unknown,
  { rows, language }: Pick<RankingCopyRequest, 'rows' | 'language'>,
): RankingCopyScene[] {
  const { model, language: written, scenes } = isRecord(reply) ? reply : {};
  if (!writers.includes(model) || written !== language || !Array.isArray(scenes) || scenes.length !== rows.length) {
    throw new Error('AI 제목·설명 개수를 확인하지 못했어요. 다시 추천해주세요.');
  }
  const checked = new Map<number, RankingCopyScene>();
  for (const scene of scenes) {
    const row = isScene(scene) && rows.find(({ rank }) => rank === scene.rank);
    // With as many scenes as rows, and no unknown or repeated rank, each row ends up with exactly
    // one scene.
    if (!row || checked.has(row.rank)) throw new Error('AI 제목·설명 형식을 확인하지 못했어요.');
    for (const text of [scene.title, scene.description]) refuseOtherLanguage(text, row.sourceTitle, language);
    checked.set(row.rank, { ...scene });
  }
  // The reply may list its scenes in any order; the rows decide the order here.
  return rows.flatMap(({ rank }) => checked.get(rank) ?? []);
}

function isScene(scene: unknown): scene is RankingCopyScene {
  if (!isRecordOf(scene, 'rank', 'title', 'description')) return false;
  return typeof scene.rank === 'number' && isTextUpTo(60, scene.title) && isTextUpTo(180, scene.description);
}

/**
 * Wraps the text as a translation list of one. Both sides carry id 0 so that they pair up, and a
 * failure there reaches the caller unchanged.
 */
function refuseOtherLanguage(text: string, source: string, language: TranslationTarget): void {
  validateTranslations({ translations: [{ id: 0, text }] }, [{ id: 0, text: source }], language);
}
