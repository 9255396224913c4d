import { act, cleanup, fireEvent, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import type { ComponentProps } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { sendText } from "../../application/engine/messages/compose";
import { changeMessage } from "../../application/engine/messages/message-status";
import type { LocalMessage } from "../../application/messages/local-message";
import { jumpToMessage } from "../../application/navigation/jump-to-message";
import { isPageHeld } from "../../application/navigation/page-hold";
import { resetPreferences, updatePreferences } from "../../application/preferences/prefs";
import { useAppState } from "../../application/state/engine-context";
import { setMessageWindow } from "../../application/state/state-changes";
import { invalidateMemberDisplay } from "../../community/members/member-display";
import { readableColour } from "../../people/look/name-paint";
import { makeEngine, type TestEngine } from "../../testing/engine";
import { makeMessage } from "../../testing/local-message";
import { byId, knownUsers, makeConversation, makeUser } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import type { MessageRights } from "../message/message-place";
import { MessageList } from "./message-list";

const ALL_RIGHTS: MessageRights = {
  post: true,
  postNow: true,
  react: true,
  addReactions: true,
  startThreads: true,
  moderate: true,
  moderateThreads: true,
};
const own = { senderUserId: "me", outgoing: true } as const;

function Timeline(given: Partial<ComponentProps<typeof MessageList>>) {
  const window = useAppState((state) => state.messages.c1) ?? { items: [], hasMore: false };
  return (
    <MessageList
      conversationId="c1"
      {...window}
      onLoadOlder={async () => {}}
      rights={ALL_RIGHTS}
      onThread={() => {}}
      {...given}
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

test("whoever listens hears for each message who speaks and what, and how far the own ones have come", async () => {
  await show([
    makeMessage("1", 1),
    makeMessage("2", 2, { text: "Who waters the plants?" }),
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
  screen.getByRole("article", { name: /^Anna, /, description: "Who waters the plants?" });
  expect(within(rowOf("3")).getByRole("img", { name: "Read" }).title).toBe("Read by 1");
  expect(within(rowOf("4")).getByRole("img", { name: "Sending" })).toBeTruthy();
});

/** What a screen reader says by itself: the words that come into the log, but for those in silent parts of it. */
function listen(): () => string {
  const log = screen.getByRole("log");
  const isTold = ({ parentElement }: Node) => parentElement?.closest('[aria-live], [role="log"]') === log;
  const told: Node[] = [];
  const observer = new MutationObserver((changes) => {
    for (const added of changes.flatMap(({ addedNodes }) => [...addedNodes])) {
      const words = document.createTreeWalker(added, NodeFilter.SHOW_TEXT);
      for (let node: Node | null = words.currentNode; node; node = words.nextNode())
        if (node.nodeType === Node.TEXT_NODE && isTold(node)) told.push(node);
    }
  });
  observer.observe(log, { childList: true, subtree: true });
  onTestFinished(() => observer.disconnect());
  return () => {
    const words = told.splice(0).map(({ textContent }) => textContent);
    return words.join(" ");
  };
}

test("whoever listens is told of new messages and of own ones that don't go out, but of nothing else", async () => {
  const engine = await show([makeMessage("1", 60_000, own), makeMessage("2", 61_000)]);
  const told = listen();
  const add = (message: LocalMessage) => {
    const { items = [] } = engine.state.get().messages.c1 ?? {};
    const all = [...items, message].sort((one, other) => one.sortTs - other.sortTs);
    engine.state.update((state) => setMessageWindow(state, "c1", all));
  };
  const change = (id: string, given: Partial<LocalMessage>) =>
    changeMessage(engine, id, (message) => ({ ...message, ...given }));
  const deeds: [string, () => unknown, RegExp][] = [
    ["the tools of a message", () => userEvent.hover(rowOf("2")), /^$/],
    ["a reaction", () => change("2", { reactions: { "👍": ["anna"] } }), /^$/],
    ["an edit", () => change("2", { text: "Better", editedAt: 1 }), /^$/],
    ["an older page", () => add(makeMessage("0", 1000)), /^$/],
    ["a failure", () => change("1", { status: "FAILED", errorText: "Too long" }), /^Too long/],
    ["a new message", () => add(makeMessage("3", 62_000)), /^Anna .*Message 3$/],
    ["one that was overtaken", () => add(makeMessage("4", 61_500)), /^Anna .*Message 4$/],
  ];
  for (const [name, deed, expected] of deeds) {
    await act(async () => void (await deed()));
    expect([name, told()]).toEqual([name, expect.stringMatching(expected)]);
  }
  await waitFor(() => expect(rowOf("4").getAttribute("aria-live")).toBe("off"));
});

test("in a community, people go by their nickname in the colour of their highest role, whatever they do", async () => {
  const reactions = { "👍": ["anna"] };
  const answer = makeMessage("2", 2, { ...own, replyToId: "1", reactions });
  const engine = await show([makeMessage("1", 1), answer], { inCommunity: true });
  const typing = { c1: new Map([["anna", Date.now() + 60_000]]) };
  act(() => engine.state.update((state) => ({ ...state, typing })));
  const customRoles = [
    { id: "low", name: "Low", color: "#112233", position: 2 },
    { id: "high", name: "High", color: "#e0218a", position: 1 },
  ];
  engine.answers["GET /v1/orgs/o1/members"] = {
    members: [{ ...makeUser("anna"), nickname: "Duchess", customRoles }],
  };
  act(() => invalidateMemberDisplay(engine, "o1"));
  const names = await waitFor(() => {
    const found = screen.getAllByText("Duchess", { selector: ".message-row :is(.sname, strong)" });
    expect(found).toHaveLength(2);
    return found;
  });
  const tones = names.map(({ style }) => style.getPropertyValue("--tone"));
  expect(tones).toEqual([readableColour("#e0218a"), readableColour("#e0218a")]);
  expect(screen.getByText("Duchess is typing")).toBeTruthy();
  expect(screen.getByRole("button", { name: /^👍 1.*Duchess/ })).toBeTruthy();
});

test("a message may have any id", async () => {
  const ids = ["__proto__", "constructor", "toString"];
  await show(ids.map((id, at) => makeMessage(id, at + 1, { text: "Hello" })));
  const said = screen
    .getAllByRole("article")
    .map((row) => row.querySelector(".message-row-body")?.textContent);
  expect(said).toEqual([expect.stringMatching(/Hello$/), "Hello", "Hello"]);
});

test("the times follow the language and the clock style", async () => {
  onTestFinished(resetPreferences);
  await show([makeMessage("1", 1)]);
  const time = () => rowOf("1").querySelector("time")?.textContent;
  expect(time()).toMatch(/[AP]M$/);
  act(() => updatePreferences({ language: "de" }));
  expect(time()).toMatch(/^\d+:\d\d$/);
  act(() => updatePreferences({ timeFormat: "12" }));
  expect(time()).toMatch(/[AP]M$/);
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
    { post: false, postNow: false, addReactions: false, startThreads: false, moderate: false },
    false,
    BASIC,
  ],
  ["somebody's message, for a moderator", {}, {}, true, ["Delete for everyone"]],
  ["an own message", own, {}, false, ["Edit", "Message info", "Delete for everyone"]],
  ["an own message, where nobody may post for now", own, { postNow: false }, false, ["Delete for everyone"]],
  ["an own message on its way", { ...own, status: "SENDING" }, {}, false, ["Edit", "Copy text"]],
  ["a pinned message", { pinned: true }, {}, false, ["Unpin"]],
  ["a message, for who starts no threads", {}, { startThreads: false }, false, ["Reply"]],
])("the menu of %s has what can be done", async (_what, given, rights, inCommunity, wanted) => {
  await show([makeMessage("1", 1, given)], { rights, inCommunity });
  fireEvent.contextMenu(rowOf("1"));
  expect(entries()).toEqual(expect.arrayContaining(wanted));
  const has = (entry: string) => entries().includes(entry);
  expect(has("Reply")).toBe(rights.postNow !== false);
  expect(has("Reply in thread")).toBe(rights.startThreads !== false);
  expect(has("React 👍")).toBe(rights.addReactions !== false);
  expect(has("Edit")).toBe(given.outgoing === true && rights.postNow !== false);
  expect(has("Copy message link")).toBe(given.status !== "SENDING");
  expect(has("Delete for everyone")).toBe(given.outgoing === true || inCommunity);
});

test.each([
  ["a sound", "song.mp3", { voice: false }, "Play song.mp3, 2.0 KB"],
  ["a voice message", "voice.ogg", { voice: true, durationMs: 3000 }, "Play voice message, 3 seconds"],
])("%s can be saved by the mouse and by the keys", async (_, name, more, label) => {
  const file = { id: "f1", name, mime: "audio/ogg", size: 2048, key: "", nonce: "", sha256: "", ...more };
  await show([makeMessage("1", 1, { attachments: [file] })]);
  const player = screen.getByRole("button", { name: label });
  for (const ask of [
    () => fireEvent.contextMenu(player),
    () => fireEvent.keyDown(player, { key: "ContextMenu" }),
  ]) {
    ask();
    expect(entries()[0]).toBe("Download audio");
    fireEvent.keyDown(screen.getByRole("menu"), { key: "Escape" });
    await waitFor(() => expect(screen.queryByRole("menu")).toBeNull());
  }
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

test("what couldn't be sent offers nothing that others would have to get", async () => {
  await show([makeMessage("1", 1, { ...own, status: "FAILED", serverTs: null })]);
  fireEvent.contextMenu(rowOf("1"));
  expect(entries()).toEqual(["Edit", "Forward…", "Copy text", "Message info", "Delete"]);
  await userEvent.hover(rowOf("1"));
  const tools = within(screen.getByRole("toolbar", { name: "Message actions", hidden: true }));
  const names = tools.getAllByRole("button", { hidden: true }).map((tool) => tool.getAttribute("aria-label"));
  expect(names).toEqual(["Edit", "Forward", "More actions"]);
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
  rowOf("1").focus();
  fireEvent.contextMenu(rowOf("1"));
  await user.click(screen.getByRole("menuitem", { name: "Edit" }));
  const field = screen.getByRole("textbox", { name: "Edit message" });
  await user.clear(field);
  await user.type(field, "Better");
  fireEvent.keyDown(field, { key: "Enter", isComposing: true });
  expect(screen.getByRole("textbox", { name: "Edit message" })).toBe(field);
  await user.keyboard("{Enter}");
  expect(document.activeElement).toBe(rowOf("1"));
  await waitFor(() => expect(rowOf("1").textContent).toContain("Better (edited)"));
  expect((await engine.store.message("1"))?.text).toBe("Better");
});

async function edit(): Promise<HTMLTextAreaElement> {
  fireEvent.contextMenu(rowOf("1"));
  await userEvent.click(screen.getByRole("menuitem", { name: "Edit" }));
  return screen.getByRole<HTMLTextAreaElement>("textbox", { name: "Edit message" });
}

test.each([[[]], [[makeMessage("1", 1)]]])(
  "Tab goes on from the timeline, and Shift+Tab back into it",
  async (items) => {
    const engine = await makeEngine({
      state: { messages: { c1: { items, hasMore: false, historyReady: true } } },
    });
    await renderSignedIn(
      <>
        <Timeline />
        <button type="button">Next</button>
      </>,
      engine,
    );
    const log = screen.getByRole("log");
    await userEvent.tab();
    expect(document.activeElement).toBe(log);
    await userEvent.tab();
    expect(document.activeElement).toBe(screen.getByText("Next"));
    await userEvent.tab({ shift: true });
    expect(document.activeElement).toBe(log);
  },
);

test("what was being rewritten when its conversation was left is still there, until it is dropped", async () => {
  const engine = await show([makeMessage("1", 1, own)]);
  const before = (await edit()).value;
  await userEvent.keyboard(", half");
  cleanup();
  expect(isPageHeld()).toBe(true);
  await renderSignedIn(<Timeline />, engine);
  expect((await edit()).value).toBe(`${before}, half`);
  await userEvent.keyboard("{Escape}");
  expect(isPageHeld()).toBe(false);
  expect((await edit()).value).toBe(before);
});

test("the words of an edit that was refused are still there", async () => {
  const engine = await show([makeMessage("1", 1, own)]);
  const { value: before } = await edit();
  await userEvent.keyboard(", half{Enter}");
  expect(isPageHeld()).toBe(false);
  await waitFor(async () => expect((await engine.store.message("1"))?.text).toBe(`${before}, half`));
  // As the service has it.
  await changeMessage(engine, "1", (message) => ({ ...message, text: before }));
  expect((await edit()).value).toBe(`${before}, half`);
});

test("a reaction is given and taken back, and who may not react still sees whose it is", async () => {
  await show([makeMessage("1", 1, { reactions: { "👍": ["anna"] } })]);
  const user = userEvent.setup();
  const chip = () => screen.getByRole("button", { name: /^👍/ });
  await user.click(chip());
  await waitFor(() => expect(chip().getAttribute("aria-label")).toBe("👍 2, reacted by You, Anna"));
  fireEvent.contextMenu(chip());
  const people = within(screen.getByRole("dialog", { name: "Reactions" })).getAllByRole("listitem");
  expect(people.map((person) => person.textContent)).toEqual(["You", "Anna"]);
  await user.keyboard("{Escape}");
  await user.click(chip());
  await waitFor(() => expect(chip().getAttribute("aria-label")).toBe("👍 1, reacted by Anna"));
});

test("a double tap reacts, and the click that comes after it takes nothing back", async () => {
  await show([makeMessage("1", 1)]);
  const finger = { pointerType: "touch", clientX: 5, clientY: 5 };
  // However busy the machine is, the second tap follows at once.
  vi.useFakeTimers({ toFake: ["performance"] });
  onTestFinished(() => void vi.useRealTimers());
  for (const _tap of [1, 2]) {
    fireEvent.pointerDown(rowOf("1"), finger);
    fireEvent.pointerUp(rowOf("1"), finger);
  }
  const chip = await screen.findByRole("button", { name: /^👍 1/ });
  fireEvent.click(chip);
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(chip.isConnected).toBe(true);
  fireEvent.click(chip);
  await waitFor(() => expect(chip.isConnected).toBe(false));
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

test("a message that somebody is led to takes the focus, but not from words that they have begun", async () => {
  const engine = await show([makeMessage("1", 1)]);
  const field = document.body.appendChild(document.createElement("textarea"));
  onTestFinished(() => field.remove());
  const jump = () => jumpToMessage(engine, "c1", "1");
  field.value = "Half a";
  field.focus();
  await jump();
  await waitFor(() => expect(rowOf("1").className).toContain("highlight"));
  expect(document.activeElement).toBe(field);
  field.value = "";
  await jump();
  await waitFor(() => expect(document.activeElement).toBe(rowOf("1")));
});

test("a dialog that finishes after it was closed leaves the one that is open by then", async () => {
  let finish = () => {};
  const copied = new Promise<void>((resolve) => {
    finish = resolve;
  });
  const writing = vi.spyOn(navigator.clipboard, "writeText").mockReturnValue(copied);
  onTestFinished(() => writing.mockRestore());
  await show([makeMessage("1", 1)]);
  const user = userEvent.setup({ writeToClipboard: false });
  const open = async (entry: string) => {
    fireEvent.contextMenu(rowOf("1"));
    await user.click(screen.getByRole("menuitem", { name: entry }));
    return within(await screen.findByRole("dialog"));
  };
  await user.click((await open("Translate…")).getByRole("button", { name: "Copy text" }));
  await user.keyboard("{Escape}");
  await open("Forward…");
  await act(async () => finish());
  expect(screen.getByRole("dialog")).toBeTruthy();
});

const replies = (page: number) =>
  Array.from({ length: 3 }, (_, at) => makeMessage(`r${page}-${at}`, page * 10 + at, { threadRootId: "1" }));

test("a conversation that went on in its threads shows what was said before, and a failing service isn't pressed", async () => {
  const engine = await makeEngine({
    state: {
      conversations: byId(makeConversation("c1")),
      users: knownUsers(makeUser("anna")),
      messages: { c1: { items: replies(9), hasMore: true, historyReady: true } },
    },
  });
  const pages = [replies(8), null, replies(7), [makeMessage("1", 1)]];
  const loadOlder = vi.fn(async () => {
    const page = pages.shift();
    if (!page) return;
    engine.state.update((state) =>
      setMessageWindow(state, "c1", [...page, ...(state.messages.c1?.items ?? [])], pages.length > 0),
    );
  });
  await renderSignedIn(<Timeline onLoadOlder={loadOlder} />, engine);
  await waitFor(() => expect(loadOlder).toHaveBeenCalledTimes(2));
  await screen.findByRole("button", { name: "Load earlier messages" });
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(loadOlder).toHaveBeenCalledTimes(2);

  act(() => engine.state.update((state) => ({ ...state, connection: "online" })));
  await screen.findByRole("article");
  expect(loadOlder).toHaveBeenCalledTimes(4);
});

test("whoever writes beside an older stretch is led to what they have written, unless it went into a thread", async () => {
  const items = [makeMessage("1", 1)];
  const engine = await makeEngine({
    state: {
      conversations: byId(makeConversation("c1")),
      users: knownUsers(makeUser("anna"), makeUser("me")),
      messages: { c1: { items, hasMore: false, historyReady: true, detached: true } },
    },
  });
  const loadLatest = vi.fn(async () => {});
  await renderSignedIn(<Timeline onLoadLatest={loadLatest} />, engine);
  await engine.store.putMessage(makeMessage("2", Date.now()));
  await sendText(engine, "c1", "For the thread", { threadRoot: "1" });
  expect(loadLatest).not.toHaveBeenCalled();
  await sendText(engine, "c1", "For everybody");
  await waitFor(() => expect(loadLatest).toHaveBeenCalledTimes(1));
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

test("only words that are still there call the user", async () => {
  const called = { mentions: ["me"] };
  await show([makeMessage("1", 1, called), makeMessage("2", 2, { ...called, deleted: true, text: "" })]);
  expect(["1", "2"].map((id) => rowOf(id).classList.contains("mentioned"))).toEqual([true, false]);
});
