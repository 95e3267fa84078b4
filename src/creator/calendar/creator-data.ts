import {
  type CreatorChannel,
  type CreatorData,
  type CreatorMediaRef,
  type CreatorMetric,
  type CreatorPost,
  POST_STAGES,
  REVIEW_KEYS,
} from '../../model/creator';
import { textSettings } from '../../render/text/text-settings';
import { cutText, isRecord, numberOrZero } from '../../shared/text';
import { validDay } from './days';

// The rules that a record passes before it is written. The first that fails ends the change with its sentence.

/**
 * What a form gives for a record: any field may be missing, and a number or a flag may come as text. A new record takes
 * its `newId`, where it has one.
 */
export type Input<Fields> = { readonly [Name in keyof Fields | 'newId']?: unknown };

export type PostInput = Input<CreatorPost & { confirmPublished: boolean }>;

export const PLATFORMS: readonly { id: CreatorChannel['platform']; name: string }[] = [
  { id: 'youtube', name: 'YouTube' },
  { id: 'instagram', name: 'Instagram' },
  { id: 'facebook', name: 'Facebook' },
  { id: 'other', name: '기타' },
];

/** The least and the greatest value of each figure. */
export const FIGURE_RANGES = {
  elapsedHours: [0, 87_600],
  lengthSeconds: [0.1, 3600],
  views: [0, 1e12],
  engagedViews: [0, 1e12],
  stayed: [0, 100],
  viewed: [0, 10_000],
  averageSeconds: [0, 36_000],
} as const;

export type Figure = keyof typeof FIGURE_RANGES;

const MEDIA_KINDS = ['batch', 'export', 'workflow'] as const;

/** A value as trimmed text of at most `length` UTF-16 code units. */
export const clampText = (value: unknown, length = 300): string => cutText(String(value ?? '').trim(), length);

export const byId = <Item extends { id: string }>(items: readonly Item[], id: unknown): Item | undefined =>
  items.find(item => item.id === id);

const idOf = (old: { id: string } | undefined, { newId }: Input<unknown>): string =>
  old?.id ?? (clampText(newId, 100) || crypto.randomUUID());

export const activeChannels = (channels: readonly CreatorChannel[]): CreatorChannel[] =>
  channels.filter(channel => !channel.archivedAt);

export function buildChannel(input: Input<CreatorChannel>, { channels }: CreatorData): CreatorChannel {
  const name = clampText(input.name, 80);
  if (!name) throw new Error('채널 이름을 입력해주세요.');
  const old = byId(channels, input.id);
  if (input.id && !old) throw new Error('수정할 채널 설정이 없어요.');
  const platform = byId(PLATFORMS, input.platform)?.id;
  if (!platform) throw new Error('게시 플랫폼을 선택해주세요.');
  const emphasisColor = String(input.emphasisColor);
  if (!/^#[\da-f]{6}$/i.test(emphasisColor)) throw new Error('강조색을 확인해주세요.');
  const now = Date.now();
  return {
    id: idOf(old, input),
    name,
    platform,
    style: clampText(input.style, 100),
    textStyle: textSettings(input.textStyle),
    emphasisColor,
    updatedAt: now,
    createdAt: old?.createdAt ?? now,
    archivedAt: 0,
  };
}

/** An input without `media` or `checks` keeps those of the old post; every other field that is missing is emptied. */
export function buildPost(input: PostInput, { channels }: CreatorData, old?: CreatorPost): CreatorPost {
  const title = clampText(input.title, 160);
  if (!title) throw new Error('영상 제목을 입력해주세요.');
  if (!validDay(input.day)) throw new Error('올바른 예정일을 선택해주세요.');
  const time = clampText(input.time, 5);
  if (time && !/^([01]\d|2[0-3]):[0-5]\d$/.test(time)) throw new Error('게시 예정 시각을 확인해주세요.');
  const stage = POST_STAGES.find(known => known === (input.stage || '기획'));
  if (!stage) throw new Error('게시 준비 상태를 확인해주세요.');
  if (stage === '게시' && old?.stage !== '게시' && !input.confirmPublished) {
    throw new Error('SNS에서 실제 게시를 확인한 뒤 확인란을 체크해주세요.');
  }
  const channelId = clampText(input.channelId, 100);
  // A post keeps its channel when that one is archived, and can still be marked as uploaded.
  if (channelId && channelId !== old?.channelId && !byId(activeChannels(channels), channelId)) {
    throw new Error('사용할 채널 설정을 확인해주세요.');
  }
  const given = isRecord(input.checks) ? input.checks : {};
  const checks = REVIEW_KEYS.map(key => [key, Boolean(given[key] ?? old?.checks[key])]);
  const now = Date.now();
  return {
    id: idOf(old, input),
    title,
    day: input.day,
    time,
    stage,
    channelId,
    series: clampText(input.series, 120),
    order: Math.max(0, Math.floor(numberOrZero(input.order))),
    media: buildLink(input.media === undefined ? old?.media : input.media),
    notes: clampText(input.notes, 1000),
    checks: Object.fromEntries(checks),
    createdAt: old?.createdAt ?? now,
    updatedAt: now,
    publishedAt: stage === '게시' ? (old?.publishedAt ?? now) : null,
    archivedAt: old?.archivedAt ?? 0,
  };
}

function buildLink(value: unknown): CreatorMediaRef | null {
  if (!value) return null;
  const link = isRecord(value) ? value : {};
  const kind = MEDIA_KINDS.find(known => known === link.kind);
  const id = clampText(link.id, 180);
  if (!kind || !id) throw new Error('연결할 완성 영상을 확인해주세요.');
  return {
    kind,
    id,
    batchId: clampText(link.batchId, 180),
    name: clampText(link.name),
    projectId: clampText(link.projectId, 180),
    revision: numberOrZero(link.revision),
    ...(link.exportId !== undefined && { exportId: clampText(link.exportId, 180) }),
    ...(link.size !== undefined && { size: numberOrZero(link.size) }),
  };
}

export function buildMetric(input: Input<CreatorMetric>, { posts, metrics }: CreatorData): CreatorMetric {
  const post = byId(posts, input.postId);
  if (!post || post.archivedAt) throw new Error('성과를 기록할 일정을 선택해주세요.');
  const figure = (name: Figure) => readFigure(input[name], FIGURE_RANGES[name]);
  const elapsedHours = figure('elapsedHours');
  if (elapsedHours === null) throw new Error('게시 후 경과 시간을 적어주세요.');
  const old = byId(metrics, input.id);
  const metric = {
    id: idOf(old, input),
    postId: post.id,
    lengthSeconds: figure('lengthSeconds'),
    elapsedHours,
    views: figure('views'),
    engagedViews: figure('engagedViews'),
    stayed: figure('stayed'),
    viewed: figure('viewed'),
    averageSeconds: figure('averageSeconds'),
    comment: clampText(input.comment, 1000),
    nextExperiment: clampText(input.nextExperiment, 1000),
    recordedAt: Date.now(),
  };
  if (input.id && !old) throw new Error('수정할 성과 기록을 찾지 못했어요.');
  return metric;
}

/** An empty field is "not recorded", which 0 is not. */
function readFigure(value: unknown, [least, greatest]: readonly [number, number]): number | null {
  if (!clampText(value)) return null;
  const figure = Number(value);
  if (figure >= least && figure <= greatest) return figure;
  throw new Error('성과 지표의 입력 범위를 확인해주세요.');
}
