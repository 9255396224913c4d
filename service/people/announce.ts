/** Telling the pages of others that a person looks different now; they ask for what they may see. */
import type { ServerFrame } from "../realtime";
import type { Service } from "../service";
import { blockedBy } from "./block-records";
import { onlookersOf } from "./contacts";

export function announcePerson(service: Service, userId: string): void {
  tellOnlookers(service, userId, { t: "user.updated", userId });
}

/** Whoever has trusted the earlier ones is warned by their own page. */
export function announceKeys(service: Service, userId: string): void {
  tellOnlookers(service, userId, { t: "devices.changed", userId });
}

function tellOnlookers(service: Service, userId: string, frame: ServerFrame): void {
  const isOnlooker = onlookersOf(service, userId);
  const blocked = blockedBy(service, userId);
  const isMeant = (otherId: string) => !blocked.has(otherId) && isOnlooker(otherId);
  service.realtime.send(frame, (receiver) => isMeant(receiver.userId));
}
