import { act, cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { pairingFingerprint } from "../../../../contract/crypto/pairing";
import { encodeRecoveryKey } from "../../../../contract/crypto/recovery-key";
import { DAY_MS } from "../../../../contract/time/durations";
import type { VantroDesktop } from "../../../../desktop/shared/bridge";
import { mailedCode, newPerson, type Person, type SignedUp } from "../../../../service/testing/people";
import { approveFromPhone } from "../../../../service/testing/phone";
import type { DeviceRecord } from "../../account/keys/device-record";
import { addDeviceWithSeed } from "../../account/keys/enrolment";
import { tellStored } from "../../account/keys/first-key-backup";
import { SetupGrantSession } from "../../account/setup-session";
import { holdAnswers } from "../../account/testing/held-answer";
import { servePage } from "../../account/testing/served-page";
import { keyBackupStatus, startKeyUnlock } from "../../api/account-key-backup-api";
import { login, refresh } from "../../api/account-sign-in-api";
import { ApiClient } from "../../api/api";
import { DeviceSetupScreen } from "./device-setup-screen";

const MINUTE = 60_000;

const page = servePage();
const onEnrolled = vi.fn(async (_device: DeviceRecord) => {});
const onSignOut = vi.fn();
const onBeginAfresh = vi.fn();

async function signIn({ email, password }: SignedUp) {
  const grant = await login({ api: new ApiClient("") }, email, password, "Laptop");
  const creds = new SetupGrantSession("", grant);
  return { creds, account: grant.account, deviceName: "Laptop", onSignOut, onBeginAfresh };
}

/** The screen as somebody sees it who has signed in with the password, or without one. */
async function setUp(person: SignedUp, withPassword = true) {
  const setup = { ...(await signIn(person)), onEnrolled };
  const password = withPassword ? person.password : undefined;
  return { ...setup, ...render(<DeviceSetupScreen {...setup} password={password} />) };
}

const button = (name: string) => screen.findByRole<HTMLButtonElement>("button", { name });
const isOff = async (name: string) => {
  const found = await button(name);
  return found.disabled || found.closest("fieldset")?.disabled === true;
};
const press = async (name: string) => userEvent.click(await button(name));
const alertText = async () => (await screen.findByRole("alert")).textContent;

beforeEach(() => {
  vi.clearAllMocks();
  sessionStorage.clear();
  window.vantroDesktop = {} as VantroDesktop;
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  delete window.vantroDesktop;
});

test("the recovery key sets this browser up, however it is typed; a wrong one is told apart", async () => {
  const person = await newPerson(page.service, "Rolf");
  const stranger = await newPerson(page.service, "Rita");
  await setUp(person);
  await press("Use my recovery key");
  const field = await screen.findByLabelText("Recovery key");
  expect(await isOff("Set up this computer")).toBe(true);
  const enter = async (key: string) => {
    fireEvent.change(field, { target: { value: key } });
    await press("Set up this computer");
  };
  const key = await encodeRecoveryKey(new Uint8Array(person.seed));
  await enter(key.slice(0, -5));
  expect(await alertText()).toBe("That recovery key isn't complete or has a typo. Check it and try again.");
  await enter(await encodeRecoveryKey(new Uint8Array(stranger.seed)));
  await waitFor(async () =>
    expect(await alertText()).toBe("That recovery key belongs to a different Vantro account."),
  );
  await enter(key.toLowerCase().replaceAll("-", " "));
  await waitFor(() => expect(onEnrolled).toHaveBeenCalledOnce());
  expect(onEnrolled.mock.calls[0]?.[0].identityKey).toBe(person.identityKey);
});

async function withKeyBackup(name: string): Promise<Person> {
  const person = await newPerson(page.service, name);
  const { creds, account } = await signIn(person);
  const seed = new Uint8Array(person.seed);
  const added = await addDeviceWithSeed(creds, account, seed, "Second", undefined, person.password);
  tellStored(creds, added.device);
  await vi.waitUntil(async () => (await keyBackupStatus(creds)).exists);
  return person;
}

test("the key backup opens with the mailed code; coming back soon sends no second one", async () => {
  const person = await withKeyBackup("Mara");
  await setUp(person, false);
  await screen.findByText(`Enter the 6-digit code we sent to ${person.email}.`);
  const code = mailedCode(page.service, person.email);
  await press("Account recovery");
  await press("Back to the email code");
  await screen.findByText(`Enter the 6-digit code we sent to ${person.email}.`);
  expect(page.service.mails.filter((mail) => mail.code && mail.subject.includes("new device"))).toHaveLength(
    1,
  );

  await userEvent.type(screen.getByLabelText("Verification code"), `${code.slice(0, 3)} ${code.slice(3)}`);
  expect(await isOff("Unlock")).toBe(true);
  const password = screen.getByLabelText("Password");
  await userEvent.type(password, "mistyped{Enter}");
  expect(await alertText()).toMatch(/^That password doesn't open your key backup/);
  await userEvent.clear(password);
  await userEvent.type(password, `${person.password}{Enter}`);
  await waitFor(() => expect(onEnrolled).toHaveBeenCalledOnce());
});

test("a code whose answer got lost is used up, and the way to a new one is in sight", async () => {
  const person = await withKeyBackup("Lars");
  await setUp(person);
  await screen.findByText(/code we sent/);
  const enterCode = async () => {
    const field = screen.getByLabelText<HTMLInputElement>("Verification code");
    await userEvent.clear(field);
    await userEvent.type(field, `${mailedCode(page.service, person.email)}{Enter}`);
  };
  page.service.trouble({ kind: "cut", path: "/v2/account/key-backup/unlock" });
  await enterCode();
  await alertText();
  await enterCode();
  await press("Send a new code");
  await waitFor(async () => expect(await isOff("Send a new code")).toBe(false));
  await enterCode();
  await waitFor(() => expect(onEnrolled).toHaveBeenCalledOnce());
});

test("a device that is ready after the person turned to another account isn't opened", async () => {
  const person = await withKeyBackup("Gone");
  const { unmount } = await setUp(person);
  const field = await screen.findByLabelText("Verification code");
  await screen.findByText(/code we sent/);
  const enrolment = holdAnswers("/v2/account/devices");
  await userEvent.type(field, `${mailedCode(page.service, person.email)}{Enter}`);
  await enrolment.isHeld();
  unmount();
  enrolment.release();
  // Longer than what is left of the enrolment, which asks the service for nothing more.
  await signIn(person);
  expect(onEnrolled).not.toHaveBeenCalled();
});

test("an account that needs no code is set up at once with the password of the sign-in", async () => {
  const person = await withKeyBackup("Test");
  const setup = await signIn(person);
  await startKeyUnlock(setup.creds);
  const code = mailedCode(page.service, person.email);
  const ask = setup.creds.api.json.bind(setup.creds.api);
  const sent: unknown[] = [];
  vi.spyOn(setup.creds.api, "json").mockImplementation(async (method, path, schema, options) => {
    if (path.endsWith("/unlock/start")) return { email: person.email, expiresAt: 0, delivery: "none" };
    if (!path.endsWith("/unlock")) return ask(method, path, schema, options);
    sent.push(options?.body);
    return ask(method, path, schema, { body: { code } });
  });
  render(<DeviceSetupScreen {...setup} onEnrolled={onEnrolled} password={person.password} />);
  await waitFor(() => expect(onEnrolled).toHaveBeenCalledOnce());
  expect(sent).toEqual([{}]);
});

test("the other ways are open when the backup can't be checked", async () => {
  const person = await withKeyBackup("Otto");
  page.service.trouble({ kind: "refuse", path: "/v2/account/key-backup", status: 500, code: "internal" });
  await setUp(person);
  expect(await alertText()).toContain("Couldn't check whether your keys are backed up.");
  await button("Approve from my phone");
  await press("Try again");
  await screen.findByLabelText("Verification code");
});

const linkCode = async () =>
  ((await screen.findByLabelText(/^Link code/)).textContent ?? "").replace(" ", "");
const deviceKey = () => screen.getByRole("figure").textContent;

/** Shows a phone link whose polls come when the test says so. */
async function linkByPhone(phone: Person) {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"], shouldAdvanceTime: true });
  const shown = await setUp(phone);
  fireEvent.click(await button("Approve from my phone"));
  return shown;
}
const poll = () => act(() => vi.advanceTimersByTime(2000));

test("a phone approves this browser, after a code that ran out and a moment without network", async () => {
  const phone = await newPerson(page.service, "Fenja");
  await linkByPhone(phone);
  const first = [await linkCode(), deviceKey()];
  await page.service.pass(30 * MINUTE);
  poll();
  expect(await alertText()).toContain("That code expired.");
  fireEvent.click(await button("New code"));
  const code = await linkCode();
  expect(first).not.toContain(code);
  expect(first).not.toContain(deviceKey());

  const requests = vi.spyOn(globalThis, "fetch").mockRejectedValueOnce(new TypeError("offline"));
  poll();
  await waitFor(() => expect(requests).toHaveBeenCalledOnce());
  requests.mockRestore();
  expect(await linkCode()).toBe(code);
  const fingerprint = deviceKey();
  // The phone's first token has run out by now.
  const { accessToken: token } = await refresh({ api: new ApiClient("") }, phone.refreshToken);
  await approveFromPhone(page.service.origin, { ...phone, token }, code);
  poll();
  await waitFor(() => expect(onEnrolled).toHaveBeenCalledOnce());
  const keys = onEnrolled.mock.calls[0]?.[0].keys;
  expect(await pairingFingerprint(keys?.signingPublic ?? "")).toBe(fingerprint);
});

test("an approval that comes too late adds nothing, and its seed is overwritten", async () => {
  const phone = await newPerson(page.service, "Tardy");
  const { unmount } = await linkByPhone(phone);
  await approveFromPhone(page.service.origin, phone, await linkCode());
  const opened = vi.spyOn(crypto.subtle, "decrypt");
  const ask = fetch;
  const requests = vi.spyOn(globalThis, "fetch").mockImplementation(async (...request) => {
    const answer = await ask(...request);
    unmount();
    return answer;
  });
  poll();
  const seed = await vi.waitFor(() => {
    const result = opened.mock.settledResults[0];
    if (result?.type !== "fulfilled") throw new Error("The approval hasn't been opened yet");
    return new Uint8Array(result.value);
  });
  await vi.waitFor(() => expect(seed).toEqual(new Uint8Array(32)));
  expect(requests).toHaveBeenCalledOnce();
  expect(onEnrolled).not.toHaveBeenCalled();
  vi.restoreAllMocks();
});

test("who has no way to the keys begins afresh, a day later where another device is in use", async () => {
  const person = await newPerson(page.service, "Bea");
  const { unmount } = await setUp(person);
  const begin = async () => {
    await press("Email me a code");
    const field = await screen.findByLabelText("Verification code");
    await userEvent.type(field, mailedCode(page.service, person.email));
    await press("Begin afresh");
  };
  await press("I have neither");
  screen.getByText(/^Closed for good: your reminders/);
  await begin();
  expect(await alertText()).toMatch(/still in use on Browser, so you can begin afresh from/);
  expect(onBeginAfresh).not.toHaveBeenCalled();

  unmount();
  await page.service.pass(DAY_MS);
  await setUp(person);
  await press("I have neither");
  await begin();
  await waitFor(() => expect(onBeginAfresh).toHaveBeenCalledOnce());
});
