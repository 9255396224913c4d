/** People for tests: accounts that are signed up, confirmed, signed in and set up on a device of their own. */
import { randomBytes } from "node:crypto";
import type { SessionGrant } from "../../contract/accounts/account-records";
import {
  type DeviceKeySet,
  generateDeviceKeys,
  identityPublicKeyFromSeed,
  importIdentitySigningKey,
} from "../../contract/crypto/device-keys";
import { type ProofPurpose, SIGNING_TEXTS, signText } from "../../contract/crypto/signed-texts";
import type { RunningService } from "../server";
import { type Reply, request } from "./client";
import type { TestService } from "./running";

export interface SignedUp {
  email: string;
  password: string;
  name: string;
}

export interface Person extends SignedUp {
  token: string;
  refreshToken: string;
  userId: string;
  deviceId: string;
  username: string;
  /** The account's identity seed, which only its devices know. */
  seed: Uint8Array;
  identityKey: string;
  keys: DeviceKeySet;
  /** What the service answered to the sign-in. */
  grant: SessionGrant;
}

/** The code of the newest mail to an address. */
export function mailedCode(service: RunningService, address: string): string {
  const code = service.mails.findLast((mail) => mail.to === address)?.code;
  if (!code) throw new Error(`No code was sent to ${address}`);
  return code;
}

export async function signUp(service: RunningService, name: string): Promise<SignedUp> {
  const person = { name, email: `${name.toLowerCase()}@example.test`, password: `${name} likes long walks` };
  await expectOk(request(service.origin, "POST /v2/auth/register", person));
  const code = mailedCode(service, person.email);
  const { email, password } = person;
  await expectOk(request(service.origin, "POST /v2/auth/email/verify", { email, password, code }));
  return person;
}

export function signIn(service: RunningService, person: SignedUp, more: object = {}): Promise<Reply> {
  const { email, password } = person;
  const body = { email, password, deviceName: `${person.name}'s browser`, ...more };
  return request(service.origin, "POST /v2/auth/login", body);
}

/** Signs a fresh nonce as a device does when it signs in or joins. */
export async function proof(
  service: Pick<RunningService, "origin">,
  purpose: ProofPurpose,
  keys: DeviceKeySet,
): Promise<{ nonce: string; signature: string }> {
  const { nonce } = await expectOk(request(service.origin, "POST /v1/auth/challenge", {}));
  const text = SIGNING_TEXTS.authProof(purpose, nonce, keys.signingPublic);
  return { nonce, signature: await signText(keys.signing.privateKey, text) };
}

/** The device's keys as its account certifies them. */
export async function certified(seed: Uint8Array, keys: DeviceKeySet, name: string) {
  const { signingPublic: signingKey, encryptionPublic: encryptionKey } = keys;
  const text = SIGNING_TEXTS.deviceCert(await identityPublicKeyFromSeed(seed), signingKey, encryptionKey);
  const certificate = await signText(await importIdentitySigningKey(seed), text);
  return { name, signingKey, encryptionKey, certificate };
}

export async function newPerson(service: RunningService, name: string): Promise<Person> {
  const account = await signUp(service, name);
  const grant = await expectOk(signIn(service, account));
  const { accessToken: token, refreshToken } = grant;
  return { ...account, token, refreshToken, grant, ...(await firstDevice(service, token)) };
}

/** Makes the signed-in account's identity, with this browser as its first device. */
export async function firstDevice(service: Pick<RunningService, "origin">, token: string) {
  const seed = new Uint8Array(randomBytes(32));
  const keys = await generateDeviceKeys();
  const identityKey = await identityPublicKeyFromSeed(seed);
  const device = await certified(seed, keys, "Browser");
  const body = { identityKey, device, ...(await proof(service, "register", keys)) };
  const enrolled = await expectOk(request(service.origin, "POST /v2/account/devices", body, token));
  const { userId, deviceId, username } = enrolled;
  // Only with its first request is the device known to have kept its keys.
  await expectOk(request(service.origin, "GET /v1/users/me", null, token));
  return { userId, deviceId, username, seed, identityKey, keys };
}

/** Makes the browser that has just signed in one more device of the account. */
export async function nextDevice(
  service: Pick<RunningService, "origin">,
  token: string,
  seed: Uint8Array,
): Promise<{ deviceId: string; keys: DeviceKeySet }> {
  const keys = await generateDeviceKeys();
  const device = await certified(seed, keys, "Laptop");
  const body = { device, ...(await proof(service, "add-device", keys)) };
  const { deviceId } = await expectOk(request(service.origin, "POST /v2/account/devices", body, token));
  return { deviceId, keys };
}

/** Moves the service's clock on. Access tokens don't last long, so these people get new ones. */
export async function passTime(
  service: TestService,
  milliseconds: number,
  ...people: Person[]
): Promise<void> {
  await service.pass(milliseconds);
  for (const person of people) {
    const device = { deviceId: person.deviceId, ...(await proof(service, "login", person.keys)) };
    const { accessToken: token, refreshToken } = await expectOk(signIn(service, person, { device }));
    Object.assign(person, { token, refreshToken });
  }
}

export async function expectOk(reply: Promise<Reply>): Promise<Reply["body"]> {
  const { status, body } = await reply;
  if (status !== 200) throw new Error(`The service answered ${status}: ${JSON.stringify(body)}`);
  return body;
}
