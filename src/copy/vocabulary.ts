// The word lists by which a line of speech is judged. They hold Korean endings and topics, and some English.

/** What may follow the last word of a sentence. */
const END = `[.?!…"')~\\s]*$`;

/**
 * A pattern for any of the entries, the first that fits. Commas separate them; a blank in one stands for any blanks or
 * none.
 */
export const anyOf = (entries: string): string =>
  `(?:${entries
    .trim()
    .split(/,\s*/)
    .map(entry => entry.replace(/[?!.[\]]/g, '\\$&').replace(/\s+/g, '\\s*'))
    .join('|')})`;

const ending = (entries: string) => new RegExp(anyOf(entries) + END);
const counted = (entries: string) => new RegExp(anyOf(entries), 'g');

/** Matches a note in brackets or a sign for music, and nothing else. */
export const nonSpeech = /^\s*(?:\[[^\]]*\]|\([^)]*\)|♪+|♬+)\s*$/;

export const productWords = counted(
  `추천, 인생템, 애착템, 애장템, 찐템, 최애, 내돈내산, 이거는, 이건, 이거 진짜, 가방, 파우치, 향수, 립밤, 립스틱, 립, 크림, 빗, 쿠션,
  지갑, 키링, 비타민, 선크림, 핸드크림, 마스카라, 안경, 선글라스, 핫소스, 소스, 데오드란트, 이어폰, 탄생석, 가격, 구매, 선물, 꿀팁,
  팁입니다, 비결, 장점, 써보, 보여드, 소개, 브랜드, 제품, 아이템, 데일리`,
);

/** Words that make a viewer stay. */
export const hookWords = counted(
  `?, !, 1위, 첫 번째, 두 번째, 세 번째, 진짜, 완전, 대박, 실제로, 꼭 사, 저만 먹고, 무조건, 유일하게, 최초, 최고`,
);

export const insightWords = counted(
  `이유, 비결, 핵심, 결국, 중요, 포인트, 덕분, 때문, 효과, 장점, 차이, 방법, 꿀팁, 추천, 최고, 대박, 실제로, 직접, 꼭, 절대, 무조건,
  원래, 사실, 느낌, 변화, 결과, 인생템, 찐템, 관리, 케어, 탄력, 보습, 성분, 콜라겐, 세럼, 패치, 목주름`,
);

export const numberWithUnit = /\d+\s*(?:개|번|초|분|시간|일|달|년|원|만원|%|배|위|살|명|가지|단계|g|ml|kg|cm)/i;

/** Matches a line that asks to subscribe, or points to the next video. */
export const outro = new RegExp(
  anyOf('구독하기, 구독과 좋아요, 좋아요 와 구독, 알림 설정, 암암 설정, 댓글도 많이, 다음 영상에서'),
);

/** Matches the end of a sentence that goes on, or only announces something. */
export const danglingEnd = ending(
  `니까, 으니, 는데, 은데, 건데, 인데, 던데, 텐데, 는데요, 은데요, 건데요, 인데요, 던데요, 텐데요, 해서, 아서, 어서, 여서, 지만, 면서,
  려고, 으려고, 다가, 길래, 더니, 면, 으면, 거나, 든지, 같아서, 좋아해서, 있어서, 없어서, 때문에, 위해서, 통해서, 보여 드릴게요,
  보여 드리겠습니다, 소개해 드릴게요, 소개해 보겠습니다, 소개해 볼게요, 시작해 보겠습니다, 해볼까요, 볼까요, 할까요, 있을까요, 뭐가 있냐,
  어떤 것들, 무엇이 있을까요`,
);

const subject = '아이템, 제품, 물건, 템, 가방, 소장품, 것, 거, 얘기, 주제, 순서';
const leadIn = `^(?:${anyOf('자, 그럼, 이제, 그리고, 근데, 어')}\\s*)*`;

/** Matches a line that only announces what comes next. */
export const teaser = new RegExp(
  [
    `${leadIn}(?:그?다음)\\s*${anyOf(subject)}`,
    `${leadIn}${anyOf('첫 번째, 두 번째, 세 번째, 네 번째, 이번, 마지막')}\\s*${anyOf(`${subject}, 추천템`)}[은는이가도]?` +
      `(?:${END}|\\s*${anyOf('소개, 보여, 알려, 뭐냐면, 이건데, 요건데')})`,
    `${leadIn}제\\s*[가-힣]{1,8}\\s*먼저\\s*소개`,
    `다음\\s*${anyOf('아이템, 제품, 물건, 템, 순서')}`,
    `${anyOf('이건데, 요건데, 그건데, 저건데, 뭐냐면')}요?${END}`,
    `${anyOf('소개해, 보여, 알려')}\\s*${anyOf('보겠습니다, 볼게요, 드릴게요, 드리겠습니다')}${END}`,
  ].join('|'),
);

/** Matches the end of a clause that goes on. 고 counts only after a common verb stem: 냉장고, 망고 and 최고 are nouns. */
export const openEnd =
  /(?:[하되있없같좋많않싶이했었았였겠됐왔갔봤넣먹놓볶굽썰섞닦씻작크쁘볍르리우지나주보쓰들가오다라려]고|며|보다)$/;

/** Matches a line that greets, thanks, or says what will be done next: nothing that a viewer wants to read. */
export const courtesy = new RegExp(
  `^다음은\\s|${anyOf(
    `안녕하세요, 안녕하십니까, 안녕하세요 여러분, 반갑습니다, 감사합니다, 고맙습니다, 수고하셨습니다, 부탁드려요, 부탁드립니다, 볼게요, 보겠습니다,
  드릴게요, 드리겠습니다, 뵙겠습니다, 받겠습니다`,
  )}${END}`,
);

/** Matches a line that ends in a greeting, a farewell or thanks. */
export const greeting = ending(
  `안녕하세요, 안녕하십니까, 안녕하세요 여러분, 반갑습니다, 감사합니다, 감사해요, 감사드립니다, 고맙습니다, 고마워요, 수고하셨습니다, 안녕,
  안녕히 계세요, 안녕히 가세요, 또 만나요, 다음에 만나요, 다음에 봐요, 뵙겠습니다, 뵐게요, thank you, Thank you, for watching`,
);

/** Not in a sentence like "언제 먹어도 맛있어요", "어떻게 자르는지가 중요해요" or "왜 좋은지 알겠습니다". */
const unlessTold = `(?!.*(?:(?:든지?|[아어여해워봐가나라사자와써커져려쳐켜]도|지[가는도를]?|느냐[가는에]?|냐면)\\s|니다${END}))`;

/** Matches a question, also one that was written down without its mark. "언제나", "뭔가" and "몇 번 해 보면" ask nothing. */
export const question = new RegExp(
  `\\?\\s*$|(?:[^니]까요|[습입합됩갑]니까|[있없었았했셨겠됐봤갔왔샀](?:나요|니)|[은인는]가요)${END}|(?:^|\\s)(?:` +
    `${anyOf('어떻게, 어때, 무슨')}|왜(?![냐곡소])|뭔(?!가(?!요))|몇(?=\\s?\\S+(?:\\s\\S+)?$)|얼마(?!든|\\s?[전안없])|` +
    `어떤(?!\\s\\S+[은는]\\s)|어느(?!새|\\s?(?:날|정도|순간))|` +
    `${anyOf('무엇, 뭐, 뭘, 누가, 누구, 어디, 언제')}(?!보다|\\S*(?:나|든|든지|선가)(?!\\S)))${unlessTold}`,
);

/** Matches a text that holds or ends with a particle or a verb. A last word behind an adverb is one: "소금 좀 넣어". */
export const sentenceParts =
  /,|[가-힣](?:[은는이가을를도에고면게]|에서|으로)\s|(?:[요다죠까고며은는을를에거것봐줘]|에서|으로|부터|까지|처럼|보다|때문|정도|[좋많같]아|좋네|구나|시오|[을볼할갈살]래)$|(?:^|\s)(?:너무|진짜|정말|되게|잘|안|못|꼭|빨리|그냥|좀|벌써|아직)\s\S+$/;

/** Matches a word that stands where the subject does, but names no thing. */
export const noSubject = new RegExp(
  `^${anyOf(
    `오늘, 지금, 이번, 처음, 다음, 원래, 사실, 어제, 요즘, 평소, 여기, 거기, 이거, 그거, 저희, 우리, 여러분, 나중, 무엇, 뭐, 누구, 어디, 언제,
    얼마, 이제, 이때, 그때, 그날, 아까, 방금, 최근, 예전, 옛날, 항상, 보통, 가끔, 결국, 실제, 하나, 하루, 일주일, 이것, 그것, 저것, 모두, 전부, 절반,
    서로, 혼자, 사람, 사람들, 분들, 부분, 경우, 정도, 생각, 얘기, 이야기`,
  )}$|${anyOf('에, 에서, 까지, 보다, 로, 한테, 하, 되, 드, 싶, 같')}$`,
);

/** Matches a line that goes on with the sentence of the line before. */
export const danglingStart = new RegExp(
  `^(?:${anyOf('왜냐하면, 않, 말고, 에서, 에게, 에는, 에도, 이라서, 라서, 해서, 니까, 는데, 지만, 덜해요, 쓰는데요, 있는데요, 하는데요')}|` +
    `${anyOf('같아요, 겁니까, 를, 을, 이, 가, 은, 는, 의, 에, 도, 로, 으로')}\\s|성인(?![\\p{L}\\p{N}]))`,
  'u',
);

/** Matches a line that breaks off after a word that needs another. */
export const fragmentEnd = new RegExp(
  `(?:^|\\s)${anyOf(
    `저는, 제가, 이건, 이거는, 그건, 너무, 정말, 진짜, 엄청, 완전, 계속, 약간, 이렇게, 어떻게, 그리고, 그래서, 근데, 그런데, 아니면,
    혹시, 어떤, 이런, 저런`,
  )}${END}`,
);

/** Matches the end of a sentence. Some of these also stand in `danglingEnd`: who needs a finished one asks both. */
export const strongClosure = ending(
  `다, 니다, 랍니다, 습니다, 입니다, 어요, 아요, 해요, 워요, 춰요, 져요, 쳐요, 써요, 예요, 이에요, 네요, 군요, 잖아요, 거든요, 봐요,
  래요, 대요, 죠, 지, 하하, 최고예요, 추천템!`,
);
/** Where a sentence ends inside a line of speech that was written down without marks. "좋아요" can also be the button. */
export const unmarkedEnd = /([^아다지]니다|[^강개데동서소수주중필\s]요|죠)\s+(?!부탁|눌러|버튼|꾹|알림|구독)/g;

const casualClosure = new RegExp(
  `[가-힣]${anyOf('할게, 줄게, 볼게, 갈게, 올게, 거야, 이야, 아니야, 잖아, 거든, 더라고, 던데, 구나, 구먼')}${END}`,
);

/** The sentence is finished, in polite or casual speech. */
export const isFinished = (text: string): boolean =>
  !danglingEnd.test(text) && (strongClosure.test(text) || casualClosure.test(text));

/** Notes between the lines of a song. */
export const stageDirections = new RegExp(
  `\\[${anyOf('음악, 노래, 박수, 환호, 웃음, 간주, 전주, 후주, music, applause, instrumental, intro, outro, chorus, verse')}[^\\]]*\\]|` +
    `\\(${anyOf('음악, 노래, 박수, 환호, 웃음, 간주, 전주, 후주, music, applause, instrumental, singing')}[^)]*\\)`,
  'gi',
);

/** The pattern of "네" as the number four: "네 시", "네 번". */
export const four = '네\\s+(?:시|번|개|가지|명|살|달|분)';

/** A word at the start that says nothing. */
export const filler = new RegExp(
  `^(?!${four})(?:${anyOf(
    `그니까, 그러니까, 근데, 그런데, 그래서, 그리고, 그러면, 아이고, 보시면, 솔직히, 있잖아, 있잖아요, 뭐랄까, 저기, 아니, 아이, 약간, 일단,
    이제, 자, 응, 네, 예`,
  )}|어+|음+|아+)[,.…\\s]+`,
);

/** Matches the reasons that a planner gives for a clip when it has nothing to say. */
export const genericReason = new RegExp(`^${anyOf('원본 구간, 질문과 답이 있습니다, 선택 이유')}[.?!\\s]*$`);

/** How often the words of a counted list occur. */
export const countOf = (text: string, words: RegExp): number => text.match(words)?.length ?? 0;
