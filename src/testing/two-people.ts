/** People whose accounts are live on one real service, each with an engine of their own for every device. */
import { IDBFactory } from "fake-indexeddb";
import { onTestFinished, vi } from "vitest";
import type { SessionGrant } from "../../contract/accounts/account-records";
import { deriveHistoryKeys, deriveRemindersKey } from "../../contract/crypto/seed-keys";
import { expectOk, newPerson, type Person, signIn } from "../../service/testing/people";
import type { TestService } from "../../service/testing/running";
import type { DeviceRecord } from "../application/account/keys/device-record";
import { addDeviceWithSeed } from "../application/account/keys/enrolment";
import { SetupGrantSession } from "../application/account/setup-session";
import { ClientEngine } from "../application/engine/client-engine";
import { refreshAll } from "../application/engine/connection/refresh";
import { LocalStore } from "../application/storage/local-store";
import { AREAS } from "../shell/areas";

export interface LivePerson {
  engine: ClientEngine;
  userId: string;
  /** Ends this page as a crash would, and opens the account again from what is on the disk. */
  restart(): Promise<ClientEngine>;
  /** Signs in on one more device of the same person. */
  secondDevice(): Promise<LivePerson>;
}

export async function liveAccount(service: TestService, name: string, areas = AREAS): Promise<LivePerson> {
  const person = await newPerson(service, name);
  const { grant, seed, deviceId, username, identityKey, keys, email, userId } = person;
  const account = { id: grant.account.id, email };
  const device = {
    userId,
    deviceId,
    username,
    identityKey,
    keys,
    history: await deriveHistoryKeys(new Uint8Array(seed), userId),
    reminders: await deriveRemindersKey(new Uint8Array(seed), userId),
    linkedAt: 1,
    deviceName: name,
    account,
  };
  return liveDevice(service, person, device, grant, areas);
}

async function liveDevice(
  service: TestService,
  person: Person,
  device: DeviceRecord,
  grant: SessionGrant,
  areas: typeof AREAS,
): Promise<LivePerson> {
  const disk = new IDBFactory();
  vi.stubGlobal("indexedDB", disk);
  const first = await LocalStore.open();
  await first.saveDevice(device);
  const live: LivePerson = {
    engine: new ClientEngine(device, first, "", areas),
    userId: device.userId,
    async restart() {
      live.engine.stop();
      vi.stubGlobal("indexedDB", disk);
      const store = await LocalStore.open();
      live.engine = new ClientEngine(device, store, "", areas);
      await live.engine.start();
      return live.engine;
    },
    async secondDevice() {
      const second = await expectOk(signIn(service, person));
      const session = new SetupGrantSession("", second);
      const seed = new Uint8Array(person.seed);
      const added = await addDeviceWithSeed(session, second.account, seed, `${person.name}'s second`);
      return liveDevice(service, person, added.device, session.grant, areas);
    },
  };
  await live.engine.start(grant);
  await refreshAll(live.engine);
  onTestFinished(() => live.engine.stop());
  return live;
}
