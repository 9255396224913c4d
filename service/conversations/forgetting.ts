/** What becomes of somebody's conversations when their account ends: others keep what they have received, and no more. */
import { forgetCallsFor } from "../calls/keeping";
import type { MemberRecord } from "../rights/records";
import type { Service } from "../service";
import { announceTo } from "./announce";
import { removeConversation } from "./ending";
import { leaveGroup } from "./membership";
import { clearMessage } from "./messages/keep-message";
import { conversationTables } from "./tables";

export function leaveConversations(service: Service, userId: string): void {
  const { placesOf, queueOf } = conversationTables(service);
  for (const { id } of service.devices.listBy("userId", userId)) queueOf.removeAll({ deviceId: id });
  for (const member of placesOf.list({ userId })) {
    removeOwn(service, member);
    if (member.type === "GROUP") leaveGroup(service, member.conversationId, userId);
    else if (member.type === "DM") leaveDirect(service, member);
  }
}

/** What nobody but this person has seen there. */
function removeOwn(service: Service, { id, type, conversationId, userId }: MemberRecord): void {
  const tables = conversationTables(service);
  for (const message of tables.history.list({ conversationId, onlyFor: userId })) {
    clearMessage(service, message);
    tables.messages.remove(message.id);
  }
  tables.controlsIn.removeAll({ conversationId, onlyFor: userId });
  tables.mentionsOf.removeAll({ called: id });
  if (type !== "DM") return;
  // Only between two people is there something done to a message that one of them doesn't see.
  for (const change of tables.changesIn.list({ conversationId })) {
    if (change.event.onlyFor === userId) tables.changes.remove(change.id);
  }
  forgetCallsFor(service, conversationId, userId);
}

function leaveDirect(service: Service, { id, conversationId }: MemberRecord): void {
  const { members, membersOf, conversations } = conversationTables(service);
  members.remove(id);
  const [other] = membersOf.list({ conversationId });
  const isKept = other && !other.isHidden && !conversations.get(conversationId)?.openedBy;
  if (!isKept) removeConversation(service, conversationId);
  if (other) announceTo(service, conversationId, [other.userId]);
}
