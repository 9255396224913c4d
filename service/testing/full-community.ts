/** A community with something of everything in it, half of it behind closed doors, and all that can be changed there. */
import { drawPng } from "../png";
import type { RunningService } from "../server";
import { newBot } from "./own-bots";
import type { Person } from "./people";
import { ask, newCommunity, newRole, say, type TestCommunity } from "./talk";

/** Stands in all that only the owner is to see. */
export const SECRET = "Quincunx";

export interface FullCommunity extends TestCommunity {
  member: Person;
  guest: Person;
  banned: Person;
  /** By the names that they have in routes. */
  ids: Record<string, string>;
}

const HOUR = 60 * 60_000;

const meeting = (roomId: string, title: string) => {
  const startsAt = Date.now() + HOUR;
  return {
    roomId,
    title,
    description: null,
    startsAt,
    endsAt: startsAt + HOUR,
    timeZone: "UTC",
    participantIds: [],
  };
};

export async function fullCommunity(service: RunningService, owner: Person): Promise<FullCommunity> {
  const community = await newCommunity(service, owner, "Member", "Guest", "Banned");
  const [member, guest, banned] = community.members as [Person, Person, Person];
  const { orgId, channels } = community;
  const org = `/v1/orgs/${orgId}`;
  const make = (route: string, body?: object) => ask(service, owner, route, body);

  const closed = { kind: "PRIVATE", topic: SECRET };
  const { channel } = await make(`POST ${org}/channels`, { name: SECRET, ...closed });
  const { channel: room } = await make(`POST ${org}/channels`, {
    name: `${SECRET} room`,
    voice: true,
    ...closed,
  });
  const { category } = await make(`POST ${org}/categories`, { name: "Studio" });
  const message = await say(service, owner, channel.id, SECRET);
  const { meeting: planned } = await make(`POST ${org}/meetings`, meeting(room.id, SECRET));
  const { webhook } = await make(`POST ${org}/channels/${channel.id}/webhooks`, {});
  const { template } = await make(`POST ${org}/templates`, {});
  const { invite } = await make(`POST ${org}/invites`, { role: "MEMBER", maxUses: 10, expiresInHours: 24 });
  const role = await newRole(service, community, "Artists", ["messages.manage"]);
  const { pin } = await sendPicture(service, owner, `POST /v2/orgs/${orgId}/pins?name=Star`);

  const { rev } = await make(`GET ${org}/lobby/settings`);
  const buttons = [{ label: "Go", channelId: channel.id }];
  await make(`PUT ${org}/lobby/settings`, { rev, enabled: true, buttons, mainChannelIds: [channel.id] });
  const tasks = [{ title: "Look around", channelId: channel.id }];
  await make(`PUT ${org}/guide`, { welcome: null, tasks, resources: [] });

  await make("POST /v1/reports", { targetUserId: member.userId, reason: "spam", orgId });
  const [report] = (await make(`GET ${org}/reports`)).reports;
  await make(`PATCH ${org}/members/${guest.userId}`, { role: "GUEST" });
  await make(`PUT /v1/conversations/${channels.general}/members/${guest.userId}`);
  await make(`POST ${org}/bans`, { userId: banned.userId, reason: SECRET });

  const [bot, otherBot] = [await newBot(service, owner, "Echo"), await newBot(service, owner, "Wren")];
  await make(`POST ${org}/bots`, { botId: bot.id });

  const ids = {
    org: orgId,
    workspace: orgId,
    id: channel.id,
    channel: channel.id,
    category: category.id,
    user: member.userId,
    role: role.id,
    invite: invite.id,
    code: template.code,
    webhook: webhook.id,
    pin: pin.id,
    report: report.id,
    meeting: planned.id,
    room: room.id,
    message,
    bot: bot.id,
    otherBot: otherBot.id,
  };
  return { ...community, member, guest, banned, ids };
}

export async function sendPicture({ origin }: RunningService, { token }: Person, route: string) {
  const [method, path] = route.split(" ");
  const body = new Uint8Array(drawPng(64, () => [90, 120, 60, 255]));
  const headers = { authorization: `Bearer ${token}` };
  const answer = await fetch(origin + path, { method, body, headers });
  if (!answer.ok) throw new Error(`${route} was answered with ${answer.status}`);
  return await answer.json();
}

/** One of each kind of change that the log notes, as the owner may make it. */
export function changesOf({ channels, ids, guest, banned }: FullCommunity): [route: string, body?: object][] {
  const { org, channel, category, user, role, room } = ids;
  const place = `/v1/orgs/${org}`;
  const { general } = channels;
  const webhooks = `${place}/channels/${channel}/webhooks`;
  const rule = { subject: "everyone", allow: [], deny: ["messages.post"] };
  return [
    [`PATCH ${place}`, { description: "New" }],
    [`PUT ${place}/settings`, { accent: "#112233" }],
    [`PUT ${place}/guest-policy`, { guestsAllowed: false, guestMaxDays: 3 }],
    [`PUT ${place}/safety`, { verificationLevel: "high" }],
    [`PUT ${place}/security`, { activityAlerts: false }],
    [`PUT ${place}/lock`, { duration: "1h" }],
    [`PUT ${place}/members/${user}/timeout`, { until: Date.now() + HOUR }],
    [`POST ${place}/voice-bans`, { userId: user }],
    [`PUT ${place}/voice/members/${user}/mute`, { muted: true }],
    [`POST ${place}/bans`, { userId: user }],
    [`DELETE ${place}/bans/${banned.userId}`],
    [`PATCH /v1/reports/${ids.report}`, { status: "dismissed" }],
    [`PUT ${place}/members/${user}/nickname`, { nickname: "Nick" }],
    [`PATCH ${place}/members/${user}`, { title: "Potter", role: "ADMIN" }],
    [`PUT ${place}/members/${guest.userId}/expiry`, { expiresAt: Date.now() + HOUR }],
    [`DELETE ${place}/members/${user}`],
    [`POST ${place}/ownership`, { userId: user, confirmName: "Makers" }],
    [`POST ${place}/roles`, { name: "Role" }],
    [`PATCH /v1/roles/${role}`, { baseRev: 1, name: "Role" }],
    [`PUT /v1/roles/${role}/extras`, { mentionable: true }],
    [`PUT /v1/roles/${role}/members/${user}`],
    [`PUT ${place}/roles/everyone`, { permissions: ["channels.view"] }],
    [`POST ${place}/channels`, { name: "more", kind: "PUBLIC" }],
    [`PATCH /v1/conversations/${channel}`, { name: "renamed" }],
    [`DELETE /v1/conversations/${channel}`, { confirmName: SECRET }],
    [`PUT /v1/conversations/${channel}/members/${user}`],
    [`DELETE /v1/conversations/${general}/members/${guest.userId}`],
    [`PUT /v1/conversations/${channel}/overwrites`, rule],
    [`POST ${place}/categories`, { name: "More" }],
    [`PATCH /v1/categories/${category}`, { name: "Renamed" }],
    [`PUT /v1/categories/${category}/overwrites`, rule],
    [`DELETE /v1/categories/${category}`],
    [`PUT ${place}/layout`, { channels: [{ id: channel, categoryId: category, position: 3 }] }],
    [`POST ${place}/invites`, { role: "MEMBER", maxUses: 1, expiresInHours: 1 }],
    [`DELETE /v1/invites/${ids.invite}`],
    [`POST ${place}/templates/sync`],
    [`DELETE ${place}/templates`],
    [
      `PUT ${place}/rules`,
      { channelId: null, required: false, rules: [{ title: "Be kind", description: null }] },
    ],
    [`PUT ${place}/onboarding`, { enabled: true, prompts: [] }],
    [`PUT ${place}/guide`, { welcome: "Hello", tasks: [], resources: [] }],
    [`PUT ${place}/lobby/settings`, { rev: 1, about: "New" }],
    [`POST ${place}/lobby/feed`],
    [`PUT ${place}/discovery`, { tags: ["clay"] }],
    [`POST ${place}/meetings`, meeting(room ?? "", "Another")],
    [`PUT /v1/meetings/${ids.meeting}`, { rev: 1, title: "Renamed" }],
    [`POST /v1/meetings/${ids.meeting}/cancel`],
    [`PUT /v2/orgs/${org}/pins/${ids.pin}/holders/${user}`],
    [`DELETE /v2/orgs/${org}/pins/${ids.pin}`],
    [
      `PUT ${place}/channels/${channel}/messages/${ids.message}/reaction-roles`,
      { reactionRoles: [{ emoji: "🎨", roleId: role }] },
    ],
    [`PUT ${place}/official-bots/welcomer`, { enabled: true }],
    [`POST ${place}/bots`, { botId: ids.otherBot }],
    [`DELETE ${place}/bots/${ids.bot}`],
    [`POST ${webhooks}`, {}],
    [`PATCH ${webhooks}/${ids.webhook}`, { name: "Renamed" }],
    [`POST ${webhooks}/${ids.webhook}/token`],
    [`DELETE ${webhooks}/${ids.webhook}`],
  ];
}
