import { memberIdsOf } from "../../rights/access";
import type { ConversationRecord } from "../../rights/records";
import { orgTables } from "../../rights/tables";
import type { Service } from "../../service";
import type { EventRecord } from "../records";
import { MOST_NAMED } from "./describe-event";

/** The people of a channel whom a message calls by a role of theirs. */
export function calledByRole(
  service: Service,
  { id, orgId }: ConversationRecord,
  { senderUserId, payload }: Pick<EventRecord, "senderUserId" | "payload">,
): readonly string[] | undefined {
  if (!payload.roleMentions?.length) return undefined;
  const { roles, holdersOf } = orgTables(service);
  const inside = new Set(memberIdsOf(service, id));
  const called = payload.roleMentions
    .filter((roleId) => roles.get(roleId)?.orgId === orgId && !roles.get(roleId)?.archived)
    .flatMap((roleId) => holdersOf.list({ roleId }))
    .map(({ userId }) => userId)
    .filter((userId) => userId !== senderUserId && inside.has(userId));
  return [...new Set(called)].slice(0, MOST_NAMED);
}
