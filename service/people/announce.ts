/** Telling the pages of others that a person looks different now; they ask for what they may see. */
import type { Service } from "../service";
import { onlookersOf } from "./contacts";

export function announcePerson(service: Service, userId: string): void {
  const isOnlooker = onlookersOf(service, userId);
  const frame = { t: "user.updated", userId };
  service.realtime.send(frame, (receiver) => receiver.userId !== null && isOnlooker(receiver.userId));
}
