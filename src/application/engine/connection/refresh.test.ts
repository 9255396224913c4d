import { expect, test } from "vitest";
import type { Conversation } from "../../records/conversations";
import { INITIAL_APP_STATE, type KnownUser } from "../../state/app-state";
import { applyMetadata } from "./refresh";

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
