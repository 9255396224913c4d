import { expect, test } from "vitest";
import { type Moment, meaningOf, type Place, sideAfter, targetOf, whoGets } from "./who-gets";

const channel: Place = { conversationId: "general", threadRoot: null };
const thread: Place = { conversationId: "general", threadRoot: "question" };
const friends: Place = { conversationId: null, threadRoot: null };
const atRest: Moment<Place> = {
  isCutOff: false,
  isComing: false,
  isCovered: false,
  boxes: [channel, thread],
  side: channel,
  isNew: false,
};

const CASES: readonly [string, Partial<Moment<Place>>, ReturnType<typeof whoGets>][] = [
  ["the channel's box", {}, channel],
  ["the thread's beside it", { side: thread }, thread],
  ["never the channel's for a thread that takes no replies", { side: thread, boxes: [channel] }, "focused"],
  ["nor for one that isn't drawn yet", { side: thread, boxes: [channel], isNew: true }, "coming"],
  ["nor the thread's while the channel's is away for a voice message", { boxes: [thread] }, "focused"],
  ["what lies above the page", { isCovered: true }, "focused"],
  ["what still loads", { isComing: true }, "coming"],
  ["a question that comes before it", { isComing: true, isCovered: true }, "focused"],
  ["nobody once their place is gone", { isCutOff: true }, "nobody"],
  ["no box of another place", { side: { conversationId: "random", threadRoot: null } }, "focused"],
  ["no box where nobody writes", { side: friends, isNew: true }, "focused"],
];

test.each(CASES)("%s", (_, moment, taker) => {
  expect(whoGets({ ...atRest, ...moment })).toBe(taker);
});

test.each<[string, beside: Place[], side: Place, hasWords: boolean, expected: Place]>([
  ["at a message of the thread: the thread's", [thread], channel, false, thread],
  ["but not in the middle of a message to the channel", [thread], channel, true, channel],
  ["at one of the channel: still the thread's", [channel], thread, false, thread],
  ["beside no box: the one from before", [], thread, false, thread],
  ["beside the one that is written in: that one", [channel, thread], thread, false, thread],
])("a press, or a step by keys, chooses a side: %s", (_, beside, side, hasWords, expected) => {
  expect(sideAfter(beside, side, hasWords)).toBe(expected);
});

test.each<[combo: string | null, isTextEmpty: boolean, target: ReturnType<typeof targetOf>]>([
  ["ArrowUp", false, "message"],
  ["Shift+F10", false, "message"],
  ["Alt+ArrowUp", true, "text"],
  ["Shift+ArrowUp", true, "text"],
  ["PageDown", false, "messages"],
  ["Home", true, "messages"],
  ["Home", false, "text"],
  ["A", true, "text"],
  [null, true, "text"],
])("after a click on a message, %s (text empty: %s) is for the %s", (combo, isTextEmpty, target) => {
  expect(targetOf(combo, isTextEmpty)).toBe(target);
});

test.each<[key: string, isInWords: boolean, meaning: ReturnType<typeof meaningOf>]>([
  ["a", false, "text"],
  [" ", false, "press"],
  [" ", true, "text"],
  ["Enter", false, "press"],
  ["Enter", true, "end"],
  ["ArrowUp", true, "press"],
])("%j, in the middle of words: %s, is a %s", (key, isInWords, meaning) => {
  expect(meaningOf(key, key.length === 1, isInWords)).toBe(meaning);
});
