/*
 * Runs the dialog that turns a topic into a new draft, translating the topic first where the
 * chosen language calls for it. `resolveTopic` settles the text to search by, from the topic
 * itself, a translation still held or a new one; `run` then closes the dialog and `populate`
 * gathers candidates and loads the draft. The dialog's functions share `translation`, the last
 * result, and `working`, the translation under way. An edit of the topic or the language resets
 * both, so an old result cannot pass for the new request.
 */
import { isNative } from '../../bridge/plugins';
import { shortLink } from '../../bridge/video-links';
import { isTranslationTarget } from '../../language/language-policy';
import {
  TOPIC_LANGUAGES,
  topicNeedsTranslation,
  topicSourceLanguage,
  topicTranslationResult,
} from '../../language/topic-translation';
import type { CatalogVideo } from '../../model/catalog-video';
import type { OutputLanguage, TopicTranslation, TranslationTarget } from '../../model/translation';
import { followAbort, isAbort, raceAbort } from '../../shared/abort';
import { html, type Markup, partOf, selectOptions } from '../../shared/html';
import { icon } from '../../shared/icons';
import { patchMarkup } from '../../shared/patch';
import { readSettingText, writeSettingText } from '../../shared/settings';
import { messageOf } from '../../shared/text';
import { openStudioDialog } from '../core/dialog';
import { loadDerived } from '../core/edits';
import { whileLocked } from '../core/lock';
import { stop } from '../core/stage';
import { bringIntoView, fail, isDisposed, isOnProject, type RankingContext, type Studio } from '../core/state';
import { createTopicRanking, type RankingCandidate } from '../model/populate-data';
import type { RankingProject } from '../model/project-data';
import { RANKING_MIN_SCENES } from '../model/summary-data';
import './topic-ui.css';

const LANGUAGE_KEY = 'kovimbra-ranking-topic-language';
const LONGEST_TOPIC = 120;
const TRANSLATING = '주제를 번역하는 중…';

/** A topic and the text by which it is searched. Only a text that a model wrote names one. */
interface ResolvedTopic extends Pick<TopicTranslation, 'topic' | 'text'>, Partial<Pick<TopicTranslation, 'model'>> {
  target: OutputLanguage;
}

/**
 * An unknown or missing id gives undefined, and the callers choose the fallback.
 */
const topicLanguage = (id: unknown) => TOPIC_LANGUAGES.find(language => language.id === id);

/** Opens the dialog that makes a new draft of the videos that match a topic. */
export function handleAutoPopulate(studio: Studio): void {
  stop(studio);
  const { project } = studio;
  const label = '주제별 후보 영상 자동 첨가';
  const { dialog, signal, close, onPress } = openStudioDialog(studio, 'rank-topic', label, topicMarkup(project));
  const field = partOf<HTMLInputElement>(dialog, 'input');
  const language = partOf<HTMLSelectElement>(dialog, 'select');
  const result = partOf(dialog, '[role="status"]');
  const problem = partOf(dialog, '[role="alert"]');
  const translateButton = partOf(dialog, '[data-auto-translate]');
  const reverseButton = partOf(dialog, '[data-auto-reverse]');
  // Starts with the translation stored in the draft, so an unchanged topic and language need no
  // second one. `reusable` checks it before use.
  let translation: ResolvedTopic | undefined = project.autoTopicTranslation;
  /** The translation that is under way. */
  let working: AbortController | undefined;

  function syncButtons(): void {
    for (const button of [translateButton, reverseButton, partOf(dialog, '[data-auto-confirm]')]) {
      // The buttons are marked and not natively disabled, so they keep the focus while a
      // translation runs.
      button.ariaDisabled = String(working !== undefined);
    }
    translateButton.textContent = working ? '번역 중…' : '주제 번역';
  }

  // Clearing `working` right after the abort matters: the stopped `translate` reaches its
  // `finally` later, finds that it is no longer the current one and leaves texts and buttons
  // alone.
  function reset(): void {
    working?.abort();
    working = undefined;
    translation = undefined;
    reverseButton.hidden = true;
    result.textContent = '';
    problem.textContent = '';
    syncButtons();
  }

  async function translate(topic: string, target: TranslationTarget): Promise<ResolvedTopic> {
    // This controller can be aborted by `reset` alone, and it also ends when the dialog's signal
    // does.
    const run = followAbort(signal);
    working = run;
    result.textContent = TRANSLATING;
    syncButtons();
    try {
      const reply = translateTopicHere(topic, target, run.signal, text => {
        // Progress that arrives after a stop would overwrite a status line that was already
        // cleared.
        if (!run.signal.aborted) result.textContent = text;
      });
      // Assigned only once the reply has arrived, so a stopped or failed run leaves `translation`
      // as it was.
      translation = await raceAbort(run.signal, reply, '주제 번역을 중지했어요.');
      return translation;
    } finally {
      // Another run may have started since; its state must not be cleared by this one.
      if (working === run) {
        working = undefined;
        result.textContent = '';
        syncButtons();
      }
    }
  }

  async function resolveTopic(): Promise<ResolvedTopic> {
    const topic = field.value.trim();
    // Falls back to English if the select holds no known language.
    const target = topicLanguage(language.value)?.id ?? 'en';
    problem.textContent = '';
    // The length is that of the trimmed topic. The error goes to `attempt`, which shows its
    // message in the dialog.
    if (!topic || topic.length > LONGEST_TOPIC) throw new Error('120자 이내로 주제를 입력해주세요.');
    // A held translation of the same topic and language comes first and a new one second. If none
    // is needed, the topic is its own search text and has no model.
    const resolved: ResolvedTopic =
      isTranslationTarget(target) && topicNeedsTranslation(topic, target)
        ? (reusable(translation, topic, target) ?? (await translate(topic, target)))
        : { topic, target, text: topic };
    result.textContent = `원문: ${topic}\n${topicLanguage(target)?.name ?? '원문'}: ${resolved.text}`;
    // Without a model nothing was translated, so there is nothing to swap.
    reverseButton.hidden = !resolved.model;
    return resolved;
  }

  async function reverse(): Promise<void> {
    if (!translation) return;
    // The translation is about to become the topic and has to keep the same limit; `maxlength`
    // does not restrain a value set by code.
    if (translation.text.length > LONGEST_TOPIC) throw new Error('번역문이 120자를 넘어요. 주제를 줄여주세요.');
    // Read before the field is overwritten, because the language of the old topic becomes the new
    // target.
    const target = topicSourceLanguage(field.value);
    field.value = translation.text;
    patchMarkup(partOf(dialog, '.rank-topic-language'), languageMarkup(target));
    // `reset` hides the pressed button, so the focus moves to one that stays.
    translateButton.focus();
    // A value set by code fires no input event, so the reset is called here. It has to come after
    // `translation.text` was read, as it drops the translation.
    reset();
    await resolveTopic();
  }

  async function run(): Promise<void> {
    // Enter can arrive while a translation runs; a second run would start another one beside it.
    if (working) return;
    const resolved = await resolveTopic();
    // During the wait the dialog may have closed or another project may have opened; the draft is
    // not made then.
    if (signal.aborted || !isOnProject(studio, project.id)) return;
    // Closed before the draft is built, which is why `populate` reports its failures by itself.
    close();
    await populate(studio, resolved);
  }

  const attempt = (work: () => Promise<unknown>) =>
    work().catch(error => {
      // A stop, such as an edit during a translation, is not shown as a problem.
      if (!isAbort(error)) problem.textContent = messageOf(error, '주제 번역을 다시 시도해주세요.');
    });
  onPress(({ dataset }) => {
    // Tested with `in`, since these attributes have no value and read as an empty string, which is
    // falsy.
    if ('autoClose' in dataset) close();
    else if ('autoReverse' in dataset) void attempt(reverse);
    else if ('autoTranslate' in dataset) void attempt(resolveTopic);
    else if ('autoConfirm' in dataset) void attempt(run);
  });
  // Even one typed letter stops the translation under way and drops the held one.
  field.addEventListener('input', reset, { signal });
  language.addEventListener(
    'change',
    () => {
      writeSettingText(LANGUAGE_KEY, language.value);
      reset();
    },
    { signal },
  );
  field.addEventListener(
    'keydown',
    event => {
      // The Enter that ends a syllable is the keyboard's own. Some web views tell so only by the key code.
      if (event.key !== 'Enter' || event.isComposing || event.keyCode === 229) return;
      event.preventDefault();
      void attempt(run);
    },
    { signal },
  );
  field.focus();
  // Selected, so that typing replaces the suggested topic.
  field.select();
}

/** The translation that is held, if it is a sound one of this very request. */
function reusable(
  held: ResolvedTopic | undefined,
  topic: string,
  target: TranslationTarget,
): ResolvedTopic | undefined {
  try {
    // Throws for a missing or unfitting translation; the catch turns that into undefined, and the
    // caller translates anew.
    return topicTranslationResult(held, { topic, target });
  } catch {
    return undefined;
  }
}

async function translateTopicHere(
  topic: string,
  target: TranslationTarget,
  signal: AbortSignal,
  report: (text: string) => void,
): Promise<TopicTranslation> {
  // Imported on demand, so only the translator that this platform uses is loaded.
  const translate = isNative()
    ? (await import('../../planning/ondevice/ondevice-translate')).translateTopicWithOnDevice
    : (await import('../../planning/server/studio-client')).translateTopicWithServer;
  const onProgress = ({ phase, position, message }: { phase?: string; position?: number; message?: string }) =>
    report(phase === 'queued' ? `주제 번역 대기 중 · ${position || 1}번째` : message || TRANSLATING);
  return translate(topic, target, { signal, onProgress });
}

/** Opens the draft of a topic. It tells of a failure itself, and the current draft stays then. */
async function populate(studio: Studio, { topic, target, text, model }: ResolvedTopic): Promise<void> {
  const { toast } = studio.context;
  const projectId = studio.project.id;
  await whileLocked(studio, async () => {
    const candidates = await gatherCandidates(studio.context);
    // The candidates took time to gather, and the project they were meant for may be gone.
    if (!isOnProject(studio, projectId)) return;
    const search = { searchTopic: text, searchLanguage: target };
    const { draft, empty, added } = createTopicRanking(studio.project, candidates, topic, search);
    // Checked before anything is loaded, so a topic with too few candidates leaves the current
    // draft untouched.
    if (added < RANKING_MIN_SCENES) {
      throw new Error('이 주제의 30초 이하 후보가 2개 미만이에요. 검색어를 바꿔주세요. 기존 초안은 그대로 유지했어요.');
    }
    if (model && isTranslationTarget(target)) {
      // Both states carry the translation, so the dialog can reuse it whichever of them is the
      // project when it opens.
      for (const state of [draft, empty]) state.autoTopicTranslation = { topic, target, text, model };
    }
    await loadDerived(studio, draft, empty);
    // Compared with the id of the new draft, because `loadDerived` has put it in place of the old
    // project.
    if (!isOnProject(studio, draft.id)) return;
    bringIntoView(studio, '.rank-scenes', 'start');
    // With 5 ranks and 3 candidates added, the toast also says that 2 ranks were left empty.
    const rest = added < draft.count ? ` ${draft.count - added}개 순위는 후보가 부족해 비워뒀어요.` : '';
    toast(`기존 초안은 보관하고 새 초안의 1위부터 ${added}개 후보를 구성했어요.${rest}`);
  }).catch(error => {
    if (isAbort(error) || isDisposed(studio)) return;
    fail(studio, error);
    toast(messageOf(error, '새 후보를 구성하지 못했어요.'));
  });
}

/** Every video that the device knows of. Only those of the catalog have a length, and so only they fill ranks. */
async function gatherCandidates(context: RankingContext): Promise<RankingCandidate[]> {
  // A source that fails counts as empty, so the others can still fill the draft.
  const [catalog, links, originals] = await Promise.all([
    context.allCatalog().catch(() => []),
    context.savedLinks().catch(() => []),
    context.listOriginals().catch(() => []),
  ]);
  const linked = ({ id, title, channel, views }: CatalogVideo) => ({ id, title, channel, views, url: shortLink(id) });
  // Catalog videos marked unavailable are left out. Originals carry a source id and name instead
  // of a link.
  return [
    ...catalog.filter(video => !video.unavailable).map(video => ({ ...linked(video), duration: video.duration })),
    ...links.map(linked),
    ...originals.map(({ id, title }) => ({ sourceId: id, sourceName: title, title, channel: '내 보관 원본' })),
  ];
}

/**
 * Apart from the rest of the markup because `reverse` repaints just this label with another
 * language selected.
 */
function languageMarkup(selected: string): Markup {
  return html`번역해서 찾을 언어<select aria-label="주제 번역 언어">${selectOptions(TOPIC_LANGUAGES, selected)}</select>`;
}

function topicMarkup({ autoTopic, autoSearchLanguage, subtitle, title, count }: RankingProject): Markup {
  // The draft's own language goes before the one stored from the last change, and English stands
  // in for an unknown id.
  const language = topicLanguage(autoSearchLanguage ?? readSettingText(LANGUAGE_KEY))?.id ?? 'en';
  return html`
    <header class="sheet-head">
      <h2>✨ 주제별 후보 영상 자동 첨가</h2>
      <button type="button" class="icon-button" data-auto-close aria-label="닫기">${icon('x')}</button>
    </header>
    <p class="hint">기존 초안과 완성 영상은 그대로 보관합니다. 새 초안의 1위부터 ${Math.max(RANKING_MIN_SCENES, count)}위까지 서로 다른 30초 이하 후보를 구성합니다. 최소 2개를 고르고 짧은 원본 전체를 사용합니다.</p>
    <label class="field">베스트 컷 주제<input type="text" value="${autoTopic || subtitle || title}" maxlength="${LONGEST_TOPIC}"
      placeholder="예: 강아지, 축구 명장면, 일본 여행" aria-label="자동 첨가할 주제" autocomplete="off" enterkeyhint="go"></label>
    <div class="rank-beside">
      <label class="field rank-topic-language">${languageMarkup(language)}</label>
      <button type="button" class="button small" data-auto-translate>주제 번역</button>
    </div>
    <p class="notice rank-topic-result" role="status"></p>
    <button type="button" class="button small" data-auto-reverse hidden>원문·번역 언어 바꾸기 ⇄</button>
    <p class="status error" role="alert"></p>
    <p class="hint">한국어·영어·일본어 주제를 선택한 언어로 번역해 후보를 찾습니다. 자동 첨가를 눌러도 먼저 번역하며, 후보가 부족하면 빈 순위로 남겨요.</p>
    <footer class="rank-topic-end">
      <button type="button" class="button" data-auto-close>취소</button>
      <button type="button" class="button next" data-auto-confirm>이 주제로 자동 첨가</button>
    </footer>`;
}
