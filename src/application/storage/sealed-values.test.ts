/*
 * Three writers race to seal their first values in a fresh fake database, then a reopened store
 * reads them all back, which works only if they shared one key and that key was stored.
 */
import { IDBFactory } from "fake-indexeddb";
import { beforeEach, expect, it, vi } from "vitest";
import { utf8 } from "../../../contract/crypto/bytes";
import { LocalStore } from "./local-store";
import { SealedValues } from "./sealed-values";

beforeEach(() => vi.stubGlobal("indexedDB", new IDBFactory()));

it("what is written first at the same moment can all be read after a restart", async () => {
  const names = ["waiting", "emoji", "places"] as const;
  const store = await LocalStore.open();
  await Promise.all(names.map((name) => new SealedValues(store, "me").write(name, utf8(`"${name}"`))));
  store.close();
  const later = new SealedValues(await LocalStore.open(), "me");
  expect(await Promise.all(names.map((name) => later.read(name)))).toEqual(names);
});
