/**
 * People whom a community keeps out, keeps out of its voice channels, or keeps quiet for a while. It stands apart from its
 * members, so that nobody gets rid of it by leaving and coming back.
 */
import type { Service } from "../service";
import { type Capability, CHANNEL_CAPABILITIES } from "./capabilities";

interface Sanction {
  /** The community's and the user's. */
  id: string;
  orgId: string;
  userId: string;
}

export interface BanRecord extends Sanction {
  reason: string | null;
  bannedBy: string;
  bannedAt: number;
}

export type BanKind = "bans" | "voice-bans";

interface TimeoutRecord extends Sanction {
  until: number;
}

const idOf = (orgId: string, userId: string) => `${orgId}:${userId}`;

function banTable({ store }: Pick<Service, "store">, kind: BanKind) {
  return store.table<BanRecord>(kind);
}

function timeoutTable({ store }: Pick<Service, "store">) {
  return store.table<TimeoutRecord>("time-outs");
}

export function isBanned(service: Service, kind: BanKind, orgId: string, userId: string): boolean {
  return banTable(service, kind).get(idOf(orgId, userId)) !== undefined;
}

/** The newest first. */
export function bansIn(service: Service, kind: BanKind, orgId: string): BanRecord[] {
  return banTable(service, kind)
    .listBy("orgId", orgId)
    .sort((one, other) => other.bannedAt - one.bannedAt);
}

export function ban(service: Service, kind: BanKind, record: Omit<BanRecord, "id" | "bannedAt">): void {
  const { orgId, userId } = record;
  banTable(service, kind).put({ ...record, id: idOf(orgId, userId), bannedAt: service.now() });
}

/** Tells whether there was one. */
export function liftBan(service: Service, kind: BanKind, orgId: string, userId: string): boolean {
  const wasBanned = isBanned(service, kind, orgId, userId);
  banTable(service, kind).remove(idOf(orgId, userId));
  return wasBanned;
}

/** Null for who isn't timed out, or isn't any more. */
export function timeoutOf(service: Service, orgId: string, userId: string): number | null {
  const until = timeoutTable(service).get(idOf(orgId, userId))?.until ?? 0;
  return until > service.now() ? until : null;
}

export function setTimeoutOf(service: Service, orgId: string, userId: string, until: number | null): void {
  const id = idOf(orgId, userId);
  if (until === null) timeoutTable(service).remove(id);
  else timeoutTable(service).put({ id, orgId, userId, until });
}

/** Gives the people whose time is over. */
export function endTimeouts(service: Service): string[] {
  const over = timeoutTable(service).filter(({ until }) => until <= service.now());
  for (const { id } of over) timeoutTable(service).remove(id);
  return over.map(({ userId }) => userId);
}

const READING: readonly Capability[] = ["channels.view", "messages.history"];
const LOST_IN_TIMEOUT = CHANNEL_CAPABILITIES.filter((key) => !READING.includes(key));

/** What somebody can't do for now, whatever their roles say. */
export function lostRights(service: Service, orgId: string, userId: string): readonly Capability[] {
  if (timeoutOf(service, orgId, userId) !== null) return LOST_IN_TIMEOUT;
  return isBanned(service, "voice-bans", orgId, userId) ? ["voice.connect", "voice.speak"] : [];
}

/** For an account or a community that ends. */
export function forgetSanctions(service: Service, isMeant: (sanction: Sanction) => boolean): void {
  banTable(service, "bans").removeWhere(isMeant);
  banTable(service, "voice-bans").removeWhere(isMeant);
  timeoutTable(service).removeWhere(isMeant);
}
