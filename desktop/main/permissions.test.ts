/*
 * Takes a `PermissionStore` through questions that are granted, refused, shared, overtaken by a
 * reset or lost to an error. Each test has a path in a temporary folder, and a second store on
 * that path plays the next start of the app. What counts is the promise's result together with the
 * answers in memory and in the file.
 */
import { mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, it, vi } from "vitest";
import { temporaryFolder } from "../testing/files";
import { mediaCapabilities, PermissionStore } from "./permissions";

let path: string;
beforeEach(() => {
  path = join(temporaryFolder(), "device-permissions.json");
});

const stored = () => JSON.parse(readFileSync(path, "utf8"));
const yes = async () => true;
const no = async () => false;

/** A question that stays open until the test answers it. */
function openQuestion() {
  // Does nothing until `ask` runs and puts the promise's `resolve` here. The returned function
  // reads the variable only when called, so it reaches that `resolve`.
  let answer = (_: boolean) => {};
  const ask = vi.fn(() => new Promise<boolean>((resolve) => (answer = resolve)));
  return { ask, answer: (allowed: boolean) => answer(allowed) };
}

it("asks once, and remembers the answer in a file for the owner only", async () => {
  const store = new PermissionStore(path);
  expect(await store.request(["camera"], yes)).toBe(true);
  expect(await store.request(["microphone"], no)).toBe(false);
  expect(stored()).toEqual({ camera: true, microphone: false });
  // The mask strips the file type from the mode and leaves the permission bits.
  expect(statSync(path).mode & 0o777).toBe(0o600);

  const ask = vi.fn(yes);
  const next = new PermissionStore(path);
  expect(await next.request(["camera"], ask)).toBe(true);
  // One remembered refusal settles the whole request, although the camera is granted.
  expect(await next.request(["camera", "microphone"], ask)).toBe(false);
  expect(ask).not.toHaveBeenCalled();
});

it("a refusal touches only what was still open", async () => {
  const store = new PermissionStore(path);
  await store.request(["microphone"], yes);
  // Only the camera is missing here, so the "no" is written for it alone and the microphone's
  // grant survives.
  expect(await store.request(["microphone", "camera"], no)).toBe(false);
  expect(store.value).toEqual({ microphone: true, camera: false });
});

it("requests for the same devices share one question", async () => {
  const store = new PermissionStore(path);
  const question = openQuestion();
  const first = store.request(["microphone", "camera"], question.ask);
  // Sorted and without duplicates, both lists give the key `camera,microphone`, so the second
  // request finds the first one's promise.
  const second = store.request(["camera", "microphone", "camera"], question.ask);
  // The store asks in a later turn of the event loop, so the call can't be expected at once.
  await vi.waitFor(() => expect(question.ask).toHaveBeenCalledOnce());
  question.answer(true);
  expect(await Promise.all([first, second])).toEqual([true, true]);
});

it("a reset during a question makes the answer count for nothing, and the next request asks anew", async () => {
  const store = new PermissionStore(path);
  const old = openQuestion();
  const outdated = store.request(["camera"], old.ask);
  await vi.waitFor(() => expect(old.ask).toHaveBeenCalled());
  // The reset also clears the open questions; otherwise the next request would join the outdated
  // one.
  store.reset();
  const recent = openQuestion();
  const current = store.request(["camera"], recent.ask);
  await vi.waitFor(() => expect(recent.ask).toHaveBeenCalled());

  // The old question began in an earlier generation, so its "yes" returns false and is not
  // written.
  old.answer(true);
  expect(await outdated).toBe(false);
  expect(stored()).toEqual({});
  const third = vi.fn(yes);
  // The old question has ended by now, but it may remove only its own entry: this request must
  // still find the recent one and share its answer.
  const shared = store.request(["camera"], third);
  recent.answer(true);
  expect(await Promise.all([current, shared])).toEqual([true, true]);
  expect(third).not.toHaveBeenCalled();
  expect(stored()).toEqual({ camera: true });
});

it("an answer that can't be saved is a refusal that nobody remembers", async () => {
  const store = new PermissionStore(path);
  await store.request(["microphone"], yes);
  rmSync(path);
  // A folder with content stands where the file belongs, so replacing the file fails.
  mkdirSync(join(path, "in-the-way"), { recursive: true });
  expect(await store.request(["camera"], yes)).toBe(false);
  expect(store.value).toEqual({ microphone: true });
  // A reset empties the memory before it writes, so the answers are gone even when the write
  // throws.
  expect(() => store.reset()).toThrow();
  expect(store.value).toEqual({});
});

it("a failing question refuses, and the next request asks again", async () => {
  const store = new PermissionStore(path);
  // A failed question stores no answer, which leaves the camera open rather than refused.
  expect(await store.request(["camera"], () => Promise.reject(new Error("no window")))).toBe(false);
  expect(await store.request(["camera"], yes)).toBe(true);
});

it("refuses without a question when no device is asked for", async () => {
  // `yes` would grant it, so false shows that it wasn't asked. Without a check of its own, an
  // empty list would have nothing missing and pass.
  expect(await new PermissionStore(path).request([], yes)).toBe(false);
});

// Entries are judged one by one: a wrong type or an unknown name is dropped and the camera's
// answer stays. Text that can't be parsed, or null, leaves no answers.
it.each([
  ['{"camera":true,"microphone":"yes","geolocation":true}', { camera: true }],
  ["[true]", {}],
  ["null", {}],
  ['{"camera":', {}],
])("reads the file %s as %j", (text, answers) => {
  writeFileSync(path, text);
  expect(new PermissionStore(path).value).toEqual(answers);
});

// Repeated types collapse in order of first appearance, and one foreign type voids the list, even
// next to "audio".
it.each([
  [
    ["video", "audio", "video"],
    ["camera", "microphone"],
  ],
  [["audio", "screen"], []],
  [undefined, []],
])("media types %j need %j", (types, capabilities) => {
  expect(mediaCapabilities(types)).toEqual(capabilities);
});
