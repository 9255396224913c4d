/** Calls as the service keeps them, and what a device gets to join one. */
import * as v from "valibot";
import { integer, list, orNull, record, text } from "../reading/record";

const LARGEST_CALL = 500;

export const CallRecord = record({
  id: v.string(),
  conversationId: v.string(),
  createdBy: v.string(),
  video: v.boolean(),
  /** "RINGING", "ACTIVE" or "ENDED"; the service may add others. */
  state: v.string(),
  createdAt: v.number(),
  endedAt: orNull(v.number()),
  endReason: orNull(v.string()),
  conversationType: v.nullish(v.string()),
  alertedAt: v.nullish(v.number()),
  participants: v.optional(list(record({ userId: v.string(), deviceId: v.string() }), LARGEST_CALL)),
  answeredAt: v.nullish(v.number()),
  attended: v.optional(list(record({ userId: v.string(), seconds: v.number() }), LARGEST_CALL)),
  voiceRoom: v.optional(v.boolean(), false),
  /** The users with a raised hand, and those who share a screen. */
  hands: v.optional(list(v.string(), LARGEST_CALL), []),
  sharing: v.optional(list(v.string(), LARGEST_CALL), []),
});
export type CallRecord = v.InferOutput<typeof CallRecord>;

export const ScreenLimit = record({
  id: v.string(),
  width: v.number(),
  height: v.number(),
  fps: v.number(),
});
export type ScreenLimit = v.InferOutput<typeof ScreenLimit>;

export const CallJoin = record({
  call: CallRecord,
  media: record({
    url: text(2048),
    token: text(8192),
    room: text(128),
    limits: v.nullish(
      record({
        screen: list(ScreenLimit, 10),
        voiceKbps: v.pipe(integer, v.minValue(8), v.maxValue(510)),
      }),
    ),
  }),
  joinedExisting: v.optional(v.boolean()),
});
export type CallJoin = v.InferOutput<typeof CallJoin>;

export const CallAnswer = record({ call: CallRecord });
export const CallListAnswer = record({ calls: list(CallRecord, 500) });
