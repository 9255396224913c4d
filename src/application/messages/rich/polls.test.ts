/*
 * Follows polls from making or receiving one, through voting and closing, to the counts and the
 * list of voters. Most cases work on rich content, since votes, privacy and the closed flag are
 * stored there beside the poll. Votes are applied without changing the object passed in, so tests
 * can vote several times from one starting point and check by identity that a refused vote changed
 * nothing.
 */
import { expect, test } from "vitest";
import type { RichContent } from "../rich-content";
import {
  applyVotes,
  buildPoll,
  closePollBy,
  countPollVoters,
  isPollClosed,
  pollFallbackText,
  pollPercent,
  pollVoterList,
  sanitizePoll,
  tallyPollVotes,
} from "./polls";

/**
 * Gives Tea, Coffee and Water the ids o1, o2 and o3, which the votes below refer to.
 */
function makePoll(multi = false, endsAt?: number): RichContent {
  const options = ["Tea", "Coffee", "Water"].map((text, index) => ({ id: `o${index + 1}`, text }));
  return { poll: { question: "Drink?", options, multi, endsAt } };
}

test("a received poll keeps what can be shown and voted for", () => {
  const option = (id: string, text = `Answer ${id}`, emoji?: string) => ({ id, text, emoji });
  // The second "a" falls to its repeated id, "not an id" to its spaces and "c" to its blank text.
  // Option "b" stays but loses its emoji, because "B" is a letter. The negative end is dropped
  // without costing the poll.
  const poll = sanitizePoll({
    question: ` What \n now? ${"x".repeat(400)}`,
    options: [
      option("a", "  One ", " 🍕 "),
      option("b", "Two", "B"),
      option("a", "Again"),
      option("not an id"),
      option("c", " "),
      option("d", "y".repeat(200)),
    ],
    multi: true,
    endsAt: -5,
  });
  // "What now? " takes 10 of the 300 characters, which leaves 290 for the rest.
  expect(poll).toEqual({
    question: `What now? ${"x".repeat(290)}`,
    options: [
      { id: "a", text: "One", emoji: "🍕" },
      { id: "b", text: "Two" },
      { id: "d", text: "y".repeat(100) },
    ],
    multi: true,
  });
});

// Too few or equal answers refuse the poll, whereas too many are merely cut to ten.
test.each([
  ["two answers that are the same", ["Yes", " yes "], null],
  ["one answer", ["Yes", " "], null],
  ["eleven answers", Array.from({ length: 11 }, (_, index) => `${index}`), 10],
])("a poll of %s", (_, answers, count) => {
  expect(buildPoll("Ready?", answers, false)?.options.length ?? null).toBe(count);
});

test("a new poll numbers its answers", () => {
  // The blank answer goes before numbering, so "No" becomes o2 and not o3.
  const poll = buildPoll(" Ready? ", ["Yes", "", "No"], false, 500);
  const options = [
    { id: "o1", text: "Yes" },
    { id: "o2", text: "No" },
  ];
  expect(poll).toEqual({ question: "Ready?", options, multi: false, endsAt: 500 });
  expect(poll && pollFallbackText(poll)).toBe("📊 Ready?\n1. Yes\n2. No");
  expect(buildPoll(" ", ["Yes", "No"], false)).toBeNull();
});

function applyVote(
  rich: RichContent,
  voterId: string,
  choices: string[],
  time: number,
  anonymous?: boolean,
): RichContent {
  return applyVotes(rich, [{ voterId, choices, time, anonymous }]);
}

// The unknown "x" is dropped before the single choice is taken, so "o2" counts. "constructor"
// would pass if ids were looked up on a plain object, which inherits that name.
test.each([
  ["the first of a single choice", false, ["x", "o2", "o1"], ["o2"]],
  ["each choice once", true, ["o3", "o1", "o3"], ["o3", "o1"]],
  ["nothing that isn't an answer", true, ["constructor"], undefined],
])("a vote counts %s", (_, multi, optionIds, choices) => {
  expect(applyVote(makePoll(multi), "ben", optionIds, 10).votes?.ben).toEqual(choices);
});

test("a vote stays anonymous until it says otherwise or is taken back", () => {
  const hidden = applyVote(makePoll(), "ben", ["o1"], 10, true);
  expect(hidden.votePrivacy).toEqual({ ben: true });
  expect(applyVote(hidden, "ben", ["o2"], 10)).toMatchObject({
    votes: { ben: ["o2"] },
    votePrivacy: { ben: true },
  });
  // Ben was the only hidden voter, so the whole property goes, not just his entry.
  expect(applyVote(hidden, "ben", ["o2"], 10, false)).not.toHaveProperty("votePrivacy");
  // Taking a vote back clears its privacy too, even though this one asks to be anonymous.
  expect(applyVote(hidden, "ben", [], 10, true)).toEqual({ ...makePoll(), votes: {} });
});

test("a closed poll takes no votes, and only its sender closes it", () => {
  const ending = makePoll(false, 100);
  expect(isPollClosed(ending, 99)).toBe(false);
  // The end itself is already closed, and toBe shows that the very same object comes back.
  expect(applyVote(ending, "ben", ["o1"], 100)).toBe(ending);
  const closed = closePollBy(makePoll(), "anna", "anna");
  expect(applyVote(closed, "ben", ["o1"], 1)).toBe(closed);
  expect(closePollBy(ending, "anna", "ben")).toBe(ending);
});

test("ballots are counted by voter, and anonymous ones stand unnamed at the end", () => {
  // Dan's only choice isn't an option, so five stored votes make four voters. Tea gets three, from
  // Ben, Cleo and Anna.
  const rich: RichContent = {
    ...makePoll(true),
    votes: { ben: ["o1", "o2"], cleo: ["o1"], dan: ["gone"], anna: ["o3", "o1"], eve: ["o2"] },
    votePrivacy: { ben: true, eve: true },
  };
  expect(tallyPollVotes(rich).map(({ votes }) => votes)).toEqual([3, 2, 1]);
  expect(countPollVoters(rich)).toBe(4);
  const names: Record<string, string> = { cleo: "Cleo", anna: "Anna" };
  const voters = pollVoterList(rich, (id) => names[id] ?? "Member");
  expect(voters).toEqual([
    { key: "member-anna", userId: "anna", name: "Anna", choices: ["Water", "Tea"] },
    { key: "member-cleo", userId: "cleo", name: "Cleo", choices: ["Tea"] },
    { key: "anonymous-0", userId: null, name: "Anonymous voter", choices: ["Tea", "Coffee"] },
    { key: "anonymous-1", userId: null, name: "Anonymous voter", choices: ["Coffee"] },
  ]);
  // String stands in for the name lookup and gives the id back as the name.
  expect(pollVoterList(rich, String, "o3").map(({ userId }) => userId)).toEqual(["anna"]);
});

test("a share is whole and never more than all", () => {
  expect([pollPercent(0, 0), pollPercent(1, 3), pollPercent(4, 3)]).toEqual([0, 33, 100]);
});
