import { beforeEach, expect, test } from "vitest";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { makeEngine } from "../../testing/engine";
import { byId, makeConversation, makeOrg } from "../../testing/records";
import { markLobbySeen } from "../api/lobby-api";
import {
  clearCommunityPlaces,
  communityPlaceFor,
  lastPlaceFor,
  lobbyEntryVisible,
  rememberLastPlace,
  resolveCommunityLanding,
  restoreLastPlace,
  saveCommunityPlace,
} from "./community-places";

const FEATURES = ["community-lobby"];

beforeEach(() => {
  localStorage.clear();
  history.replaceState(null, "", "/");
});

test("each community remembers its channel, for one user and within limits", () => {
  saveCommunityPlace("ada", "org", "old");
  saveCommunityPlace("ada", "org", "new");
  expect([communityPlaceFor("ada", "org"), communityPlaceFor("ada", "constructor")]).toEqual(["new", null]);
  expect(communityPlaceFor("ben", "org")).toBeNull();

  const channels = Object.fromEntries(Array.from({ length: 250 }, (_, index) => [`org${index}`, "c"]));
  const stored = { userId: "ada", channels: { ...channels, long: "c".repeat(201), wrong: 5 } };
  localStorage.setItem("vantro.communityPlaces", JSON.stringify(stored));
  expect(["org49", "org50", "org249", "long", "wrong"].map((id) => communityPlaceFor("ada", id))).toEqual([
    null,
    "c",
    "c",
    null,
    null,
  ]);
  saveCommunityPlace("ben", "org", "his");
  clearCommunityPlaces();
  expect(communityPlaceFor("ben", "org")).toBeNull();
});

const channel = (id: string, given: Partial<Conversation> = {}) =>
  makeConversation(id, { type: "CHANNEL", orgId: "org", ...given });
const channels = byId(
  channel("voice", { voice: true }),
  channel("archived", { archived: true }),
  channel("far", { categoryPosition: 1 }),
  channel("second", { position: 2 }),
  channel("first", { position: 1 }),
  channel("elsewhere", { orgId: "other" }),
);

test.each([
  ["an unseen lobby", { enabled: true, seen: false }, "far", true, { section: "lobby" }],
  ["the remembered channel", { enabled: true, seen: true }, "far", true, "far"],
  [
    "a lobby in place of a lost channel",
    { enabled: true, seen: true },
    "archived",
    true,
    { section: "lobby" },
  ],
  ["the first text channel", { enabled: false, seen: false }, "voice", true, "first"],
  ["nothing before all channels are known", null, null, false, null],
])("a community opens with %s", (_, lobby, remembered, isSynced, expected) => {
  const landing = resolveCommunityLanding(
    makeOrg("org", { lobby }),
    FEATURES,
    channels,
    remembered,
    isSynced,
  );
  const place = typeof expected === "string" ? { section: "home", conversationId: expected } : expected;
  expect(landing).toEqual(place);
});

test("a lobby opens first only once, also when the service doesn't hear of it", async () => {
  const org = makeOrg("visited", { lobby: { enabled: true, seen: false } });
  expect(resolveCommunityLanding(org, [], {}, null, true)).toBeNull();
  await expect(markLobbySeen(await makeEngine(), "visited")).rejects.toThrow();
  const conversations = byId(channel("talk", { orgId: "visited" }));
  expect(resolveCommunityLanding(org, FEATURES, conversations, "talk", true)).toMatchObject({
    conversationId: "talk",
  });
});

test("who manages a community finds its lobby also while it is off", () => {
  const org = makeOrg("org", { lobby: { enabled: false, seen: false } });
  expect([false, true].map((canManage) => lobbyEntryVisible(org, FEATURES, canManage))).toEqual([
    false,
    true,
  ]);
  expect([lobbyEntryVisible(org, [], true), lobbyEntryVisible(null, FEATURES, true)]).toEqual([false, false]);
});

test("a start without a destination goes back to the last place", () => {
  rememberLastPlace("ada", "/home/c/talk/details?x=1");
  rememberLastPlace("ada", "https://elsewhere.test/home");
  const start = { pathname: "/", search: "", hash: "" };
  expect(lastPlaceFor("ada", start)).toBe("/home/c/talk/details");
  expect(lastPlaceFor("ben", start)).toBeNull();
  expect(lastPlaceFor("ada", { ...start, search: "?invite=1" })).toBeNull();

  const { length } = history;
  restoreLastPlace({ device: { userId: "ada" } });
  expect([location.pathname, history.length]).toEqual(["/home/c/talk/details", length]);

  localStorage.setItem("vantro.lastPlace", JSON.stringify({ u: "ada", p: "/home/c/a.b" }));
  expect(lastPlaceFor("ada", start)).toBeNull();
  localStorage.setItem("vantro.lastPlace", "{");
  expect(lastPlaceFor("ada", start)).toBeNull();
});
