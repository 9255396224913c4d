/** The browser's structured database as promises, and how to read what it holds beside plain data. */
import * as v from "valibot";
import type { Bytes } from "../../../contract/crypto/bytes";
import { ReadableError } from "../readable-error";
import { isDiskFull } from "./full-disk";

export const storedKey = v.custom<CryptoKey>((value) => value instanceof CryptoKey);
export const storedBytes = v.custom<Bytes>((value) => value instanceof Uint8Array);

/** There is no room for a change of the database. */
export class StorageFullError extends ReadableError {}

export function openDatabase(
  name: string,
  version: number,
  upgrade: (database: IDBDatabase, oldVersion: number, transaction: IDBTransaction) => void,
): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(name, version);
    request.onupgradeneeded = ({ oldVersion }) => {
      if (request.transaction) upgrade(request.result, oldVersion, request.transaction);
    };
    request.onerror = () => reject(storageFailure(request.error));
    request.onsuccess = () => {
      const database = request.result;
      // Another page wants to delete or upgrade the database, and has to wait until this one lets go.
      database.onversionchange = () => database.close();
      resolve(database);
    };
  });
}

/**
 * Chromium only notes that something is deleted or replaced. It takes it off the disk when it tidies its files, which it
 * does around every database that goes, but not for what it is just writing. So empty databases go before and after this
 * one. They are all made first: it tidies only the files that know of them.
 */
export async function deleteDatabase(name: string): Promise<void> {
  const [before = "", ...after] = Array.from({ length: 5 }, (_, index) => `vantro-nothing-${index}`);
  await Promise.allSettled([before, ...after].map(makeEmpty));
  await Promise.allSettled([drop(before)]);
  await drop(name);
  for (const empty of after) await Promise.allSettled([drop(empty)]);
}

async function makeEmpty(name: string): Promise<void> {
  const database = await openDatabase(name, 1, () => {});
  database.close();
}

function drop(name: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.deleteDatabase(name);
    request.onsuccess = () => resolve();
    // Other pages still have it open. They let go by themselves, and then it is gone.
    request.onblocked = () => resolve();
    request.onerror = () => reject(request.error ?? new Error("couldn't erase local data"));
  });
}

export function answerOf<Value>(request: IDBRequest<Value>): Promise<Value> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(storageFailure(request.error));
  });
}

/** Only a completed transaction is on the disk: a full one fails after its requests have succeeded. */
export function completionOf(transaction: IDBTransaction): Promise<void> {
  return new Promise((resolve, reject) => {
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(storageFailure(transaction.error));
  });
}

function storageFailure(error: DOMException | null): Error {
  if (!isDiskFull(error)) return error ?? new Error("The browser gave up a change of its database");
  return new StorageFullError(
    "There's no room left on this computer, so Vantro can't keep anything here. Free some space, then try again.",
    { cause: error },
  );
}
