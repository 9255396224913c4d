/**
 * Who is there. Friends hear of each other, and so do people who share a conversation or a community; who is blocked
 * hears nothing, and neither does anybody while a person shows nobody when they were last there.
 */
import * as v from "valibot";
import { signedInUser } from "../accounts/sessions";
import { moment } from "../moment";
import type { Routes } from "../router";
import type { Service } from "../service";
import { contactsOf, onlookersOf } from "./contacts";
import { mayReach } from "./reach";
import { profileOf } from "./records";

/** What somebody has chosen to appear as, in place of plainly "online". */
interface PresenceRecord {
  id: string;
  mode: "auto" | "idle" | "dnd" | "invisible";
  until: number | null;
  /** When it was chosen. */
  since?: number;
}

const presenceBody = v.object({
  mode: v.picklist(["auto", "idle", "dnd", "invisible"]),
  until: v.optional(v.nullable(moment), null),
});

/** How many connections each person has who is there. */
type Attendance = Map<string, number>;

const attendances = new WeakMap<Service, Attendance>();

function attendanceOf(service: Service): Attendance {
  const known = attendances.get(service) ?? new Map<string, number>();
  attendances.set(service, known);
  return known;
}

function presenceTable({ store }: Service) {
  return store.table<PresenceRecord>("presence");
}

export function presenceRoutes(service: Service): Routes {
  const { realtime } = service;
  const attendance = attendanceOf(service);
  realtime.onOnline(({ userId }) => {
    const before = attendance.get(userId) ?? 0;
    attendance.set(userId, before + 1);
    if (before === 0) announce(service, userId);
  });
  realtime.onOffline(({ userId }) => {
    const before = attendance.get(userId);
    if (before === undefined) return;
    if (before > 1) attendance.set(userId, before - 1);
    else {
      attendance.delete(userId);
      announce(service, userId);
    }
  });
  return {
    "PUT /v1/users/me/presence": async (call) => {
      const { mode, until } = await call.json(presenceBody);
      const { user } = signedInUser(service, call);
      const since = invisibleSince(service, user.id) ?? service.now();
      presenceTable(service).put({ id: user.id, mode, until, since });
      announce(service, user.id);
      return { ok: true };
    },
  };
}

export function presenceOf(service: Service, userId: string) {
  const { presenceMode } = chosenPresence(service, userId);
  const isAway = presenceMode === "invisible" || !attendanceOf(service).has(userId);
  if (isAway) return { online: false, presence: "offline" };
  return { online: true, presence: presenceMode === "auto" ? "online" : presenceMode };
}

/** Everybody who can be seen to be there. */
export function onlineIds(service: Service): string[] {
  return [...attendanceOf(service).keys()].filter(
    (userId) =>
      profileOf(service, userId).privacy.lastSeen !== "nobody" && presenceOf(service, userId).online,
  );
}

/** What the person sees of it themselves. */
export function chosenPresence(service: Service, userId: string) {
  const { mode, until } = presenceTable(service).get(userId) ?? { mode: "auto", until: null };
  const isOver = until !== null && until <= service.now();
  return isOver
    ? { presenceMode: "auto", presenceUntil: null }
    : { presenceMode: mode, presenceUntil: until };
}

/** Null for who can be seen. The others were last seen then. */
export function invisibleSince(service: Service, userId: string): number | null {
  const { presenceMode } = chosenPresence(service, userId);
  return presenceMode === "invisible" ? (presenceTable(service).get(userId)?.since ?? null) : null;
}

function announce(service: Service, userId: string): void {
  const { lastSeen } = profileOf(service, userId).privacy;
  const isNear = (lastSeen === "everyone" ? onlookersOf : contactsOf)(service, userId);
  const mayKnow = (otherId: string) =>
    otherId === userId || (lastSeen !== "nobody" && isNear(otherId) && mayReach(service, otherId, userId));
  const frame = { t: "presence", userId, ...presenceOf(service, userId) };
  service.realtime.send(frame, (receiver) => mayKnow(receiver.userId));
}

/** Others see people again as they are once the time is over for which these had chosen something else. */
export function endPresences(service: Service): void {
  const now = service.now();
  for (const { id } of presenceTable(service).filter(({ until }) => until !== null && until <= now)) {
    presenceTable(service).remove(id);
    if (attendanceOf(service).has(id)) announce(service, id);
  }
}

/** For an account that ends. */
export function removePresence(service: Service, userId: string): void {
  presenceTable(service).remove(userId);
}
