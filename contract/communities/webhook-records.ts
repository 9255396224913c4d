/** What the service tells of the webhooks of a channel. */
import * as v from "valibot";
import { integer, orNull, record, shownName } from "../reading/record";

export const WebhookRecord = record({
  id: v.string(),
  channelId: v.string(),
  name: shownName,
  avatarUrl: orNull(v.string()),
  createdBy: orNull(record({ id: v.string(), displayName: shownName })),
  createdAt: v.number(),
  tokenRotatedAt: v.number(),
  lastUsedAt: orNull(v.number()),
});
export type WebhookRecord = v.InferOutput<typeof WebhookRecord>;

export const WebhookList = record({
  webhooks: v.array(WebhookRecord),
  /** How many a channel may have. */
  limit: v.optional(integer, 10),
});
export type WebhookList = v.InferOutput<typeof WebhookList>;
