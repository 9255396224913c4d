/** Counts how much members take part, cheers when somebody goes up a level, and gives the roles that reward it. */
import { type RoleReward, withBotDefaults } from "../../../contract/bots/official/bot-settings";
import { fillPlaceholders } from "../../../contract/bots/official/bot-texts";
import { levelFromXp } from "../../../contract/bots/official/levels";
import { experienceTables } from "../../bot-records/experience";
import { officialBot } from "../../bot-records/official-bots";
import { giveRole } from "../../communities/role-holders";
import { holdsPowersOf, isAdministrative } from "../../communities/role-powers";
import type { EventRecord } from "../../conversations/records";
import { ApiFailure } from "../../failure";
import { log } from "../../rights/activity-log";
import { isOpenToAll } from "../../rights/open-channels";
import { announceOrg } from "../../rights/org-members";
import type { RoleRecord } from "../../rights/records";
import { orgMemberId } from "../../rights/standing";
import { orgTables } from "../../rights/tables";
import { wasTaken } from "../../rights/taken-roles";
import { say } from "../speaking";
import { attempt, type BotAtWork, type BotWork, type Check } from "./at-work";
import { checkChannel } from "./channels";
import { answer, commandIn, mentionOf, namedIn, nameHere } from "./commands";
import { whoLeft } from "./log-lines";

/**
 * Multiplied by the community's boost: with a boost of 2, a message brings 40.
 */
const XP_OF_A_MESSAGE = 20;
/** Writing faster earns nothing more. */
const PAUSE_MS = 60_000;
/**
 * Counted after those who can't be named in the channel have dropped out.
 */
const MOST_RANKED = 10;
/** Some of the first may have left, or be elsewhere. */
const MOST_READ = 200;
const USUAL_CHEER = "🎉 {user} just reached level {level}!";

export const levels: BotWork = {
  hear(bot, event, conversation) {
    if (event.cls !== "message") return;
    const { name } = commandIn(event) ?? {};
    // Answered before the message itself earns anything. Somebody with 120 XP who writes "!rank"
    // reads 120, though the same message may then bring them to 160.
    if (name === "rank") answer(bot, event, () => describeRank(bot, event));
    if (name === "top") answer(bot, event, () => describeTop(bot, event));
    // The ranks are for all to see, and would tell how much is said behind closed doors.
    if (isOpenToAll(bot.service, conversation)) gain(bot, event);
  },

  /** Whoever leaves and comes back begins anew. */
  notice({ service, orgId }, line) {
    const left = whoLeft(line);
    // The next message finds no record, so it counts at once and starts from 0.
    if (left !== null) experienceTables(service).experience.remove(`${orgId}:${left}`);
  },

  check(bot) {
    const { announce, announceChannelId, roleRewards } = settingsOf(bot);
    const wherever = { ok: true, detail: "Where they're chatting" };
    const silent = { label: "Level-ups", ok: true, detail: "They aren't announced" };
    // With announcements off, the channel isn't looked at, even if one is still chosen.
    const place = announce ? checkChannel(bot, "Level-ups", announceChannelId, wherever) : silent;
    return [place, ...roleRewards.map((reward) => checkReward(bot, reward))];
  },
};

const settingsOf = ({ settings }: BotAtWork) => withBotDefaults("levels", settings);

function gain(bot: BotAtWork, event: EventRecord): void {
  const { service, orgId } = bot;
  const { senderUserId: userId } = event;
  const { experience } = experienceTables(service);
  const known = experience.get(`${orgId}:${userId}`);
  const now = service.now();
  // The time kept is that of the last message that earned, and messages within the pause don't
  // move it. After one at 0 seconds, another at 59 earns nothing and one at 60 does, however many
  // came between.
  if (known && now - known.gainedAt < PAUSE_MS) return;
  const before = known?.xp ?? 0;
  const xp = before + XP_OF_A_MESSAGE * settingsOf(bot).boost;
  experience.put({ id: `${orgId}:${userId}`, orgId, userId, xp, gainedAt: now });
  const level = levelFromXp(xp);
  // Most gains stay within a level and end here. With a boost of 2, the step from 80 to 120 XP is
  // one that reaches level 1 and goes on.
  if (level === levelFromXp(before)) return;
  reward(bot, userId, level);
  cheer(bot, event, level);
}

function cheer(bot: BotAtWork, { conversationId, senderUserId, payload }: EventRecord, level: number): void {
  const { announce, announceChannelId, levelUpMessage } = settingsOf(bot);
  if (!announce) return;
  const values = { user: mentionOf(bot.service, senderUserId), level };
  const text = fillPlaceholders(levelUpMessage ?? USUAL_CHEER, values);
  const channelId = announceChannelId ?? conversationId;
  // A thread belongs to its conversation, so its root is passed on only when the cheer goes where
  // the message was written.
  const threadRoot = channelId === conversationId ? payload.threadRoot : undefined;
  attempt(bot, "Level-up", () => {
    say(bot.service, bot.userId, channelId, { text, threadRoot, mentions: [senderUserId] });
  });
}

/** Also what couldn't be given at an earlier level, but nothing that somebody has taken away. */
function reward(bot: BotAtWork, userId: string, level: number): void {
  const { service, orgId } = bot;
  const { orgs, members } = orgTables(service);
  const org = orgs.get(orgId);
  const member = members.get(orgMemberId(orgId, userId));
  // Guests can't have roles.
  if (!org || !member || member.role === "GUEST") return;
  // Rewards of lower levels are looked at too, so a role added to the settings for level 1 reaches
  // a member at their next level. Roles already held are passed over, as are those taken from
  // them.
  const isDue = ({ roleId, level: from }: RoleReward) =>
    from <= level && !member.roleIds.includes(roleId) && !wasTaken(service, roleId, userId);
  for (const { roleId } of settingsOf(bot).roleRewards.filter(isDue)) {
    // Each reward has an attempt of its own, named for the bot's record of how it went.
    attempt(bot, "Role reward", () => {
      // Looked up again at the moment of giving, since the role may have been archived, deleted or
      // given more powers after it was chosen as a reward.
      const role = givableRole(bot, roleId);
      if (!role) throw new ApiFailure(403, "bot_role_not_givable", "That role can't be given any more.");
      service.store.together(() => {
        giveRole(service, org, role, userId);
        log(service, orgId, bot.userId, { action: "role.assign", target: userId, detail: role.name });
      });
      // Comes last, when the role and its line in the log have both been written.
      announceOrg(service, orgId);
    });
  }
}

/** Null once it is gone, or holds more than whoever chose it could have given. */
function givableRole({ service, orgId }: BotAtWork, roleId: string): RoleRecord | null {
  const role = orgTables(service).roles.get(roleId);
  // The powers kept for this role when it was set up are the limit for it. Without an entry the
  // list is empty, which leaves no room for a role with powers.
  const within = officialBot(service, orgId, "levels")?.givableRoles?.[roleId] ?? [];
  const isGood = role && !role.archived && !isAdministrative(role) && holdsPowersOf(role, new Set(within));
  return isGood ? role : null;
}

function checkReward(bot: BotAtWork, { level, roleId }: RoleReward): Check {
  const label = `Reward of level ${level}`;
  const role = givableRole(bot, roleId);
  if (role) return { label, ok: true, detail: `@${role.name} can be given` };
  // Tells two failures apart: a role that is still there but not givable has a name to show, and a
  // deleted one has none.
  const name = orgTables(bot.service).roles.get(roleId)?.name;
  const detail = name ? `@${name} can't be given by a bot any more` : "The role isn't there any more";
  return { label, ok: false, detail };
}

function describeRank(bot: BotAtWork, event: EventRecord): string {
  const { service, orgId } = bot;
  const { experience, experienceIn } = experienceTables(service);
  // "!rank" with somebody named is about the first of them, and otherwise about whoever asks.
  const userId = namedIn(event)[0] ?? event.senderUserId;
  const name = nameHere(bot, event.conversationId, userId);
  // Stops before any XP is read, so the answer gives away nothing about somebody outside the
  // channel.
  if (name === null) return "That person isn't in this channel.";
  const xp = experience.get(`${orgId}:${userId}`)?.xp;
  if (xp === undefined) return `${name} has no XP yet.`;
  // Counts the records that lie beyond this XP in the community, and adds one: with two ahead, the
  // place is 3.
  const place = experienceIn.count({ orgId }, { after: { xp } }) + 1;
  return `${name}: level ${levelFromXp(xp)} · ${xp} XP · #${place} here`;
}

function describeTop(bot: BotAtWork, event: EventRecord): string {
  const { experienceIn } = experienceTables(bot.service);
  // Reads far more than are shown, because whoever isn't in this channel is left out before the
  // list is cut to ten.
  const first = experienceIn.list({ orgId: bot.orgId }, { limit: MOST_READ, descending: true });
  const lines = first
    .flatMap(({ userId, xp }) => {
      const name = nameHere(bot, event.conversationId, userId);
      return name === null ? [] : [`${name}: level ${levelFromXp(xp)} · ${xp} XP`];
    })
    .slice(0, MOST_RANKED);
  // The numbers count only those shown, so they can differ from "!rank", which counts the whole
  // community. If the first two aren't in this channel, the third is number 1 here.
  return lines.map((line, at) => `${at + 1}. ${line}`).join("\n") || "Nobody has XP yet.";
}
