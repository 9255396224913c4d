import { randomBytes, timingSafeEqual } from "node:crypto";
import { validatePassword } from "../../contract/accounts/account-rules";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import type { Limit } from "../limits";
import type { Service } from "../service";
import { accountByEmail, isUnchanged } from "./accounts";
import { deriveKey, KEY_LENGTH } from "./hashing";
import type { AccountRecord } from "./records";

export const PASSWORD_COST = 2 ** 15;
const PASSWORD_LIMIT = { times: 10, withinMs: 15 * 60_000 };
const SIGN_IN_LIMIT = { times: 10, withinMs: 10 * 60_000 };

/** The hash names its cost, so that it can be checked whatever a later start of the service takes. */
export async function hashPassword({ passwordCost }: Service, call: Call, password: string): Promise<string> {
  const salt = randomBytes(16);
  const key = await deriveKey(call, password, salt, passwordCost);
  return `${salt.toString("base64")}:${key.toString("base64")}:${passwordCost}`;
}

/** Takes as long for an account that doesn't exist, so that the time doesn't tell which ones do. */
export async function passwordMatches(
  { passwordCost }: Service,
  call: Call,
  password: string,
  hash: string | null | undefined,
): Promise<boolean> {
  const [salt = "", key = "", cost = passwordCost] = (hash ?? "").split(":");
  const derived = await deriveKey(call, password, Buffer.from(salt, "base64"), Number(cost));
  const expected = Buffer.from(key, "base64");
  return expected.length === KEY_LENGTH && timingSafeEqual(derived, expected);
}

/** The account that somebody signs in to. */
export async function accountWith(
  service: Service,
  call: Call,
  email: string,
  password: string,
): Promise<AccountRecord> {
  const account = accountByEmail(service, email);
  const isRight = await guess(service, signInsOf(email), SIGN_IN_LIMIT, () =>
    passwordMatches(service, call, password, account?.password),
  );
  if (account && isRight) return account;
  throw new ApiFailure(401, "invalid_credentials", "That email and password don't match.");
}

/** Only a wrong guess stays counted. */
async function guess(
  { limits }: Service,
  key: string,
  limit: Limit,
  check: () => Promise<boolean>,
): Promise<boolean> {
  limits.attempt(key, limit);
  const isRight = await check();
  if (isRight) limits.forgive(key);
  return isRight;
}

/** Whoever has just shown that the account is theirs isn't held up by the guesses of before. */
export function forgetGuesses({ limits }: Service, { id, email }: AccountRecord): void {
  limits.forget(signInsOf(email));
  limits.forget(passwordsOf(id));
}

const signInsOf = (email: string) => `sign-in:${email}`;
const passwordsOf = (accountId: string) => `password:${accountId}`;

/** Lets a signed-in person go on only when they know the account's password. */
export async function confirmPassword(
  service: Service,
  call: Call,
  account: AccountRecord,
  password: string,
): Promise<void> {
  const isRight = await guess(
    service,
    passwordsOf(account.id),
    PASSWORD_LIMIT,
    async () =>
      (await passwordMatches(service, call, password, account.password)) && isUnchanged(service, account),
  );
  if (isRight) return;
  const message =
    account.password === null
      ? "This account has no password yet. Sign out and choose Forgot password to set one."
      : "That password isn't right.";
  // Not 401: the session is fine, and the client would only renew it.
  throw new ApiFailure(403, "invalid_credentials", message);
}

export function checkNewPassword(password: string, email: string): void {
  const problem = validatePassword(password, email);
  if (problem) throw new ApiFailure(400, "weak_password", problem);
}
