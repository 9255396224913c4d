/** The webhooks of a channel: addresses through which other programs post into it. */
import * as v from "valibot";
import { WebhookList, WebhookRecord } from "../../../contract/communities/webhook-records";
import type { CustomExpressionRef } from "../../../contract/messages/message-payload";
import { record } from "../../../contract/reading/record";
import type { ApiOwner } from "../../application/api/api";
import { path } from "../../application/api/path";
import { parseWebhookAvatarRevision } from "../../application/messages/rich/bot-fields";
import { cleanBody } from "../../media/metadata/clean-body";
import { acceptGone } from "../channels/channels-api";
import type { PostPayload } from "./post-draft";

const WebhookAnswer = record({ webhook: WebhookRecord });
const AddressAnswer = record({ webhook: WebhookRecord, token: v.string() });
const PostAnswer = record({ id: v.string(), channelId: v.string(), serverTs: v.number() });

/** With the last part of its address, which the service tells only once. */
export type NewAddress = v.InferOutput<typeof AddressAnswer>;

interface WebhookPlace {
  orgId: string;
  channelId: string;
}

const placeOf = ({ orgId, channelId }: WebhookPlace) =>
  path`/v1/orgs/${orgId}/channels/${channelId}/webhooks`;

const addressOf = (orgId: string, { channelId, id }: WebhookRecord) =>
  path`/v1/orgs/${orgId}/channels/${channelId}/webhooks/${id}`;

export function fetchChannelWebhooks({ api }: ApiOwner, place: WebhookPlace): Promise<WebhookList> {
  return api.json("GET", placeOf(place), WebhookList);
}

/** `requestId` stays the same while one webhook is being tried for. */
export function createWebhook(
  { api }: ApiOwner,
  place: WebhookPlace,
  requestId: string,
): Promise<NewAddress> {
  return api.json("POST", placeOf(place), AddressAnswer, { body: { requestId } });
}

export async function renameWebhook(
  { api }: ApiOwner,
  orgId: string,
  webhook: WebhookRecord,
  name: string,
): Promise<WebhookRecord> {
  return (await api.json("PATCH", addressOf(orgId, webhook), WebhookAnswer, { body: { name } })).webhook;
}

export async function setWebhookAvatar(
  { api }: ApiOwner,
  orgId: string,
  webhook: WebhookRecord,
  bytes: Uint8Array,
): Promise<WebhookRecord> {
  const place = `${addressOf(orgId, webhook)}/avatar`;
  return (await api.json("PUT", place, WebhookAnswer, await cleanBody(bytes))).webhook;
}

export async function removeWebhookAvatar(
  { api }: ApiOwner,
  orgId: string,
  webhook: WebhookRecord,
): Promise<WebhookRecord> {
  return (await api.json("DELETE", `${addressOf(orgId, webhook)}/avatar`, WebhookAnswer)).webhook;
}

export function rotateWebhookToken(
  { api }: ApiOwner,
  orgId: string,
  webhook: WebhookRecord,
): Promise<NewAddress> {
  return api.json("POST", `${addressOf(orgId, webhook)}/token`, AddressAnswer);
}

export async function deleteWebhook({ api }: ApiOwner, orgId: string, webhook: WebhookRecord): Promise<void> {
  await api.call("DELETE", addressOf(orgId, webhook)).catch(acceptGone);
}

interface WebhookPost extends PostPayload {
  /** Those that the text names. */
  customEmoji?: readonly CustomExpressionRef[];
}

/** Answers the service's time of the post. `requestId` stays the same while one post is being tried for. */
export async function postViaWebhook(
  { api }: ApiOwner,
  orgId: string,
  webhook: WebhookRecord,
  post: WebhookPost,
  requestId: string,
): Promise<number> {
  const body = { ...post, requestId };
  return (await api.json("POST", `${addressOf(orgId, webhook)}/post`, PostAnswer, { body })).serverTs;
}

export function webhookUrl(origin: string, id: string, token: string): string {
  return origin.replace(/\/+$/, "") + path`/v1/webhooks/${id}/${token}`;
}

/** A copy that was changed here takes the place of the loaded one. The oldest comes first. */
export function mergeWebhooks(
  loaded: readonly WebhookRecord[],
  changed: readonly WebhookRecord[],
): WebhookRecord[] {
  const byId = new Map([...loaded, ...changed].map((webhook) => [webhook.id, webhook]));
  return [...byId.values()].sort((one, other) => one.createdAt - other.createdAt);
}

/** As whom the webhook speaks. */
export function identityOf({ id, name, avatarUrl }: WebhookRecord) {
  return { id, name, avatarRev: parseWebhookAvatarRevision(avatarUrl, id) };
}
