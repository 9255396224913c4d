import { act, cleanup, fireEvent, screen } from "@testing-library/react";
import { afterEach, expect, it, onTestFinished, vi } from "vitest";
import type { Org } from "../../../contract/communities/community-records";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { ApiError } from "../../application/api/api";
import { WAITING } from "../../application/engine/messages/waiting";
import { resetPreferences, updatePreferences } from "../../application/preferences/prefs";
import { makeEngine } from "../../testing/engine";
import { makeMessage } from "../../testing/local-message";
import { byId, makeOrg } from "../../testing/records";
import { COMMAND_SOURCES } from "./commands";
import { CHANNEL, field, GROUP, openComposer, press, sent, type } from "./testing/composer-page";
import { namedIn, writingIn } from "./writing";

afterEach(resetPreferences);

const shown = () =>
  screen.queryAllByRole("option").map((option) => option.querySelector("small")?.textContent);
it.each([
  ["Enter", true, {}, true],
  ["Shift+Enter", true, { shiftKey: true }, false],
  ["Enter in the middle of a word that is being put together", true, { isComposing: true }, false],
  ["Enter that shall not send", false, {}, false],
  ["Ctrl+Enter", false, { ctrlKey: true }, true],
])("takes %s for what it means", async (_key, enterToSend, keys, isSent) => {
  updatePreferences({ enterToSend });
  const engine = await openComposer(GROUP);
  type("Hi\nall");
  press("Enter", keys);
  expect(field().value).toBe(isSent ? "" : "Hi\nall");
  if (isSent) await vi.waitFor(() => expect(sent(engine)).toMatchObject([{ text: "Hi\nall" }]));
});

it("picks a mention by keyboard, and only then lets Enter send and Escape end the reply", async () => {
  const onCancelReply = vi.fn();
  const replyTo = makeMessage("m1", 1);
  const engine = await openComposer(GROUP, { props: { replyTo, replyName: "Gus", onCancelReply } });
  await vi.waitFor(() => {
    type("");
    type("Hi @g");
    expect(shown()).toHaveLength(2);
  });
  press("ArrowUp", { isComposing: true });
  press("ArrowUp");
  press("Enter", { isComposing: true });
  expect(field().value).toBe("Hi @g");
  press("Enter");
  expect(field().value).toBe("Hi @gala ");
  expect(shown()).toEqual([]);

  type("Hi @gala @ev");
  expect(shown()).toEqual(["@everyone"]);
  press("Escape");
  expect(shown()).toEqual([]);
  expect(onCancelReply).not.toHaveBeenCalled();
  press("Escape");
  expect(onCancelReply).toHaveBeenCalledOnce();
  press("Enter");
  await vi.waitFor(() =>
    expect(sent(engine)).toMatchObject([{ text: "Hi @gala @ev", mentions: ["gala"], replyTo: "m1" }]),
  );
});

it("closes the suggestions when the caret leaves the name, and when the text is sent", async () => {
  await openComposer(GROUP);
  await vi.waitFor(() => {
    type("");
    type("Hi @gu");
    expect(shown()).toHaveLength(1);
  });
  field().setSelectionRange(1, 1);
  fireEvent.select(field());
  expect(shown()).toEqual([]);
  type("Hi @ga");
  expect(shown()).toEqual(["@gala"]);
  fireEvent.click(screen.getByRole("button", { name: "Send" }));
  expect(shown()).toEqual([]);
});

it("offers roles once they can be had, and calls those that the text names in the end", async () => {
  const role = (id: string, name: string, mentionable: boolean) => ({
    id,
    name,
    permissions: [],
    rev: 1,
    extras: { mentionable },
  });
  const roles = [role("r1", "Head gardeners", true), role("r2", "Gatekeepers", false)];
  const me = { base: "member", permissions: [], canManage: false, canAssign: false, canDelegate: false };
  const answers = [new ApiError(500, "down", "Down"), { catalog: [], roles, me }];
  const options = {
    state: { server: { features: ["community-permissions"] } as never },
    answers: { "GET /v1/orgs/o1/roles": () => answers.shift() },
  };
  const engine = await openComposer(CHANNEL, options);
  await vi.waitFor(() => {
    // As when the community has changed.
    engine.state.update((state) => ({ ...state, communitiesRev: performance.now() }));
    type("");
    type("@ga");
    expect(shown()).toEqual(["Role", "@gala"]);
  });
  press("Tab");
  expect(field().value).toBe("@Head gardeners ");
  press("Enter");
  await vi.waitFor(() =>
    expect(sent(engine)).toMatchObject([{ text: "@Head gardeners", roleMentions: ["r1"] }]),
  );
});

it("gives back what can't be sent, before what was typed meanwhile, and keeps both as the draft", async () => {
  const closed = byId({ ...GROUP, canPost: false });
  const engine = await openComposer(GROUP, { state: { conversations: closed } });
  type("One");
  press("Enter");
  type("Two");
  await vi.waitFor(() => expect(field().value).toBe("One\nTwo"));
  await vi.waitFor(() => expect(engine.state.get().local.c1?.draft).toBe("One\nTwo"));
  expect(engine.state.get().notices).toMatchObject([
    { kind: "error", text: "You can't post in this conversation" },
  ]);
});

it("keeps a text as the draft until its message is there, also when the app quits before", async () => {
  let answerMembers = (_answer: object) => {};
  const members = new Promise((resolve) => {
    answerMembers = resolve;
  });
  const engine = await openComposer(
    { ...GROUP, members: undefined, memberCount: 500 },
    { answers: { "GET /v1/conversations/c1/members": () => members } },
  );
  type("Hi @gala");
  press("Enter");
  expect(field().value).toBe("");
  window.dispatchEvent(new Event("pagehide"));
  await vi.waitFor(() => expect(engine.state.get().local.c1?.draft).toBe("Hi @gala"));
  answerMembers({ members: GROUP.members });
  await vi.waitFor(() => expect(sent(engine)).toMatchObject([{ mentions: ["gala"] }]));
  await vi.waitFor(() => expect(engine.state.get().local.c1?.draft).toBe(""));
});

it("keeps what was typed a moment before its field went, as for a moderator's lock, also in a thread", async () => {
  const engine = await openComposer(GROUP);
  type("Half a sen");
  cleanup();
  await vi.waitFor(() => expect(engine.state.get().local.c1?.draft).toBe("Half a sen"));
  await openComposer(GROUP, { engine, props: { threadRoot: "m1" } });
  expect(field().value).toBe("");
  type("A reply");
  cleanup();
  await openComposer(GROUP, { engine, props: { threadRoot: "m1" } });
  expect(field().value).toBe("A reply");
  cleanup();
  await openComposer(GROUP, { engine });
  expect(field().value).toBe("Half a sen");
});

it.each([
  ["sent", "", 0],
  ["kept", "/roll 20", 0],
  ["message", "", 1],
] as const)("lets a command take the text: %s", async (outcome, left, posts) => {
  const run = vi.fn(async () => outcome);
  COMMAND_SOURCES.push(() => ({ list: null, takeKey: () => false, run }));
  onTestFinished(() => void COMMAND_SOURCES.pop());
  const engine = await openComposer(GROUP);
  type("/roll 20");
  press("Enter");
  press("Enter");
  await vi.waitFor(() => expect(run).toHaveBeenCalledExactlyOnceWith("/roll 20"));
  await vi.waitFor(() => expect(sent(engine)).toHaveLength(posts));
  await vi.waitFor(() => expect(field().value).toBe(left));
  cleanup();

  await openComposer(GROUP, { engine, props: { threadRoot: "m1" } });
  type("/roll 20");
  press("Enter");
  await vi.waitFor(() => expect(sent(engine)).toHaveLength(posts + 1));
  expect(run).toHaveBeenCalledOnce();
});

it("sends what stood there at Enter, in that order, however long it takes to learn whether it is a command", async () => {
  const asked: ((outcome: "message" | "kept") => void)[] = [];
  const run = () => new Promise<"message" | "kept">((resolve) => asked.push(resolve));
  const answer = async (outcome: "message" | "kept") => {
    await vi.waitFor(() => expect(asked).toHaveLength(1));
    asked.pop()?.(outcome);
  };
  COMMAND_SOURCES.push(() => ({ list: null, takeKey: () => false, run }));
  onTestFinished(() => void COMMAND_SOURCES.pop());
  const replyTo = makeMessage("m1", 1);
  const engine = await openComposer(GROUP, { props: { replyTo } });
  const send = async (text: string) => {
    type(text);
    press("Enter");
    await act(async () => {});
  };
  await send("/shrug");
  await send("Well");
  type("And another th");
  await answer("message");
  await vi.waitFor(() =>
    expect(sent(engine)).toMatchObject([{ text: "/shrug", replyTo: "m1" }, { text: "Well" }]),
  );
  expect(field().value).toBe("And another th");

  await send("/rol 20");
  type("Half a sen");
  await answer("kept");
  await vi.waitFor(() => expect(field().value).toBe("/rol 20\nHalf a sen"));
});

const PARROT = { id: "emj_1", orgId: "o1", name: "parrot", sha256: "0".repeat(64), animated: true };

it("keeps with a draft whom it answers, and what its names mean, also after a restart", async () => {
  const engine = await openComposer(CHANNEL);
  const writing = writingIn(engine, "c1");
  writing.answer(makeMessage("m1", 1));
  writing.pickEmoji(PARROT);
  writing.pickRole({ id: "r1", name: "Helpers" });
  type("@Helpers :parrot:");
  cleanup();
  await vi.waitFor(async () => expect(await engine.store.getValue("waiting")).toBeTruthy());
  const restarted = await makeEngine({ state: { conversations: byId(CHANNEL) }, disk: engine.disk });
  await WAITING.open?.(restarted);
  const written = writingIn(restarted, "c1").take();
  expect(written).toMatchObject({ text: "@Helpers :parrot:", answered: { id: "m1" } });
  expect(namedIn(written)).toEqual({ rich: { customEmoji: [PARROT] }, roleMentions: ["r1"] });
});

it("takes the typed name of a community's emoji for the emoji", async () => {
  const about = { kind: "emoji", createdAt: 1 };
  const engine = await openComposer(CHANNEL, {
    state: { server: { features: ["community-expressions"] } as never },
    answers: { "GET /v1/orgs/o1/expressions": { expressions: [{ ...PARROT, ...about }] } },
  });
  type("At 10:30 :par");
  await vi.waitFor(() => expect(engine.requests.at(-1)?.route).toContain("/expressions"));
  await act(async () => {});
  type("At 10:30 :parrot: or :lion:");
  press("Enter");
  await vi.waitFor(() => expect(sent(engine)).toMatchObject([{ customEmoji: [PARROT] }]));
});

const until = () => Date.now() + 5 * 60_000;
const rulesChannel = { channelId: "c1", required: true, count: 1, agreedAt: null, mustAgree: false };

it.each<[string, Partial<Conversation>, Partial<Org>, string]>([
  ["rules first", {}, { rulesChannel: { ...rulesChannel, mustAgree: true } }, "agree to its rules"],
  ["onboarding", {}, { mustFinishOnboarding: true }, "Finish this community's onboarding"],
  ["a locked community", { canPost: false }, { lockedUntil: until() }, "locked and unlocks in 5 min"],
  ["an archived channel", { archived: true, canPost: false }, { lockedUntil: until() }, "is archived"],
  ["a time-out", { canPost: false, timedOutUntil: until() }, {}, "You're timed out"],
  ["the rules channel", { canPost: false }, { rulesChannel }, "Only people who can edit the community"],
  ["announcements", { canPost: false, kind: "ANNOUNCEMENT" }, {}, "who manage this announcement channel"],
  ["anything else", { canPost: false }, {}, "You can't post in this conversation."],
])("says why nobody can write: %s", async (_case, conversation, org, text) => {
  await openComposer({ ...CHANNEL, ...conversation }, { state: { orgs: [makeOrg("o1", org)] } });
  expect(screen.getByRole("note").textContent).toContain(text);
  expect(screen.queryByRole("textbox")).toBeNull();
});

it("counts down after a message in a slow channel", async () => {
  vi.useFakeTimers({ toFake: ["Date", "setInterval", "clearInterval"] });
  onTestFinished(() => void vi.useRealTimers());
  await openComposer({ ...CHANNEL, slowmodeSec: 45 });
  expect(screen.getByText("Slowmode is on: one message every 45 seconds.")).toBeTruthy();
  type("Hi");
  press("Enter");
  expect(await screen.findByText(/you can send again in 45 s\./)).toBeTruthy();
  // Its clock starts once it is drawn.
  await act(async () => {});
  act(() => void vi.advanceTimersByTime(2000));
  expect(screen.getByText(/you can send again in 43 s\./)).toBeTruthy();
  act(() => void vi.advanceTimersByTime(43_000));
  expect(screen.getByText(/^Slowmode is on/)).toBeTruthy();
});

/** Node counts the characters of a long text for many seconds. */
vi.mock("./character-meter", () => ({ CharacterMeter: () => null }));

it("leaves a text that is too long in its field", async () => {
  const engine = await openComposer(GROUP);
  type("a".repeat(100_001));
  press("Enter");
  expect(screen.getByText(/^This message is too long/)).toBeTruthy();
  expect(field().value).toHaveLength(100_001);
  type("a".repeat(100_000));
  press("Enter");
  await vi.waitFor(() => expect(sent(engine)).toHaveLength(1));
});

it("refuses headings where they aren't allowed, and says so until the note is closed", async () => {
  const detail = { org: makeOrg("o1"), permissions: { isOwner: false, effective: [] }, myRoles: [] };
  const engine = await openComposer(CHANNEL, { answers: { "GET /v1/orgs/o1": detail } });
  const refused = () => screen.queryByText(/^Headings \(#\) aren't allowed/);
  await vi.waitFor(() => {
    type("Plan\n# Friday");
    press("Enter");
    expect(refused()).toBeTruthy();
  });
  expect(field().value).toBe("Plan\n# Friday");
  fireEvent.click(screen.getByRole("button", { name: "Close the note" }));
  expect(refused()).toBeNull();
  type("#friday");
  press("Enter");
  await vi.waitFor(() => expect(sent(engine).at(-1)).toMatchObject({ text: "#friday" }));
});

it("leaves whoever writes elsewhere alone when it opens, also with an answer left in it", async () => {
  const search = document.body.appendChild(document.createElement("input"));
  onTestFinished(() => search.remove());
  search.focus();
  await openComposer(GROUP, { props: { replyTo: makeMessage("m1", 1), replyName: "Gus" } });
  expect(document.activeElement).toBe(search);
});
