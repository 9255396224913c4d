/*
 * Checks which members the call schemas fill in when they are missing, and where their limits on
 * participants and voice bitrate lie.
 */
import * as v from "valibot";
import { expect, it } from "vitest";
import { CallJoin, CallRecord } from "./call-records";

const call = { id: "k", conversationId: "c", createdBy: "u", video: false, state: "RINGING", createdAt: 1 };

it("reads a call without its newer members", () => {
  expect(v.parse(CallRecord, call)).toStrictEqual({
    ...call,
    endedAt: null,
    endReason: null,
    voiceRoom: false,
    hands: [],
    sharing: [],
  });
});

it("refuses a call of more than 500", () => {
  // The entries are all alike, since it is the length of the list that counts: 500 pass, 501 fail.
  const participants = Array(500).fill({ userId: "u", deviceId: "d" });
  expect(v.is(CallRecord, { ...call, participants })).toBe(true);
  expect(v.is(CallRecord, { ...call, participants: [...participants, participants[0]] })).toBe(false);
});

it.each([
  [7, false],
  [8, true],
  [510, true],
  [511, false],
])("judges a voice bitrate of %i kbps", (voiceKbps, isValid) => {
  // The limits may be absent, but once given, a bitrate outside 8 to 510 fails the whole join.
  const media = { url: "wss://media", token: "t", room: "r", limits: { screen: [], voiceKbps } };
  expect(v.is(CallJoin, { call, media })).toBe(isValid);
});
