/** Telling the pages of others that a person looks different now; they ask for what they may see. */
import type { Service } from "../service";
import { blockedBy } from "./block-records";
import { onlookersOf } from "./contacts";

export function announcePerson(service: Service, userId: string): void {
  const isOnlooker = onlookersOf(service, userId);
  const blocked = blockedBy(service, userId);
  const isMeant = (otherId: string) => !blocked.has(otherId) && isOnlooker(otherId);
  const frame = { t: "user.updated", userId };
  service.realtime.send(frame, (receiver) => isMeant(receiver.userId));
}
