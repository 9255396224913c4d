import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from "node:crypto";
import { promisify } from "node:util";
import { validatePassword } from "../../contract/accounts/account-rules";
import { DAY_MS } from "../../contract/time/durations";
import { ApiFailure } from "../failure";
import type { Service } from "../service";
import { accountByEmail, isUnchanged } from "./accounts";
import type { AccountRecord, DeviceRecord } from "./records";

const KEY_LENGTH = 32;
export const PASSWORD_COST = 2 ** 15;
const PASSWORD_LIMIT = { times: 10, withinMs: 15 * 60_000 };
const SIGN_IN_LIMIT = { times: 10, withinMs: 10 * 60_000 };
/** For the first sign-in of whoever had to get past strangers, who mustn't be faster than she is at typing her password. */
const EXPECTED_LIMIT = { times: 1000, withinMs: 10 * 60_000 };

/** Whether anybody has tried to sign in of late. */
const TRIED = { times: 1, withinMs: DAY_MS };

/** Since when they are expected, by their addresses. A restart forgets them, as it forgets the guesses. */
const expectedByService = new WeakMap<Service, Map<string, number>>();

function expectedOf(service: Service): Map<string, number> {
  const expected = expectedByService.get(service) ?? new Map<string, number>();
  expectedByService.set(service, expected);
  return expected;
}

const derive = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt);

/** The hash names its cost, so that it can be checked whatever a later start of the service takes. */
export async function hashPassword({ passwordCost }: Service, password: string): Promise<string> {
  const salt = randomBytes(16);
  const key = await derive(password, salt, KEY_LENGTH, scryptOptions(passwordCost));
  return `${salt.toString("base64")}:${key.toString("base64")}:${passwordCost}`;
}

/** Takes as long for an account that doesn't exist, so that the time doesn't tell which ones do. */
export async function passwordMatches(
  { passwordCost }: Service,
  password: string,
  hash: string | null | undefined,
): Promise<boolean> {
  const [salt = "", key = "", cost = passwordCost] = (hash ?? "").split(":");
  const options = scryptOptions(Number(cost));
  const derived = await derive(password, Buffer.from(salt, "base64"), KEY_LENGTH, options);
  const expected = Buffer.from(key, "base64");
  return expected.length === KEY_LENGTH && timingSafeEqual(derived, expected);
}

/**
 * Several people may have registered an address that nobody has confirmed yet: each knows their own by its password.
 * Takes as long for an address without an account, so that the time doesn't tell which ones have one.
 */
export async function accountWith(
  service: Service,
  email: string,
  password: string,
): Promise<AccountRecord | undefined> {
  const [first, ...others] = service.accounts.listBy("email", email);
  if (await passwordMatches(service, password, first?.password)) return first;
  for (const account of others)
    if (await passwordMatches(service, password, account.password)) return account;
  return undefined;
}

function scryptOptions(cost: number): ScryptOptions {
  return { N: cost, r: 8, p: 1, maxmem: 64 * 1024 * 1024 };
}

/**
 * Counts a try to sign in. What it gives is to be called when the password was right. Each of the account's devices, which
 * has shown its key, has its own tries: anybody can use up those of an address.
 */
export function attemptSignIn(service: Service, email: string, device: DeviceRecord | null): () => void {
  const { limits } = service;
  const account = accountByEmail(service, email);
  const isOwn = device !== null && device.userId === account?.userId;
  const limit = isOwn ? deviceLimit(device) : signInLimit(email);
  if (account) limits.count(triedLimit(email), TRIED);
  const expected = expectedOf(service);
  const isExpected = Math.abs(service.now() - (expected.get(email) ?? 0)) < EXPECTED_LIMIT.withinMs;
  limits.attempt(limit, isExpected ? EXPECTED_LIMIT : SIGN_IN_LIMIT);
  return () => {
    limits.forgive(limit);
    expected.delete(email);
  };
}

/** Whoever has just shown that the account is theirs isn't held up by the guesses of before, nor by those that follow. */
export function forgetGuesses(service: Service, { id, email, userId }: AccountRecord): void {
  const { limits, store } = service;
  const devices = service.devices.listBy("userId", userId ?? "");
  store.afterwards(() => {
    if (limits.count(triedLimit(email), TRIED) > 0) expectedOf(service).set(email, service.now());
    const known = [triedLimit(email), signInLimit(email), ownLimit(id), ...devices.map(deviceLimit)];
    for (const limit of known) limits.forget(limit);
  });
}

const signInLimit = (email: string) => `sign-in:${email}`;
const triedLimit = (email: string) => `tried sign-in:${email}`;
const deviceLimit = ({ id }: DeviceRecord) => `sign-in on ${id}`;
const ownLimit = (accountId: string) => `password:${accountId}`;

/** Lets a signed-in person go on only when they know the account's password. */
export async function confirmPassword(
  service: Service,
  account: AccountRecord,
  password: string,
): Promise<void> {
  const limit = ownLimit(account.id);
  service.limits.attempt(limit, PASSWORD_LIMIT);
  if (!(await passwordMatches(service, password, account.password)) || !isUnchanged(service, account)) {
    const message =
      account.password === null
        ? "This account has no password yet. Sign out and choose Forgot password to set one."
        : "That password isn't right.";
    // Not 401: the session is fine, and the client would only renew it.
    throw new ApiFailure(403, "invalid_credentials", message);
  }
  service.limits.forgive(limit);
}

export function checkNewPassword(password: string, email: string): void {
  const problem = validatePassword(password, email);
  if (problem) throw new ApiFailure(400, "weak_password", problem);
}
