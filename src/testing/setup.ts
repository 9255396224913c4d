import { isPromise } from "node:util/types";
import { runInThisContext } from "node:vm";
import { configure } from "@testing-library/dom";
import { PATIENCE } from "./patience";

configure({ asyncUtilTimeout: PATIENCE });

// Each file has globals of its own, and what Node's functions answer belongs to others: without this, a buffer that comes
// out of a cipher or the database would be no `ArrayBuffer`, and a cipher's promise no `Promise`.
const SHARED =
  "({ ArrayBuffer, DataView, Uint8Array, Uint16Array, Uint32Array, BroadcastChannel, CryptoKey })";
if (!("CryptoKey" in globalThis)) Object.assign(globalThis, runInThisContext(SHARED));
Object.defineProperty(Promise, Symbol.hasInstance, { value: isPromise });

// Reads the globals as soon as it is loaded.
await import("fake-indexeddb/auto");
