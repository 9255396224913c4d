// @vitest-environment node
import * as v from "valibot";
import { beforeEach, expect, test, vi } from "vitest";
import type { DeviceBundle, DeviceKeys } from "../../../../contract/accounts/device-records";
import {
  type DeviceKeySet,
  generateDeviceKeys,
  identityPublicKeyFromSeed,
  importIdentitySigningKey,
} from "../../../../contract/crypto/device-keys";
import { SIGNING_TEXTS, signText } from "../../../../contract/crypto/signed-texts";
import type { ApiClient } from "../../api/api";
import { IdentityDirectory, type IdentityPin } from "./identity-directory";

const NOW = 1_700_000_000_000;
const keys = { phone: await generateDeviceKeys(), laptop: await generateDeviceKeys() };
const trusted = (device: DeviceKeySet) => ({ kind: "trusted", signingKey: device.signingPublic });

/** A person's identity: the seed is the number, repeated. */
async function identity(seed: number) {
  // The same number gives the same identity in every test: 1 is Anna's, 9 this account's own.
  const bytes = new Uint8Array(32).fill(seed);
  return { identityKey: await identityPublicKeyFromSeed(bytes), key: await importIdentitySigningKey(bytes) };
}

/**
 * The seed given here and the one given to `bundle` are independent. Equal ones make a device that
 * the bundle's identity vouches for; different ones, such as 2 here in a bundle of 1, make one
 * that it doesn't.
 */
async function certify(id: string, device: DeviceKeySet, seed: number): Promise<DeviceKeys> {
  const { identityKey, key } = await identity(seed);
  const { signingPublic, encryptionPublic } = device;
  const certificate = await signText(
    key,
    SIGNING_TEXTS.deviceCert(identityKey, signingPublic, encryptionPublic),
  );
  return { id, signingKey: signingPublic, encryptionKey: encryptionPublic, certificate };
}

async function bundle(userId: string, seed: number, ...devices: DeviceKeys[]): Promise<DeviceBundle> {
  return { userId, identityKey: (await identity(seed)).identityKey, devices, revokedDevices: [] };
}

const me = { userId: "me", deviceId: "here", identityKey: (await identity(9)).identityKey };
const annaPhone = await certify("phone", keys.phone, 1);
const annaLaptop = await certify("laptop", keys.laptop, 1);
const anna = await bundle("anna", 1, annaPhone);

let published: DeviceBundle[];
let requests: string[];
let pins: Map<string, IdentityPin>;
let changes: IdentityPin[];
let directory: IdentityDirectory;

beforeEach(() => {
  // Only the date is faked, so real timers still run while a test sets the age of the cache.
  vi.useFakeTimers({ now: NOW, toFake: ["Date"] });
  published = [anna];
  requests = [];
  pins = new Map();
  changes = [];
  const api: Pick<ApiClient, "json"> = {
    // Answers every request with whatever is in `published`, no matter who was asked for, and
    // notes the request first. The schema still checks the bundles, so they have to be well
    // formed.
    json: async (method, path, schema, { body } = {}) => {
      requests.push(`${method} ${path}${body ? ` ${JSON.stringify(body)}` : ""}`);
      return v.parse(schema, { users: published });
    },
  };
  const store = {
    pin: async (userId: string) => pins.get(userId) ?? null,
    putPin: async (pin: IdentityPin) => void pins.set(pin.userId, pin),
  };
  // The store and the callback get the same pin object, which lets a test compare the two by
  // identity.
  directory = new IdentityDirectory(api, store, me, (pin) => changes.push(pin));
});

test("a new contact's key is pinned, and certified devices are trusted for a minute without asking", async () => {
  expect(await directory.senderKey("anna", "phone", NOW)).toEqual(trusted(keys.phone));
  expect(pins.get("anna")).toEqual({
    userId: "anna",
    identityKey: anna.identityKey,
    changedTo: null,
    verified: false,
  });
  vi.setSystemTime(NOW + 59_999);
  await directory.senderKey("anna", "phone", NOW);
  expect(requests).toEqual(['POST /v1/users/devices {"userIds":["anna"]}']);
  // An entry is fresh while its age is below 60,000 ms: at 59,999 the cached bundle still serves,
  // at exactly 60,000 a second request goes out.
  vi.setSystemTime(NOW + 60_000);
  await directory.senderKey("anna", "phone", NOW);
  expect(requests).toHaveLength(2);
});

test("a device that is newer than what is cached is found", async () => {
  await directory.senderKey("anna", "phone", NOW);
  // The cached bundle lists only the phone. The first pass of `senderKey` finds no laptop in it,
  // and the second fetches again although the entry is still fresh.
  published = [await bundle("anna", 1, annaPhone, annaLaptop)];
  expect(await directory.senderKey("anna", "laptop", NOW)).toEqual(trusted(keys.laptop));
});

test("a revoked device is trusted for what it sent before", async () => {
  published = [{ ...anna, devices: [], revokedDevices: [{ ...annaPhone, revokedAt: NOW }] }];
  // The moment of the revocation itself still counts as before it: NOW passes, NOW + 1 doesn't.
  expect(await directory.senderKey("anna", "phone", NOW)).toEqual(trusted(keys.phone));
  expect(await directory.senderKey("anna", "phone", NOW + 1)).toEqual({ kind: "unknown" });
});

test("devices that the identity key doesn't vouch for, and unknown people, are not trusted", async () => {
  // Each breaks the certificate in another way: a swapped signing key, a swapped encryption key,
  // and a signature by another identity than the bundle's.
  const forged = [
    { ...annaPhone, signingKey: keys.laptop.signingPublic },
    { ...annaPhone, encryptionKey: keys.laptop.encryptionPublic },
    await certify("phone", keys.phone, 2),
  ];
  published = [await bundle("anna", 1, ...forged)];
  expect(await directory.senderKey("anna", "phone", NOW)).toEqual({ kind: "unknown" });
  requests = [];
  // The answer holds only Anna's bundle, so there is none for Bert. That ends the lookup at once,
  // without the second pass, hence a single request.
  expect(await directory.senderKey("bert", "phone", NOW)).toEqual({ kind: "unknown" });
  expect(requests).toHaveLength(1);
});

test("a changed identity is reported once per key and trusted only once it is accepted", async () => {
  await directory.senderKey("anna", "phone", NOW);
  const second = await bundle("anna", 2, await certify("phone", keys.phone, 2));
  const third = await bundle("anna", 3, await certify("phone", keys.phone, 3));
  // The repeated key equals the `changedTo` that is already stored, so it is not reported again:
  // three lookups, two reports.
  for (const next of [second, second, third]) {
    published = [next];
    // The clock stands still here, so without this the cached bundle would answer and the next key
    // would go unnoticed.
    directory.invalidateUser("anna");
    expect(await directory.senderKey("anna", "phone", NOW)).toEqual({ kind: "changed" });
  }
  expect(changes.map((pin) => pin.changedTo)).toEqual([second.identityKey, third.identityKey]);
  // Changed keys are only noted in `changedTo`; the pinned key stays until the user accepts
  // another.
  expect(pins.get("anna")?.identityKey).toBe(anna.identityKey);

  // Accepting also drops the cached bundle and reports the new pin. The lookup after it finds
  // nothing to change, so that report stays the last one.
  await directory.acceptIdentity("anna", third.identityKey);
  expect(await directory.senderKey("anna", "phone", NOW)).toEqual(trusted(keys.phone));
  expect(pins.get("anna")).toMatchObject({ identityKey: third.identityKey, changedTo: null });
  expect(changes.at(-1)).toBe(pins.get("anna"));
});

test("the alert ends when the service returns to the trusted key", async () => {
  // The service shows the pinned key while the pin still notes another one. Clearing that note
  // counts as a change and is reported once, and `verified` is carried over.
  pins.set("anna", { userId: "anna", identityKey: anna.identityKey, changedTo: "other", verified: true });
  expect(await directory.senderKey("anna", "phone", NOW)).toEqual(trusted(keys.phone));
  expect(pins.get("anna")).toMatchObject({ changedTo: null, verified: true });
  expect(changes).toEqual([pins.get("anna")]);
});

test("for the own account only this device's identity key counts", async () => {
  // Identity 1 isn't the one that `me` was given, which is 9. The own account is compared with
  // `me` directly, so nothing is pinned or reported.
  published = [await bundle("me", 1, annaPhone)];
  expect(await directory.senderKey("me", "phone", NOW)).toEqual({ kind: "changed" });
  published = [await bundle("me", 9, await certify("phone", keys.phone, 9))];
  directory.invalidateUser("me");
  expect(await directory.senderKey("me", "phone", NOW)).toEqual(trusted(keys.phone));
  expect(pins.size + changes.length).toBe(0);
});

test("a conversation's recipients are its members' trusted devices, without this one", async () => {
  // Both are validly certified; "here" is left out only because its id is that of this device.
  const others = [await certify("here", keys.phone, 9), await certify("elsewhere", keys.laptop, 9)];
  published = [
    anna,
    await bundle("me", 9, ...others),
    await bundle("bert", 2, await certify("b", keys.phone, 2)),
  ];
  // Bert's bundle shows another key than this pin, so he is listed as changed and none of his
  // devices is a recipient.
  pins.set("bert", { userId: "bert", identityKey: "older", changedTo: null, verified: false });
  const expected = {
    devices: [
      { deviceId: "phone", encryptionKey: keys.phone.encryptionPublic, userId: "anna" },
      { deviceId: "elsewhere", encryptionKey: keys.laptop.encryptionPublic, userId: "me" },
    ],
    changed: ["bert"],
  };
  expect(await directory.recipients("a/b")).toEqual(expected);
  expect(await directory.recipients("a/b")).toEqual(expected);
  expect(requests).toEqual(["GET /v1/conversations/a%2Fb/devices"]);

  // Each of these three steps costs one request after the first: the forced call, the one after
  // Anna's bundle and the member lists naming her are dropped, and the one after the conversation
  // is dropped.
  await directory.recipients("a/b", true);
  directory.invalidateUser("anna");
  await directory.recipients("a/b");
  directory.invalidateConversation("a/b");
  await directory.recipients("a/b");
  expect(requests).toHaveLength(4);
});
