import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { WebSocket } from "ws";
import { generateDeviceKeys, identityPublicKeyFromSeed } from "../../contract/crypto/device-keys";
import { makeTransferKeyPair, openPairingApproval } from "../../contract/crypto/pairing";
import { SIGNING_TEXTS, signText } from "../../contract/crypto/signed-texts";
import { Store } from "../store/store";
import { request } from "../testing/client";
import { certified, expectOk, newPerson, proof, signIn, signUp } from "../testing/people";
import { approveFromPhone } from "../testing/phone";
import { editRecords } from "../testing/records";
import { serviceForFile, startTestService } from "../testing/running";
import { ask, openDirect, secondDevice } from "../testing/talk";
import { Challenges, provenDevice } from "./device-proof";
import type { DeviceRecord, UserRecord } from "./records";

const service = await serviceForFile();

const post = (path: string, body: object, token?: string) =>
  request(service.origin, `POST ${path}`, body, token);

test("a further device joins with the account's certificate; a forged one is refused", async () => {
  const [ada, eve] = [await newPerson(service, "Ada"), await newPerson(service, "Eve")];
  const { accessToken } = await expectOk(signIn(service, ada));
  const keys = await generateDeviceKeys();
  const join = async (change: object) => {
    const device = { ...(await certified(ada.seed, keys, "Laptop")), ...change };
    const body = { device, ...(await proof(service, "add-device", keys)) };
    return post("/v2/account/devices", body, accessToken);
  };

  const { certificate } = await certified(eve.seed, keys, "Laptop");
  expect((await join({ certificate })).code).toBe("invalid_certificate");
  expect((await join({ encryptionKey: eve.keys.encryptionPublic })).code).toBe("invalid_certificate");
  expect((await join({ signingKey: eve.keys.signingPublic })).code).toBe("invalid_proof");

  const joined = await expectOk(join({}));
  expect(joined).toMatchObject({ userId: ada.userId, username: "ada", result: "device" });
  expect(await expectOk(join({}))).toMatchObject({ deviceId: joined.deviceId, result: "existing" });

  const { devices } = await expectOk(request(service.origin, "GET /v1/devices", null, accessToken));
  expect(devices).toMatchObject([
    { id: ada.deviceId, current: false },
    { id: joined.deviceId, name: "Laptop", current: true },
  ]);
});

test("a browser whose answer was lost joins with new keys, and isn't listed twice", async () => {
  const person = await newPerson(service, "Nele");
  const { accessToken } = await expectOk(signIn(service, person));
  const join = async () => {
    const keys = await generateDeviceKeys();
    const device = await certified(person.seed, keys, "Laptop");
    return post(
      "/v2/account/devices",
      { device, ...(await proof(service, "add-device", keys)) },
      accessToken,
    );
  };
  service.trouble({ kind: "cut", path: "/v2/account/devices" });
  await expect(join()).rejects.toThrow();
  // As the page does before it tries again.
  await expectOk(request(service.origin, "GET /v2/account/key-backup", null, accessToken));
  const { deviceId } = await expectOk(join());
  const { devices } = await expectOk(request(service.origin, "GET /v1/devices", null, accessToken));
  expect(devices).toMatchObject([{ id: person.deviceId }, { id: deviceId, current: true }]);
});

test("a removed device is signed out at once and told so when it comes back", async () => {
  const [finn, eve] = [await newPerson(service, "Finn"), await newPerson(service, "Evan")];
  const remove = (token: string) =>
    request(service.origin, `DELETE /v1/devices/${finn.deviceId}`, null, token);
  expect((await remove(eve.token)).status).toBe(404);
  await expectOk(remove(finn.token));
  expect((await request(service.origin, "GET /v2/account", null, finn.token)).status).toBe(401);
  expect((await post("/v2/auth/refresh", { refreshToken: finn.refreshToken })).status).toBe(401);

  const device = { deviceId: finn.deviceId, ...(await proof(service, "login", finn.keys)) };
  const back = await signIn(service, finn, { device });
  expect([back.status, back.code]).toEqual([401, "device_revoked"]);
});

test("whatever is left of a removed device opens nothing, on whichever road", async () => {
  const [person, other] = [await newPerson(service, "Nils"), await newPerson(service, "Nora")];
  const laptop = await secondDevice(service, person);
  const { refreshToken } = await expectOk(
    signIn(service, person, {
      device: { deviceId: laptop.deviceId, ...(await proof(service, "login", laptop.keys)) },
    }),
  );
  const conversationId = await openDirect(service, person, other);
  const { media } = await ask(service, laptop, "POST /v1/calls", { conversationId });
  const open = async (address: string, init: RequestInit = {}) =>
    (await fetch(service.origin + address, init)).status;
  const headers = { authorization: `Bearer ${laptop.token}`, "content-type": "application/json" };
  const socketOpens = async () => {
    const socket = new WebSocket(`${service.origin.replace("http", "ws")}/v1/ws`);
    socket.onopen = () => socket.send(JSON.stringify({ t: "auth", token: laptop.token }));
    const outcome = await new Promise<boolean>((resolve) => {
      socket.onmessage = () => resolve(true);
      socket.onclose = () => resolve(false);
    });
    socket.close();
    return outcome ? 200 : 401;
  };
  const roads = async () => [
    await open("/v1/users/me", { headers }),
    await open("/v1/queue/ack", { method: "POST", headers, body: '{"ids":[]}' }),
    await open(`/rtc/v1/validate?access_token=${encodeURIComponent(media.token)}`),
    await socketOpens(),
  ];
  await service.restart();
  expect(await roads()).toEqual([200, 200, 200, 200]);
  // As an earlier version left it when its disk was full.
  const revoke = (store: Store) =>
    store.table<DeviceRecord>("devices").update(laptop.deviceId, { revokedAt: 1 });
  await service.restart(() => editRecords(service.data, revoke));
  expect(await roads()).toEqual([401, 401, 401, 401]);
  expect((await post("/v2/auth/refresh", { refreshToken })).status).toBe(401);
  await ask(service, person, "GET /v1/users/me");
});

test("a device that is removed while its signature is checked doesn't come in", async () => {
  const keys = await generateDeviceKeys();
  const { signingPublic: signingKey, encryptionPublic: encryptionKey } = keys;
  const data = await mkdtemp(join(tmpdir(), "vantro-devices-"));
  const store = Store.open(data);
  const devices = store.table<DeviceRecord>("devices");
  const known = {
    userId: "una",
    name: "Phone",
    certificate: "",
    createdAt: 1,
    lastSeenAt: 1,
    revokedAt: null,
  };
  devices.put({ ...known, id: "phone", signingKey, encryptionKey });
  const challenges = new Challenges(Date.now);
  const nonce = challenges.issue();
  const text = SIGNING_TEXTS.authProof("login", nonce, signingKey);
  const signature = await signText(keys.signing.privateKey, text);
  const proving = provenDevice({ devices, challenges }, { deviceId: "phone", nonce, signature });
  devices.update("phone", { revokedAt: 2 });
  await expect(proving).rejects.toMatchObject({ code: "device_revoked" });
  store.close();
  await rm(data, { recursive: true });
});

test("an identity can be replaced as long as nobody can have its keys", async () => {
  const person = await signUp(service, "Lotte");
  const { accessToken } = await expectOk(signIn(service, person));
  const register = async (fill: number, token: string) => {
    const seed = new Uint8Array(32).fill(fill);
    const keys = await generateDeviceKeys();
    const device = await certified(seed, keys, "Browser");
    const identityKey = await identityPublicKeyFromSeed(seed);
    const body = { identityKey, device, ...(await proof(service, "register", keys)) };
    return { identityKey, reply: await post("/v2/account/devices", body, token) };
  };

  service.trouble({ kind: "cut", path: "/v2/account/devices" });
  await expect(register(1, accessToken)).rejects.toThrow();
  await expectOk(request(service.origin, "GET /v2/account/key-backup", null, accessToken));
  expect((await register(2, accessToken)).reply.body.result).toBe("identity");

  // The page went away before it stored its device, and the person signs in anew.
  const later = await expectOk(signIn(service, person));
  expect(later.account.identity).toBeNull();
  const third = await register(3, later.accessToken);
  expect(third.reply.body.result).toBe("identity");
  expect((await request(service.origin, "GET /v2/account", null, accessToken)).status).toBe(401);

  const { account } = await expectOk(request(service.origin, "GET /v2/account", null, later.accessToken));
  expect(account.identity.identityKey).toBe(third.identityKey);
  const elsewhere = await expectOk(signIn(service, person));
  expect(elsewhere.account.identity.identityKey).toBe(third.identityKey);
  for (const token of [later.accessToken, elsewhere.accessToken]) {
    expect((await register(4, token)).reply.code).toBe("identity_exists");
  }
});

test("a device from before e-mail accounts signs in by its key; one of an account may not", async () => {
  const keys = await generateDeviceKeys();
  const made = { createdAt: 1, lastSeenAt: null, revokedAt: null };
  const shown = { username: "vera", displayName: "Vera", avatarColor: 0, identityKey: keys.signingPublic };
  const legacy = await startTestService();
  const addDevice = () =>
    editRecords(legacy.data, (store) => {
      store.table<UserRecord>("users").put({ id: "vera", ...shown, createdAt: 1 });
      store.table<DeviceRecord>("devices").put({
        ...{ id: "phone", userId: "vera", name: "Phone", certificate: "", ...made },
        ...{ signingKey: keys.signingPublic, encryptionKey: keys.encryptionPublic },
      });
    });
  try {
    await legacy.restart(addDevice);
    const login = async (deviceId: string) => {
      const body = { deviceId, ...(await proof(legacy, "login", keys)) };
      return request(legacy.origin, "POST /v1/auth/login", body);
    };
    const { sessionToken } = await expectOk(login("phone"));
    const { user } = await expectOk(request(legacy.origin, "GET /v1/users/me", null, sessionToken));
    expect(user).toMatchObject({ username: "vera" });
    expect(await login("tablet")).toMatchObject({ status: 401, code: "unknown_device" });
  } finally {
    await legacy.end();
  }

  const anna = await newPerson(service, "Anna");
  const body = { deviceId: anna.deviceId, ...(await proof(service, "login", anna.keys)) };
  expect((await post("/v1/auth/login", body)).code).toBe("account_required");
});

test("another device approves a new browser, and the service passes on only what is certified", async () => {
  const phone = await newPerson(service, "Pia");
  const keys = await generateDeviceKeys();
  const transfer = await makeTransferKeyPair();
  const transferKey = transfer.publicKey;
  const { signingPublic: signingKey, encryptionPublic: encryptionKey } = keys;
  const body = { deviceName: "Browser", signingKey, encryptionKey, transferKey };
  const { pairingId, code } = await expectOk(post("/v1/pairing", body));
  const status = () => expectOk(request(service.origin, `GET /v1/pairing/${pairingId}`));
  expect(await status()).toEqual({ status: "pending" });

  const { certificate } = await certified((await newPerson(service, "Sven")).seed, keys, "Browser");
  const forged = { certificate, sealedIdentity: "c2VhbGVk", sealedEnc: transferKey };
  expect((await post(`/v1/pairing/${pairingId}/approve`, forged, phone.token)).code).toBe(
    "invalid_certificate",
  );
  await approveFromPhone(service.origin, phone, code.toLowerCase());
  const approval = await status();
  expect(approval).toMatchObject({ status: "approved", username: phone.username });
  expect(await openPairingApproval(approval, keys, transfer)).toEqual(phone.seed);

  await service.pass(11 * 60_000);
  expect(await status()).toEqual({ status: "expired" });
});
