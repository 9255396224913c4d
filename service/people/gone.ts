/** People whose account has ended. Nothing is left of them but the id that stands in what others have received. */
import { otherInDirect } from "../rights/direct";
import type { Service } from "../service";

export function goneTable({ store }: Service) {
  return store.table<{ id: string }>("gone-people");
}

export function isGone(service: Service, userId: string): boolean {
  return goneTable(service).get(userId) !== undefined;
}

/** Whether nobody reads this direct conversation any more besides this person. */
export function isLeftAlone(service: Service, conversationId: string, userId: string): boolean {
  const other = otherInDirect(conversationId, userId);
  return other !== null && isGone(service, other);
}

/** In the place of a person, and of their profile. */
export function describeGone(id: string) {
  const shown = { username: "deleted", displayName: "Deleted account", avatarColor: 0 };
  return { id, ...shown, online: false, presence: "offline", identityKey: "", fingerprint: "" };
}
