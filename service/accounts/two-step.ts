/** Time-based codes from an authenticator app (RFC 6238) as a second step after the password. */
import { createHmac, randomBytes } from "node:crypto";
import * as v from "valibot";
import { DAY_MS } from "../../contract/time/durations";
import { ApiFailure } from "../failure";
import type { Routes } from "../router";
import { bareCode, digest, readableCode } from "../secrets";
import type { Service } from "../service";
import { tellOwner } from "./accounts";
import * as field from "./fields";
import { confirmPassword } from "./passwords";
import type { AccountRecord, TwoStepRecord } from "./records";
import { signedInAccount } from "./sessions";

const STEP_MS = 30_000;
const BACKUP_CODES = 10;
const CODE_LIMIT = { times: 10, withinMs: 10 * 60_000 };
/** So long, the code that turned it on brings new backup codes: the answer with the first ones may have been lost. */
const REPEATED_WITHIN_MS = 10 * 60_000;
/** So long, a forgotten password takes it along: it may be an intruder's, who has kept the owner out by it. */
const NEW_FOR_DAYS = 14;

const BASE32 = "ABCDEFGHIJKLMNOPQRSTUVWXYZ234567";

export function twoStepRoutes(service: Service): Routes {
  return {
    "GET /v2/account/totp": (call) => {
      const { twoStep } = signedInAccount(service, call).account;
      const enabledAt = twoStep?.enabledAt ?? null;
      const backupCodesLeft = enabledAt === null ? 0 : (twoStep?.backupCodes.length ?? 0);
      return { available: true, enabled: enabledAt !== null, enabledAt, backupCodesLeft };
    },

    "POST /v2/account/totp/setup": async (call) => {
      const { password } = await call.json(v.object({ password: field.password }));
      const { account, session } = signedInAccount(service, call);
      await confirmPassword(service, account, password);
      if (service.accounts.get(account.id)?.twoStep?.enabledAt) throw alreadyOn();
      const secret = randomBase32();
      const begun = { enabledAt: null, usedStep: 0, backupCodes: [], setUpBy: session.id };
      service.accounts.update(account.id, { twoStep: { ...begun, secret: service.vault.seal(secret) } });
      const label = encodeURIComponent(`Vantro:${account.email}`);
      return { secret, uri: `otpauth://totp/${label}?secret=${secret}&issuer=Vantro` };
    },

    "POST /v2/account/totp/enable": async (call) => {
      const { code } = await call.json(v.object({ code: field.code }));
      const { account, session } = signedInAccount(service, call);
      const { twoStep } = account;
      // Another device may have begun as well, and its key has taken the place of the one that is shown here.
      if (twoStep?.setUpBy !== session.id) {
        throw new ApiFailure(409, "not_set_up", "Start setting up two-step sign-in again.");
      }
      const backupCodes = Array.from({ length: BACKUP_CODES }, () => readableCode(8));
      limited(service, account.id, session.deviceId, () => {
        const usedStep = enablingStep(service, twoStep, code);
        const enabledAt = twoStep.enabledAt ?? service.now();
        const enabled = { ...twoStep, enabledAt, usedStep, backupCodes: backupCodes.map(digest) };
        service.accounts.update(account.id, { twoStep: enabled });
      });
      if (twoStep.enabledAt === null) {
        const subject = `Two-step sign-in was turned on for your Vantro account. If somebody else did it, choose "I forgot my password" within ${NEW_FOR_DAYS} days`;
        tellOwner(service, account, subject);
      }
      return { backupCodes: backupCodes.map((text) => `${text.slice(0, 4)}-${text.slice(4)}`) };
    },

    "POST /v2/account/totp/disable": async (call) => {
      const { password, code } = await call.json(v.object({ password: field.password, code: field.code }));
      const { account, session } = signedInAccount(service, call);
      await confirmPassword(service, account, password);
      afterSecondStep(service, account.id, { code, countedAt: session.deviceId }, () =>
        service.accounts.update(account.id, { twoStep: null }),
      );
      return { ok: true };
    },
  };
}

interface SecondStep {
  code: string | undefined;
  /** The account's device on which it is typed, or what else has shown that the account is theirs. */
  countedAt: string | null;
}

/**
 * Asks for a code only when the account has the second step on. A good one is used up together with what it lets somebody
 * do, or can be used again.
 */
export function afterSecondStep<T>(
  service: Service,
  accountId: string,
  { code, countedAt }: SecondStep,
  goOn: () => T,
): T {
  const twoStep = service.accounts.get(accountId)?.twoStep;
  if (!twoStep || twoStep.enabledAt === null) return goOn();
  if (!code) throw new ApiFailure(403, "totp_required", "Enter the code from your authenticator app.");
  const backupCode = digest(bareCode(code));
  const change = limited(service, accountId, countedAt, () =>
    twoStep.backupCodes.includes(backupCode)
      ? { backupCodes: twoStep.backupCodes.filter((left) => left !== backupCode) }
      : { usedStep: newStepOf(service, twoStep, code) },
  );
  return service.store.together(() => {
    service.accounts.update(accountId, { twoStep: { ...twoStep, ...change } });
    return goOn();
  });
}

/**
 * Whoever guesses gets so many tries and no more, also while the owner signs in with right codes. Those of whoever
 * has shown more than the password are counted apart, so that nobody else uses them up.
 */
function limited<T>(service: Service, accountId: string, countedAt: string | null, check: () => T): T {
  const limit = `totp:${accountId}:${countedAt}`;
  service.limits.attempt(limit, CODE_LIMIT);
  const checked = check();
  service.limits.forgive(limit);
  return checked;
}

/** For a new password in place of a forgotten one. Later, whoever only reads the owner's mails gets no further by that. */
export function forgetNewTwoStep(service: Service, account: AccountRecord): void {
  const enabledAt = account.twoStep?.enabledAt ?? null;
  if (enabledAt === null || enabledAt <= service.now() - NEW_FOR_DAYS * DAY_MS) return;
  service.accounts.update(account.id, { twoStep: null });
  const subject = `Two-step sign-in is off: your Vantro account has a new password, and it was on for less than ${NEW_FOR_DAYS} days`;
  tellOwner(service, account, subject);
}

function enablingStep(service: Service, twoStep: TwoStepRecord, code: string): number {
  const { enabledAt, secret, usedStep } = twoStep;
  if (enabledAt === null) return newStepOf(service, twoStep, code);
  if (service.now() - enabledAt > REPEATED_WITHIN_MS) throw alreadyOn();
  return isCodeOf(service, secret, usedStep, code) ? usedStep : newStepOf(service, twoStep, code);
}

function alreadyOn(): ApiFailure {
  return new ApiFailure(409, "already_enabled", "Two-step sign-in is on already.");
}

/** The time step that the code belongs to, allowing for a clock that is half a minute off. */
function newStepOf(service: Service, { secret, usedStep }: TwoStepRecord, code: string): number {
  const current = Math.floor(service.now() / STEP_MS);
  const steps = [current, current - 1, current + 1].filter((step) => step > usedStep);
  const step = steps.find((candidate) => isCodeOf(service, secret, candidate, code));
  if (step !== undefined) return step;
  throw new ApiFailure(403, "totp_invalid", "That code is wrong or was used already. Try the next one.");
}

function isCodeOf({ vault }: Service, secret: string, step: number, code: string): boolean {
  return totpCode(vault.open(secret), step * STEP_MS) === bareCode(code);
}

/** The code that an authenticator app shows at the given time. */
export function totpCode(secret: string, time: number): string {
  const counter = Buffer.alloc(8);
  counter.writeBigUInt64BE(BigInt(Math.floor(time / STEP_MS)));
  const mac = createHmac("sha1", decodeBase32(secret)).update(counter).digest();
  const offset = mac.readUInt8(mac.length - 1) & 0x0f;
  return String((mac.readUInt32BE(offset) & 0x7fffffff) % 1_000_000).padStart(6, "0");
}

/** 32 symbols: 160 bits, the length that the standard asks for. */
function randomBase32(): string {
  return Array.from(randomBytes(32), (byte) => BASE32[byte % 32]).join("");
}

function decodeBase32(text: string): Buffer {
  const bits = Array.from(text, (symbol) => BASE32.indexOf(symbol).toString(2).padStart(5, "0")).join("");
  return Buffer.from((bits.match(/.{8}/g) ?? []).map((byte) => Number.parseInt(byte, 2)));
}
