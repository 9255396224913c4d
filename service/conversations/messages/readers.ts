/** Who may read a message, for what is sent out because of it. */
import { membershipOf } from "../../rights/access";
import type { ConversationRecord } from "../../rights/records";
import { everyonePermissions, inheritedBy, Standings } from "../../rights/standing";
import { orgTables } from "../../rights/tables";
import type { Service } from "../../service";
import type { EventRecord } from "../records";
import { conversationTables } from "../tables";
import { viewerOf } from "./seen-messages";

/** An edit holds the words of its message, and may reach people who can't read what was said before they came. */
export function readersOf(service: Service, event: EventRecord, userIds: Iterable<string>): Set<string> {
  const { conversations, messages } = conversationTables(service);
  const { target, type } = event.payload;
  const conversation = conversations.get(event.conversationId);
  const message = target === undefined || type === "delete" ? undefined : messages.get(target);
  if (!message || !conversation || showsItsPast(service, conversation)) return new Set(userIds);
  const reads = (userId: string) => {
    const member = membershipOf(service, conversation.id, userId);
    if (!member || member.joinedAt < message.serverTs) return true;
    const standings = new Standings(service, userId);
    return viewerOf(service, { conversation, member, standings }).since === null;
  };
  return new Set([...userIds].filter(reads));
}

/** Whether nobody's past ends with the day on which they came, as it is nearly everywhere. */
function showsItsPast(service: Service, { orgId, channel }: ConversationRecord): boolean {
  const tables = orgTables(service);
  const org = orgId === null ? undefined : tables.orgs.get(orgId);
  if (!org || !channel) return true;
  const rules = [...inheritedBy(tables, channel), ...channel.overwrites];
  const isTaken = (keys: readonly string[]) => keys.includes("messages.history");
  return (
    everyonePermissions(org).includes("messages.history") &&
    !rules.some(({ deny }) => isTaken(deny)) &&
    !tables.roles.listBy("orgId", org.id).some(({ archived, denies }) => !archived && isTaken(denies))
  );
}
