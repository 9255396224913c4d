import { expect, test } from "vitest";
import { ME, makeEngine, type TestEngine } from "../../../testing/engine";
import { makeOrg, makeUser } from "../../../testing/records";
import type { Conversation } from "../../records/conversations";
import { INITIAL_APP_STATE, type KnownUser } from "../../state/app-state";
import { applyMetadata, REFRESHING, refreshAll } from "./refresh";

test("the service's answer replaces the places and calls, and keeps what it doesn't tell of people", () => {
  const activeCall = { id: "call", video: true, state: "ACTIVE", startedAt: 7 };
  const members = [{ id: "ben", displayName: "Ben B." }];
  const room = { id: "room", voice: true, activeCall, members } as Partial<Conversation>;
  const answer = { began: 7, server: {}, orgs: [], conversations: [room] } as unknown as Parameters<
    typeof applyMetadata
  >[1];
  const before = {
    ...INITIAL_APP_STATE,
    users: { ben: { id: "ben", displayName: "Ben", pronouns: "he/him" } as KnownUser },
    conversations: { left: { id: "left" } as Conversation },
    communities: { left: { categories: [], channels: [] } },
    calls: { left: {} as never },
  };

  const { users, conversations, communities, calls, synced } = applyMetadata(before, answer);
  expect(synced).toBe(true);
  expect(users).toMatchObject({ ben: { displayName: "Ben B.", pronouns: "he/him" } });
  expect([conversations, communities]).toEqual([{ room }, {}]);
  expect(calls).toMatchObject({
    room: { id: "call", conversationId: "room", createdAt: 7, voiceRoom: true, endedAt: null },
  });
  expect(Object.keys(calls)).toEqual(["room"]);
});

test("what happens while the page is still connecting isn't missed", async () => {
  const user = { ...makeUser(ME.userId), identityKey: "key", fingerprint: "0" };
  const server = { version: "1", api: 1, minClientApi: 1, registration: "open", calling: true };
  const answers: TestEngine["answers"] = {
    "GET /v1/server-info": { ...server, attachmentMaxBytes: 1 },
    "GET /v1/users/me": { user },
    "GET /v1/conversations": { conversations: [] },
    "GET /v1/orgs": { orgs: [] },
  };
  const state = { connection: "connecting" } as const;
  const engine = await makeEngine({ areas: [REFRESHING], state, answers });
  const refreshed = refreshAll(engine);
  // Somebody adds the user to a community, and nobody is there yet to be told.
  answers["GET /v1/orgs"] = { orgs: [makeOrg("makers")] };
  await engine.receive({ t: "hello" });
  await refreshed;
  expect(engine.state.get().orgs).toMatchObject([{ id: "makers" }]);
});
