// @vitest-environment node
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { type RunningService, startService } from "../../../service/server";
import { newPerson, type Person } from "../../../service/testing/people";
import { editRecords } from "../../../service/testing/records";
import { ApiClient } from "../api/api";
import { listAccountDevices, removeDevice } from "../api/devices-api";
import { DeviceKeySession } from "./device-key-session";

let data: string;
let service: RunningService;
let person: Person;

/** Accounts with a device but no e-mail address come from earlier days: no endpoint makes them any more. */
beforeAll(async () => {
  data = await mkdtemp(join(tmpdir(), "vantro-device-"));
  service = await startService({ data });
  // The person is made through the running service, which is then stopped while its records are
  // edited and started again on the same directory. With the account rows gone, the device and its
  // keys are what is left to sign in with.
  person = await newPerson(service, "Edda");
  await service.stop();
  editRecords(data, (store) => store.table("accounts").removeWhere(() => true));
  service = await startService({ data });
});
afterAll(async () => {
  await service.stop();
  await rm(data, { recursive: true });
});

test("the device's key signs in, once for all who ask, until the device is removed", async () => {
  const onRevoked = vi.fn();
  const session = new DeviceKeySession(service.origin, person, onRevoked);
  const owner = { api: new ApiClient(service.origin, session) };
  const requests = vi.spyOn(globalThis, "fetch");
  // Neither call has a token yet, and both wait for the same sign-in. That one takes two requests
  // under `/v1/auth/`; a sign-in for each call would make four.
  const [devices] = await Promise.all([listAccountDevices(owner), listAccountDevices(owner)]);
  expect(requests.mock.calls.filter(([url]) => String(url).includes("/v1/auth/"))).toHaveLength(2);
  expect(devices).toMatchObject([{ id: person.deviceId, current: true }]);

  service.trouble({ kind: "refuse", path: "/v1/auth/login", status: 503, code: "busy" });
  // Only a 401 counts as a refusal. After a 503 the session reports failure but keeps the token it
  // has.
  expect(await session.reauthenticate()).toBe(false);
  expect(session.token()).not.toBeNull();
  expect(onRevoked).not.toHaveBeenCalled();

  // The token stops working with the device, and signing in again is refused with the reason that
  // reaches `onRevoked`.
  await removeDevice(owner, person.deviceId);
  await expect(listAccountDevices(owner)).rejects.toMatchObject({ status: 401 });
  expect(onRevoked.mock.calls).toEqual([["device_revoked"]]);
  expect(session.token()).toBeNull();
});

test("a device that the service doesn't know is told so", async () => {
  const onRevoked = vi.fn();
  // The keys are real and only the id is unknown. `unknown_device` is also what the session falls
  // back to for a 401 with a code it doesn't list.
  const stranger = { deviceId: "dev_unknown", keys: person.keys };
  expect(await new DeviceKeySession(service.origin, stranger, onRevoked).reauthenticate()).toBe(false);
  expect(onRevoked.mock.calls).toEqual([["unknown_device"]]);
});
