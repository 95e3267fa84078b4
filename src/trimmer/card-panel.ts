/*
 * Turns the trimmer's state into the markup of the recommendation panel and patches it into the
 * page. Control runs from `renderRecommendations`, which first lets each card be completed, then
 * writes the head, the card frames, the contents of each frame and the generate area. The view
 * functions below it build markup from the state they are given, and a part that doesn't apply
 * gives `false` instead. A card is known by its place in `recommendations`: the sets of selected
 * and opened cards, the playing keys and the values in the hooks all count on that number, so the
 * list and its frames must keep the same order.
 */
import {
  MUSIC_DURATION_PRESETS,
  MUSIC_PHRASE_PRESETS,
  MUSIC_PREROLL_PRESETS,
  resolveMusicPhraseMeta,
  type SecondsPreset,
} from '../copy/music-settings';
import type { Recommendation, RecommendationCue } from '../model/recommendation';
import { SEGMENT_LEVEL_PRESETS, segmentLevelSamplePair } from '../render/frame/segment-levels';
import { html, type Markup } from '../shared/html';
import { patchMarkup } from '../shared/patch';
import { keptSeconds, totalSeconds } from '../timeline/kept-time';
import { joinCards, shortSeconds } from '../timeline/short-length';
import { LONGEST_SECONDS } from '../timeline/times';
import { removedTrimRanges, trimTime } from '../timeline/trim-range';
import {
  adjacentCueForRec,
  cuesForRecommendation,
  ensureRecCopyFields,
  formatRecSmallSummary,
  kindOf,
} from './card-lines';
import {
  cardLabel,
  currentSeconds,
  isPlaying,
  isRecMatch,
  oneDecimal,
  type Side,
  selectedIndexes,
  type Trimmer,
} from './trimmer-state';

// The panel of the recommended segments. Each control carries a hook that `card-actions` knows.

/** The panel, which is there once there is a card or something to say. Each part of it is only written when it changed. */
export function renderRecommendations(t: Trimmer): void {
  const { parts, recommendations: cards, recStatus, recommendKind, musicSuggestion } = t;
  parts.panel.hidden = !cards.length && !recStatus;
  // Both calls are made for their effect, as their results are dropped. They have to come before
  // the markup is built, because the views below read the lines, headline and note of each card.
  for (const card of cards) {
    cuesForRecommendation(t, card);
    ensureRecCopyFields(t, card);
  }
  // One wording for the whole pass: `shortLabel` goes to the head, banner and tuning, while
  // `peakBadge` is the fallback for cards without a badge of their own.
  const { shortLabel, peakBadge } = resolveMusicPhraseMeta(t.music);
  // Only talk mode can suggest music. Since the tuning part needs music mode, the banner and the
  // tuning part can't both show.
  const suggestsMusic = recommendKind === 'talk' && musicSuggestion?.isLikelyMusic;
  patchMarkup(
    parts.recHead,
    html`${headView(t, shortLabel)}${suggestsMusic && bannerView(t, shortLabel)}${recommendKind === 'music' && tuningView(t, shortLabel)}`,
  );
  // The frames are written before their contents, since the loop below finds each frame by its
  // position among the children. Anything else placed in this container would shift the cards
  // against their frames.
  patchMarkup(parts.recCards, html`${cards.map((card, index) => cardFrame(t, card, index))}`);
  cards.forEach((card, index) => {
    const frame = parts.recCards.children[index];
    if (frame) patchMarkup(frame, cardView(t, card, index, peakBadge));
  });
  patchMarkup(parts.recGenerate, html`${cards.length > 0 && generateView(t)}`);
}

/**
 * The boolean is turned into text because ARIA expects the word "true" or "false", and a bare
 * `false` is what these templates use to leave something out.
 */
const pressed = (isPressed: boolean) => html`aria-pressed="${String(isPressed)}"`;

function headView(t: Trimmer, shortLabel: string): Markup {
  const { recommendations: cards, recommendKind } = t;
  // Typing `kind` from the state keeps a tab from naming a mode that the trimmer doesn't have.
  const tab = (kind: Trimmer['recommendKind'], label: string) =>
    html`<button type="button" role="tab" data-rec-kind="${kind}" aria-selected="${String(recommendKind === kind)}">${label}</button>`;
  // Decides what the button will do next: with 3 of 3 selected it carries `none` and clears, with
  // 2 of 3 it carries `all`. Without cards this is also true, as 0 equals 0, but then the button
  // isn't written.
  const areAllSelected = selectedIndexes(t).length === cards.length;
  return html`<header data-part="head">
    <h3>🎯 추천구간 (${cards.length}개)</h3>
    <p>${t.recStatus || '주황색 구간을 눌러 미리보고 원하는 구간을 선택 생성하세요.'}</p>
    <div class="trim-switch" role="tablist" aria-label="추천구간 분석 모드">${tab('talk', '💬 일반(토크)')}${tab('music', `🎵 ${shortLabel}`)}</div>
    <div class="rec-head-tools">
      <div class="rec-count" role="group" aria-label="추천 분석 개수"><span>분석</span>${[1, 2, 3, 4, 5].map(
        count =>
          html`<button type="button" data-rec-count="${count}" ${pressed(count === t.recommendCount)}>${count}개</button>`,
      )}</div>
      <button type="button" class="trim-button" data-trim="full-wave">전체 파형</button>
      ${
        cards.length > 0 &&
        html`<button type="button" class="trim-button" data-rec-select-all value="${areAllSelected ? 'none' : 'all'}">${areAllSelected ? '선택 해제' : '전체 선택'}</button>`
      }
    </div>
  </header>`;
}

/**
 * Takes the reason from the suggestion and falls back on a general wording when there is none or
 * it is empty. The optional access is there because the state may hold no suggestion at all.
 */
const bannerView = (
  { musicSuggestion }: Trimmer,
  shortLabel: string,
) => html`<div class="rec-banner" data-part="banner">
  <p role="status">🎵 노래·음악 영상 감지 (${musicSuggestion?.reasonLabel || '가사·후렴 패턴'}) · 빌드업+${shortLabel} 구간으로 찾을까요?</p>
  <button type="button" class="trim-button" data-rec-accept-music>🎵 ${shortLabel} 전환</button>
  <button type="button" class="trim-button" data-rec-dismiss-music aria-label="노래 모드 제안 닫기">✕</button>
</div>`;

function tuningView({ music }: Trimmer, shortLabel: string): Markup {
  // `customPhrase` is only put on show while the style is `custom`; the other styles leave out its
  // input.
  const { targetDuration, preRoll, phraseStyle, customPhrase } = music;
  // The length moves in steps of 2 seconds and the pre-roll in steps of 0.5. A pre-roll of 0 is a
  // valid choice with its own wording, not a missing value.
  return html`<div class="rec-tuning" data-part="tuning" role="group" aria-label="노래 표현 및 길이·프리롤 설정">
    <p>🏷️ 노래 표현 <b>${shortLabel}</b></p>
    <div class="rec-chips">
      ${MUSIC_PHRASE_PRESETS.map(({ id, label }) => html`<button type="button" data-rec-music-phrase="${id}" ${pressed(id === phraseStyle)}>${label}</button>`)}
      ${
        phraseStyle === 'custom' &&
        html`<input data-rec-music-custom maxlength="24" value="${customPhrase}" placeholder="예: 소름 돋는 고음, 애절한 구절" aria-label="노래 구간 표현 직접 입력">`
      }
    </div>
    <p>⏱ ${shortLabel} 길이 <b>${targetDuration}초</b></p>
    ${lengthChips('노래 구간 길이', MUSIC_DURATION_PRESETS, targetDuration, 'data-rec-music-len', 'data-rec-music-len-step', 2)}
    <p>🎸 빌드업 프리롤 <b>${preRoll ? `${preRoll}초` : '0초(바로 후렴)'}</b></p>
    ${lengthChips('프리롤', MUSIC_PREROLL_PRESETS, preRoll, 'data-rec-music-preroll', 'data-rec-music-pre-step', 0.5)}
  </div>`;
}

/** Usual lengths to choose from, between a button that takes `step` seconds off and one that adds them. */
function lengthChips(
  name: string,
  presets: readonly SecondsPreset[],
  seconds: number,
  hook: string,
  stepHook: string,
  step: number,
): Markup {
  // The step is written with its sign, so a step of 2 gives buttons carrying -2 and 2, and the
  // hook needs no separate direction. A preset counts as pressed when it is less than a quarter of
  // a second away: for a preset of 20, a length of 20.2 marks it and 20.5 doesn't.
  return html`<div class="rec-chips">
      <button type="button" ${stepHook}="${-step}" title="${name} ${step}초 줄이기">-${step}초</button>
      ${presets.map(
        preset =>
          html`<button type="button" ${hook}="${preset.seconds}" title="${preset.desc}" ${pressed(Math.abs(seconds - preset.seconds) < 0.25)}>${preset.label}</button>`,
      )}
      <button type="button" ${stepHook}="${step}" title="${name} ${step}초 늘리기">+${step}초</button>
    </div>`;
}

/** The empty frame of a card: its marks change while the range is dragged, its content doesn't. */
function cardFrame(t: Trimmer, card: Recommendation, index: number): Markup {
  // These three marks are independent of each other, so a card can be the current range, selected
  // and playing at once.
  const marks = [
    isRecMatch(t, card) && 'active',
    t.selectedRecs.has(index) && 'selected',
    isPlaying(t, index) && 'playing',
  ];
  // The filter drops the marks that are `false`, which `join` would otherwise write out as a class
  // name.
  return html`<section class="rec-card ${marks.filter(Boolean).join(' ')}" data-own data-card="${index}" aria-label="${cardLabel(card, index)}"></section>`;
}

/**
 * Builds what goes inside a frame. The marks of the frame are left to `cardFrame`, so the two can
 * be patched apart.
 */
function cardView(t: Trimmer, card: Recommendation, index: number, phraseBadge: string): Markup {
  const label = cardLabel(card, index);
  const isOpen = t.expandedRecSet.has(index);
  const isCopyOpen = t.expandedCopySet.has(index);
  const kept = keptSeconds(card);
  const removed = removedPart(t, card);
  // With parts cut out, the label gives what is left and what went: a card from 10 to 40 that
  // keeps 25 seconds shows 25 and 5. Without any, the plain span is shown, held at 0 should the
  // end lie before the start.
  const length = removed.length
    ? `총 ${oneDecimal(kept)}초 · ✂ ${oneDecimal(removedSeconds(card))}초 제거`
    : `총 ${oneDecimal(Math.max(0, card.end - card.start))}초`;
  // The peak badge needs a flagged card and music on one side at least: the card's own kind, or
  // the mode the panel is in.
  const isPeak = card.isPeakClimax && (kindOf(t, card) === 'music' || t.recommendKind === 'music');
  // Opening the transcript also brings the copy drawer, while opening the copy drawer alone
  // doesn't bring the lines. The check mark and both toggles carry the card's number.
  return html`<div class="rec-main">
      <label><input type="checkbox" data-rec-check="${index}" aria-label="${label} 선택" ${t.selectedRecs.has(index) && 'checked'}><b>${label}</b></label>
      <button type="button" class="rec-info" data-rec-preview="${index}">
        <span><b>${trimTime(card.start)} → ${trimTime(card.end)}</b> <span>${length}</span>${isPeak && html` <em>${card.peakBadge || phraseBadge}</em>`}</span>
        <small>${formatRecSmallSummary(card)}</small>
      </button>
      <div class="rec-buttons">
        <button type="button" class="trim-button rec-play" data-rec-preview="${index}">${isPlaying(t, index) ? '■ 정지' : '▶ 미리보기'}</button>
        <button type="button" class="trim-button" data-rec-toggle-copy="${index}" aria-expanded="${String(isCopyOpen)}" title="${label} 제목·하단 해설 선택 및 수정">${isCopyOpen ? '▲ 제목·해설' : '✏️ 제목·해설'}</button>
        <button type="button" class="trim-button" data-rec-toggle-transcript="${index}" aria-expanded="${String(isOpen)}" title="자막 미리보기 펼치기/접기">${isOpen ? '▲ 접기' : '▼ 자막'}</button>
      </div>
    </div>
    ${(isOpen || isCopyOpen) && renderRecCopyDrawer(card, index, false)}
    ${isOpen && linesView(t, card, index)}`;
}

/**
 * `restorePart` asks for the same list with the same arguments and picks a part from it by
 * position. Change the arguments in one place only and a restore button could bring back another
 * part.
 */
const removedPart = (t: Trimmer, card: Recommendation) => removedTrimRanges(t.options.duration, card.cuts, card);
/**
 * The outer span minus what is kept, so 30 seconds with 25 kept gives 5. Held at 0 so that
 * rounding can't show a negative amount.
 */
const removedSeconds = (card: Recommendation) => Math.max(0, card.end - card.start - keptSeconds(card));

/** Headline and commentary of a card. The compact one stands among those of a combined short. */
export function renderRecCopyDrawer(card: Recommendation, index: number, isCompact: boolean): Markup {
  const label = cardLabel(card, index);
  // A card that has made no choice shows its note; just an explicit `false` turns it off.
  const showsNote = card.showReinterpretation !== false;
  // Turning the note off disables its input but leaves the text in it, so it is still there when
  // the note is turned on again.
  return html`<div class="rec-copy ${isCompact && 'compact'}" data-copy="${index}" role="group" aria-label="${label} 제목 및 하단 해설 선택">
    <div class="rec-copy-head"><b>🎯 ${label} 제목 · 하단 해설</b>
      <label><input type="checkbox" data-rec-show-reinterp="${index}" ${showsNote && 'checked'}>하단 해설 표시</label>
      ${!isCompact && html`<button type="button" class="trim-button" data-rec-jump-copy="${index}">크게 수정</button>`}
    </div>
    <div class="rec-copy-row"><span>✏️ 제목</span>
      <input data-rec-headline-input="${index}" maxlength="300" value="${card.headline}" placeholder="${label} 상단 제목을 입력하세요" aria-label="${label} 상단 제목">
      <button type="button" class="trim-button" data-rec-recommend-headline="${index}" data-rec-ai-headline="${index}">제목추천</button>
      <button type="button" class="trim-button" data-rec-rerecommend-headline="${index}">재추천</button>
    </div>
    <div class="rec-copy-row"><span>💬 하단 해설</span>
      <input data-rec-reinterp-input="${index}" maxlength="100" value="${card.reinterpretationNote}" placeholder="${label} 하단 해설 · 추천문구" aria-label="${label} 하단 해설" ${!showsNote && 'disabled'}>
      <button type="button" class="trim-button" data-rec-recommend-note="${index}">추천문구</button>
      <button type="button" class="trim-button" data-rec-rerecommend-note="${index}">재추천</button>
    </div>
  </div>`;
}

function linesView(t: Trimmer, card: Recommendation, index: number): Markup {
  const label = cardLabel(card, index);
  const kept = oneDecimal(keptSeconds(card));
  const removed = removedPart(t, card);
  // The card's own choice wins, even when it is `false`; the setting for all cards counts only
  // where the card has none. With `||`, a card set to show its subtitles would be hidden again.
  const isHidden = card.hideSubtitles ?? t.hideAllSubtitles;
  // Each line gets the key of card number and position in `cues`, so "2:0" is the first line of
  // the third card. Adding, splitting or deleting a line shifts the keys after it. The row about
  // an added line belongs to the card named in `extendPlayFrom`, which `extendCard` sets and
  // `goToLine` clears.
  return html`<div class="rec-drawer ${isHidden && 'all-hidden'}" data-part="lines">
    <div class="rec-total"><b>⏱ 선택 구간 총 ${kept}초${removed.length > 0 && ` (✂ ${oneDecimal(removedSeconds(card))}초 잘라냄)`}</b><span>최대 ${LONGEST_SECONDS}초</span>
      <button type="button" class="trim-button" data-rec-toggle-hide-subs="${index}" title="글자가 안 맞을 때 영상·목소리는 남기고 자막만 숨기기" ${pressed(isHidden)}>${isHidden ? '👁 자막 다시 표시' : '🙈 자막 안 보이게'}</button>
    </div>
    <div class="rec-lines" role="group" aria-label="${label} 자막 대사 목록">
      ${neighbourView(t, card, index, 'prev')}
      ${card.cues.map((line, place) => lineView(t, line, `${index}:${place}`))}
      ${
        t.extendPlayFrom?.rIdx === index &&
        html`<div class="rec-added" data-part="added"><span>✓ 추가한 자막 반영됨 · 총 ${kept}초</span>
          <button type="button" class="trim-button" data-rec-play-added="${index}">▶ 추가 대사부터 재생</button></div>`
      }
      ${neighbourView(t, card, index, 'next')}
      <div class="rec-line-tools" data-part="line-tools"><button type="button" class="trim-button" data-rec-add-cue="${index}">＋ 빈 줄 직접 입력</button>
        <b>총 ${kept}초</b><span>▶ 듣기 · 🙈 글자 숨김 · ✕ 구간 삭제</span></div>
    </div>
    ${
      removed.length > 0 &&
      html`<div class="rec-restore" data-part="restore" role="group" aria-label="잘라낸 대사·목소리 복구">${removed.map(
        part =>
          html`<button type="button" data-rec-restore-cut="${index}:${part.index}">✂ ${trimTime(part.start)}~${trimTime(part.end)} 구간·목소리 잘라냄 · 복구 ✕</button>`,
      )}</div>`
    }
    <div class="rec-drawer-end" data-part="end"><button type="button" class="trim-button" data-rec-edit-subtitles="${index}">✏️ 자막 탭에서 크게 편집</button>
      <button type="button" class="trim-button" data-rec-collapse-transcript="${index}">접기 ✕</button></div>
  </div>`;
}

/**
 * Each pair holds the name of the offer and the text of its add button. The partial pair is for a
 * line whose sound is added without a new line in the card, as `addNeighbour` does for partial
 * offers.
 */
const NEIGHBOUR_TEXTS = {
  prev: {
    title: '눌러서 이전 대사 한 줄만 듣기',
    partial: ['잘린 앞부분', '＋ 앞부분 포함'],
    whole: ['이전 대사', '＋ 앞자막 추가'],
  },
  next: {
    title: '눌러서 다음 대사 한 줄만 듣기',
    partial: ['잘린 끝부분', '＋ 끝까지 포함'],
    whole: ['다음 대사', '＋ 다음자막 추가'],
  },
} as const;

function neighbourView(t: Trimmer, card: Recommendation, index: number, side: Side): Markup | false {
  const offer = adjacentCueForRec(t, card, card.cues, side);
  if (!offer) return false;
  const texts = NEIGHBOUR_TEXTS[side];
  const [name, add] = offer.partial ? texts.partial : texts.whole;
  // A partial offer shows the times of the piece on offer, a whole one those of the line itself.
  const { start, end } = offer.partial ? offer : offer.cue;
  // Measured on the offer, which can differ from the times shown, and at least 0.1 so that the
  // gain doesn't read as nothing.
  const seconds = Math.max(0.1, offer.end - offer.start);
  // Announces that the opposite edge will give way. With 3 seconds left below the limit, an offer
  // of 5 is marked and one of 2 isn't. Offers over 30 seconds go unmarked, because
  // `extendedSegments` refuses those when the card would get too long. The 0.001 absorbs rounding
  // in the sum.
  const needsFitting = keptSeconds(card) + seconds > LONGEST_SECONDS + 0.001 && seconds <= 30;
  // Neighbours use `adj:` and the card's own lines `rec:`, as both share the one playing key.
  const isPlayed = t.playingCueKey === `adj:${index}:${side}`;
  return html`<div class="rec-neighbour ${isPlayed && 'playing'}" data-side="${side}">
    <button type="button" data-rec-adj-seek="${index}:${side}" title="${texts.title}">
      <small>${isPlayed ? '■ 정지 · ' : '▶ '}${name} · ${trimTime(start)}~${trimTime(end)} (+${oneDecimal(seconds)}초)${needsFitting && ` · ${LONGEST_SECONDS}초 맞춤`}</small>
      <span>${offer.cue.text}</span></button>
    <button type="button" class="trim-button" data-rec-extend-cue="${index}:${side}">${add}</button>
  </div>`;
}

function lineView(t: Trimmer, line: RecommendationCue, key: string): Markup {
  const isPlayed = t.playingCueKey === `rec:${key}`;
  const time = trimTime(line.start);
  // Estimates the height at 18 characters a row, within 1 to 4 rows: 40 characters give 3, an
  // empty text 1, and 100 stop at 4.
  const rows = Math.min(4, Math.max(1, Math.ceil(line.text.length / 18)));
  // A hidden line stays in the list with its text, marked by a class, so it can still be edited
  // and shown again.
  return html`<div class="rec-line ${isPlayed && 'playing'} ${line.hidden && 'hidden-line'}" data-line="${key}">
    <button type="button" class="rec-time" data-rec-cue-time="${key}" title="이 위치로 이동">${time}</button>
    <button type="button" data-rec-cue-play="${key}" title="이 자막 한 줄만 듣기 (${time}~${trimTime(line.end)})" aria-label="${time} 자막 한 줄만 듣기">${isPlayed ? '■' : '▶'}</button>
    <textarea data-rec-cue-text="${key}" rows="${rows}" placeholder="자막 대사를 입력하세요" aria-label="${time} 자막">${line.text}</textarea>
    <button type="button" data-rec-cue-hide="${key}" ${pressed(Boolean(line.hidden))}
      title="${line.hidden ? '숨긴 자막 다시 보이게 하기' : '글자가 안 맞을 때 영상·소리는 남기고 이 줄 자막만 숨기기'}"
      aria-label="${line.hidden ? '이 줄 자막 다시 표시' : '이 줄 자막만 안 보이게'}">${line.hidden ? '👁' : '🙈'}</button>
    <button type="button" data-rec-cue-split="${key}" title="커서 위치에서 자막 나누기">✂</button>
    <button type="button" data-rec-cue-del="${key}" data-at="${line.start}" title="이 자막과 구간·목소리 잘라내기">✕</button>
  </div>`;
}

function generateView(t: Trimmer): Markup {
  const selected = selectedIndexes(t);
  // A selected number without a card adds nothing to the total, since `flatMap` drops the empty
  // list.
  const total = oneDecimal(totalSeconds(selected.flatMap(index => t.recommendations[index] ?? [])));
  // With nothing selected, the button speaks of the current range and its length instead; the hook
  // keeps the same value in both cases.
  const label = selected.length
    ? `✨ 선택한 추천구간 ${selected.length}개 쇼츠 생성 (총 ${total}초)`
    : `✨ 현재 선택 구간으로 쇼츠 생성 (총 ${oneDecimal(currentSeconds(t))}초)`;
  // Joining needs at least two segments, so the combine part is left out below that.
  return html`<button type="button" class="trim-make" data-rec-generate="selected">${label}</button>
    ${selected.length > 1 && combineView(t, selected)}`;
}

/** How several segments are joined into one short. */
function combineView(t: Trimmer, selected: number[]): Markup {
  const isShared = t.combineCopyMode === 'shared';
  // Keeps the original number beside each card, as the hooks need that and not the place in the
  // selection: with 0 and 2 selected, the second entry still carries 2.
  const cards = selected.flatMap(index => {
    const card = t.recommendations[index];
    return card ? [{ card, index, label: cardLabel(card, index) }] : [];
  });
  const count = selected.length;
  const clockMode = t.combineBetweenClock ? 'between' : 'none';
  // The clock between segments is handed to the length calculation, so this total needn't equal
  // the plain sum in `generateView`. `clockMode` stands after the spread to win over one from the
  // joined cards.
  const total = oneDecimal(shortSeconds({ ...joinCards(cards.map(({ card }) => card)), clockMode }));
  const level = { segmentLevelStyle: t.combineLevelStyle, segmentLevelCustom: t.combineLevelCustom };
  // Hooks are passed as markup, so that one can be a bare attribute or an attribute with a value.
  const button = (hook: Markup, label: string) =>
    html`<button type="button" class="trim-button" ${hook}>${label}</button>`;
  const check = (hook: Markup, isChecked: boolean, label: Markup | string) =>
    html`<label><input type="checkbox" ${hook} ${isChecked && 'checked'}><span>${label}</span></label>`;
  // Gives one button per selected card to take over its headline or note; the value joins kind and
  // card number, such as "note:2".
  const pick = (kind: 'headline' | 'note', name: string) =>
    cards.map(({ index, label }) => button(html`data-rec-pick-shared="${kind}:${index}"`, `${label} ${name} 사용`));

  // Shared copy offers pickers, separate copy shows the compact drawer of each card, with the same
  // fields as in the card itself. The clock row disappears just for an explicit `false`, so
  // leaving the option out keeps it. The level chips need the level switched on, and the free text
  // needs the `custom` style as well.
  return html`<button type="button" class="trim-make" data-rec-generate="combine">🎬 선택한 ${count}개 구간을 1개 쇼츠로 만들기 (총 ${total}초)</button>
    <div class="rec-combine" data-part="combine">
      <div role="group" aria-label="추천별 제목·하단 해설 표시 방식"><p>📝 추천별 제목 · 하단 해설 선택</p>
        <div class="rec-chips">
          <button type="button" data-rec-copy-mode="per-segment" ${pressed(!isShared)}>추천별 각각 표시 (${cards.map(({ label }) => label).join(' → ')})</button>
          <button type="button" data-rec-copy-mode="shared" ${pressed(isShared)}>합본 공통 1개로 표시</button>
        </div></div>
      ${
        isShared
          ? html`<div class="rec-row" data-part="headline"><span>✏️ 공통 제목 선택:</span>${pick('headline', '제목')}
              ${button(html`data-rec-shared-headline-rec`, '제목추천')}${button(html`data-rec-shared-headline-rerec`, '재추천')}</div>
            <div class="rec-row" data-part="note"><span>💬 공통 해설 선택:</span>${pick('note', '해설')}</div>`
          : cards.map(({ card, index }) => renderRecCopyDrawer(card, index, true))
      }
      <div class="rec-row" data-part="headlines"><span>✏️ 선택한 ${count}개 구간 상단 제목 추천 · 재추천</span>
        ${button(html`data-rec-headline-rec`, '제목추천')}${button(html`data-rec-headline-rerec`, '재추천')}</div>
      <div class="rec-row" data-part="notes">${check(html`data-rec-reinterp`, t.combineReinterp, `💬 선택한 ${count}개 구간 하단 해설 · 재추천 표시`)}
        ${button(html`data-rec-rerecommend`, '재추천')}</div>
      ${
        t.options.hasBetweenClock !== false &&
        html`<div class="rec-row" data-part="clock">${check(html`data-rec-between-clock`, t.combineBetweenClock, '🕒 영상 사이에 시계 넣기 (끄면 시계 없이 연결)')}</div>`
      }
      <div class="rec-row" data-part="level">${check(
        html`data-rec-segment-level`,
        t.combineSegmentLevel,
        html`🏷️ 재생 중 자막 쪽에 <b>${segmentLevelSamplePair(level)}</b> 표시`,
      )}</div>
      ${
        t.combineSegmentLevel &&
        html`<div class="rec-chips" data-part="levels" role="group" aria-label="구간 표시 문구 선택">${SEGMENT_LEVEL_PRESETS.map(
          ({ id, label }) =>
            html`<button type="button" data-rec-level-style="${id}" ${pressed(id === t.combineLevelStyle)}>${label}</button>`,
        )}
        ${
          t.combineLevelStyle === 'custom' &&
          html`<input data-rec-level-custom maxlength="40" value="${t.combineLevelCustom}" placeholder="예: 추천템, 1단계 / 추천템 1, 가방, 파우치" aria-label="구간 표시 문구 직접 입력">`
        }</div>`
      }
    </div>`;
}
