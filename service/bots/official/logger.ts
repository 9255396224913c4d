/** Writes down what changes in a community, in a channel for those who keep order. What was said stays out of it. */
import { withBotDefaults } from "../../../contract/bots/official/bot-settings";
import { conversationTables } from "../../conversations/tables";
import type { ActivityRecord } from "../../rights/records";
import { placeTables } from "../../rights/tables";
import { say } from "../speaking";
import { attempt, type BotAtWork, type BotWork } from "./at-work";
import { checkChannel } from "./channels";

/** What somebody did, with whom or what it concerns in the place of "{target}", and whom it was done to there. */
const DEEDS: Readonly<Record<string, string>> = {
  "org.update": "changed the community",
  "org.photo": "changed the community's picture",
  "org.banner": "changed the community's banner",
  "org.lock": "locked the community",
  "org.unlock": "unlocked the community",
  "org.safety": "changed who may post and join",
  "org.bot": "changed a bot",
  "category.create": "created a category",
  "category.update": "changed a category",
  "category.delete": "deleted a category",
  "category.access": "changed who can use a category",
  "channel.create": "created {target}",
  "channel.update": "changed {target}",
  "channel.archive": "archived {target}",
  "channel.restore": "restored {target}",
  "channel.access": "changed who can use {target}",
  "channel.delete": "deleted a channel",
  "channel.order": "put the channels in order",
  "channel.member.add": "added {person} to {target}",
  "channel.member.remove": "took {person} out of {target}",
  "invite.create": "made an invitation",
  "invite.revoke": "revoked an invitation",
  "invite.accept": "joined",
  "member.add": "added {target}",
  "member.approve": "let {target} in",
  "member.decline": "declined {target}",
  "member.leave": "left",
  "member.remove": "removed {target}",
  "member.ban": "banned {target}",
  "member.unban": "lifted the ban of {target}",
  "member.voice_ban": "banned {target} from voice channels",
  "member.voice_unban": "let {target} into voice channels again",
  "member.voice_mute": "muted {target} in voice channels",
  "member.voice_unmute": "unmuted {target} in voice channels",
  "member.disconnect": "took {target} out of a voice channel",
  "member.timeout": "timed {target} out",
  "member.timeout_end": "ended the timeout of {target}",
  "member.role": "changed the role of {target}",
  "member.nickname": "changed the nickname of {target}",
  "member.title": "changed the title of {target}",
  "member.expiry": "changed how long {target} stays",
  "role.create": "created a role",
  "role.update": "changed a role",
  "role.order": "put the roles in order",
  "role.archive": "archived a role",
  "role.restore": "restored a role",
  "role.delete": "deleted a role",
  "role.assign": "gave {target} a role",
  "role.unassign": "took a role from {target}",
};

/**
 * Chooses the lines that may go to the channel for member events. The start is anchored, so
 * "channel.member.add" isn't among them, and of the role actions only "role.assign" and
 * "role.unassign" are: "role.create" stays in the log channel.
 */
const ABOUT_MEMBERS = /^(?:member\.|invite\.accept|role\.(?:un)?assign)/;

/**
 * Draws on two sources: hear gets deleted messages from the conversations, and notice gets the
 * lines of the community's log. Both end in write.
 */
export const logger: BotWork = {
  hear(bot, { payload, senderUserId, conversationId }, { name }) {
    if (payload.type !== "delete" || payload.target === undefined) return;
    const { channelId, excludeChannelIds } = settingsOf(bot);
    // Only the author is read from the message, so that its text can't get into the line.
    const author = conversationTables(bot.service).messages.get(payload.target)?.senderUserId;
    // Deletions in the log channel itself are passed over, or clearing a line there would write a
    // new one.
    if (excludeChannelIds.includes(conversationId) || conversationId === channelId) return;
    const whose = author === senderUserId ? "their own" : `by ${nameOf(bot, author)}`;
    write(bot, channelId, `🗒️ ${nameOf(bot, senderUserId)} deleted a message ${whose} in #${name}`);
  },

  notice(bot, line) {
    // Actions without a wording are left out. Only the table's own keys count, so that no
    // inherited property is taken for a wording.
    const deed = Object.hasOwn(DEEDS, line.action) ? DEEDS[line.action] : undefined;
    const { channelId, memberChannelId, excludeChannelIds } = settingsOf(bot);
    // What people report is between them and those who handle it.
    if (!deed || excludeChannelIds.includes(line.target ?? "")) return;
    // Without a channel for member events, they go to the log channel with the rest.
    const place = ABOUT_MEMBERS.test(line.action) ? (memberChannelId ?? channelId) : channelId;
    write(bot, place, describe(bot, line, deed));
  },

  check(bot) {
    const { channelId, memberChannelId } = settingsOf(bot);
    // A missing log channel is a failure, since nothing can be written without one. A missing
    // channel for member events is fine, because the log channel stands in for it.
    const quiet = { ok: false, detail: "Logger stays quiet until you pick one." };
    return [
      checkChannel(bot, "Log channel", channelId, quiet),
      checkChannel(bot, "Member events", memberChannelId, { ok: true, detail: "Same as the log channel" }),
    ];
  },
};

const settingsOf = ({ settings }: BotAtWork) => withBotDefaults("logger", settings);

function write(bot: BotAtWork, channelId: string | null, text: string): void {
  // No channel has been picked, so the line is dropped.
  if (channelId === null) return;
  attempt(bot, "Log line", () => say(bot.service, bot.userId, channelId, { text }));
}

function describe(bot: BotAtWork, line: ActivityRecord, deed: string): string {
  const { actorId, target, detail, personId } = line;
  // A target may be a channel or a person, depending on the action. It is looked up among the
  // conversations first, and taken for a person if none is found.
  const channel = target === null ? undefined : placeTables(bot.service).conversations.get(target);
  const named = channel ? `#${channel.name}` : nameOf(bot, target);
  // What nobody did, the service has done by itself.
  const who = actorId === "" ? "Vantro" : nameOf(bot, actorId);
  // The names come from functions because a plain replacement string gives "$&" and the like a
  // special meaning, and a name may contain them. "added {person} to {target}" becomes "added Ben
  // to #log".
  const done = deed.replace("{person}", () => nameOf(bot, personId)).replace("{target}", () => named);
  // The detail is left out when it only repeats the name, with or without the "#". Otherwise it
  // follows a dot, as in "changed the community · name".
  const isSaid = detail === null || detail === named || detail === channel?.name;
  return isSaid ? `🗒️ ${who} ${done}` : `🗒️ ${who} ${done} · ${detail}`;
}

function nameOf({ service }: BotAtWork, userId: string | null | undefined): string {
  // Covers a missing id, a user who is no longer found and an empty name alike.
  return (userId && service.users.get(userId)?.displayName) || "Somebody who left";
}
