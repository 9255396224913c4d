import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import type { WorkspacePrefs } from "../../../contract/conversations/workspace-prefs";
import { makeEngine } from "../../testing/engine";
import { makeMessage } from "../../testing/local-message";
import { knownUsers, makeConversation, makeUser } from "../../testing/records";
import { updatePreferences } from "../preferences/prefs";
import { notifyIncoming } from "./incoming";

const notify = vi.fn(async (_notice: { title: string; body: string }) => {});

beforeEach(() => {
  notify.mockClear();
  vi.stubGlobal("vantroDesktop", { notify });
  vi.spyOn(document, "hasFocus").mockReturnValue(false);
  updatePreferences({ notifications: true });
});
afterEach(() => vi.unstubAllGlobals());

const nothing: WorkspacePrefs = { starred: [], sections: [], collapsed: [], notify: {} };
const group: Partial<Conversation> = { type: "GROUP", name: "Hikers" };
const channel: Partial<Conversation> = { type: "CHANNEL", name: "maps", orgId: "o" };

test.each<[string, Partial<Conversation>, "me" | "all" | null, Partial<WorkspacePrefs>, string | null]>([
  ["a direct message", {}, null, {}, "Anna: Lunch?"],
  ["a group's", group, null, {}, "Hikers: Anna: Lunch?"],
  ["a mention in a channel", channel, "me", {}, "#maps · mentioned you: Anna: Lunch?"],
  [
    "a silent place that names the user",
    channel,
    "me",
    { notify: { c1: "none" } },
    "#maps · mentioned you: Anna: Lunch?",
  ],
  ["a silent place that calls everybody", channel, "all", { notify: { c1: "none" } }, null],
  [
    "a place for mentions only",
    channel,
    null,
    { community: { level: "mentions", suppressEveryone: false } },
    null,
  ],
  ["a stranger's request", { request: { state: "pending", incoming: true, limit: 3 } }, null, {}, null],
])("%s", async (_, given, mention, prefs, expected) => {
  const conversation = makeConversation("c1", given);
  const nav = { [conversation.orgId ?? "personal"]: { ...nothing, ...prefs } };
  const engine = await makeEngine({ state: { nav, users: knownUsers(makeUser("anna")) } });
  notifyIncoming(engine, makeMessage("m", 1, { text: "Lunch?" }), conversation, mention);
  const shown = notify.mock.calls.map(([notice]) => notice);
  expect(shown.map(({ title, body }) => `${title}: ${body}`)).toEqual(expected ? [expected] : []);
});

test.each([
  ["a message leads to the newest ones", null, {}, "/dms/c/c1"],
  ["a mention leads to its own words", "me", {}, "/m/c1/m"],
  ["a mention in a thread leads there", "me", { threadRootId: "root" }, "/dms/c/c1/thread/root"],
] as const)("the notice of %s", async (_, mention, said, href) => {
  const engine = await makeEngine();
  notifyIncoming(engine, makeMessage("m", 1, said), makeConversation("c1", group), mention);
  expect(notify).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ href }));
});

test("a group that nobody is named in stays quiet when the user wants that", async () => {
  updatePreferences({ groupNotifications: false });
  const engine = await makeEngine();
  notifyIncoming(engine, makeMessage("m", 1), makeConversation("c1", group), null);
  notifyIncoming(engine, makeMessage("m", 1), makeConversation("c1"), null);
  expect(notify).toHaveBeenCalledOnce();
});
