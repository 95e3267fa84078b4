// How Korean verbs end in speech, and what that becomes in a polite sentence or in the first half of a longer one.

/** Spoken endings and their polite forms, replaced at the end of a sentence in this order. */
export const politeEndings: [ending: RegExp, polite: string][] = [
  [/잖아요?$/, '잖아요'],
  [/거든요?$/, '거든요'],
  [/더라고$/, '더라고요'],
  [/하고요$/, '해요'],
  [/이고요$/, '이에요'],
  [/있고요$/, '있어요'],
  [/없고요$/, '없어요'],
  [/좋고요$/, '좋아요'],
  [/많고요$/, '많아요'],
  [/작고요$/, '작아요'],
  [/크고요$/, '커요'],
  [/예쁘고요$/, '예뻐요'],
];

/** How verbs end before "요", and before "고": "걸려요" is "걸리고". */
const verbEndings = (
  '려 리, 져 지, 여 이, 겨 기, 쳐 치, 셔 시, 며 미, 도와 돕, 와 오, 봐 보, 줘 주, 뻐 쁘, 빠 쁘, 아파 아프, 고파 고프, 슬퍼 슬프, 커 크, ' +
  '써 쓰, 잠가 잠그, 담가 담그, 실어 싣, 깨달아 깨닫'
)
  .split(', ')
  .map(pair => pair.split(' '));

/** Polite endings and how the sentence goes on, replaced at its end in this order: "비싸죠" is "비싸고". */
export const linkedEndings: [ending: RegExp, linked: string][] = [
  [/야죠$/, '야 하고'],
  [/거예요$/, '거고'],
  [/아니에요$/, '아니고'],
  [/(?:예요|이에요|입니다)$/, '이고'],
  [/(?:거든요|잖아요|더라고요|습니다|죠)$/, '고'],
  [/해요$/, '하고'],
  [/돼요$/, '되고'],
  [/세요$/, '시고'],
  // "맛있나요" and "좋은가요" ask, and end like the verbs "끝나요" and "나가요".
  [/(?<=(?<![가-힣])지?|[살달솟]아|나타|[어러떠끝만빛화신겁각증새장])나요$/, '나고'],
  [/(?<=(?<![가-힣])|[라려어아나져서래러])가요$/, '가고'],
  [/(?<![가-힣])고와요$/, '곱고'],
  ...verbEndings.map(([spoken, stem]): [RegExp, string] => [new RegExp(`${spoken}요$`), `${stem}고`]),
];

/** Matches what two verbs have in common: "걸어요" is "걸고" of a picture and "걷고" of a walk. A guess as "오나 봐요" has no "고". */
export const ambiguousEnd =
  /(?:[을를]\s들어|(?<![가-힣])(?:걸어|물어|세)|[나가]\s?봐)요$|(?:(?<![가-힣])[삽팝풉]|[을를]\s겁|답|(?<![자바놀])랍)니다$/;

/** Matches "압니다", which is "알고", and not "남깁니다", which is "남기고". */
export const verbEndInL = /(?:듭|(?<![가-힣])[압깁멉놉엽웁밉붑돕빕썹넙텁덥빱늡맙])니다$/;

/** The syllables before "워요" in verbs like "배우다". All others are like "춥다". */
export const stemsInU = '배채키지깨때피치싸외세태비재끼메데에띄씌새틔';
