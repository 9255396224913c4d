import { fireEvent, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test, vi } from "vitest";
import type { LocalMessage } from "../../application/messages/local-message";
import { useAppState } from "../../application/state/engine-context";
import { makeEngine, type TestEngine } from "../../testing/engine";
import { makeMessage } from "../../testing/local-message";
import { byId, knownUsers, makeConversation, makeUser } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import type { MessageRights } from "../message/message-place";
import { MessageList } from "./message-list";

const ALL_RIGHTS: MessageRights = { post: true, react: true, addReactions: true, moderate: true };
const own = { senderUserId: "me", outgoing: true } as const;

function Timeline({ rights, onReply }: { rights: MessageRights; onReply?: (message: LocalMessage) => void }) {
  const items = useAppState((state) => state.messages.c1?.items) ?? [];
  return (
    <MessageList
      conversationId="c1"
      items={items}
      hasMore={false}
      onLoadOlder={async () => {}}
      rights={rights}
      onReply={onReply}
      onThread={() => {}}
    />
  );
}

async function show(
  items: LocalMessage[],
  { rights = {}, onReply = () => {}, inCommunity = false } = {} as {
    rights?: Partial<MessageRights>;
    onReply?: (message: LocalMessage) => void;
    inCommunity?: boolean;
  },
): Promise<TestEngine> {
  const channel = { type: "CHANNEL", orgId: "o1" } as const;
  const engine = await makeEngine({
    state: {
      conversations: byId(makeConversation("c1", inCommunity ? channel : {})),
      users: knownUsers(makeUser("anna"), makeUser("me")),
      messages: { c1: { items, hasMore: false, historyReady: true } },
    },
  });
  for (const item of items) await engine.store.putMessage(item);
  return renderSignedIn(<Timeline rights={{ ...ALL_RIGHTS, ...rights }} onReply={onReply} />, engine);
}

const rowOf = (id: string) => document.getElementById(`msg-${id}`) ?? document.body;
const entries = () =>
  screen.getAllByRole("menuitem").map((item) => item.getAttribute("aria-label") ?? item.textContent);

test("whoever listens hears for each message who speaks, and how far the own ones have come", async () => {
  await show([
    makeMessage("1", 1),
    makeMessage("2", 2),
    makeMessage("3", 3, { ...own, status: "READ", readBy: ["anna"] }),
    makeMessage("4", 4, { ...own, status: "SENDING" }),
  ]);
  const texts = screen.getAllByRole("article").map((row) => row.textContent);
  expect(texts.map((text) => /^(?:AN|ME)?(Anna|Me)/.exec(text ?? "")?.[1])).toEqual([
    "Anna",
    "Anna",
    "Me",
    "Me",
  ]);
  expect(within(rowOf("3")).getByRole("img", { name: "Read" }).title).toBe("Read by 1");
  expect(within(rowOf("4")).getByRole("img", { name: "Sending" })).toBeTruthy();
});

const BASIC = ["Copy text", "Copy message link"];

test.each<[string, Partial<LocalMessage>, Partial<MessageRights>, boolean, string[]]>([
  [
    "somebody's message",
    {},
    {},
    false,
    ["Reply", "Reply in thread", "Pin to conversation", "Forward…", ...BASIC],
  ],
  [
    "somebody's message, for a reader",
    {},
    { post: false, addReactions: false, moderate: false },
    false,
    BASIC,
  ],
  ["somebody's message, for a moderator", {}, {}, true, ["Delete for everyone"]],
  ["an own message", own, {}, false, ["Edit", "Message info", "Delete for everyone"]],
  ["an own message on its way", { ...own, status: "SENDING" }, {}, false, ["Edit", "Copy text"]],
  ["a reply in a thread", { threadRootId: null, pinned: true }, {}, false, ["Unpin"]],
])("the menu of %s has what can be done", async (_what, given, rights, inCommunity, wanted) => {
  await show([makeMessage("1", 1, given)], { rights, inCommunity });
  fireEvent.contextMenu(rowOf("1"));
  expect(entries()).toEqual(expect.arrayContaining(wanted));
  const has = (entry: string) => entries().includes(entry);
  expect(has("Reply")).toBe(rights.post !== false);
  expect(has("React 👍")).toBe(rights.addReactions !== false);
  expect(has("Edit")).toBe(given.outgoing === true);
  expect(has("Copy message link")).toBe(given.status !== "SENDING");
  expect(has("Delete for everyone")).toBe(given.outgoing === true || inCommunity);
});

test("the tools beside a message open its menu without what they offer themselves", async () => {
  const onReply = vi.fn();
  await show([makeMessage("1", 1)], { onReply });
  await userEvent.hover(rowOf("1"));
  const tools = within(screen.getByRole("toolbar", { name: "Message actions" }));
  fireEvent.click(tools.getByRole("button", { name: "Reply" }));
  expect(onReply).toHaveBeenCalledWith(expect.objectContaining({ id: "1" }));
  fireEvent.click(tools.getByRole("button", { name: "More actions" }));
  expect(entries()).not.toContain("Reply");
  expect(entries()).not.toContain("React 👍");
});

test("calls and deleted messages offer nothing that doesn't apply", async () => {
  await show([
    makeMessage("1", 1, { kind: "call", call: { callId: "x", video: false } }),
    makeMessage("2", 2, { deleted: true, text: "", reactions: { "👍": ["anna"] } }),
  ]);
  fireEvent.contextMenu(rowOf("1"));
  expect(screen.queryByRole("menu")).toBeNull();
  fireEvent.contextMenu(rowOf("2"));
  expect(entries()).toEqual(["Reactions"]);
});

test("a message is rewritten in its place, but not by the keys that put a word together", async () => {
  const engine = await show([makeMessage("1", 1, own)]);
  const user = userEvent.setup();
  fireEvent.contextMenu(rowOf("1"));
  await user.click(screen.getByRole("menuitem", { name: "Edit" }));
  const field = screen.getByRole("textbox", { name: "Edit message" });
  await user.clear(field);
  await user.type(field, "Better");
  fireEvent.keyDown(field, { key: "Enter", isComposing: true });
  expect(screen.getByRole("textbox", { name: "Edit message" })).toBe(field);
  await user.keyboard("{Enter}");
  await waitFor(() => expect(rowOf("1").textContent).toContain("Better (edited)"));
  expect((await engine.store.message("1"))?.text).toBe("Better");
});

test("a reaction is given and taken back, and who may not react still sees whose it is", async () => {
  await show([makeMessage("1", 1, { reactions: { "👍": ["anna"] } })]);
  const user = userEvent.setup();
  const chip = () => screen.getByRole("button", { name: /^👍/ });
  await user.click(chip());
  await waitFor(() => expect(chip().getAttribute("aria-label")).toBe("👍 2, reacted by You, Anna"));
  await user.click(chip());
  await waitFor(() => expect(chip().getAttribute("aria-label")).toBe("👍 1, reacted by Anna"));
});

test("a reader's chips do nothing but open the list of people", async () => {
  const engine = await show([makeMessage("1", 1, { reactions: { "👍": ["anna"] } })], {
    rights: { react: false, addReactions: false },
  });
  const chip = screen.getByRole("button", { name: /^👍/ });
  await userEvent.click(chip);
  expect((await engine.store.message("1"))?.reactions).toEqual({ "👍": ["anna"] });
  fireEvent.contextMenu(chip);
  expect(within(screen.getByRole("dialog", { name: "Reactions" })).getByText("Anna")).toBeTruthy();
});

test("what a message claims of other times breaks nothing", async () => {
  const origin = { place: "Elsewhere", at: 1e300, conversationId: null, messageId: null };
  const poll = { question: "When?", multi: false, endsAt: 9e15, options: [{ id: "a", text: "Now" }] };
  await show([
    makeMessage("1", 1, { forwarded: true, rich: { origin } }),
    makeMessage("2", 2, { rich: { poll } }),
  ]);
  expect(rowOf("1").textContent).toContain("Forwarded · Elsewhere");
  expect(screen.getByRole("group", { name: "Poll: When?" })).toBeTruthy();
});
