import { act, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, onTestFinished, test, vi } from "vitest";
import type { PollDefinition } from "../../../contract/messages/message-payload";
import type { LocalMessage } from "../../application/messages/local-message";
import { useAppState } from "../../application/state/engine-context";
import { makeEngine } from "../../testing/engine";
import { makeMessage } from "../../testing/local-message";
import { byId, knownUsers, makeConversation, makeUser } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { type MessagePlace, MessagePlaceProvider } from "./message-place";
import { PollCard, timeLeftText } from "./poll-card";

const POLL: PollDefinition = {
  question: "Which tomato?",
  multi: false,
  options: [
    { id: "a", text: "Golden" },
    { id: "b", text: "Black" },
  ],
};

const place = { rights: { post: true, react: true, addReactions: true, moderate: true } } as MessagePlace;

function Card() {
  const message = useAppState((state) => state.messages.c1?.items[0]);
  return (
    <MessagePlaceProvider value={place}>
      {message?.rich?.poll && <PollCard message={message} poll={message.rich.poll} />}
    </MessagePlaceProvider>
  );
}

async function show(poll: Partial<PollDefinition> = {}, given: Partial<LocalMessage> = {}) {
  const message = makeMessage("1", 1, {
    rich: { poll: { ...POLL, ...poll }, votes: { anna: ["b"] } },
    ...given,
  });
  const engine = await makeEngine({
    state: {
      conversations: byId(makeConversation("c1")),
      users: knownUsers(makeUser("anna")),
      messages: { c1: { items: [message], hasMore: false } },
    },
  });
  await engine.store.putMessage(message);
  return renderSignedIn(<Card />, engine);
}

const answer = (name: RegExp) => screen.getByRole("radio", { name });

test("a vote counts, is replaced by another, and taken back by the same", async () => {
  await show();
  const user = userEvent.setup();
  const press = async (name: RegExp, result: string) => {
    await user.click(answer(name));
    await waitFor(() => expect(answer(name).getAttribute("aria-label")).toBe(result));
    await waitFor(() => expect(answer(name).hasAttribute("aria-disabled")).toBe(false));
  };
  await press(/Golden/, "Golden, 1 vote, 50% of voters");
  await press(/Black/, "Black, 2 votes, 100% of voters");
  await press(/Black/, "Black, 1 vote, 100% of voters");
  expect(screen.getByText("1 person voted")).toBeTruthy();
});

test("who asks not to be named isn't", async () => {
  const engine = await show();
  const user = userEvent.setup();
  await user.click(screen.getByRole("switch", { name: "Vote anonymously" }));
  await user.click(answer(/Golden/));
  await waitFor(async () =>
    expect((await engine.store.message("1"))?.rich?.votePrivacy).toEqual({ me: true }),
  );
  await user.click(screen.getByRole("button", { name: "View votes" }));
  const people = within(screen.getByRole("list", { name: "People who voted" })).getAllByRole("listitem");
  expect(people.map((person) => person.textContent)).toEqual(["AnnaBlack", "Anonymous voterGolden"]);
});

test("a poll closes by itself at its end", async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  await show({ endsAt: Date.now() + 90_000 });
  expect(screen.getByText("Ends in 2m")).toBeTruthy();
  await act(() => vi.advanceTimersByTimeAsync(60_100));
  expect(screen.getByText("Ends in 1m")).toBeTruthy();
  await act(() => vi.advanceTimersByTimeAsync(30_100));
  expect(screen.getByText("Voting closed")).toBeTruthy();
  expect(answer(/Golden/).hasAttribute("disabled")).toBe(true);
  expect(screen.queryByRole("switch")).toBeNull();
});

test("only its sender closes a poll", async () => {
  await show({}, { senderUserId: "me", outgoing: true });
  const user = userEvent.setup();
  await user.click(screen.getByRole("button", { name: "Close poll" }));
  await user.click(within(screen.getByRole("dialog")).getByRole("button", { name: "Close poll" }));
  await waitFor(() => expect(screen.getByText("Voting closed")).toBeTruthy());
});

test.each([
  [61, "Ends in 2h"],
  [59, "Ends in 59m"],
  [1 / 6, "Ends in 1m"],
])("%f minutes before the end it says %s", (minutes, text) => {
  expect(timeLeftText(minutes * 60_000)).toBe(text);
});
