/**
 * Beginning afresh under the same account, for somebody who has its password, but none of its keys any more. A mailed code
 * gives their session the right to replace the keys; until it does so, nothing has ended. Where another device is in use,
 * that right takes a day: whoever has that device is warned, and a new password shuts out everybody else.
 */
import * as v from "valibot";
import { digitsOnly } from "../../contract/accounts/account-rules";
import { DAY_MS, MINUTE_MS } from "../../contract/time/durations";
import { ApiFailure } from "../failure";
import type { Routes } from "../router";
import type { Service } from "../service";
import { isAbandoned, tellOwner } from "./accounts";
import * as field from "./fields";
import { codeOwner, sendCodeFor, spendCode, wasSpent } from "./one-time-codes";
import type { AccountRecord, DeviceRecord, SessionRecord } from "./records";
import { enrollingAccount, type SignedInAccount } from "./sessions";

const MINUTES = 15;
/** As long as a session can be renewed. */
const IN_USE_MS = 60 * DAY_MS;
const WARNED_MS = DAY_MS;
/** After that day, for the person to come back. */
const HOLDS_MS = 7 * DAY_MS;

interface FreshStartRecord {
  /** The account's. */
  id: string;
  /** When whoever reads its mails may begin. 0 where nobody had to wait, or the request has ended. */
  from: number;
  /** The session that may replace the keys now. */
  granted: { to: string; until: number } | null;
}

const table = ({ store }: Service) => store.table<FreshStartRecord>("fresh-starts");

export function freshStartRoutes(service: Service): Routes {
  return {
    "POST /v2/account/fresh-start/code": (call) => {
      const signedIn = enrollingAccount(service, call);
      checkMayAsk(service, signedIn);
      const subject =
        "Somebody wants to begin afresh with your Vantro account. If that's you, enter this code";
      const expiresAt = sendCodeFor(service, "begin-afresh", signedIn, { subject, minutes: MINUTES });
      return { email: signedIn.account.email, expiresAt };
    },

    "POST /v2/account/fresh-start": async (call) => {
      const code = digitsOnly((await call.json(v.object({ code: field.code }))).code);
      const signedIn = enrollingAccount(service, call);
      checkMayAsk(service, signedIn);
      const id = codeOwner(signedIn);
      // The first answer may have been lost.
      if (wasSpent(service, "begin-afresh", id, code)) return decide(service, signedIn);
      return spendCode(service, "begin-afresh", id, code, () => decide(service, signedIn));
    },
  };
}

function checkMayAsk(service: Service, { account, session }: SignedInAccount): void {
  if (account.userId === null || isAbandoned(service, account)) {
    throw new ApiFailure(409, "no_identity", "This account has no encryption keys yet.");
  }
  if (isInUse(service, session)) {
    throw new ApiFailure(409, "device_ready", "This computer has the account's keys.");
  }
  if (account.keyBackup !== null) {
    const message =
      "Your password and a mailed code still open this account's keys. Sign in again to use them.";
    throw new ApiFailure(409, "key_backup_exists", message);
  }
}

/** Nobody but this session's browser may have the keys of a device that was never seen. */
function isInUse({ devices }: Service, { deviceId }: SessionRecord): boolean {
  return deviceId !== null && devices.get(deviceId)?.lastSeenAt != null;
}

function decide(service: Service, { account, session }: SignedInAccount) {
  const { id } = account;
  const asked = openRequest(service, id);
  const others = devicesInUse(service, account);
  if (others.length === 0 || (asked && asked.from <= service.now())) {
    const granted = { to: session.id, until: service.now() + MINUTES * MINUTE_MS };
    table(service).put({ id, from: asked?.from ?? 0, granted });
    return { state: "granted" };
  }
  const { from } = asked ?? openNew(service, account);
  return { state: "waits", from, devices: others.map(({ name }) => name) };
}

function devicesInUse(service: Service, { userId }: AccountRecord): DeviceRecord[] {
  const earliest = service.now() - IN_USE_MS;
  return service.devices
    .listBy("userId", userId ?? "")
    .filter(({ revokedAt, lastSeenAt }) => revokedAt === null && (lastSeenAt ?? 0) > earliest);
}

function openRequest(service: Service, accountId: string): FreshStartRecord | undefined {
  const asked = table(service).get(accountId);
  return asked && asked.from + HOLDS_MS > service.now() ? asked : undefined;
}

function openNew(service: Service, account: AccountRecord): FreshStartRecord {
  const from = service.now() + WARNED_MS;
  const asked = table(service).put({ id: account.id, from, granted: null });
  const subject =
    'In a day somebody can begin afresh with your Vantro account. If that isn\'t you, choose "I forgot my password" and set a new one';
  tellOwner(service, account, subject);
  announce(service, account);
  return asked;
}

/** The account's own devices ask for their person's record then. */
function announce({ realtime }: Service, { userId }: AccountRecord): void {
  if (userId !== null) realtime.sendToUsers([userId], { t: "user.updated", userId });
}

/** From when on somebody else may replace the keys of this person's devices, if anybody has asked to. */
export function freshStartFrom(service: Service, userId: string): number | null {
  const [account] = service.accounts.listBy("userId", userId);
  const asked = account && openRequest(service, account.id);
  return asked?.from ?? null;
}

/** Whether the session may replace the account's keys. It may do so again as long as nobody has used the new ones. */
export function mayBeginAfresh(service: Service, session: SessionRecord): boolean {
  const granted = table(service).get(session.accountId ?? "")?.granted;
  return granted?.to === session.id && granted.until > service.now() && !isInUse(service, session);
}

/** The keys are replaced: the next one who wants to do so waits again. */
export function closeFreshStart(service: Service, { id }: AccountRecord): void {
  table(service).update(id, { from: 0 });
}

/**
 * For a new password, and for whoever signs in with it on a device that has the keys: somebody else may have asked. No other
 * way in counts, because a thief may have made one for themselves.
 */
export function endFreshStart(service: Service, account: AccountRecord): void {
  if (!table(service).get(account.id)) return;
  // Noted, because people sign in on a full disk, too.
  table(service).note({ id: account.id, from: 0, granted: null });
  announce(service, account);
}

/** For an account that ends. */
export function forgetFreshStart(service: Service, { id }: AccountRecord): void {
  table(service).remove(id);
}
