import { expect, test } from "vitest";
import type { Conversation } from "../../records/conversations";
import { INITIAL_APP_STATE, type KnownUser, type OwnRecord } from "../../state/app-state";
import { applyMetadata } from "./refresh";

test("the service's answer replaces the places and calls, and keeps what it doesn't tell of people", () => {
  const activeCall = { id: "call", video: true, state: "ACTIVE", startedAt: 7 };
  const members = [{ id: "ben", displayName: "Ben B." }];
  const room = { id: "room", voice: true, activeCall, members } as Partial<Conversation>;
  const user = { id: "ada", displayName: "Ada L.", statusEmoji: "🌴" };
  const answer = { server: {}, user, orgs: [], conversations: [room] } as unknown as Parameters<
    typeof applyMetadata
  >[1];
  const before = {
    ...INITIAL_APP_STATE,
    me: { userId: "ada", deviceName: "Laptop", displayName: "ada" } as OwnRecord,
    users: { ben: { id: "ben", displayName: "Ben", pronouns: "he/him" } as KnownUser },
    conversations: { left: { id: "left" } as Conversation },
    calls: { left: {} as never },
  };

  const { me, users, conversations, calls, synced } = applyMetadata(before, answer);
  expect(synced).toBe(true);
  expect(me).toMatchObject({ deviceName: "Laptop", displayName: "Ada L.", statusEmoji: "🌴" });
  expect(users).toMatchObject({
    ada: { displayName: "Ada L.", online: true },
    ben: { displayName: "Ben B.", pronouns: "he/him" },
  });
  expect(conversations).toEqual({ room });
  expect(calls).toMatchObject({
    room: { id: "call", conversationId: "room", createdAt: 7, voiceRoom: true, endedAt: null },
  });
  expect(Object.keys(calls)).toEqual(["room"]);
});
