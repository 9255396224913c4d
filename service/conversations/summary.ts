/** The last message of each conversation, and what its reader hasn't read. */
import { hearsEveryone } from "../../contract/conversations/notify-rules";
import { PERSONAL_WORKSPACE } from "../../contract/conversations/workspace-prefs";
import { answerList } from "../long-answer";
import { blockedBy } from "../people/block-records";
import { comesFrom } from "../people/reach";
import { preferencesOf } from "../preferences/preferences";
import { membershipOf } from "../rights/access";
import { dismissGuests } from "../rights/guests";
import type { MemberRecord } from "../rights/records";
import { Standings } from "../rights/standing";
import type { Routes } from "../router";
import type { Service } from "../service";
import { describeMessage } from "./messages/describe-event";
import { sees, surelyReads, viewerOf } from "./messages/seen-messages";
import type { MentionRecord, MessageRecord } from "./records";
import { type ConversationTables, conversationTables } from "./tables";

const NOBODY: ReadonlySet<string> = new Set();
/** So many messages are looked at one by one. */
const LOOKED_THROUGH = 50;
const MOST_CALLS = 100;
/** How many messages to look at together behind those of somebody who is blocked. */
const FURTHER_BACK = 200;

export function summaryRoutes(service: Service): Routes {
  return {
    "GET /v2/messages/summary": (call) =>
      answerList(service, call, "conversations", function* (userId) {
        const tables = conversationTables(service);
        dismissGuests(service);
        const blocked = blockedBy(service, userId);
        const standings = new Standings(service, userId);
        for (const { conversationId } of tables.placesOf.list({ userId })) {
          // Whoever has gone meanwhile doesn't learn what is said there from then on.
          const member = membershipOf(service, conversationId, userId);
          const isShown = member && !member.isHidden && tables.conversations.get(conversationId);
          // What a blocked person wrote directly before that stays.
          const unheard = member?.type === "DM" ? NOBODY : blocked;
          yield isShown ? summarize(service, tables, standings, member, unheard) : null;
        }
      }),
  };
}

function summarize(
  service: Service,
  tables: ConversationTables,
  standings: Standings,
  member: MemberRecord,
  blocked: ReadonlySet<string>,
) {
  const { conversationId, readUpTo } = member;
  const newest = (isWanted?: (message: MessageRecord) => boolean) => {
    const found = lastMessage(tables, member, blocked, isWanted);
    return found && maySee(service, tables, standings, member, found) ? found : null;
  };
  const last = newest();
  const lastMain = last && isReply(last) ? newest((message) => !isReply(message)) : null;
  const hasNews = last !== null && last.serverTs > readUpTo;
  // Between two people every message is meant for the other.
  const mentions = hasNews && member.type !== "DM" ? countCalls(service, tables, member, blocked) : 0;
  return {
    conversationId,
    last: last && describeMessage(last, member.userId),
    /** Behind a reply, which lists of conversations don't show. */
    lastMain: lastMain && describeMessage(lastMain, member.userId),
    readUpTo,
    unread: hasNews ? countUnread(tables, member, blocked) : 0,
    mentions,
  };
}

function isReply({ payload }: MessageRecord): boolean {
  return payload.threadRoot !== undefined;
}

/** What was said before somebody came isn't for everybody. */
function maySee(
  service: Service,
  { conversations }: ConversationTables,
  standings: Standings,
  member: MemberRecord,
  message: MessageRecord,
): boolean {
  if (surelyReads(service, member, message.serverTs)) return true;
  const conversation = conversations.get(member.conversationId);
  return conversation !== undefined && sees(viewerOf(service, { conversation, member, standings }), message);
}

/** A deleted one would show as a message without a text. */
function lastMessage(
  { undeleted }: ConversationTables,
  member: MemberRecord,
  blocked: ReadonlySet<string>,
  isWanted: (message: MessageRecord) => boolean = () => true,
): MessageRecord | null {
  const { conversationId, userId, hasOwnMessages } = member;
  const newest = (onlyFor: string | null) => {
    let before: MessageRecord | undefined;
    for (let limit = 1; ; limit = FURTHER_BACK) {
      const range = { before, limit, descending: true };
      const found = undeleted.list({ conversationId, onlyFor, deleted: false }, range);
      const last = found.find((message) => !comesFrom(blocked, message) && isWanted(message));
      if (last || found.length < limit) return last ?? null;
      before = found.at(-1);
    }
  };
  const shared = newest(null);
  const own = hasOwnMessages ? newest(userId) : null;
  return own && own.serverTs > (shared?.serverTs ?? 0) ? own : shared;
}

function countUnread(
  { history, undeleted, historyOfSender }: ConversationTables,
  member: MemberRecord,
  blocked: ReadonlySet<string>,
): number {
  const { conversationId, userId, readUpTo } = member;
  const shared = { conversationId, onlyFor: null };
  const range = { after: { serverTs: readUpTo } };
  const countOf = (senderUserId: string) => historyOfSender.count({ ...shared, senderUserId }, range);
  const all = undeleted.count({ ...shared, deleted: false }, range);
  const own = countOf(userId);
  // Everything counts, and no message has to be read for that.
  if (own === 0 && blocked.size === 0) return all;
  const isNews = (message: MessageRecord) => message.senderUserId !== userId && !comesFrom(blocked, message);
  const first = undeleted.list({ ...shared, deleted: false }, { ...range, limit: LOOKED_THROUGH });
  const unread = first.filter(isNews).length;
  if (first.length < LOOKED_THROUGH) return unread;
  const ignored = [...blocked].reduce((sum, senderUserId) => sum + countOf(senderUserId), own);
  // Among many, a deleted one more or less doesn't matter, unless there is no other.
  const isAnyLeft = history.count(shared, range) > ignored;
  return Math.max(unread, all - ignored, Number(isAnyLeft));
}

/** How often the reader is called by name, or with everybody, unless they don't want to hear that. */
function countCalls(
  service: Service,
  { conversations, mentionsOf }: ConversationTables,
  member: MemberRecord,
  blocked: ReadonlySet<string>,
): number {
  const { id, conversationId, userId, readUpTo } = member;
  const { orgId, channel } = conversations.get(conversationId) ?? {};
  const prefs = preferencesOf(service, userId, orgId ?? PERSONAL_WORKSPACE);
  const hearsAll = hearsEveryone(prefs, conversationId, channel?.categoryId ?? null, service.now());
  const countOf = (called: string) => {
    let count = 0;
    let after: Partial<MentionRecord> | undefined = { serverTs: readUpTo };
    while (after && count < MOST_CALLS) {
      const calls: MentionRecord[] = mentionsOf.list({ called }, { after, limit: MOST_CALLS });
      count += calls.filter((call) => call.senderUserId !== userId && !comesFrom(blocked, call)).length;
      after = calls.length === MOST_CALLS ? calls.at(-1) : undefined;
    }
    return count;
  };
  return countOf(id) + (hearsAll ? countOf(conversationId) : 0);
}
