/**
 * Each test file has globals of its own, and what Node's functions answer belongs to others: without this, a buffer that
 * comes out of a cipher or the database would be no `ArrayBuffer`, and a cipher's promise no `Promise`.
 */
import { isPromise } from "node:util/types";
import { runInThisContext } from "node:vm";

const SHARED =
  "({ ArrayBuffer, DataView, Uint8Array, Uint16Array, Uint32Array, BroadcastChannel, CryptoKey })";
if (!("CryptoKey" in globalThis)) Object.assign(globalThis, runInThisContext(SHARED));
Object.defineProperty(Promise, Symbol.hasInstance, { value: isPromise });
