import { expect, test } from "vitest";
import { wordsOf } from "./text-words";

const SENTENCES = {
  Japanese:
    "今日は天気がいいので、公園へ散歩に行きました。カレンダーを確認してから、来週の会議の資料をまとめなければならない。",
  "Chinese without a pause":
    "今天天气很好我们一起去公园散步回来的路上遇到了老朋友一起喝咖啡聊起过去的回忆北京大学生前来应聘",
  Thai: "วันนี้อากาศดีมากเราจึงไปเดินเล่นที่สวนสาธารณะแล้วกลับบ้านมากินข้าวเย็นกับครอบครัวและเพื่อนเก่า",
  "two languages": "The meeting about 天気予報 begins at 10:30 in the café, don't be late. ",
  "a word that is longer than a portion": `${"long".repeat(700)} 天気予報 `,
};

test.each(Object.entries(SENTENCES))("a long text in %s has the words of the whole", (_, sentence) => {
  // Numbered, so that new words come up to the end.
  const parts = Array.from({ length: Math.ceil(6000 / sentence.length) }, (_, number) => sentence + number);
  const text = parts.join("");
  const whole = Array.from(new Intl.Segmenter(undefined, { granularity: "word" }).segment(text));
  const words = whole.filter(({ isWordLike }) => isWordLike).map(({ segment }) => segment.slice(0, 32));
  expect(wordsOf(text, (word) => [word])).toEqual([...new Set(words)]);
});
