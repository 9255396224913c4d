/** Two people talk in a thread over the real service; one of them has its panel open. */
import { cleanup, render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, onTestFinished, test } from "vitest";
import { ConversationAnswer } from "../../../contract/conversations/conversation-records";
import { servePage } from "../../application/account/testing/served-page";
import type { ClientEngine } from "../../application/engine/client-engine";
import { ensureConversation } from "../../application/engine/conversations";
import { sendText } from "../../application/engine/messages/compose";
import { deleteForEveryone, react } from "../../application/engine/messages/own-changes";
import { isFollowed } from "../../application/engine/messages/threads";
import { openConversation } from "../../application/engine/messages/windows";
import { jumpToMessage } from "../../application/navigation/jump-to-message";
import { parseRoute } from "../../application/navigation/routes";
import { EngineProvider } from "../../application/state/engine-context";
import { liveAccount } from "../../testing/two-people";
import SidePanel from "./side-panel";

const page = servePage();

async function talking(one: string, other: string) {
  const { engine: ada } = await liveAccount(page.service, one);
  const { engine: ben, userId } = await liveAccount(page.service, other);
  const body = { name: "Lemonade", memberIds: [userId], requestId: crypto.randomUUID() };
  const made = await ada.api.json("POST", "/v1/conversations/group", ConversationAnswer, { body });
  const conversationId = made.conversation.id;
  await ensureConversation(ada, conversationId);
  const root = await sendText(ada, conversationId, "Who brings the lemons?");
  await ensureConversation(ben, conversationId);
  await openConversation(ben, conversationId);
  return { ada, ben, conversationId, root };
}

async function openThread(engine: ClientEngine, conversationId: string, root: string) {
  const route = parseRoute(`/dms/c/${conversationId}/thread/${root}`);
  render(
    <EngineProvider engine={engine}>
      <SidePanel conversationId={conversationId} route={route} />
    </EngineProvider>,
  );
  onTestFinished(cleanup);
  return within(await screen.findByRole("complementary", { name: "Thread" }));
}

test("a thread goes on in its panel: what comes, what is written, and what is older", async () => {
  const { ada, ben, conversationId, root } = await talking("Ada", "Ben");
  for (let number = 1; number <= 52; number++) {
    await sendText(ben, conversationId, `Lemon ${number}`, { threadRoot: root });
  }
  const arrived = async () => (await ada.store.threadReplies()).length;
  await expect.poll(arrived).toBe(52);

  const thread = await openThread(ada, conversationId, root);
  await thread.findByText("Lemon 52");
  thread.getByText("Who brings the lemons?");
  expect(thread.queryByText("Lemon 1")).toBeNull();

  await userEvent.type(thread.getByRole("textbox"), "So many!{Enter}");
  await thread.findByText("So many!");
  await sendText(ben, conversationId, "One more", { threadRoot: root });
  await thread.findByText("One more");
  const own = (await ada.store.threadReplies()).find(({ text }) => text === "So many!");
  await expect.poll(() => own && ben.store.message(own.id)).toMatchObject({ threadRootId: root });
  const seen = own && (await ben.store.message(own.id));
  if (seen) await react(ben, seen, "🍋");
  await thread.findByRole("button", { name: /🍋/ });

  const first = (await ada.store.threadReplies()).find(({ text }) => text === "Lemon 1");
  await jumpToMessage(ada, conversationId, first?.id ?? "");
  await thread.findByText("Lemon 1");
  expect(thread.queryByText("One more")).toBeNull();
  await userEvent.type(thread.getByRole("textbox"), "That was the first{Enter}");
  await thread.findByText("That was the first");
  await thread.findByText("One more");
  await userEvent.click(thread.getByRole("button", { name: "Follow" }));
  thread.getByRole("button", { name: "Following" });
  expect(isFollowed(ada, root)).toBe(true);

  const question = await ada.store.message(root);
  if (question) await deleteForEveryone(ada, question);
  await thread.findByText("This message was deleted.");
  await userEvent.type(thread.getByRole("textbox"), "It goes on{Enter}");
  const last = async () => (await ben.store.threadReplies()).find(({ text }) => text === "It goes on");
  await expect.poll(last).toMatchObject({ threadRootId: root });
});
