/*
 * Runs LocalStore on an in-memory IndexedDB, from the public methods down to the database and the
 * message table. A new factory before each test isolates the tests, while closing and reopening
 * within one factory plays a page reload: memory is lost and the disk stays. The tests share one
 * `store` variable, which is replaced on every reopening. Between them they cover what survives a
 * reload, how messages are ordered and filtered, and how the store reacts to a closed, erased or
 * older database.
 */
import { IDBFactory } from "fake-indexeddb";
import { beforeEach, expect, test } from "vitest";
import { generateDeviceKeys, generateSealedKeyPair } from "../../../contract/crypto/device-keys";
import { makeMessage } from "../../testing/local-message";
import type { DeviceRecord } from "../account/keys/device-record";
import { answerOf, openDatabase } from "./database";
import { LocalStore } from "./local-store";

let store: LocalStore;

beforeEach(async () => {
  globalThis.indexedDB = new IDBFactory();
  store = await LocalStore.open();
});

/**
 * The factory stays the same, so the new store finds what was written to `kv`, but starts with
 * empty maps.
 */
async function reload(): Promise<void> {
  store.close();
  store = await LocalStore.open();
}

const ids = (messages: { id: string }[]) => messages.map(({ id }) => id).join(" ");

async function makeDevice(): Promise<DeviceRecord> {
  const { pair, sealed } = await generateSealedKeyPair("X25519");
  // The encryption fields must all come from one pair, so they are set after the spread, where
  // they win over any field of the same name.
  const keys = { ...(await generateDeviceKeys()), encryption: pair, sealedEncryption: sealed };
  const encryptionPublic = new Uint8Array(await crypto.subtle.exportKey("raw", pair.publicKey));
  return {
    userId: "me",
    deviceId: "here",
    username: "anna",
    identityKey: "key",
    keys: { ...keys, encryptionPublic: btoa(String.fromCharCode(...encryptionPublic)) },
    linkedAt: 1,
    deviceName: "Vantro Web",
  };
}

test("only what belongs on the disk is there after a reload", async () => {
  await store.setValue("snapshot", { at: 1 });
  await store.setValue("accountTokens", "gone");
  await store.deleteValue("accountTokens");
  await store.setValue("transfer:1", "a");
  // The empty prefix matches every key in memory. `snapshot` isn't listed because it went to the
  // disk.
  expect(await store.valuesWithPrefix("")).toEqual([{ key: "transfer:1", value: "a" }]);

  await reload();
  expect(await store.getValue("snapshot")).toEqual({ at: 1 });
  expect(await store.getValue("accountTokens")).toBeUndefined();
  expect(await store.getValue("transfer:1")).toBeUndefined();
});

test("a device whose key the browser can't store comes back with working keys", async () => {
  const device = await makeDevice();
  await store.saveDevice(device);
  expect(await store.getValue("device")).toHaveProperty("keys.encryption", null);

  await reload();
  // Should no record come back, the fallback is the very object that the next check rejects, so a
  // lost device can't slip through.
  const { keys } = (await store.device()) ?? device;
  expect(keys.encryption).not.toBe(device.keys.encryption);
  expect(keys.encryption.privateKey.extractable).toBe(false);
  // Both sides derive the same bits only if the private and the public half that came back belong
  // together.
  const agree = (mine: CryptoKey, theirs: CryptoKey) =>
    crypto.subtle.deriveBits({ name: "X25519", public: theirs }, mine, 256);
  const other = (await crypto.subtle.generateKey("X25519", false, ["deriveBits"])) as CryptoKeyPair;
  expect(await agree(keys.encryption.privateKey, other.publicKey)).toEqual(
    await agree(other.privateKey, keys.encryption.publicKey),
  );
  const text = new Uint8Array(3);
  const signature = await crypto.subtle.sign("Ed25519", keys.signing.privateKey, text);
  expect(await crypto.subtle.verify("Ed25519", device.keys.signing.publicKey, signature, text)).toBe(true);
});

test("a record that can't be read is a failure, and not an absent one", async () => {
  const device = await makeDevice();
  // setValue goes past the sealing in saveDevice, so the malformed record reaches the disk as it
  // is.
  await store.setValue("device", { ...device, keys: { ...device.keys, signing: {} } });
  await expect(store.device()).rejects.toThrow("can't read this account's keys");

  // Here the record has the right shape but its wrapped key is ruined. Saving still works; the
  // failure must come from reading.
  device.keys.sealedEncryption?.wrapped.fill(0);
  await store.saveDevice(device);
  await expect(store.device()).rejects.toThrow();
});

test("messages are found in their order, newest or oldest first", async () => {
  const voice = { id: "v", name: "Note.ogg", mime: "", size: 1, key: "", nonce: "", sha256: "", voice: true };
  await store.putMessages([
    makeMessage("b", 2, { pinned: true, text: "Lunch?" }),
    makeMessage("a", 2),
    makeMessage("c", 2, { attachments: [voice, { ...voice, id: "f", name: "Notes.PDF", voice: false }] }),
    makeMessage("d", 1, { threadRootId: "a", outgoing: true }),
    makeMessage("e", 3, { deleted: true, pinned: true, text: "lunch" }),
    makeMessage("x", 4, { conversationId: "c2", outgoing: true, text: "LUNCH" }),
  ]);

  // In display order c1 holds d, a, b, c, e: by time first, then by id among the three at time 2.
  expect(ids(await store.latestMessages("c1", 2))).toBe("c e");
  // A bare time leaves out the messages of that very time, so only d, at 1, stands before 2.
  expect(ids(await store.latestMessages("c1", 9, 2))).toBe("d");
  // A place cuts between messages of the same time: c has index 3, so the two before it are those
  // at 1 and 2, a and b.
  expect(ids(await store.latestMessages("c1", 2, { sortTs: 2, id: "c" }))).toBe("a b");
  expect((await store.newestMessage("c1", (message) => !message.deleted))?.id).toBe("c");
  expect(ids(await store.threadReplies())).toBe("d");
  expect(ids(await store.pinnedMessages("c1"))).toBe("b");
  // Without a conversation the matches of all are merged, newest first: x at 4, then b at 2. The
  // deleted e is left out although its text matches.
  expect(ids(await store.searchMessages("lunch"))).toBe("x b");
  expect(ids(await store.searchMessages("lunch", 5, "c1"))).toBe("b");
  expect(ids(await store.searchPinned("LUNCH", 5))).toBe("b");
  expect(ids(await store.recentSent(5))).toBe("x");
  // Both names contain the text, but the first attachment is a voice message.
  expect((await store.searchFiles("note", 5)).map(({ ref }) => ref.id)).toEqual(["f"]);
});

test("a reader can only have read what the service had accepted by then", async () => {
  const own = { outgoing: true } as const;
  await store.putMessages([
    makeMessage("failed", 1, { ...own, serverTs: null, status: "FAILED" }),
    makeMessage("read", 1, { ...own, status: "READ", readBy: ["ben"] }),
    makeMessage("readByAnother", 1, { ...own, status: "READ", readBy: ["cleo"] }),
    makeMessage("sent", 2, own),
    makeMessage("later", 3, own),
    makeMessage("theirs", 1),
  ]);
  // Four drop out: `failed` has no server time, `read` already lists ben, `later` is at 3, past
  // the limit of 2, and `theirs` isn't outgoing. The rest come oldest first.
  expect(ids(await store.outgoingUpTo("c1", 2, "ben"))).toBe("readByAnother sent");
});

test("listeners hear of what was written, until they stop", async () => {
  const heard: string[][] = [];
  const stop = store.onMessagesWritten((written) => heard.push(written));
  await store.putMessages([makeMessage("a", 1), makeMessage("b", 2)]);
  // A known id returns before anything is written, so listeners aren't called. That is why "b" is
  // heard only once, in the batch of the first write.
  expect(await store.insertMessageIfAbsent(makeMessage("b", 4))).toBe(false);
  expect(await store.insertMessageIfAbsent(makeMessage("d", 4))).toBe(true);
  stop();
  await store.putMessage(makeMessage("e", 5));
  expect(heard).toEqual([["a", "b"], ["d"]]);
});

test("changes that wait for a message are handed out once, in the service's order", async () => {
  const control = {
    conversationId: "c1",
    target: "m",
    senderUserId: "ben",
    payloadJson: "{}",
    receivedAt: 0,
  };
  // Held out of order on purpose: the map would give them back as inserted, so only the sort by
  // serverTs puts "first" in front.
  await store.holdControl({ ...control, id: "second", serverTs: 2 });
  await store.holdControl({ ...control, id: "first", serverTs: 1 });
  await store.holdControl({ ...control, id: "other", serverTs: 0, target: "n" });
  expect(ids(await store.takeControls("c1", "m"))).toBe("first second");
  expect(await store.takeControls("c1", "m")).toEqual([]);
  // Taking the changes for "m" has left this one alone, though it is of the same conversation.
  expect(ids(await store.takeControls("c1", "n"))).toBe("other");
});

test("erasing doesn't wait for another page, whose store lets go by itself", async () => {
  await store.setValue("snapshot", 1);
  // With null the open store isn't closed by erase, just as if it belonged to another page. It
  // closes itself on the versionchange event that the deletion sends to open connections.
  await LocalStore.erase(null, store.name);
  // That close also set isClosed, so onDisk passes the error on instead of reopening, which would
  // bring the erased database back.
  await expect(store.setValue("snapshot", 2)).rejects.toThrow();
  store = await LocalStore.open();
  expect(await store.getValue("snapshot")).toBeUndefined();
});

test("a database that the browser has closed is opened again to read and to write", async () => {
  await store.setValue("accountTokens", "old");
  // Closing only the connection leaves isClosed false. The next transaction throws
  // InvalidStateError, and onDisk opens the database again and repeats the attempt once.
  store.legacy.close();
  expect(await store.getValue("accountTokens")).toBe("old");
  store.legacy.close();
  await store.setValue("accountTokens", "new");
  expect(await store.getValue("accountTokens")).toBe("new");
});

test("a database of the first version keeps its messages and gets the missing index", async () => {
  // Only `kv` and `messages` are made, without indexes. The upgrade from version 1 skips the first
  // block of createObjectStores and adds just `byThread`.
  const old = await openDatabase("old", 1, (database) => {
    database.createObjectStore("kv");
    database.createObjectStore("messages", { keyPath: "id" }).add({ id: "m", threadRootId: "root" });
  });
  old.close();
  const { legacy } = await LocalStore.open("old");
  const byThread = legacy.transaction("messages").objectStore("messages").index("byThread");
  // An index created on a filled store takes in the records already there, so the old message is
  // found by its thread.
  expect(await answerOf(byThread.getAll("root"))).toHaveLength(1);
});
