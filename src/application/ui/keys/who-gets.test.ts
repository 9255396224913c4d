import { expect, test } from "vitest";
import { type Moment, type Place, whoGets } from "./who-gets";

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
