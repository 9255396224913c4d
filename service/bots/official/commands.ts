/** What people ask of bots in a message, such as "!roll 2d6", and how bots answer it. */
import type { MessagePayload } from "../../../contract/messages/message-payload";
import type { EventRecord } from "../../conversations/records";
import { membershipOf } from "../../rights/access";
import { orgMemberId } from "../../rights/standing";
import { orgTables } from "../../rights/tables";
import type { Service } from "../../service";
import { say } from "../speaking";
import { attempt, type BotAtWork } from "./at-work";

export interface Command {
  /** In lower case, without the "!". */
  name: string;
  /** What stands behind it. */
  words: string;
}

export function commandIn({ cls, payload }: EventRecord): Command | null {
  if (cls !== "message") return null;
  const [, name, words = ""] =
    /^!([a-z0-9_-]{1,32})(?:\s+([\s\S]*))?$/i.exec(payload.text?.trim() ?? "") ?? [];
  return name === undefined ? null : { name: name.toLowerCase(), words: words.trim() };
}

export function answer(
  bot: BotAtWork,
  question: EventRecord,
  write: () => string | (Partial<MessagePayload> & { text: string }),
  saidFor = question.senderUserId,
): void {
  attempt(bot, "Command", () => {
    const written = write();
    const said = typeof written === "string" ? { text: written } : written;
    const { threadRoot } = question.payload;
    const reply = { ...said, replyTo: question.id, threadRoot };
    say(bot.service, bot.userId, question.conversationId, reply, { saidFor });
  });
}

/** As the community knows them; null for who isn't in it any more. */
export function nameIn(service: Service, orgId: string, userId: string): string | null {
  const member = orgTables(service).members.get(orgMemberId(orgId, userId));
  return member ? (member.nickname ?? service.users.get(userId)?.displayName ?? null) : null;
}

/** Everybody in a channel reads what bots say, also guests: it names nobody whom they don't meet there anyway. */
export function nameHere({ service, orgId }: BotAtWork, channelId: string, userId: string): string | null {
  return membershipOf(service, channelId, userId) ? nameIn(service, orgId, userId) : null;
}

/** Calls somebody, with their id in the message's mentions. */
export function mentionOf({ users }: Pick<Service, "users">, userId: string): string {
  return `@${users.get(userId)?.username}`;
}

/** The people whom a message names. */
export function namedIn({ payload }: EventRecord): readonly string[] {
  return payload.mentions ?? [];
}
