/** Ends what people have set for a while: their status, and the pause of their notifications. */
import type { Service } from "../service";
import { announcePerson } from "./announce";
import { endedStatus } from "./lasting-status";
import { changeProfile, profileTable } from "./records";

export function endStatuses(service: Service): void {
  const now = service.now();
  const isOver = (end: number | null) => end !== null && end <= now;
  const ended = profileTable(service).filter(
    ({ statusExpiresAt, notificationsPausedUntil }) =>
      isOver(statusExpiresAt) || isOver(notificationsPausedUntil),
  );
  for (const profile of ended) {
    const { id, statusExpiresAt, notificationsPausedUntil } = profile;
    const change = isOver(statusExpiresAt) ? endedStatus(profile) : {};
    if (isOver(notificationsPausedUntil)) change.notificationsPausedUntil = null;
    changeProfile(service, id, change);
    announcePerson(service, id);
  }
}
