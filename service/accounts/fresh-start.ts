/**
 * Beginning afresh under the same account, for somebody who has neither its password nor its recovery key any more. A mailed
 * code gives their session the right to replace the account's keys; until it does so, nothing has ended. Devices that are
 * in use still are asked first, and have a day to refuse.
 */
import * as v from "valibot";
import { digitsOnly } from "../../contract/accounts/account-rules";
import { DAY_MS } from "../../contract/time/durations";
import { ApiFailure } from "../failure";
import type { Routes } from "../router";
import type { Service } from "../service";
import { isAbandoned, tellOwner } from "./accounts";
import { provenDevice } from "./device-proof";
import { refuseEnded } from "./ended-accounts";
import * as field from "./fields";
import { codeOwner, sendCodeFor, spendCode, wasSpent } from "./one-time-codes";
import type { AccountRecord, DeviceRecord, SessionRecord } from "./records";
import { enrollingAccount, type SignedInAccount } from "./sessions";

const MINUTES = 15;
/** As long as a session can be renewed. */
const IN_USE_MS = 60 * DAY_MS;
/** For the devices to refuse. */
const ASKED_MS = DAY_MS;
/** After that day, for the person to come back. Later the devices are asked anew. */
const HOLDS_MS = 7 * DAY_MS;
const REFUSED_MS = 7 * DAY_MS;

/** What the account's other devices were asked. */
interface FreshStartRecord {
  /** The account's. */
  id: string;
  /** From then on nobody waits for them any more. */
  until: number;
  answer: { allows: boolean; by: string; at: number } | null;
}

const table = ({ store }: Service) => store.table<FreshStartRecord>("fresh-starts");

const answerBody = v.object({
  ...field.deviceProof.entries,
  answer: v.optional(v.picklist(["refuse", "allow"])),
});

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

    /** For the account's devices: a new password has ended their sessions, but not their keys. */
    "POST /v1/auth/fresh-start": async (call) => {
      const { answer, ...proof } = await call.json(answerBody);
      refuseEnded(service, proof.deviceId);
      const device = await provenDevice(service, proof);
      const [account] = service.accounts.listBy("userId", device.userId);
      // Somebody who refuses may not have seen yet that others have answered, and it holds all the same.
      const asked =
        account && (answer === "refuse" ? table(service).get(account.id) : openQuestion(service, account.id));
      if (!asked) return { asked: null };
      if (answer === undefined) return { asked: { until: shownTime(service, asked.until) } };
      service.store.together(() => {
        const given = { allows: answer === "allow", by: device.name, at: service.provenNow() };
        table(service).update(asked.id, { answer: given });
        if (!given.allows) takeRightBack(service, asked.id);
        announceQuestion(service, device.userId);
      });
      return { asked: null };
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
  const asked = lastQuestion(service, account.id);
  const answer = asked?.answer;
  if (answer && !answer.allows) {
    const at = shownTime(service, answer.at);
    return { state: "refused", by: answer.by, at, againAt: at + REFUSED_MS };
  }
  const others = devicesInUse(service, account);
  const isGranted = answer?.allows || (asked && asked.until <= service.provenNow()) || others.length === 0;
  if (isGranted) {
    service.sessions.update(session.id, { mayBeginAfreshUntil: service.now() + MINUTES * 60_000 });
    return { state: "granted" };
  }
  const until = shownTime(service, (asked ?? askDevices(service, account)).until);
  return { state: "asked", until, devices: others.map(({ name, lastSeenAt }) => ({ name, lastSeenAt })) };
}

/** What is counted here is proven time, which may be behind what clocks show. */
function shownTime(service: Service, time: number): number {
  return time + service.now() - service.provenNow();
}

function devicesInUse(service: Service, { userId }: AccountRecord): DeviceRecord[] {
  const earliest = service.provenNow() - IN_USE_MS;
  return service.devices
    .listBy("userId", userId ?? "")
    .filter(({ revokedAt, lastSeenAt }) => revokedAt === null && (lastSeenAt ?? 0) > earliest);
}

function askDevices(service: Service, account: AccountRecord): FreshStartRecord {
  const until = service.provenNow() + ASKED_MS;
  const asked = table(service).put({ id: account.id, until, answer: null });
  const subject =
    "Somebody wants to begin afresh with your Vantro account. Your other devices have a day to refuse";
  tellOwner(service, account, subject);
  announceQuestion(service, account.userId ?? "");
  return asked;
}

function announceQuestion({ realtime }: Service, userId: string): void {
  realtime.sendToUsers([userId], { t: "devices.changed", userId });
}

/** None once it says nothing any more. */
function lastQuestion(service: Service, accountId: string): FreshStartRecord | undefined {
  const asked = table(service).get(accountId);
  const isOver =
    asked?.answer?.allows === false
      ? asked.answer.at + REFUSED_MS <= service.provenNow()
      : asked && asked.until + HOLDS_MS <= service.provenNow();
  return isOver ? undefined : asked;
}

/** What a device may answer: also after its day, as long as the account has its keys still. */
function openQuestion(service: Service, accountId: string): FreshStartRecord | undefined {
  const asked = lastQuestion(service, accountId);
  return asked?.answer ? undefined : asked;
}

function takeRightBack(service: Service, accountId: string): void {
  for (const { id } of service.sessions.filter((session) => session.accountId === accountId)) {
    service.sessions.update(id, { mayBeginAfreshUntil: undefined });
  }
}

/** Whether the session may replace the account's keys. It may do so again as long as nobody has used the new ones. */
export function mayBeginAfresh(service: Service, session: SessionRecord): boolean {
  return (session.mayBeginAfreshUntil ?? 0) > service.now() && !isInUse(service, session);
}

/**
 * Somebody with the account's keys has come in. Whoever asks later may be somebody else, and the day is theirs anew; a
 * refusal holds on.
 */
export function endQuestion(service: Service, accountId: string): void {
  const asked = table(service).get(accountId);
  // Noted, because they come in on a full disk, too.
  if (asked && asked.answer?.allows !== false) table(service).note({ id: accountId, until: 0, answer: null });
}

/** For an account that ends, or has begun afresh. */
export function forgetFreshStart(service: Service, { id }: AccountRecord): void {
  table(service).remove(id);
}
