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
      const { account } = signedInAccount(service, call);
      await confirmPassword(service, call, account, password);
      if (service.accounts.get(account.id)?.twoStep?.enabledAt) throw alreadyOn();
      const secret = randomBase32();
      const twoStep = { secret: service.vault.seal(secret), enabledAt: null, usedStep: 0, backupCodes: [] };
      service.accounts.update(account.id, { twoStep });
      const label = encodeURIComponent(`Vantro:${account.email}`);
      return { secret, uri: `otpauth://totp/${label}?secret=${secret}&issuer=Vantro` };
    },

    "POST /v2/account/totp/enable": async (call) => {
      const { code } = await call.json(v.object({ code: field.code }));
      const { account } = signedInAccount(service, call);
      const { twoStep } = account;
      if (!twoStep) throw new ApiFailure(409, "not_set_up", "Start setting up two-step sign-in again.");
      if (twoStep.enabledAt !== null) throw alreadyOn();
      const backupCodes = Array.from({ length: BACKUP_CODES }, () => readableCode(8));
      const usedStep = limited(service, account.id, () => newStepOf(service, twoStep, code));
      const enabled = {
        ...twoStep,
        enabledAt: service.now(),
        usedStep,
        backupCodes: backupCodes.map(digest),
      };
      service.accounts.update(account.id, { twoStep: enabled });
      const subject = `Two-step sign-in was turned on for your Vantro account. If somebody else did it, choose "I forgot my password" within ${NEW_FOR_DAYS} days`;
      tellOwner(service, account, subject);
      return { backupCodes: backupCodes.map((text) => `${text.slice(0, 4)}-${text.slice(4)}`) };
    },

    "POST /v2/account/totp/disable": async (call) => {
      const { password, code } = await call.json(v.object({ password: field.password, code: field.code }));
      const { account } = signedInAccount(service, call);
      await confirmPassword(service, call, account, password);
      afterSecondStep(service, account.id, code, () =>
        service.accounts.update(account.id, { twoStep: null }),
      );
      return { ok: true };
    },
  };
}

/**
 * Asks for a code only when the account has the second step on. A good one is used up together with what it lets somebody
 * do, or can be used again.
 */
export function afterSecondStep<T>(
  service: Service,
  accountId: string,
  code: string | undefined,
  goOn: () => T,
): T {
  const twoStep = service.accounts.get(accountId)?.twoStep;
  if (!twoStep || twoStep.enabledAt === null) return goOn();
  if (!code) throw new ApiFailure(403, "totp_required", "Enter the code from your authenticator app.");
  const backupCode = digest(bareCode(code));
  const change = limited(service, accountId, () =>
    twoStep.backupCodes.includes(backupCode)
      ? { backupCodes: twoStep.backupCodes.filter((left) => left !== backupCode) }
      : { usedStep: newStepOf(service, twoStep, code) },
  );
  return service.store.together(() => {
    service.accounts.update(accountId, { twoStep: { ...twoStep, ...change } });
    return goOn();
  });
}

/** Whoever guesses gets so many tries and no more, also while the owner signs in with right codes. */
function limited<T>({ limits }: Service, accountId: string, check: () => T): T {
  const limit = `totp:${accountId}`;
  limits.attempt(limit, CODE_LIMIT);
  const checked = check();
  limits.forgive(limit);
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
