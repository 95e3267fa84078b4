import type { TranslationTarget } from '../model/translation';

// Two meanings that models turn into their opposite: "don't do it", and "nobody can know".

/** Words after which "don't" and "never" forbid nothing: "Don't you love it?", "Never seen before", "Never again". */
const noCommand = [
  'i|you|he|she|it|we|they|this|that|these|those|everyone|everybody|anyone|anybody|people',
  'a|an|the|my|your|his|her|its|our|their|again|before|ever|once|more|in|on|at|to|too|so|as|than',
  'have|has|had|is|are|was|were|will|would|can|could|did|does|shall|should|might',
  'been|seen|done|gone|known|shown|thrown|grown|flown|worn|torn|born|sworn|drawn|made|felt|met|left|lost|won|kept',
  'found|told|sold|held|heard|built|sent|spent|meant|slept|taught|caught|bought|brought|thought|fought|understood',
  'broken|spoken|stolen|frozen|chosen|written|hidden|given|driven|taken|fallen|eaten|beaten|forgotten|[a-z]*[^e\\W]ed',
].join('|');

/** Follows a "don't" that tells somebody what to do. */
const isCommand = `(?!\\w)(?!\\s+(?:${noCommand})(?!\\w))`;

/** Verbs that are as well translated without a "don't": "and don't forget the bell" is "turn on the bell, too". */
const friendly =
  'worry|forget|miss|mind|hesitate|know|think|need|like|panic|rush|hurry|stop|give\\s+up|be\\s+(?:shy|afraid|surprised)';
/** Stands before a clause, also in the middle of a sentence. */
const clauseStart = '^|[.!?,;:…–—"“(\\n]\\s*|\\b(?:please|just|and|but|so|or|then)\\s+';

/** The same in Japanese: "無理しないでね" is "take care". */
const friendlyJapanese = '心配し|気にし|遠慮し|無理し|忘れ|諦め|迷わ|悩ま|焦ら|慌て|緊張し|見逃さ|泣か|怖がら|ためらわ';
/** What must be, since it can't be otherwise: "가지 않으면 안 돼요", "안 가면 안 돼요", "잊으면 안 돼요". */
const musts =
  '않으|없으|아니|모르|늦으|빠지|놓치|잊으|잊어버리|포기하|모자라|부족하|실수하|잘못하|틀리|고프|아프|다치|지치|방심하|잠들|죽으|(?:^|\\s)(?:지|[안못]\\s?\\S+)';
/** Stands after what a question would only ask for: "먹으면 안 돼요?" is "may I eat it?". */
const noQuestion = '(?![^.!。！\\n]*[?？])';

interface Prohibitions {
  /** A "don't" in a source that its translation must repeat as one. */
  orders: RegExp;
  /** What else forbids in a source: its translation may put it into other words, as long as they say no. */
  warns: readonly RegExp[];
  /** What a translation forbids with. */
  forbids: RegExp;
  /** What else a translation says no with. */
  denies: RegExp;
  /** Matches a translation that asks for two things. */
  joins: RegExp;
}

const prohibitions: Readonly<Record<TranslationTarget, Prohibitions>> = {
  ko: {
    // "끝까지 마라톤" and "밥까지 말아 먹기" only look like it.
    orders: /지\s*(?:마세요|마십시오|(?:마라고?|마요)(?![가-힣]))|(?:^|[^까])지\s*말[아라]/,
    warns: [
      /(?:^|[^까])지\s*마(?:시오)?(?![가-힣])|않도록/,
      /[^까]지\s*말(?:자|\s*것)(?![가-힣])/,
      new RegExp(`(?:(?<!${musts})면|서는|선)\\s*안\\s*(?:돼요?|됩니다|된다|되거든요)(?![가-힣])${noQuestion}`),
      /금지(?:입니다|예요|합니다|됩니다|(?:돼|되어) 있\S+)?(?:[.!]|$)/,
    ],
    // "걱정 안 하셔도 돼요" and "늦지 않게 오세요" are as usual.
    forbids:
      /지\s*[마말]|지\s*않(?:게|도록|아도)|금지|면\s*안|안\s*(?:됩니다|돼|된다)|안\s*\S+도\s*(?:됩|돼|되)|(?:^|\s)마(?:세요|십시오)/,
    denies:
      /지\s*않|않도록|(?:^|\s)(?:[안못]\s|마(?![가-힣]))|안[됩돼]|지\s*못|수\s*없|불[가법]|금물|피하|삼가|대신|위험|조심|주의|반칙|없이|빼/,
    joins: /고\s/,
  },
  en: {
    orders: new RegExp(`^(?:please\\s+)?(?:do\\s+not|don't|never)${isCommand}`, 'i'),
    warns: [
      // "Old but never boring" tells nobody what to do.
      new RegExp(
        `(?:(?:${clauseStart})(?:do\\s+not|don't)|[.!?]\\s*never)${isCommand}(?!\\s+(?:${friendly})(?!\\w))`,
        'i',
      ),
      // "He must not know" and "you shouldn't have" forbid nothing.
      new RegExp(
        `\\b(?:must|you\\s+should)(?:\\s+not|\\s+never|n't)(?!\\s+(?:be|have|want|care|feel|skip|ignore|${friendly})(?!\\w))${noQuestion}`,
        'i',
      ),
    ],
    forbids:
      /do\s+not|don't|(?:must|should)(?:\s+not|n't)|you\s+can(?:not|'t)|not allowed|never|forbidden|prohibited|no worries|no need|\bno\s+\w+ing\b|remember to/i,
    denies:
      /\b(?:not?|cannot|without|avoid\w*|prevent\w*|refrain|stop|hands off|instead of|in place of|rather than|leave \w+ alone|keep (?:\w+ )?(?:out|off|away|from)|off[- ]limits|ban|banned|illegal|against|dangerous|foul|only|watch (?:out|your)|beware)\b|n't\b/i,
    joins: /\b(?:and|then)\b/i,
  },
  ja: {
    // "食べなくてはいけません" says that somebody must.
    orders: /ないでください|ないで下さい|(?<!なく)てはいけません(?!か)/,
    warns: [
      // Not in "少ないです".
      new RegExp(`(?<!${friendlyJapanese})ないで(?![すしあ])`),
      new RegExp(
        `(?:(?<!なく)(?:ては|ちゃ)|[んい](?:では|じゃ))(?:いけ|な[らり]|だめ|ダメ|駄目)(?!\\S*か(?:[。\\s]|$))${noQuestion}`,
      ),
      // "触るな" forbids, "困るな" and "使えるな" only muse.
      /(?:^|[をも。！!、\s]|絶対に?|決して)[一-龯]{1,2}[ぁ-ん]{0,2}[るうくすつぶむぐ](?<!困る|違う|合う|思う|よう|迷う|悩む|諦める|[あいえかきぎなまれわ]る|[^開]ける)なよ?(?:[。！!、\s]|$)/,
      /禁止(?:です)?(?:[。！!]|$)/,
    ],
    forbids:
      /ないで|(?:[てで]は|ちゃ|じゃ|[ただ]ら)(?:いけ|な[らり]|だめ|ダメ|駄目)|禁止|[るうくすつぶむぐ]なよ?(?![ぁ-ん])|しないこと|(?:忘れ|心配|見逃し)なく|忘れずに|心配は?[い要][りら]|なくても?(?:いい|大丈夫)|ないよう/,
    // "食べずに" says no; "必ず", "まず" and "はず" don't.
    denies:
      /ない|(?:では|じゃ)なく|なかった|ません(?!か)|代わり|ずに|(?<![必まは])ず(?![ぁ-ん])|避け|防|控え|遠慮|やめ|だめ|ダメ|駄目|禁|違法|危険|反則|注意|お断り|[るうくすつぶむぐ]な(?![ぁ-ん])/,
    // Not in "取っておいてください" or "食べてみてください".
    joins: /(?:て|[んい]で)(?!くだ|ね|よ|み|お[いき]|[。！!\s]|$)/,
  },
};

const languages = Object.values(prohibitions);

/** What says "must" in Japanese with two words that say no: "開けなければなりません" forbids nothing. */
const japaneseMust =
  /(?:な(?:ければ|くては|くちゃ|きゃ)|ないと|ねば)(?:(?:な[らり]|いけ)(?:な\S|ません)?|だめ|ダメ|駄目)|な(?:くちゃ|きゃ)(?=[。！!、\s]|$)/g;

/** A text as the rules read it. */
const plain = (text: string): string => text.replace(/[’‘ʼ]/g, "'");
const plainTranslation = (text: string, target: TranslationTarget): string =>
  target === 'ja' ? text.replace(japaneseMust, '') : plain(text);

/** "열지 말고 기다리세요" is as well "wait", but not "open it and wait". "고민하지 말고" is "subscribe and like", too. */
const instead = /(?<!까|걱정하|고민하|망설이|주저하|포기하|서두르|놓치|잊|참)지\s*말고(?![가-힣])|면\s*안\s*되고/;

/** Whether a translation of an outright "don't" still forbids. */
export function keepsProhibition(source: string, text: string, target: TranslationTarget): boolean {
  if (!languages.some(({ orders }) => orders.test(source))) return true;
  return prohibitions[target].forbids.test(plainTranslation(text, target));
}

/** Whether a translation keeps every "don't", also one inside a sentence, a casual one, and a "so that it doesn't". */
export function keepsWarning(source: string, text: string, target: TranslationTarget): boolean {
  if (!keepsProhibition(source, text, target)) return false;
  const { forbids, denies, joins } = prohibitions[target];
  const translation = plainTranslation(text, target);
  if (forbids.test(translation) || denies.test(translation)) return true;
  return (
    !languages.some(({ warns }) => warns.some(warning => warning.test(plain(source)))) &&
    !(instead.test(source) && joins.test(text))
  );
}

const cannotKnow = /알\s*수가?\s*없|cannot\s+(?:know|tell|determine|predict)/i;

const negations: Readonly<Record<TranslationTarget, RegExp>> = {
  ko: /수[가는도]?\s*없|모[르른를릅]|몰[라랐]|불가|(?:길|방법)이\s*없/,
  en: /\b(?:can|could)(?:\s*not|n't|'t)|impossible|unable|unknown|unclear|no\s*(?:one|body) (?:knows|can|could)|never know|(?:not|n't) know|no (?:way|telling)|who knows|hard to (?:say|tell|know)/i,
  ja: /分から|わから|(?:分か|わか)り(?:ません|ようがな)|知(?:ることはでき|りようがな|る(?:すべ|術|方法)[がはも]な)|特定でき|(?:予測|予想|判断|断定)(?:でき(?:な|ま?せん|ず)|不)|不明|見当もつか(?:な|ません)/,
};

const certainties: Readonly<Partial<Record<TranslationTarget, RegExp>>> = {
  en: /\b(?:definitely|certainly)\s+know\b/i,
  ja: /必ず\s*(?:分かる|わかる|知ることができる|判明する)/,
};

/** Whether a translation of "nobody can know" keeps from saying that somebody does. */
export function keepsCannotKnow(source: string, text: string, target: TranslationTarget): boolean {
  if (!cannotKnow.test(source)) return true;
  const translation = plain(text);
  return negations[target].test(translation) && !certainties[target]?.test(translation);
}
