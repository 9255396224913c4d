// @vitest-environment node
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import { toBase64 } from "../../../../contract/crypto/bytes";
import { sealKeyBackup } from "../../../../contract/crypto/key-backup";
import { pairingFingerprint } from "../../../../contract/crypto/pairing";
import { decodeRecoveryKey } from "../../../../contract/crypto/recovery-key";
import { SIGNING_TEXTS, verifySignedText } from "../../../../contract/crypto/signed-texts";
import {
  mailedCode,
  newPerson,
  type Person,
  type SignedUp,
  signUp,
} from "../../../../service/testing/people";
import { approveFromPhone } from "../../../../service/testing/phone";
import { startTestService, type TestService } from "../../../../service/testing/running";
import { me } from "../../api/account-api";
import { keyBackupStatus, saveKeyBackup, startKeyUnlock } from "../../api/account-key-backup-api";
import { login } from "../../api/account-sign-in-api";
import { ApiClient } from "../../api/api";
import { signInWithDeviceProof } from "../../api/device-proof";
import { listAccountDevices } from "../../api/devices-api";
import type { Engine } from "../../engine/engine";
import { SetupGrantSession } from "../setup-session";
import {
  addDeviceWithKeyBackup,
  addDeviceWithSeed,
  createIdentityAndRegister,
  type EnrolledDevice,
} from "./enrolment";
import { FIRST_KEY_BACKUP, tellStored } from "./first-key-backup";
import { pollPairing, startPairing } from "./phone-link";

/**
 * One service answers all the tests here and keeps their accounts, so each test signs up somebody
 * with a name of their own.
 */
let service: TestService;

beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.end());

/**
 * The spies get no replacement, so the real calls still happen. What they record is the basis of
 * wiped, allAnswered and store.
 */
const requests = vi.spyOn(globalThis, "fetch");
const drawn = vi.spyOn(crypto, "getRandomValues");
const opened = vi.spyOn(crypto.subtle, "decrypt");
// Forgets the recorded calls but leaves the spies in place. Otherwise the test without a password
// would count the key-backup requests of the test before it.
afterEach(() => vi.clearAllMocks());

/** Whether every seed that was made or opened has been overwritten. */
function wiped(): boolean {
  // getRandomValues returns the very array it was given, so a later fill(0) shows in the recorded
  // result.
  const made = drawn.mock.results.map(({ value }) => value as Uint8Array);
  // A typed array over a decrypted ArrayBuffer is a view and no copy, so overwriting that buffer
  // shows here as well. Failed decryptions, as with a wrong password, have no bytes to check.
  const found = opened.mock.settledResults.flatMap(({ type, value }) =>
    type === "fulfilled" ? new Uint8Array(value) : [],
  );
  // Seeds are told from other random or decrypted bytes by their length alone. Anything else of 32
  // bytes would have to be overwritten too.
  const seeds = [...made, ...found].filter(({ length }) => length === 32);
  // Calling every on an empty list gives true, so without the length check a test that recorded no
  // seed would pass.
  return seeds.length > 0 && seeds.every((seed) => seed.every((byte) => byte === 0));
}

/** Whatever the page has asked the service for until now. */
const allAnswered = () => Promise.allSettled(requests.mock.results.map(({ value }) => value));

type SignedIn = Awaited<ReturnType<typeof signIn>>;

/**
 * Signs in with email and password alone, as a browser without device keys does. The account is as
 * the service sees it at that moment, so tests sign in again to see what has changed.
 */
async function signIn({ email, password }: SignedUp) {
  const grant = await login({ api: new ApiClient(service.origin) }, email, password, "Laptop");
  return { session: new SetupGrantSession(service.origin, grant), account: grant.account };
}

/** A person whose account has its identity, made by a first browser. */
async function settled(name: string) {
  const person = await signUp(service, name);
  const { session, account } = await signIn(person);
  const made = await createIdentityAndRegister(session, account, "First", person.password);
  // Until this step the identity isn't settled: a further sign-in would still find the account
  // without one.
  await store(session, made);
  return { person, ...made };
}

/** From then on the service hears of the device, and at last gets the key backup if there is none. */
function store(session: SetupGrantSession, { device }: EnrolledDevice): Promise<unknown> {
  tellStored(session, device);
  // Waits for the newest fetch recorded by now, or for nothing if there was none. A request that
  // starts later isn't waited for.
  return requests.mock.results.at(-1)?.value;
}

test("the first browser makes the identity, a key backup and the recovery key, and proves itself later", async () => {
  const { person, device, recoveryCode } = await settled("Ines");
  expect(wiped()).toBe(true);
  const { account, session } = await signIn(person);
  expect(account.identity).toMatchObject({ userId: device.userId, identityKey: device.identityKey });
  expect(await keyBackupStatus(session)).toMatchObject({ exists: true });
  expect(recoveryCode).toHaveLength(68);
  expect(device).toMatchObject({ deviceName: "First", account: { id: account.id, email: person.email } });
  // Both sets of keys are derived from the seed and the user id that enrolling returned, so they
  // have to name the same user as the device.
  expect([device.history?.userId, device.reminders?.userId]).toEqual([device.userId, device.userId]);

  const grant = await signInWithDeviceProof(service.origin, device, person.password);
  expect(grant.session.deviceId).toBe(device.deviceId);
  // This session came from the password sign-in and has enrolled nothing, so the device's own
  // sign-in must leave it without a device id.
  expect(session.grant.session.deviceId).toBeNull();
  // The account is optional in a device record, and this way of signing in can't do without it.
  const unlinked = { ...device, account: undefined };
  await expect(signInWithDeviceProof(service.origin, unlinked, person.password)).rejects.toThrow(
    "This computer isn't signed in with a Vantro account.",
  );
});

test("without a password no key backup is made or asked for", async () => {
  const { session, account } = await signIn(await signUp(service, "Petra"));
  await createIdentityAndRegister(session, account, "First");
  // Only the URL is looked at, whatever the method, so a mere lookup of the backup would fail this
  // as much as an upload.
  expect(requests.mock.calls.filter(([url]) => String(url).includes("key-backup"))).toEqual([]);
});

test("a registration whose answer was lost can be made again, and so can one that was refused", async () => {
  const person = await signUp(service, "Lotte");
  const { session, account } = await signIn(person);
  const create = () => createIdentityAndRegister(session, account, "First", person.password);
  const path = "/v2/account/devices";
  // The first attempt gets an answer, a 429; the second below loses its connection and gets none.
  // Callers see a status in one case and isNetwork in the other.
  service.trouble({ kind: "refuse", path, status: 429, code: "rate_limited" });
  await expect(create()).rejects.toMatchObject({ status: 429 });
  service.trouble({ kind: "cut", path });
  await expect(create()).rejects.toMatchObject({ isNetwork: true });
  // Both failed attempts drew a seed of their own, and the finally block has to overwrite each.
  expect(wiped()).toBe(true);
  // Every attempt draws a new seed, so this one registers a different identity key from those
  // before it. It must not be turned away because of them.
  await store(session, await create());
  expect((await me(session)).account.identity).not.toBeNull();
});

test.each([
  ["without a password", "Wanda", false],
  ["with a password", "Wendy", true],
])(
  "when the page went away before it stored its first device, the next sign-in starts over: %s",
  async (_, name, hasPassword) => {
    const person = await signUp(service, name);
    const lost = await signIn(person);
    const password = hasPassword ? person.password : undefined;
    // The result is dropped and store isn't called, just as if the page had closed straight after
    // the registration.
    await createIdentityAndRegister(lost.session, lost.account, "Lost", password);
    // Lets requests that are still under way finish, so that a late one can't slip past the check
    // below.
    await allAnswered();
    const { session, account } = await signIn(person);
    expect(account.identity).toBeNull();
    const made = await createIdentityAndRegister(session, account, "First", person.password);
    await store(session, made);
    // The identity that lasts is the second one; the lost browser's key must not come back.
    expect((await signIn(person)).account.identity?.identityKey).toBe(made.device.identityKey);
  },
);

/** How somebody's keys come to a further browser. */
const WAYS: [string, string, (person: Person, signedIn: SignedIn) => Promise<unknown>][] = [
  [
    "by the recovery key",
    "Rika",
    ({ seed, password }, { session, account }) =>
      addDeviceWithSeed(session, account, new Uint8Array(seed), "Lost", undefined, password),
  ],
  [
    "by the key backup",
    "Bodo",
    async ({ email, password }, { session, account }) => {
      // This has the code mailed that mailedCode reads in the next step, so it has to come first.
      await startKeyUnlock(session);
      await addDeviceWithKeyBackup(session, account, mailedCode(service, email), password, "Lost");
    },
  ],
  [
    "by a phone",
    "Fips",
    async (person, { session, account }) => {
      // The order matters: the pairing makes the device keys and the code, the phone approves that
      // code, and only then does polling yield the seed.
      const pairing = await startPairing(service.origin, "Lost");
      await approveFromPhone(service.origin, person, pairing.code);
      const approved = await pollPairing(service.origin, pairing);
      if (approved.status !== "approved") return expect.unreachable("the phone has approved");
      // The keys of the pairing go in, since the phone approved those. Left out, addDeviceWithSeed
      // would generate others.
      await addDeviceWithSeed(session, account, approved.seed, "Lost", pairing.keys, person.password);
    },
  ],
];

test.each(WAYS)(
  "a further device that was never stored isn't one of the account's: %s",
  async (_, name, enrol) => {
    const person = await newPerson(service, name);
    // Acts as the person's existing device with its own token, so that looking at the list doesn't
    // count as a use of the new device.
    const owner = {
      api: new ApiClient(service.origin, { token: () => person.token, reauthenticate: async () => false }),
    };
    const { id } = person.grant.account;
    // Unlocking needs a backup to open. The other two ways pass a password, and with this one in
    // place they have none to add.
    await saveKeyBackup(
      owner,
      person.password,
      await sealKeyBackup(person.password, id, new Uint8Array(person.seed)),
    );
    await enrol(person, await signIn(person));
    await allAnswered();
    // An array in toMatchObject must match in length too, so this holds only if the first device
    // is the sole one listed.
    expect(await listAccountDevices(owner)).toMatchObject([{ id: person.deviceId }]);
  },
);

test("a key backup that didn't reach the service is sent until it does, also by the account that has opened", async () => {
  const person = await signUp(service, "Berit");
  const { session, account } = await signIn(person);
  const path = "/v2/account/key-backup";
  // Only PUT is refused, and only twice, so status lookups get through and the third upload is
  // accepted.
  service.trouble({ kind: "refuse", path, method: "PUT", times: 2, status: 503, code: "x" });
  const made = await createIdentityAndRegister(session, account, "First", person.password);
  await store(session, made);
  const engine = {
    api: session.api,
    device: made.device,
    live: new AbortController().signal,
  } as unknown as Engine;
  FIRST_KEY_BACKUP.goLive?.(engine);
  // The upload goes on in the background after goLive, so the service is asked until the backup is
  // there.
  await vi.waitUntil(async () => (await keyBackupStatus(session)).exists);
});

test("a refused key backup doesn't undo the set-up; the next device makes up for it", async () => {
  const person = await signUp(service, "Bela");
  const { session, account } = await signIn(person);
  // The refusal is for the upload alone. The registration goes to another path and succeeds.
  service.trouble({ kind: "refuse", path: "/v2/account/key-backup", method: "PUT", status: 403, code: "x" });
  const made = await createIdentityAndRegister(session, account, "First", person.password);
  await store(session, made);
  expect(await keyBackupStatus(session)).toMatchObject({ exists: false });

  const second = await signIn(person);
  // Decoding gives null for a code that isn't whole. The recovery code is the way back to the seed
  // here, because the first browser has overwritten its own copy.
  const seed =
    (await decodeRecoveryKey(made.recoveryCode)) ?? expect.unreachable("the recovery key is whole");
  const { password } = person;
  // With a password given, addDeviceWithSeed seals a backup if the account has none, and holds it
  // until the device is stored.
  const added = await addDeviceWithSeed(second.session, second.account, seed, "Second", undefined, password);
  await store(second.session, added);
  const status = await keyBackupStatus(session);
  expect(status.exists).toBe(true);
  const third = await signIn(person);
  await store(
    third.session,
    await addDeviceWithSeed(third.session, third.account, seed, "Third", undefined, password),
  );
  // The whole status is compared, not just exists, so a third device that replaced the backup
  // would show if the status changed with it.
  expect(await keyBackupStatus(session)).toEqual(status);
});

test("a new browser gets its keys from the backup, with the mailed code and the password", async () => {
  const { person, device: first } = await settled("Kurt");
  const { session, account } = await signIn(person);
  // Each try asks for a new code, so the attempt with the wrong password doesn't spend the code of
  // the next one.
  const unlock = async (password: string) => {
    await startKeyUnlock(session);
    // Puts a space after the third character, so 123456 would go in as 123 456. A code typed that
    // way has to work.
    const code = mailedCode(service, person.email).replace(/(...)/, "$1 ");
    return addDeviceWithKeyBackup(session, account, code, password, "Second");
  };
  await expect(unlock("not the password")).rejects.toMatchObject({
    name: "DeviceSetupError",
    message: "That password doesn't open your key backup. Use your recovery key or your phone instead.",
  });
  const { device } = await unlock(person.password);
  expect(wiped()).toBe(true);
  expect(device.identityKey).toBe(first.identityKey);
  expect(device.deviceId).not.toBe(first.deviceId);

  // Now the backup opens but enrolling fails, so the seed is in memory when the error comes. The
  // finally block in addDeviceWithKeyBackup has to overwrite it.
  service.trouble({ kind: "refuse", path: "/v2/account/devices", status: 500, code: "internal" });
  await expect(unlock(person.password)).rejects.toMatchObject({ status: 500 });
  expect(wiped()).toBe(true);
});

test("a seed that isn't the account's is refused before anything is sent", async () => {
  const { person } = await settled("Nils");
  const { session, account } = await signIn(person);
  // Signing up and signing in have made requests of their own, which would spoil the count at the
  // end.
  requests.mockClear();
  // Any 32 bytes make a valid seed, so only comparing its public key with the account's identity
  // key can tell that it's the wrong one.
  const stranger = new Uint8Array(32).fill(7);
  await expect(addDeviceWithSeed(session, account, stranger, "Second")).rejects.toThrow(
    "That recovery key belongs to a different Vantro account.",
  );
  // The missing identity is noticed before the seed is looked at, so the same seed now gives the
  // other message.
  await expect(
    addDeviceWithSeed(session, { ...account, identity: null }, stranger, "Second"),
  ).rejects.toThrow("This account has no encryption keys yet.");
  expect(requests).not.toHaveBeenCalled();
});

test("a phone's approval adds this browser, with the keys that the phone certified", async () => {
  const phone = await newPerson(service, "Phil");
  const { account, session } = await signIn(phone);
  const pairing = await startPairing(service.origin, "Browser");
  expect(await pollPairing(service.origin, pairing)).toEqual({ status: "pending" });
  await approveFromPhone(service.origin, phone, pairing.code);

  // The same pairing with another pair of device keys: the approval is for the first keys and must
  // not be accepted for these. The refusal doesn't use it up, as the next poll shows.
  const other = { ...pairing, keys: (await startPairing(service.origin, "Other")).keys };
  await expect(pollPairing(service.origin, other)).rejects.toMatchObject({ name: "PairingError" });

  const approved = await pollPairing(service.origin, pairing);
  if (approved.status !== "approved") return expect.unreachable("the phone has approved");
  expect(toBase64(approved.seed)).toBe(toBase64(phone.seed));
  const { device } = await addDeviceWithSeed(session, account, approved.seed, "Browser", pairing.keys);
  const { identityKey, keys } = device;
  // Rebuilds the text that the phone signed, with the keys in the order that enrollDevice uses. If
  // the device had other keys than the pairing, the certificate wouldn't verify.
  const certified = SIGNING_TEXTS.deviceCert(identityKey, keys.signingPublic, keys.encryptionPublic);
  expect(await verifySignedText(identityKey, certified, approved.certificate)).toBe(true);

  // Asked with the session that enrolled the browser. This request is the device's first use, so
  // it is listed without a call to store.
  const devices = await listAccountDevices(session);
  const added = devices.find(({ current }) => current);
  expect(added).toMatchObject({ id: device.deviceId, signingKey: pairing.keys.signingPublic });
  // Six groups of five digits with single spaces between them, 35 characters in all.
  expect(await pairingFingerprint(pairing.keys.signingPublic)).toMatch(/^(\d{5} ){5}\d{5}$/);
});
