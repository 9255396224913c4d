/** The webhooks of channels, and whose address still opens them. */
import { removePicture } from "../pictures";
import { membershipOf } from "../rights/access";
import type { ConversationRecord } from "../rights/records";
import type { Rights } from "../rights/rights";
import { Standings } from "../rights/standing";
import type { Service } from "../service";

export interface WebhookRecord {
  id: string;
  orgId: string;
  channelId: string;
  name: string;
  /** The address's last part, as a digest: nobody can read it again. */
  token: string;
  /** Who was given the address. It ends with their right to have it. */
  tokenOf: string;
  tokenRotatedAt: number;
  avatarRev: number | null;
  createdBy: string;
  createdAt: number;
  lastUsedAt: number | null;
}

export function webhookTable({ store }: Pick<Service, "store">) {
  const webhooks = store.largeTable<WebhookRecord>("webhooks");
  return {
    webhooks,
    webhooksIn: webhooks.index("channelId", "createdAt"),
    webhooksOf: webhooks.index("orgId"),
  };
}

/** Whoever looks after the whole community also looks after what posts into it. */
export function managesWebhooks(rights: Rights): boolean {
  return rights.has("webhooks.manage") || rights.has("workspace.edit");
}

export function mayHaveAddress(service: Service, channel: ConversationRecord, userId: string): boolean {
  const standings = new Standings(service, userId);
  const member = membershipOf(service, channel.id, userId);
  return standings.sees(channel, member) && managesWebhooks(standings.at(channel));
}

/** The part of a picture's address by which clients know whether they have it already. */
export function describeAvatar({ id, avatarRev }: WebhookRecord): string | null {
  return avatarRev === null ? null : `/v1/webhooks/${id}/avatar?rev=${avatarRev}`;
}

export function countWebhooks(service: Service, orgId: string): number {
  return webhookTable(service).webhooksOf.count({ orgId });
}

export function removeWebhook(service: Service, id: string): void {
  webhookTable(service).webhooks.remove(id);
  removePicture(service, id);
}

/** For a channel that ends. */
export function removeWebhooksIn(service: Service, channelId: string): void {
  for (const { id } of webhookTable(service).webhooksIn.list({ channelId })) removeWebhook(service, id);
}
