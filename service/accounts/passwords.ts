import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from "node:crypto";
import { promisify } from "node:util";
import { validatePassword } from "../../contract/accounts/account-rules";
import { ApiFailure } from "../failure";
import type { Service } from "../service";
import { isUnchanged } from "./accounts";
import type { AccountRecord } from "./records";

const KEY_LENGTH = 32;
export const PASSWORD_COST = 2 ** 15;
const PASSWORD_LIMIT = { times: 10, withinMs: 15 * 60_000 };
const SIGN_IN_LIMIT = { times: 10, withinMs: 10 * 60_000 };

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

function scryptOptions(cost: number): ScryptOptions {
  return { N: cost, r: 8, p: 1, maxmem: 64 * 1024 * 1024 };
}

/** Counts a try to sign in. What it gives is to be called when the password was right. */
export function attemptSignIn({ limits }: Service, email: string): () => void {
  const limit = signInLimit(email);
  limits.attempt(limit, SIGN_IN_LIMIT);
  return () => limits.forgive(limit);
}

/** Whoever has just got a new password isn't held up by the guesses at the last one. */
export function forgetGuesses({ limits, store }: Service, { id, email }: AccountRecord): void {
  store.afterwards(() => {
    for (const limit of [signInLimit(email), ownLimit(id)]) limits.forget(limit);
  });
}

const signInLimit = (email: string) => `sign-in:${email}`;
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
