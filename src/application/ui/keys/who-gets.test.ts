import { expect, test } from "vitest";
import { chosenBy, type Moment, meaningOf, type Place, whoGets } from "./who-gets";

const channel: Place = { conversationId: "general", threadRoot: null };
const thread: Place = { conversationId: "general", threadRoot: "question" };
const friends: Place = { conversationId: null, threadRoot: null };
const atRest: Moment<Place> = {
  isCutOff: false,
  isComing: false,
  isCovered: false,
  boxes: [channel, thread],
  chosen: null,
  place: channel,
  isNew: false,
};

const CASES: readonly [string, Partial<Moment<Place>>, ReturnType<typeof whoGets>][] = [
  ["a channel's box", {}, channel],
  ["a thread's before its channel's", { place: thread }, thread],
  ["never the channel's for a thread that takes no replies", { place: thread, boxes: [channel] }, "focused"],
  ["nor for one that isn't drawn yet", { place: thread, boxes: [channel], isNew: true }, "coming"],
  ["the one that they have chosen since", { place: thread, chosen: channel }, channel],
  ["not one that has gone", { chosen: thread, boxes: [channel] }, channel],
  [
    "not the thread's while the channel's is away for a voice message",
    { place: thread, chosen: channel, boxes: [thread] },
    "focused",
  ],
  ["what lies above the page", { isCovered: true, chosen: channel }, "focused"],
  ["what still loads", { isComing: true, isCovered: true }, "coming"],
  ["nobody once their place is gone", { isCutOff: true, chosen: channel }, "nobody"],
  ["no box of another place", { place: { conversationId: "random", threadRoot: null } }, "focused"],
  ["no box where nobody writes", { place: friends, isNew: true }, "focused"],
];

test.each(CASES)("%s", (_, moment, taker) => {
  expect(whoGets({ ...atRest, ...moment })).toBe(taker);
});

test.each<[string, beside: Place[], current: Place, hasWords: boolean, expected: Place]>([
  ["at a message of the thread: the thread's", [thread], channel, false, thread],
  ["but not in the middle of a message to the channel", [thread], channel, true, channel],
  ["at one of the channel: still the thread's", [channel], thread, false, thread],
  ["beside no box: the one from before", [], thread, false, thread],
  ["beside the one that is written in: that one", [channel, thread], thread, false, thread],
])("a press chooses a box: %s", (_, beside, current, hasWords, expected) => {
  expect(chosenBy(beside, current, hasWords)).toBe(expected);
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
