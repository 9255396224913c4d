/*
 * Checks what a full refresh makes of the state, first as a plain function from state and answer
 * to new state, then in an engine where something changes while the refresh is under way. There
 * the answer for the communities is a function, so each request gets the list as it is at that
 * moment.
 */
import { expect, test, vi } from "vitest";
import type { Org } from "../../../../contract/communities/community-records";
import type { Conversation } from "../../../../contract/conversations/conversation-records";
import { serverWith } from "../../../community/testing/server";
import { ME, makeEngine } from "../../../testing/engine";
import { makeOrg, makeUser } from "../../../testing/records";
import { INITIAL_APP_STATE, type KnownUser } from "../../state/app-state";
import type { Engine } from "../engine";
import { PLACES } from "./places";
import { applyMetadata, REFRESHING, refreshAll } from "./refresh";

test("the service's answer replaces the places and calls, and keeps what it doesn't tell of people", () => {
  const activeCall = { id: "call", video: true, state: "ACTIVE", startedAt: 7 };
  const members = [{ id: "ben", displayName: "Ben B." }];
  const room = { id: "room", voice: true, activeCall, members } as Partial<Conversation>;
  const answer = { began: 7, server: {}, orgs: [], conversations: [room] } as unknown as Parameters<
    typeof applyMetadata
  >[1];
  // `left` is in the conversations, communities and calls but not in the answer, so it has to go
  // from all three.
  const before = {
    ...INITIAL_APP_STATE,
    users: { ben: { id: "ben", displayName: "Ben", pronouns: "he/him" } as KnownUser },
    conversations: { left: { id: "left" } as Conversation },
    communities: { left: { categories: [], channels: [] } },
    calls: { left: {} as never },
  };

  const { users, conversations, communities, calls, synced } = applyMetadata(before, answer);
  expect(synced).toBe(true);
  // The name comes from the room's member list. That record has no pronouns, so the known ones
  // stay.
  expect(users).toMatchObject({ ben: { displayName: "Ben B.", pronouns: "he/him" } });
  expect([conversations, communities]).toEqual([{ room }, {}]);
  expect(calls).toMatchObject({
    room: { id: "call", conversationId: "room", createdAt: 7, voiceRoom: true, endedAt: null },
  });
  // `toMatchObject` lets further calls pass, so the keys are compared as well to show that `left`
  // has gone.
  expect(Object.keys(calls)).toEqual(["room"]);
});

const answers = {
  "GET /v1/server-info": serverWith(),
  "GET /v1/users/me": { user: { ...makeUser(ME.userId), identityKey: "key", fingerprint: "0" } },
};
const communitiesOf = ({ state }: Engine) => state.get().orgs.map(({ id }) => id);

test("what happens while the page is still connecting isn't missed", async () => {
  let orgs: Org[] = [];
  const engine = await makeEngine({
    areas: [REFRESHING],
    state: { connection: "connecting" },
    answers: { ...answers, "GET /v1/conversations": { conversations: [] }, "GET /v1/orgs": () => ({ orgs }) },
  });
  // Not awaited, because the list has to change and `hello` has to arrive while this refresh is
  // still running.
  const refreshed = refreshAll(engine);
  // Somebody adds the user to a community, and nobody is there yet to be told.
  orgs = [makeOrg("makers")];
  await engine.receive({ t: "hello" });
  await refreshed;
  expect(communitiesOf(engine)).toEqual(["makers"]);
});

test("a community that the user came into stays when an older answer comes after a newer one", async () => {
  let orgs: Org[] = [];
  let giveConversations = (_: object) => {};
  const conversations = new Promise((resolve) => {
    giveConversations = resolve;
  });
  const engine = await makeEngine({
    areas: [PLACES],
    answers: { ...answers, "GET /v1/conversations": () => conversations, "GET /v1/orgs": () => ({ orgs }) },
  });
  const refreshed = refreshAll(engine);
  // The refresh must have asked for the communities while the list was still empty. Otherwise its
  // answer would already contain `makers` and the test would prove nothing.
  await vi.waitFor(() => expect(engine.requests.map(({ route }) => route)).toContain("GET /v1/orgs"));
  orgs = [makeOrg("makers")];
  await engine.receive({ t: "org.updated" });
  // Shows up although the conversations are still held back, because `loadCommunities` updates the
  // state before it waits for them.
  await vi.waitFor(() => expect(communitiesOf(engine)).toEqual(["makers"]));
  // Lets the first refresh finish with its older, empty list. `loadCommunities` doesn't mark
  // `makers` as changed, so what protects it is the order in which the two lists were asked for.
  giveConversations({ conversations: [] });
  await refreshed;
  expect(communitiesOf(engine)).toEqual(["makers"]);
});
