/*
 * Holds the spoken text of the videos and lays it out in time. `captionsOf` walks through the
 * lines of one language, gives each a start and an end, and stops where the video has no room
 * left. The times depend on a line's place and the video's length, not on its words. The languages
 * therefore share one timetable as long as each has the same number of lines, in lessons of ten.
 */
import type { SourceLanguage } from '../../src/model/transcript';
import type { TimedText } from '../../src/model/translation';

/** What every video says, as far as its length allows: three lessons of ten lines, each of which stands on its own. */
const talk: Record<SourceLanguage, string> = {
  korean: `
    김치찌개 국물이 밍밍한 이유는 김치를 볶지 않았기 때문입니다.
    냄비에 기름을 두르고 묵은 김치를 오 분 동안 볶아 주세요.
    신맛이 너무 강하면 설탕 반 숟가락으로 줄일 수 있습니다.
    맹물 대신 쌀뜨물을 부으면 국물이 한결 진해집니다.
    두 냄비를 비교해 보면 색깔부터 차이가 납니다.
    돼지고기는 찬물에 헹궈야 잡내를 막을 수 있습니다.
    센 불에서 한 번 끓인 다음 약한 불로 이십 분을 둡니다.
    두부와 대파는 불을 끄기 삼 분 전에 넣습니다.
    간은 맨 마지막에 국물을 떠서 확인하세요.
    먼저 볶고 오래 끓이면 밍밍한 국물은 해결됩니다.

    부엌칼이 잘 들지 않는 이유는 날 끝이 옆으로 누웠기 때문입니다.
    숫돌은 거품이 멈출 때까지 물에 담가 두세요.
    바닥에 젖은 수건을 깔면 미끄러지는 사고를 막을 수 있습니다.
    칼등은 동전 두 개 높이만큼 들어 줍니다.
    각도를 끝까지 지키는 것이 가장 중요한 원리입니다.
    밀 때는 힘을 주고 당길 때는 힘을 뺍니다.
    한쪽을 스무 번 갈고 나서 반대쪽도 똑같이 갑니다.
    쇳가루는 흐르는 물에 깨끗이 씻어 냅니다.
    날이 섰는지는 종이 한 장을 잘라서 확인하세요.
    한 달에 한 번만 갈아 주면 무딘 칼 문제는 해결됩니다.

    냄비밥이 설익는 이유는 쌀을 불리지 않았기 때문입니다.
    쌀은 세 번 씻어서 삼십 분 동안 물에 담가 두세요.
    바닥이 두꺼운 냄비를 선택하면 타는 일을 피할 수 있습니다.
    물은 불린 쌀과 같은 양을 붓습니다.
    묵은쌀에는 물을 두 숟가락 더 넣는 것이 좋습니다.
    밥물이 끓어오르면 불을 가장 약하게 줄이세요.
    뚜껑을 닫은 채로 십이 분을 기다립니다.
    불을 끄고 십 분 동안 뜸을 들이면 속까지 익습니다.
    주걱으로 바닥을 뒤집어서 물기를 확인하세요.
    불리기와 뜸만 지키면 설익은 밥은 해결됩니다.`,
  english: `
    Kimchi stew tastes thin because the kimchi was never fried.
    Put some oil in the pot and fry the old kimchi for five minutes.
    To fix a sour taste, add half a spoon of sugar.
    Pour in rice water instead of plain water for a richer broth.
    Side by side, the two pots even differ in colour.
    You should rinse the pork in cold water first.
    Boil the stew once, then leave the flame low for twenty minutes.
    Tofu and spring onion go in three minutes before the end.
    Taste the broth last, because the salt keeps rising.
    The solution to a thin stew is to fry first and simmer long.

    A kitchen knife goes dull because its edge bends to one side.
    Soak the whetstone in water until the bubbles stop.
    To avoid slipping, lay a wet towel under the stone.
    Lift the back of the blade as high as two coins.
    You should hold the same angle all the way through.
    Press while you push, and relax while you pull.
    Grind one side twenty times, then do the same on the other.
    Wash the metal dust off under running water.
    Test the edge on a sheet of paper instead of your thumb.
    The solution to a dull knife is ten minutes once a month.

    Rice from a pot stays hard because the grains were never soaked.
    Wash the rice three times and soak the grains for half an hour.
    To avoid burning, choose a pot with a thick bottom.
    Pour in as much water as you have soaked rice.
    Old rice needs two more spoons, because the grains are drier.
    When the water boils, you should turn the flame right down.
    Keep the lid closed and wait for twelve minutes.
    Ten minutes of rest off the heat will cook the middle.
    Turn the rice over with a paddle to let the steam out.
    The solution to hard rice is to soak before and rest after.`,
  japanese: `
    キムチ鍋の味が薄い理由は、キムチを炒めていないからです。
    鍋に油をひいて、古いキムチを五分間炒めてください。
    酸味が強いときは、砂糖を少し入れると解決します。
    水の代わりに米のとぎ汁を使うと、スープが濃くなります。
    二つの鍋を比べると、結果は色から違います。
    豚肉は冷たい水で洗うと、臭みを防げます。
    強火で一度沸かしてから、弱火で二十分煮ます。
    豆腐とねぎは、火を止める三分前に入れます。
    塩加減は最後にスープを飲んで確かめます。
    先に炒めて長く煮れば、薄い味は解決します。

    包丁が切れない理由は、刃先が横に曲がっているからです。
    砥石は泡が止まるまで水につけてください。
    滑る問題は、濡れたタオルを敷くと解決します。
    包丁の背は、硬貨二枚の高さまで上げます。
    角度を最後まで守ると、良い結果になります。
    押すときに力を入れて、引くときに力を抜きます。
    片側を二十回研いでから、反対側も同じように研ぎます。
    鉄の粉は流水できれいに洗い流します。
    切れ味は紙を一枚切って確かめます。
    月に一度研げば、切れない包丁は解決します。

    鍋のご飯が硬い理由は、米を水につけていないからです。
    米は三回洗って、三十分水につけてください。
    焦げる問題は、底の厚い鍋を選ぶと解決します。
    水は、つけた米と同じ量を入れます。
    古い米には水を少し足すと、良い結果になります。
    沸いてきたら、火をいちばん弱くします。
    ふたを閉めたまま十二分待ちます。
    火を止めて十分蒸らすと、芯まで火が通ります。
    しゃもじで底から返して、水気を確かめます。
    浸水と蒸らしを守れば、硬いご飯は解決します。`,
};

/**
 * Narrows any string to a key of `talk`. It asks for own keys only, so an inherited name such as
 * "toString" is refused, and so is a short code such as "ko".
 */
export const isCaptionLanguage = (language: string): language is SourceLanguage => Object.hasOwn(talk, language);

const LINE_SECONDS = 5;

/** Seconds of silence after a line: a breath, a pause in the middle of a lesson, a longer one at its end. */
function pauseAfter(lines: number): number {
  if (lines % 10 === 0) return 4.5;
  return lines % 5 === 0 ? 3.5 : 0.5;
}

/** The lines of a video of this length. Its clip speaks exactly when they do, in every language. */
export function captionsOf(language: SourceLanguage, seconds: number): TimedText[] {
  const lines: TimedText[] = [];
  let start = 0.5;
  // The pattern swallows the indentation and the blank lines between lessons, so no empty caption
  // arises and the count runs on from one lesson to the next.
  for (const text of talk[language].trim().split(/\s*\n\s*/)) {
    const end = Math.min(start + LINE_SECONDS, seconds - 0.5);
    // A line with less than a second left is dropped, and the rest with it. A length of 0, as a
    // live stream has, gives an end of -0.5 and so an empty list.
    if (end - start < 1) break;
    lines.push({ start, end, text });
    // The line is already in the list, so the count includes it. A lesson takes 62 seconds with
    // its pauses: lessons begin at 0.5, 62.5 and 124.5, and the last line ends at 182, which fits
    // the 186 seconds of the `talk` clip.
    start = end + pauseAfter(lines.length);
  }
  return lines;
}
