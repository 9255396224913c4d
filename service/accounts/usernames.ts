/**
 * Whose a username is. One that somebody gives up stays theirs for a while: they can take it back, and nobody else appears
 * under it to people who still know it as theirs.
 */
import { DAY_MS } from "../../contract/time/durations";
import type { Service } from "../service";
import type { UserRecord } from "./records";

const HELD_MS = 7 * DAY_MS;

interface HeldRecord {
  /** The username. */
  id: string;
  userId: string;
  until: number;
}

function heldTable({ store }: Service) {
  return store.table<HeldRecord>("held_usernames");
}

/** For nobody yet, where a new person gets their first one. */
export function isUsernameTaken(service: Service, username: string, userId: string | null = null): boolean {
  if (service.users.listBy("username", username).some(({ id }) => id !== userId)) return true;
  const held = heldTable(service).get(username);
  return held !== undefined && held.userId !== userId && held.until > service.now();
}

/** For the one that a person has had until now. */
export function holdUsername(service: Service, { id: userId, username }: UserRecord): void {
  const now = service.now();
  const held = heldTable(service);
  held.removeWhere(({ until }) => until <= now);
  held.put({ id: username, userId, until: now + HELD_MS });
}

/** For an account that ends. */
export function freeUsernames(service: Service, userId: string): void {
  heldTable(service).removeWhere((held) => held.userId === userId);
}
