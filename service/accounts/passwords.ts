import { randomBytes, timingSafeEqual } from "node:crypto";
import { validatePassword } from "../../contract/accounts/account-rules";
import { ApiFailure } from "../failure";
import type { Limit } from "../limits";
import type { Service } from "../service";
import { accountByEmail, isUnchanged } from "./accounts";
import { deriveKey, KEY_LENGTH } from "./hashing";
import { isOwnerProof } from "./owner-proof";
import type { AccountRecord, DeviceRecord } from "./records";

export const PASSWORD_COST = 2 ** 15;
const PASSWORD_LIMIT = { times: 10, withinMs: 15 * 60_000 };
const SIGN_IN_LIMIT = { times: 10, withinMs: 10 * 60_000 };

/** The hash names its cost, so that it can be checked whatever a later start of the service takes. */
export async function hashPassword({ passwordCost }: Service, password: string): Promise<string> {
  const salt = randomBytes(16);
  const key = await deriveKey(password, salt, passwordCost);
  return `${salt.toString("base64")}:${key.toString("base64")}:${passwordCost}`;
}

/** Takes as long for an account that doesn't exist, so that the time doesn't tell which ones do. */
export async function passwordMatches(
  { passwordCost }: Service,
  password: string,
  hash: string | null | undefined,
): Promise<boolean> {
  const [salt = "", key = "", cost = passwordCost] = (hash ?? "").split(":");
  const derived = await deriveKey(password, Buffer.from(salt, "base64"), Number(cost));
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

interface SignIn {
  email: string;
  password: string;
  device: DeviceRecord | null;
  ownerProof: string | undefined;
}

/**
 * The account that somebody signs in to, and where they were counted: whoever has shown that it is theirs has tries of
 * their own, because anybody can use up those of an address.
 */
export async function accountToOpen(
  service: Service,
  { email, password, device, ownerProof }: SignIn,
): Promise<{ account: AccountRecord; countedAt: string | null }> {
  const known = accountByEmail(service, email);
  const countedAt = known ? ownPlace(service, known, device, ownerProof) : null;
  const key = countedAt ? ownSignIns(countedAt) : signInsOf(email);
  const account = await guess(service, key, SIGN_IN_LIMIT, () => accountWith(service, email, password));
  if (account) return { account, countedAt };
  throw new ApiFailure(401, "invalid_credentials", "That email and password don't match.");
}

function ownPlace(
  service: Service,
  account: AccountRecord,
  device: DeviceRecord | null,
  ownerProof: string | undefined,
): string | null {
  if (device && device.userId === account.userId) return device.id;
  // The same for every proof: a new one brings no new tries.
  return isOwnerProof(service, account, ownerProof) ? account.id : null;
}

/** Only a wrong guess stays counted. */
async function guess<T>({ limits }: Service, key: string, limit: Limit, check: () => Promise<T>): Promise<T> {
  limits.attempt(key, limit);
  const found = await check();
  if (found) limits.forgive(key);
  return found;
}

/** Whoever has just shown that the account is theirs isn't held up by the guesses of before. */
export function forgetGuesses(service: Service, { id, email, userId }: AccountRecord): void {
  const devices = service.devices.listBy("userId", userId ?? "");
  const places = [id, ...devices.map((device) => device.id)];
  service.store.afterwards(() => {
    const known = [signInsOf(email), passwordsOf(id), ...places.map(ownSignIns)];
    for (const key of known) service.limits.forget(key);
  });
}

const signInsOf = (email: string) => `sign-in:${email}`;
const ownSignIns = (place: string) => `sign-in on ${place}`;
const passwordsOf = (accountId: string) => `password:${accountId}`;

/** Lets a signed-in person go on only when they know the account's password. */
export async function confirmPassword(
  service: Service,
  account: AccountRecord,
  password: string,
): Promise<void> {
  const isRight = await guess(
    service,
    passwordsOf(account.id),
    PASSWORD_LIMIT,
    async () => (await passwordMatches(service, password, account.password)) && isUnchanged(service, account),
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
