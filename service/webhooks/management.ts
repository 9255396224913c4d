/** Making, changing and ending the webhooks of a channel. Their addresses are told once and never again. */
import * as v from "valibot";
import { EMBED_LIMITS } from "../../contract/messages/embed-limits";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import { visibleName } from "../names";
import { demandRoom } from "../org-limits";
import { answerPicture, keepPicture, nextRevision, receivePicture, removePicture } from "../pictures";
import { idOfRequest, requestId } from "../request-ids";
import { visibleConversation } from "../rights/access";
import { log } from "../rights/activity-log";
import { checkTakesPartIn } from "../rights/holds";
import { announceOrg } from "../rights/org-members";
import type { ConversationRecord } from "../rights/records";
import type { Routes } from "../router";
import { digest, newToken } from "../secrets";
import type { Service } from "../service";
import {
  countWebhooks,
  describeAvatar,
  managesWebhooks,
  removeWebhook,
  type WebhookRecord,
  webhookTable,
} from "./webhook-records";

/**
 * Checked in create and also told in the list, so that an app can know the bound beforehand.
 */
const MOST_IN_A_CHANNEL = 10;
const FIRST_NAME = "New webhook";

const MB = 1024 * 1024;

const newWebhookBody = v.object({ requestId: v.optional(requestId) });
const nameBody = v.object({ name: v.pipe(visibleName, v.check(isShortName)) });

function isShortName(name: string): boolean {
  // Spreading counts code points. Many an emoji is 1 here where length would say 2.
  return [...name].length <= EMBED_LIMITS.webhookName;
}

/**
 * What managedChannel hands out once its checks have passed. Functions that take one don't check
 * the rights again.
 */
interface Managed {
  channel: ConversationRecord;
  orgId: string;
  userId: string;
}

export function webhookRoutes(service: Service): Routes {
  const { webhooks, webhooksIn } = webhookTable(service);
  const place = "/v1/orgs/:org/channels/:channel/webhooks";

  // The common path of changes to an existing webhook: check the rights, find it, let work say
  // which fields change, write, log and announce. What work does itself, such as keeping a
  // picture, happens inside the same piece of work as the update.
  const change = (
    call: Call,
    action: string,
    work: (webhook: WebhookRecord, managed: Managed) => Partial<WebhookRecord>,
  ) => {
    const managed = managedChannel(service, call);
    const webhook = webhookIn(service, managed.channel, call.param("webhook"));
    const changed = service.store.together(() => {
      const record = webhooks.update(webhook.id, work(webhook, managed));
      // Gets the record after the update, so a renamed webhook is logged under its new name.
      note(service, managed, action, record);
      return record;
    });
    // Stands after the writing, so nothing is announced if work or the update throws.
    announceOrg(service, managed.orgId);
    return { webhook: describeWebhook(service, changed) };
  };

  return {
    [`GET ${place}`]: (call) => {
      const { channel } = managedChannel(service, call);
      const known = webhooksIn.list({ channelId: channel.id });
      return {
        webhooks: known.map((webhook) => describeWebhook(service, webhook)),
        limit: MOST_IN_A_CHANNEL,
      };
    },

    [`POST ${place}`]: async (call) => {
      const body = await call.json(newWebhookBody);
      // Checked after the wait for the body, so the rights are those that hold when the webhook is
      // made.
      const managed = managedChannel(service, call);
      // Made from the person, the request's id and the channel, so that a repeated request finds
      // the webhook of the first attempt and doesn't make a second one.
      const id = idOfRequest("whk", managed.userId, body.requestId, managed.channel.id);
      // The readable token exists only here and in the answer, since the record gets its digest.
      const token = newToken();
      // The answer to the first attempt was lost, and with it the only copy of the address.
      const webhook = webhooks.get(id)
        ? webhooks.update(id, tokenFields(service, managed.userId, token))
        : create(service, managed, id, token);
      return { webhook: describeWebhook(service, webhook), token };
    },

    [`PATCH ${place}/:webhook`]: async (call) => {
      const { name } = await call.json(nameBody);
      return change(call, "update", () => ({ name }));
    },

    // The new digest takes the place of the old one, so the former token no longer matches the
    // record.
    [`POST ${place}/:webhook/token`]: (call) => {
      const token = newToken();
      const answer = change(call, "address", (_, { userId }) => tokenFields(service, userId, token));
      return { ...answer, token };
    },

    [`DELETE ${place}/:webhook`]: (call) => {
      const managed = managedChannel(service, call);
      // Read before it is removed, because the log entry still needs its name.
      const webhook = webhookIn(service, managed.channel, call.param("webhook"));
      service.store.together(() => {
        removeWebhook(service, webhook.id);
        note(service, managed, "delete", webhook);
      });
      announceOrg(service, managed.orgId);
      return { ok: true };
    },

    // A still picture may have 524,288 bytes and a moving one 4,194,304. Rights are checked inside
    // change, once receivePicture calls back with what was sent.
    [`PUT ${place}/:webhook/avatar`]: (call) =>
      receivePicture(service, call, { still: MB / 2, moving: 4 * MB }, (sent) =>
        change(call, "update", ({ id, avatarRev }) => {
          keepPicture(service, id, "face", sent);
          // The new revision follows from the old one, and it goes into the record together with
          // the picture.
          return { avatarRev: nextRevision(service, avatarRev) };
        }),
      ),

    [`DELETE ${place}/:webhook/avatar`]: (call) =>
      change(call, "update", ({ id }) => {
        removePicture(service, id);
        // Null stands for a webhook without a picture, as in a new one.
        return { avatarRev: null };
      }),

    "GET /v1/webhooks/:webhook/avatar": (call) => {
      const { user } = signedInUser(service, call);
      const webhook = webhooks.get(call.param("webhook"));
      if (!webhook) throw new ApiFailure(404, "not_found", "There is no picture.");
      // Called only for its refusal. Whoever may see the channel may see the picture, without the
      // right to manage webhooks.
      visibleConversation(service, webhook.channelId, user.id);
      return answerPicture(service, webhook.id);
    },
  };
}

/**
 * Nearly all routes here begin with this. It looks for reasons to deny that the channel has
 * webhooks first, and only then at the right to manage them.
 */
export function managedChannel(service: Service, call: Call): Managed {
  const { user } = signedInUser(service, call);
  const { conversation, standings } = visibleConversation(service, call.param("channel"), user.id);
  const { orgId, channel } = conversation;
  const standing = orgId === null ? null : standings.in(orgId);
  // The community in the address has to be the channel's own. Conversations outside a community
  // and voice channels get the same 404.
  if (orgId === null || orgId !== call.param("org") || !standing || !channel || channel.voice) {
    throw new ApiFailure(404, "not_found", "That channel has no webhooks.");
  }
  if (!managesWebhooks(standings.at(conversation))) {
    throw new ApiFailure(403, "forbidden", "You can't manage webhooks in this channel.");
  }
  // Who manages them can speak through them.
  checkTakesPartIn(service, standing);
  return { channel: conversation, orgId, userId: user.id };
}

export function webhookIn(service: Service, { id }: ConversationRecord, webhookId: string): WebhookRecord {
  const webhook = webhookTable(service).webhooks.get(webhookId);
  // A webhook of another channel is treated like a missing one, or managing one channel would be
  // enough to change the webhooks of all others.
  if (webhook?.channelId === id) return webhook;
  throw new ApiFailure(404, "not_found", "That webhook isn't there any more.");
}

/**
 * Expects an id that isn't in use; the route looks for that beforehand. Both bounds are checked
 * before anything is written.
 */
function create(service: Service, managed: Managed, id: string, token: string): WebhookRecord {
  const { webhooks, webhooksIn } = webhookTable(service);
  const { channel, orgId, userId } = managed;
  const known = webhooksIn.list({ channelId: channel.id });
  if (known.length >= MOST_IN_A_CHANNEL) {
    throw new ApiFailure(403, "limit_reached", `A channel has up to ${MOST_IN_A_CHANNEL} webhooks.`);
  }
  // The count covers the whole community, unlike the one above. It is passed as a function and so
  // runs only if demandRoom asks for it.
  demandRoom(service, orgId, "integrations.webhooks", { used: () => countWebhooks(service, orgId) });
  const webhook = service.store.together(() => {
    const made = webhooks.put({
      id,
      orgId,
      channelId: channel.id,
      name: freeName(known.map(({ name }) => name)),
      ...tokenFields(service, userId, token),
      avatarRev: null,
      createdBy: userId,
      createdAt: service.now(),
      lastUsedAt: null,
    });
    note(service, managed, "create", made);
    return made;
  });
  announceOrg(service, orgId);
  return webhook;
}

/**
 * Offers one name more than are taken, so one is always free. With "New webhook" and "Crew" taken,
 * the choice is "New webhook 2".
 */
function freeName(taken: readonly string[]): string {
  const names = [FIRST_NAME, ...taken.map((_, index) => `${FIRST_NAME} ${index + 2}`)];
  return names.find((name) => !taken.includes(name)) ?? FIRST_NAME;
}

/**
 * Whoever renews the token becomes tokenOf, while createdBy stays with the maker.
 */
function tokenFields(service: Service, userId: string, token: string) {
  return { token: digest(token), tokenOf: userId, tokenRotatedAt: service.now() };
}

function note(
  service: Service,
  { channel, orgId, userId }: Managed,
  action: string,
  { name }: WebhookRecord,
) {
  // The name is stored as text, so the entry can still be read after the webhook is gone.
  log(service, orgId, userId, { action: `channel.webhook.${action}`, target: channel.id, detail: name });
}

/**
 * Picks the fields one by one, so that the token's digest and tokenOf stay out of the answers.
 */
function describeWebhook(service: Service, webhook: WebhookRecord) {
  const { id, channelId, name, createdBy, createdAt, tokenRotatedAt, lastUsedAt } = webhook;
  // The maker's account may no longer be found, and then createdBy is null.
  const maker = service.users.get(createdBy);
  return {
    id,
    channelId,
    name,
    avatarUrl: describeAvatar(webhook),
    createdBy: maker ? { id: maker.id, displayName: maker.displayName } : null,
    createdAt,
    tokenRotatedAt,
    lastUsedAt,
  };
}
