import { beforeEach, expect, test, vi } from "vitest";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { makeEngine } from "../../testing/engine";
import { byId, makeConversation, makeOrg } from "../../testing/records";
import { markLobbySeen } from "../api/lobby-api";
import {
  communityPlaceFor,
  lobbyEntryVisible,
  OWN_PLACES,
  rememberLastPlace,
  resolveCommunityLanding,
  saveCommunityPlace,
} from "./community-places";

const FEATURES = ["community-lobby"];

beforeEach(() => history.replaceState(null, "", "/"));

/** The account's next start, on the same disk. */
const restart = ({ disk }: { disk: IDBFactory }) => makeEngine({ disk, areas: [OWN_PLACES] });

test("the next start of an account is where it was, in each community and altogether", async () => {
  const engine = await makeEngine({ areas: [OWN_PLACES] });
  expect([location.pathname, communityPlaceFor(engine, "org")]).toEqual(["/", null]);
  for (const channelId of ["old", "new"]) saveCommunityPlace(engine, "org", channelId);
  for (let count = 0; count < 200; count++) saveCommunityPlace(engine, `org${count}`, "c");
  saveCommunityPlace(engine, "org", "newest");
  rememberLastPlace(engine, "/home/c/talk/details?x=1");
  rememberLastPlace(engine, "https://elsewhere.test/home");
  expect(["org", "org0", "org1"].map((id) => communityPlaceFor(engine, id))).toEqual(["newest", null, "c"]);

  const { length } = history;
  const stored = () => engine.store.getValue("places");
  await vi.waitFor(async () => expect(await stored()).toBeTruthy());
  await vi.waitFor(async () => {
    history.replaceState(null, "", "/");
    expect(communityPlaceFor(await restart(engine), "org")).toBe("newest");
    expect([location.pathname, history.length]).toEqual(["/home/c/talk/details", length]);
  });
  history.replaceState(null, "", "/home?invite=1");
  await restart(engine);
  expect(location.pathname).toBe("/home");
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
