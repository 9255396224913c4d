/** People whose accounts are live on one real service, each with an engine of their own. */
import { IDBFactory } from "fake-indexeddb";
import { onTestFinished, vi } from "vitest";
import { newPerson } from "../../service/testing/people";
import type { TestService } from "../../service/testing/running";
import { ClientEngine } from "../application/engine/client-engine";
import { refreshAll } from "../application/engine/refresh";
import { LocalStore } from "../application/storage/local-store";
import { AREAS } from "../shell/areas";

export interface LivePerson {
  engine: ClientEngine;
  userId: string;
  /** Ends this page as a crash would, and opens the account again from what is on the disk. */
  restart(): Promise<ClientEngine>;
}

export async function liveAccount(service: TestService, name: string): Promise<LivePerson> {
  const disk = new IDBFactory();
  vi.stubGlobal("indexedDB", disk);
  const { grant, deviceId, username, identityKey, keys, email, userId } = await newPerson(service, name);
  const account = { id: grant.account.id, email };
  const device = { userId, deviceId, username, identityKey, keys, account, linkedAt: 1, deviceName: name };
  const first = await LocalStore.open();
  await first.saveDevice(device);
  const person: LivePerson = {
    engine: new ClientEngine(device, first, "", AREAS),
    userId,
    async restart() {
      person.engine.stop();
      vi.stubGlobal("indexedDB", disk);
      const store = await LocalStore.open();
      person.engine = new ClientEngine(device, store, "", AREAS);
      await person.engine.start();
      return person.engine;
    },
  };
  await person.engine.start(grant);
  await refreshAll(person.engine);
  onTestFinished(() => person.engine.stop());
  return person;
}
