/** Sign-in sessions: their tokens, who stands behind a request, and how they end. */
import { DAY_MS } from "../../contract/time/durations";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import type { Identity } from "../realtime";
import { digest, matchesDigest, newId, newToken } from "../secrets";
import type { Service } from "../service";
import { isDiskFull } from "../store/database";
import { describeAccount, isUnchanged } from "./accounts";
import { refuseEnded } from "./ended-accounts";
import type { AccountRecord, SessionRecord, UserRecord } from "./records";

const ACCESS_LIFETIME_MS = 15 * 60_000;
const REFRESH_LIFETIME_MS = 60 * DAY_MS;
const DEVICE_LIFETIME_MS = DAY_MS;
/** So soon after signing in, a session is as good as the password. */
const FRESH_MS = 5 * 60_000;
/** Times of use are only kept this exactly, so that reading doesn't make the store write. */
const USE_PRECISION_MS = 60_000;

/**
 * What a browser asks before it is one of the account's devices. Whoever only knows the password gets no further: for the
 * rest it also takes a mailed code, the recovery key or another device.
 */
const BEFORE_A_DEVICE: ReadonlySet<string> = new Set([
  "GET /v2/account/key-backup",
  "POST /v2/account/key-backup/unlock/start",
  "POST /v2/account/key-backup/unlock",
  "POST /v2/account/fresh-start/code",
  "POST /v2/account/fresh-start",
  "POST /v2/account/devices",
  "POST /v2/auth/logout",
]);

type TokenFields =
  "accessToken" | "accessTokenExpiresAt" | "refreshToken" | "refreshTokenExpiresAt" | "earlierRefreshToken";
type TokenlessSession = Omit<SessionRecord, TokenFields>;

/** The account must be the record under which the person was checked. */
export function openAccountSession(
  service: Service,
  account: AccountRecord,
  deviceId: string | null,
  label: string,
) {
  if (!isUnchanged(service, account)) {
    throw new ApiFailure(401, "invalid_credentials", "The password has just changed. Sign in again.");
  }
  // Noted, because on a full disk who can't sign in can't read either.
  return grant(service, account, newSession(service, account.id, deviceId, label), "note");
}

/** Trades a refresh token for new tokens; it is worth nothing any more once they are used. */
export function refreshSession(service: Service, refreshToken: string) {
  const session = sessionOf(service, refreshToken);
  const account = session?.accountId ? service.accounts.get(session.accountId) : undefined;
  const valid =
    session &&
    [session.refreshToken, session.earlierRefreshToken].some(
      (expected) => expected !== null && matchesDigest(refreshToken, expected),
    ) &&
    session.refreshTokenExpiresAt > service.now();
  refuseEnded(service, sessionIdOf(refreshToken));
  if (!account || !valid) throw new ApiFailure(401, "session_ended", "Your session ended. Sign in again.");
  const renewed = { ...session, lastUsedAt: service.now() };
  try {
    return grant(service, account, renewed, "put", { earlierRefreshToken: refreshToken });
  } catch (error) {
    if (!isDiskFull(error)) throw error;
    // Who can't renew a session can't read either. Of its tokens the next start knows only those on the disk, so the one
    // that opens it again stays the same.
    return grant(service, account, renewed, "note", { refreshToken });
  }
}

/** A session for a device that has no e-mail account; it lives as long as its one token. */
export function openDeviceSession(service: Service, deviceId: string) {
  const session = newSession(service, null, deviceId, null);
  const token = `${session.id}.${newToken()}`;
  const expiresAt = service.now() + DEVICE_LIFETIME_MS;
  service.sessions.put({
    ...session,
    accessToken: digest(token),
    accessTokenExpiresAt: expiresAt,
    refreshToken: null,
    refreshTokenExpiresAt: expiresAt,
    earlierRefreshToken: null,
  });
  return { sessionToken: token, expiresAt };
}

/** Who is told what happens: only devices are. */
export function identifyDevice(service: Service, token: string): Identity | null {
  const session = sessionWith(service, token);
  const userId = session && userIdOf(service, session);
  return session?.deviceId && userId ? { sessionId: session.id, userId, deviceId: session.deviceId } : null;
}

/** That of whoever holds this access token. */
function sessionWith(service: Service, token: string): SessionRecord | null {
  const session = sessionOf(service, token);
  if (!session || !matchesDigest(token, session.accessToken)) return null;
  if (session.accessTokenExpiresAt <= service.now()) return null;
  if (session.earlierRefreshToken === null) return session;
  return service.sessions.note({ ...session, earlierRefreshToken: null });
}

function userIdOf({ accounts, devices }: Service, { accountId, deviceId }: SessionRecord): string | null {
  const owner = accounts.get(accountId ?? "") ?? devices.get(deviceId ?? "");
  return owner?.userId ?? null;
}

export function signedInSession(service: Service, call: Call): SessionRecord {
  const session = call.token === null ? null : sessionWith(service, call.token);
  if (!session) throw new ApiFailure(401, "unauthorized", "Sign in again to continue.");
  if (!BEFORE_A_DEVICE.has(call.route)) checkDevice(session);
  const now = service.now();
  if (now - session.lastUsedAt > USE_PRECISION_MS) service.sessions.note({ ...session, lastUsedAt: now });
  return session;
}

export function signedInDevice(service: Service, call: Call): DeviceSession {
  const session = signedInSession(service, call);
  checkDevice(session);
  return session;
}

type DeviceSession = SessionRecord & { deviceId: string };

function checkDevice(session: SessionRecord): asserts session is DeviceSession {
  if (session.deviceId !== null) return;
  throw new ApiFailure(403, "device_required", "Finish setting up this device first.");
}

export function hasJustSignedIn(service: Service, { createdAt }: SessionRecord): boolean {
  return service.now() - createdAt <= FRESH_MS;
}

export interface SignedInAccount {
  account: AccountRecord;
  session: SessionRecord;
}

export function signedInAccount(service: Service, call: Call): SignedInAccount {
  const signedIn = enrollingAccount(service, call);
  noteDevice(service, signedIn.session.deviceId);
  return signedIn;
}

/** For a browser that may not know yet that it is a device: the request doesn't count as that device's. */
export function enrollingAccount(service: Service, call: Call): SignedInAccount {
  const session = signedInSession(service, call);
  const account = session.accountId === null ? undefined : service.accounts.get(session.accountId);
  if (!account) throw new ApiFailure(403, "account_required", "This device has no email account.");
  return { account, session };
}

export function signedInUser(service: Service, call: Call): { user: UserRecord; session: DeviceSession } {
  const session = signedInDevice(service, call);
  const user = service.users.get(userIdOf(service, session) ?? "");
  if (!user) throw new ApiFailure(403, "identity_required", "Finish setting up this device first.");
  noteDevice(service, session.deviceId);
  return { user, session };
}

/** Keeps when a device was last in use. It may be gone by the time its connection ends. */
export function noteDevice(service: Service, deviceId: string | null): void {
  const device = deviceId === null ? undefined : service.devices.get(deviceId);
  const now = service.now();
  if (!device || now - (device.lastSeenAt ?? 0) <= USE_PRECISION_MS) return;
  service.devices.note({ ...device, lastSeenAt: now });
}

/** Ends sessions at once: their tokens stop working and their sockets close. */
export function endSessions(service: Service, isMeant: (session: SessionRecord) => boolean): void {
  const ended = new Set(service.sessions.filter(isMeant).map(({ id }) => id));
  service.sessions.removeWhere(({ id }) => ended.has(id));
  service.realtime.disconnect(({ sessionId }) => ended.has(sessionId));
}

function newSession(
  service: Service,
  accountId: string | null,
  deviceId: string | null,
  label: string | null,
): TokenlessSession {
  const now = service.now();
  service.store.together(() =>
    service.sessions.removeWhere(({ refreshTokenExpiresAt }) => refreshTokenExpiresAt <= now),
  );
  return { id: newId("ses"), accountId, deviceId, label, createdAt: now, lastUsedAt: now };
}

interface Trade {
  /** Given once more in place of a new one. */
  refreshToken?: string;
  earlierRefreshToken?: string;
}

function grant(
  service: Service,
  account: AccountRecord,
  session: TokenlessSession,
  keep: "put" | "note",
  { refreshToken = `${session.id}.${newToken()}`, earlierRefreshToken }: Trade = {},
) {
  const now = service.now();
  const tokens = { accessToken: `${session.id}.${newToken()}`, refreshToken };
  const expiry = {
    accessTokenExpiresAt: now + ACCESS_LIFETIME_MS,
    refreshTokenExpiresAt: now + REFRESH_LIFETIME_MS,
  };
  service.sessions[keep]({
    ...session,
    ...expiry,
    accessToken: digest(tokens.accessToken),
    refreshToken: digest(tokens.refreshToken),
    earlierRefreshToken: earlierRefreshToken === undefined ? null : digest(earlierRefreshToken),
  });
  const { id, deviceId, createdAt } = session;
  return {
    ...tokens,
    ...expiry,
    session: { id, deviceId, createdAt },
    account: describeAccount(service, account, deviceId),
  };
}

/** None for a device that was removed: whatever is left of it opens nothing any more. */
function sessionOf(service: Service, token: string): SessionRecord | undefined {
  const session = service.sessions.get(sessionIdOf(token));
  return session && !isRemoved(service, session.deviceId) ? session : undefined;
}

/** Whether somebody is still there with a device, such as in a call that they came to. */
export function isSignedIn(service: Service, deviceId: string): boolean {
  return !isRemoved(service, deviceId) && service.sessions.listBy("deviceId", deviceId).length > 0;
}

function isRemoved({ devices }: Service, deviceId: string | null): boolean {
  return deviceId !== null && devices.get(deviceId)?.revokedAt !== null;
}

/** Tokens begin with their session's id, so that finding it takes no search. */
export function sessionIdOf(token: string): string {
  return token.slice(0, token.indexOf("."));
}
