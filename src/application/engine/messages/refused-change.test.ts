import { expect, test, vi } from "vitest";
import { LONGEST_TEXT } from "../../../../contract/messages/message-payload";
import { type LivePerson, liveAccount } from "../../../testing/two-people";
import { servePage } from "../../account/testing/served-page";
import type { LocalMessage } from "../../messages/local-message";
import { buildPoll } from "../../messages/rich/polls";
import { openDirectConversation } from "../conversations";
import { readingPlace } from "../reading/reading-place";
import { sendText } from "./compose";
import { outboxSettled } from "./outbox";
import { editMessage, react, vote } from "./own-changes";
import { openConversation } from "./windows";

const page = servePage();

const soon = <Value>(check: () => Value) => vi.waitFor(check, { timeout: 20_000, interval: 20 });

async function writing(name: string, friend: string) {
  const one = await liveAccount(page.service, name);
  const other = await liveAccount(page.service, friend);
  const id = await openDirectConversation(one.engine, other.userId);
  await openConversation(one.engine, id);
  const shown = ({ engine }: LivePerson = one) =>
    engine.state.get().messages[id]?.items.at(-1) as LocalMessage;
  const notices = () => one.engine.state.get().notices.map(({ text }) => text);
  return { one, other, id, shown, notices };
}

test("an edit that the service refuses is taken back, and what else was changed stays", async () => {
  const { one, id, shown, notices } = await writing("Ada", "Ben");
  await sendText(one.engine, id, "Lunch?");
  await outboxSettled(one.engine);
  await editMessage(one.engine, shown(), "Lunch at one?");
  await react(one.engine, shown(), "👍");
  await outboxSettled(one.engine);
  page.service.trouble({ kind: "refuse", path: "/v2/messages", times: 1, status: 503, code: "busy" });
  await editMessage(one.engine, shown(), "x".repeat(LONGEST_TEXT + 1));
  await outboxSettled(one.engine);
  // Somebody who goes on meanwhile loses nothing.
  await react(one.engine, shown(), "🎉");
  one.engine.socket.reconnectNow();
  await soon(() => expect(notices()).toEqual([expect.stringMatching(/^Your edit wasn't saved\. ./)]));
  const reactions = { "👍": [one.userId], "🎉": [one.userId] };
  expect(shown()).toMatchObject({ text: "Lunch at one?", reactions });
  await outboxSettled(one.engine);
  const restarted = await one.restart();
  await openConversation(restarted, id);
  await soon(() => expect(shown()).toMatchObject({ text: "Lunch at one?", reactions }));
});

test("a vote after the end doesn't stay on its voter's screen", async () => {
  const { one, other, id, shown, notices } = await writing("Cleo", "Dan");
  const poll = buildPoll("Tea?", ["Yes", "No"], false, Date.now() + 60_000) ?? undefined;
  await sendText(one.engine, id, "Tea?", { rich: { poll } });
  await outboxSettled(one.engine);
  await vote(one.engine, shown(), ["o1"]);
  await outboxSettled(one.engine);
  // This machine's clock is slow.
  await page.service.pass(120_000);
  await vote(one.engine, shown(), ["o2"]);
  readingPlace(one.engine).conversationId = null;
  await outboxSettled(one.engine);
  expect(notices()).toEqual(["Dan: Your vote didn't count. This poll is closed."]);
  expect(one.engine.state.get().notices[0]?.unsent).toMatchObject({
    conversationId: id,
    messageId: shown().id,
  });
  expect(shown().rich?.votes).toEqual({ [one.userId]: ["o1"] });
  await openConversation(other.engine, id);
  expect(shown(other).rich?.votes).toEqual({ [one.userId]: ["o1"] });
});
