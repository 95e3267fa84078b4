/** What is told while a text is written, in the status line afterwards, and as a notice. */
type Messages = [working: string, done: string, notice: string];

/** Makes the messages about a subject. `again` says that another text was asked for. */
type MessagesOf<Subject> = (subject: Subject, again: boolean) => Messages;

export interface CopyMessages {
  /** The messages for one card or segment, given its label. */
  single: MessagesOf<string>;
  /** The messages for one text over several cards, given how many they are. */
  joined: MessagesOf<number>;
  clip: MessagesOf<void>;
  notFound: string;
}

const choose = (again: boolean, first: string, other: string) => (again ? other : first);

export const headlineMessages: CopyMessages = {
  single: (label, again) => [
    `${label} 상단 제목을 ${choose(again, '추천하는 중…', '새로 재추천하는 중…')}`,
    `${label} 상단 제목을 ${choose(again, '추천 적용했어요.', '새 문구로 재추천했어요.')}`,
    `${label} 상단 제목을 ${choose(again, '추천 제목으로 바꿨어요.', '새 제목으로 재추천했어요.')}`,
  ],
  joined(count, again) {
    const verb = choose(again, '추천', '재추천');
    return [
      `선택한 ${count}개 추천 구간의 합본 제목을 ${verb}하는 중…`,
      `선택한 추천 ${count}개 구간의 ${verb} 제목을 적용했어요.`,
      `선택한 추천 ${count}개 구간을 바탕으로 상단 제목을 ${verb}했어요.`,
    ];
  },
  clip: (_, again) => [
    choose(again, '상단 제목을 추천하는 중…', '상단 제목을 새로 재추천하는 중…'),
    choose(again, '추천 제목을 상단에 적용했어요.', '상단 제목을 새 제목으로 재추천했어요.'),
    choose(again, '상단 제목을 추천 제목으로 바꿨어요.', '상단 제목을 새 제목으로 재추천했어요.'),
  ],
  notFound: '대사에서 추천 제목을 찾지 못했어요.',
};

/** The messages for several cards that each get a headline of their own. */
export const eachHeadlineMessages: MessagesOf<number> = (count, again) => {
  const verb = choose(again, '추천', '재추천');
  return [
    `선택한 ${count}개 추천 구간의 상단 제목을 ${choose(again, '', '새로 ')}${verb}하는 중…`,
    `선택한 ${count}개 추천 구간의 상단 제목을 ${verb}했어요.`,
    `선택한 ${count}개 추천 구간의 상단 제목을 각각 ${verb}했어요.`,
  ];
};

export const noteMessages: CopyMessages = {
  single: (label, again) => [
    `${label} 하단 해설을 ${choose(again, '작성하는 중…', '새로 재추천하는 중…')}`,
    `${label} 하단 해설을 ${choose(again, '추천문구로 적용했어요.', '새 문구로 재추천했어요.')}`,
    `${label} 하단 해설을 ${choose(again, '추천문구로 바꿨어요.', '새 문구로 재추천했어요.')}`,
  ],
  joined: (count, again) => [
    `선택한 ${count}개 추천 구간을 재추천 문구로 요약하는 중…`,
    `선택한 추천 ${count}개 구간의 ${choose(again, '추천', '재추천')} 문구를 적용했어요.`,
    `선택한 추천 ${count}개 구간을 ${choose(again, '함께 요약해', '새로 재추천해')} 하단 해설에 반영했어요.`,
  ],
  clip: (_, again) => [
    choose(again, '하단 해설 추천문구를 작성하는 중…', '하단 해설을 새로 재추천하는 중…'),
    choose(again, '하단 해설 추천문구를 적용했어요.', '하단 해설을 새 문구로 재추천했어요.'),
    choose(again, '하단 해설을 추천문구로 바꿨어요.', '하단 해설을 새 문구로 재추천했어요.'),
  ],
  notFound: '대사에서 추천문구를 찾지 못했어요.',
};
