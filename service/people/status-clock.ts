/**
 * Ends what people have set for a while: their status, and the pause of their notifications. While nobody is connected
 * the clock rests: who comes back first ends what has run out.
 */
import type { Service } from "../service";
import { announcePerson } from "./announce";
import { changeProfile, type ProfileRecord, profileTable } from "./records";

const TICK_MS = 1000;

export function runStatusClock(service: Service): void {
  const { realtime } = service;
  let connections = 0;
  let ticking: ReturnType<typeof setInterval> | undefined;
  realtime.onOnline(() => {
    connections += 1;
    ticking ??= setInterval(() => endStatuses(service), TICK_MS);
    endStatuses(service);
  });
  realtime.onOffline(() => {
    connections -= 1;
    if (connections > 0) return;
    clearInterval(ticking);
    ticking = undefined;
  });
}

function endStatuses(service: Service): void {
  const now = service.now();
  const isOver = (end: number | null) => end !== null && end <= now;
  const ended = profileTable(service).filter(
    ({ statusExpiresAt, notificationsPausedUntil }) =>
      isOver(statusExpiresAt) || isOver(notificationsPausedUntil),
  );
  for (const { id, statusExpiresAt, notificationsPausedUntil } of ended) {
    const change: Partial<ProfileRecord> = {};
    if (isOver(statusExpiresAt))
      Object.assign(change, { statusText: null, statusEmoji: null, statusExpiresAt: null });
    if (isOver(notificationsPausedUntil)) change.notificationsPausedUntil = null;
    changeProfile(service, id, change);
    announcePerson(service, id);
  }
}
