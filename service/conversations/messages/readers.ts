/** Who may read a message, for what is sent out because of it. */
import { membershipOf } from "../../rights/access";
import type { ConversationRecord } from "../../rights/records";
import { everyonePermissions, inheritedBy, Standings } from "../../rights/standing";
import { orgTables } from "../../rights/tables";
import type { Service } from "../../service";
import type { EventRecord } from "../records";
import { conversationTables } from "../tables";
import { surelyReads, viewerOf } from "./seen-messages";

/** An edit holds the words of its message, and may reach people who can't read what was said before they came. */
export function readersOf(service: Service, event: EventRecord, userIds: Iterable<string>): Set<string> {
  const { conversations, messages } = conversationTables(service);
  const { target, type } = event.payload;
  const conversation = conversations.get(event.conversationId);
  const message = target === undefined || type === "delete" ? undefined : messages.get(target);
  if (!message || !conversation) return new Set(userIds);
  // A channel may have thousands of people, and hardly any of them have begun afresh.
  const isOpen = conversation.type === "CHANNEL" && showsItsPast(service, conversation);
  const reads = (userId: string) => {
    if (isOpen && service.users.get(userId)?.keysSince === undefined) return true;
    const member = membershipOf(service, conversation.id, userId);
    if (!member || surelyReads(service, member, message.serverTs)) return true;
    const standings = new Standings(service, userId);
    const { since } = viewerOf(service, { conversation, member, standings });
    return message.serverTs > (since ?? 0);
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
