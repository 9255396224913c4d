/*
 * Runs `SocialFlowStore` against a real file in a temporary folder, with a clock that the tests
 * set by hand. A new store on the same path plays the restarted app, since only the file passes
 * from one to the next. The tests follow a sign-in from `begin` through `accept` and `resume` to
 * `clear`, and check what is refused or deleted on the way.
 */
import { existsSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, it } from "vitest";
import { temporaryFolder } from "../../testing/files";
import { SocialFlowStore } from "./social-flow";

const NOW = 1_800_000_000_000;
/**
 * The three tokens are well formed but differ in their letter, so a mixed-up field would show in
 * the comparisons.
 */
const ID = "i".repeat(43);
const VERIFIER = "v".repeat(43);
const RECEIPT = "r".repeat(43);
const FLOW = { id: ID, verifier: VERIFIER, expiresAt: NOW + 600_000 };

let path: string;
let now: number;
beforeEach(() => {
  path = join(temporaryFolder(), "pending-browser-login.sealed");
  now = NOW;
});

const seal = (text: string) => Buffer.from(text).toString("base64");
const open = (sealed: string) => Buffer.from(sealed, "base64").toString();
/**
 * The clock is read through a closure, so a later change of `now` also reaches stores that already
 * exist.
 */
const start = () => new SocialFlowStore(path, seal, open, () => now);

it("keeps a sign-in over restarts and hands its receipt to one page at a time, until it is finished", () => {
  start().begin(FLOW);
  // The mask drops the file type bits; what remains must be read and write for the owner alone.
  expect(statSync(path).mode & 0o777).toBe(0o600);

  const second = start();
  expect(second.resume()).toBeNull();
  expect(second.accept(ID, RECEIPT)).toBe(true);
  expect(second.accept(ID, "x".repeat(43))).toBe(false);

  const third = start();
  expect(third.resume()).toEqual({ id: ID, verifier: VERIFIER, receipt: RECEIPT });
  // The receipt stays in the store but is leased to the first taker, until `releaseRenderer` gives
  // it free.
  expect(third.resume()).toBeNull();
  third.releaseRenderer();
  expect(third.resume()).toEqual({ id: ID, verifier: VERIFIER, receipt: RECEIPT });

  third.clear("another");
  expect(existsSync(path)).toBe(true);
  third.clear(ID);
  expect(existsSync(path)).toBe(false);
  expect(start().resume()).toBeNull();
});

// `prepare` runs after `begin`, so the third row moves the clock only once the flow has been kept.
it.each([
  ["a foreign id", () => {}, VERIFIER, RECEIPT],
  ["a malformed receipt", () => {}, ID, "short"],
  ["a receipt after the expiry", () => (now = FLOW.expiresAt), ID, RECEIPT],
])("does not accept %s", (_, prepare, id, receipt) => {
  const store = start();
  store.begin(FLOW);
  prepare();
  expect(store.accept(id, receipt)).toBe(false);
  expect(store.resume()).toBeNull();
});

it("forgets a returned sign-in that nobody took in time", () => {
  const store = start();
  store.begin(FLOW);
  store.accept(ID, RECEIPT);
  // A flow whose expiry equals the current time already counts as expired.
  now = FLOW.expiresAt;
  expect(store.resume()).toBeNull();
  expect(existsSync(path)).toBe(false);
});

// The limit is 15 minutes, or 900,000 ms, so 900,001 is just too far ahead. The check comes before
// the write, hence no file.
it("refuses a sign-in that it could not read again", () => {
  const store = start();
  for (const change of [
    { id: "short" },
    { expiresAt: NOW },
    { expiresAt: NOW + 900_001 },
    { expiresAt: NOW + 0.5 },
  ]) {
    expect(() => store.begin({ ...FLOW, ...change })).toThrow("Invalid pending sign-in");
  }
  expect(existsSync(path)).toBe(false);
});

it("a failing seal leaves the former sign-in in place", () => {
  let locked = false;
  const sealUnlessLocked = (text: string) => {
    if (locked) throw new Error("OS secure storage is unavailable.");
    return seal(text);
  };
  const store = new SocialFlowStore(path, sealUnlessLocked, open, () => now);
  store.begin(FLOW);
  locked = true;
  // The other id is well formed, so the error comes from sealing and not from the check.
  expect(() => store.begin({ ...FLOW, id: VERIFIER })).toThrow("OS secure storage is unavailable.");
  // The seal fails here too, and memory changes only after the write. The receipt is therefore not
  // recorded, and the same call succeeds once unlocked.
  expect(store.accept(ID, RECEIPT)).toBe(false);
  locked = false;
  expect(store.accept(ID, RECEIPT)).toBe(true);
});

const sealed = (changes: object) => seal(JSON.stringify({ ...FLOW, ...changes }));
// Padding to 8193 characters passes the limit by one. Base64 decoding skips the added spaces, so
// only the length check can refuse that row.
it.each([
  ["damaged", "{"],
  ["too long", sealed({}).padEnd(8193, " ")],
  ["expired", sealed({ expiresAt: NOW })],
  ["made for too far ahead", sealed({ expiresAt: NOW + 900_001 })],
  ["without a proper verifier", sealed({ verifier: "short" })],
  ["with a malformed receipt", sealed({ receipt: "short" })],
])("deletes a file that is %s", (_, text) => {
  writeFileSync(path, text);
  // The file is first read inside `accept`; the failed read clears the temporary neighbour as
  // well.
  writeFileSync(`${path}.tmp`, text);
  expect(start().accept(ID, RECEIPT)).toBe(false);
  expect(existsSync(path) || existsSync(`${path}.tmp`)).toBe(false);
});
