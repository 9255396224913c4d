/**
 * What is posted through a webhook: by a program that has its address, or by somebody who looks after it. It speaks under
 * the webhook's name alone and calls nobody.
 */
import * as v from "valibot";
import { messageGone } from "../conversations/messages/message-gone";
import { changeAs, postAs } from "../conversations/messages/program-posts";
import type { MessageRecord } from "../conversations/records";
import { conversationTables } from "../conversations/tables";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import { idOfRequest } from "../request-ids";
import { checkMayBeHeard } from "../rights/holds";
import type { ConversationRecord } from "../rights/records";
import type { Routes } from "../router";
import { matchesDigest } from "../secrets";
import type { Service } from "../service";
import { managedChannel, webhookIn } from "./management";
import { describePost, type PostBody, postBody } from "./post-body";
import { describeAvatar, mayHaveAddress, type WebhookRecord, webhookTable } from "./webhook-records";

/**
 * Posts and edits of one webhook draw on the same allowance, so the thirty-first attempt within a
 * minute is refused.
 */
const POSTS = { times: 30, withinMs: 60_000 };

export function webhookPostRoutes(service: Service): Routes {
  return {
    "POST /v1/orgs/:org/channels/:channel/webhooks/:webhook/post": async (call) => {
      const body = await call.json(postBody);
      const { channel, userId } = managedChannel(service, call);
      const webhook = webhookIn(service, channel, call.param("webhook"));
      // The message is said for the signed-in caller here. The address route below names whoever
      // was given the address, since its caller shows no account.
      return post(service, { channel, webhook, saidFor: userId }, body);
    },

    "POST /v1/webhooks/:webhook/:token": async (call) => {
      const body = await call.json(postBody);
      const { channel, webhook } = opened(service, call);
      return post(service, { channel, webhook, saidFor: webhook.tokenOf }, body);
    },

    "PATCH /v1/webhooks/:webhook/:token/messages/:message": async (call) => {
      const body = await call.json(postBody);
      const { channel, webhook } = opened(service, call);
      return edit(service, channel, webhook, call.param("message"), body);
    },
  };
}

/** Without the right address there is nothing to be learned, not even whether the webhook exists. */
function opened(service: Service, call: Call): { channel: ConversationRecord; webhook: WebhookRecord } {
  const webhook = webhookTable(service).webhooks.get(call.param("webhook"));
  // Without a webhook there is no channel either, so the check below answers an unknown webhook,
  // an ended channel and a wrong token with the same 404.
  const channel = webhook && conversationTables(service).conversations.get(webhook.channelId);
  if (!channel || !matchesDigest(call.param("token"), webhook.token)) {
    throw new ApiFailure(404, "not_found", "There is no webhook at this address.");
  }
  // This runs after the token has matched, so only a caller with the current address learns that
  // the right behind it has ended.
  if (!mayHaveAddress(service, channel, webhook.tokenOf)) {
    const message = "Whoever was given this address doesn't manage webhooks any more. Ask for a new one.";
    throw new ApiFailure(403, "forbidden", message);
  }
  checkMayBeHeard(service, webhook.orgId, webhook.tokenOf);
  return { channel, webhook };
}

function checkMaySpeak(service: Service, channel: ConversationRecord, webhook: WebhookRecord): void {
  if (channel.archived) throw new ApiFailure(403, "forbidden", "This channel is archived");
  service.limits.attempt(`webhook ${webhook.id}`, POSTS);
}

interface Opened {
  channel: ConversationRecord;
  webhook: WebhookRecord;
  /** Who posts, or was given the address. */
  saidFor: string;
}

function post(service: Service, { channel, webhook, saidFor }: Opened, body: PostBody) {
  // The id is derived from the webhook and the caller's request id, so a request sent again finds
  // the message that its first attempt stored.
  const id = idOfRequest("msg", webhook.id, body.requestId);
  const known = conversationTables(service).messages.get(id);
  // The answer to the first attempt may have been lost.
  if (known) return answer(known);
  // Checked only after the lookup: a repeated request uses up no allowance and is still answered
  // if the channel has been archived since.
  checkMaySpeak(service, channel, webhook);
  const isForum = channel.channel?.format === "forum";
  if (isForum && !body.thread_name) {
    throw new ApiFailure(400, "title_required", "A forum post needs a title.");
  }
  const title = isForum ? body.thread_name : undefined;
  const { name } = webhook;
  // Emoji of other communities are dropped without an error; a body without any leaves this
  // undefined.
  const customEmoji = body.customEmoji?.filter(({ orgId }) => orgId === channel.orgId);
  // The title and emoji follow the spread and so win over fields of the same name from
  // describePost. The name is the webhook's own, whatever username the body asked for.
  const payload = {
    type: "text",
    ...describePost(body, title),
    title,
    customEmoji,
    webhook: { id: webhook.id, name, avatarUrl: describeAvatar(webhook) },
  };
  const message = postAs(service, channel, webhook.id, {
    id,
    payload,
    saidFor,
    along: () => webhookTable(service).webhooks.update(webhook.id, { lastUsedAt: service.now() }),
  });
  return answer(message);
}

function edit(
  service: Service,
  channel: ConversationRecord,
  webhook: WebhookRecord,
  messageId: string,
  body: PostBody,
) {
  const { messages } = conversationTables(service);
  const target = messages.get(messageId);
  // A missing message has no sender and fails the first comparison, so it gets the same answer as
  // a deleted one or one from another webhook.
  if (target?.senderUserId !== webhook.id || target.conversationId !== channel.id || target.deleted) {
    throw messageGone();
  }
  checkMaySpeak(service, channel, webhook);
  // Fields in the new body replace the earlier ones, and fields it leaves out keep them. An empty
  // content counts as given, so it does remove the words.
  const said = describePost({ ...saidBefore(target), ...body }, target.payload.title);
  const payload = { type: "edit", target: target.id, ...said };
  changeAs(service, channel, webhook.id, target, { payload });
  return answer(target);
}

function saidBefore({ payload }: MessageRecord): PostBody {
  const { text = "", title = "", textFromEmbeds, embeds, buttons } = payload;
  // Text made from the boxes isn't content; taken as such, it would outlive a change of the boxes.
  // Otherwise the title is cut off the front: "News\n\nHi" with the title "News" leaves "\n\nHi".
  const content = textFromEmbeds ? "" : text.slice(title.length);
  return v.parse(postBody, { content, embeds, buttons });
}

function answer({ id, conversationId, serverTs }: MessageRecord) {
  return { id, channelId: conversationId, serverTs };
}
