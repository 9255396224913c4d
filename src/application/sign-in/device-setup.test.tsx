/*
 * Runs the setup screens in a rendered page against the test service behind servePage, from a new
 * identity to the three ways in which an existing account gets its keys: mailed code, recovery key
 * and phone. Most tests make a person on the service, sign in for a setup grant, render the screen
 * and act on it by its visible labels. Success is read from the shared onEnrolled mock, whose
 * calls are cleared before each test. A desktop bridge is in place from the start, so
 * DeviceSetupScreen begins with buttons for the ways instead of an open tab.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { VantroDesktop } from "../../../desktop/shared/bridge";
import { mailedCode, newPerson, type Person, type SignedUp, signUp } from "../../../service/testing/people";
import { approveFromPhone } from "../../../service/testing/phone";
import { pairingFingerprint } from "../../crypto/pairing";
import { encodeRecoveryKey } from "../../crypto/recovery-key";
import type { DeviceRecord } from "../account/device-record";
import { addDeviceWithSeed } from "../account/enrolment";
import { SetupGrantSession } from "../account/setup-session";
import { servePage } from "../account/testing/served-page";
import { AccountApi } from "../api/account-api";
import { CreateIdentityScreen, DeviceSetupScreen, RecoveryKeyReveal } from "./device-setup";

const MINUTE = 60_000;

const page = servePage();
const onEnrolled = vi.fn(async (_device: DeviceRecord) => {});
const onSignOut = vi.fn();

/**
 * Logs in over the API instead of through the forms. The result has the props that both
 * CreateIdentityScreen and DeviceSetupScreen need, so tests can spread it into either.
 */
async function signIn({ email, password }: SignedUp) {
  const grant = await AccountApi.anonymous("").login(email, password, "Laptop");
  return { creds: new SetupGrantSession("", grant), account: grant.account, deviceName: "Laptop", onSignOut };
}

/** The screen as somebody sees it who has signed in with the password, or without one. */
async function setUp(person: SignedUp, withPassword = true) {
  const setup = { ...(await signIn(person)), onEnrolled };
  // The grant comes from a password login in both cases. Leaving the password out only makes the
  // screen behave as after a sign-in without one.
  const password = withPassword ? person.password : undefined;
  return { ...setup, ...render(<DeviceSetupScreen {...setup} password={password} />) };
}

const button = (name: string) => screen.findByRole<HTMLButtonElement>("button", { name });
/**
 * A button inside a disabled fieldset can't be pressed, though its own disabled property stays
 * false, so the nearest fieldset is asked as well.
 */
const isOff = async (name: string) => {
  const found = await button(name);
  return found.disabled || found.closest("fieldset")?.disabled === true;
};
const press = async (name: string) => userEvent.click(await button(name));
const alertText = async () => (await screen.findByRole("alert")).textContent;

// Clearing forgets the calls but keeps the implementations of the shared mocks. An empty bridge
// object is enough, because the screens here only look at whether one exists.
beforeEach(() => {
  vi.clearAllMocks();
  sessionStorage.clear();
  window.vantroDesktop = {} as VantroDesktop;
});
// The real timers come back here even when a test that faked them has failed halfway.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  delete window.vantroDesktop;
});

test("a new account gets its keys, and its recovery key is kept before the page can be left in peace", async () => {
  const onCreated = vi.fn(async (_device: DeviceRecord, _code: string) => {});
  render(
    <CreateIdentityScreen {...(await signIn(await signUp(page.service, "Nora")))} onCreated={onCreated} />,
  );
  await press("Set up encryption");
  // Looked at while the identity is still being made: the links' fieldset is off as long as the
  // action is busy.
  expect(await isOff("Use a different account")).toBe(true);
  await waitFor(() => expect(onCreated).toHaveBeenCalledOnce());
  cleanup();

  // RecoveryKeyReveal holds the page back only where there is no desktop bridge, so it has to go
  // before the render.
  delete window.vantroDesktop;
  // dispatchEvent returns false when a listener called preventDefault, so false means that the
  // browser would ask before leaving.
  const mayLeave = () => window.dispatchEvent(new Event("beforeunload", { cancelable: true }));
  const code = onCreated.mock.calls[0]?.[1] ?? "";
  const onDone = vi.fn();
  render(<RecoveryKeyReveal code={code} onDone={onDone} />);
  const groups = [...screen.getByLabelText("Recovery key").children].map(({ textContent }) => textContent);
  expect(groups.join("-")).toBe(code);
  // Until the box is ticked the button is off (true) and the page is held back (false).
  expect([await isOff("Open Vantro"), mayLeave()]).toEqual([true, false]);
  await userEvent.click(screen.getByRole("checkbox"));
  expect(mayLeave()).toBe(true);
  await press("Open Vantro");
  expect(onDone).toHaveBeenCalledOnce();
});

test("the recovery key can be copied and saved as a file", async () => {
  // The faked clock also moves along with real time, so that the waiting finders still finish, and
  // the test can jump ahead by itself.
  vi.useFakeTimers({ shouldAdvanceTime: true });
  const user = userEvent.setup({ advanceTimers: vi.advanceTimersByTime });
  const files: Blob[] = [];
  // Keeps the blob so that its text can be read later, and hands out a fixed address to compare
  // with.
  vi.spyOn(URL, "createObjectURL").mockImplementation((file) => {
    files.push(file as Blob);
    return "blob:key";
  });
  const release = vi.spyOn(URL, "revokeObjectURL").mockImplementation(() => {});
  const saved: string[] = [];
  // A plain function, since the link that was clicked arrives as this. Nothing is really
  // downloaded.
  vi.spyOn(HTMLAnchorElement.prototype, "click").mockImplementation(function (this: HTMLAnchorElement) {
    saved.push(`${this.download} ${this.href}`);
  });
  render(<RecoveryKeyReveal code="ABCD-EF2" onDone={() => {}} />);
  await user.click(await button("Copy"));
  // userEvent.setup puts its own clipboard in place, which is what the button writes to and the
  // test reads from.
  expect(await navigator.clipboard.readText()).toBe("ABCD-EF2");
  await button("Copied");
  // As long as the reveal screen lets the button confirm, after which it must offer to copy again.
  act(() => vi.advanceTimersByTime(1500));
  await button("Copy");

  await user.click(await button("Save as a file"));
  expect(saved).toEqual(["vantro-recovery-key.txt blob:key"]);
  expect(await files[0]?.text()).toBe(
    "Vantro recovery key\n\nABCD-EF2\n\nKeep this somewhere safe. Anyone with it can read your messages.\n",
  );
  // The address is released by a timer of one second after the click, not by the click itself.
  vi.advanceTimersByTime(1000);
  expect(release).toHaveBeenCalledWith("blob:key");
  vi.restoreAllMocks();
});

// One field is used three times: with a key cut short, with a complete key of somebody else, and
// with the right key in another notation. The first two must give different messages.
test("the recovery key sets this browser up, however it is typed; a wrong one is told apart", async () => {
  const person = await newPerson(page.service, "Rolf");
  const stranger = await newPerson(page.service, "Rita");
  await setUp(person);
  await press("Use my recovery key");
  const field = await screen.findByLabelText("Recovery key");
  expect(await isOff("Set up this browser")).toBe(true);
  const enter = async (key: string) => {
    fireEvent.change(field, { target: { value: key } });
    await press("Set up this browser");
  };
  const key = await encodeRecoveryKey(new Uint8Array(person.seed));
  await enter(key.slice(0, -5));
  expect(await alertText()).toBe("That recovery key isn't complete or has a typo. Check it and try again.");
  await enter(await encodeRecoveryKey(new Uint8Array(stranger.seed)));
  // The message of the first attempt may still be there, so this waits for the text to change and
  // not just for an alert.
  await waitFor(async () =>
    expect(await alertText()).toBe("That recovery key belongs to a different Vantro account."),
  );
  // Small letters, and spaces in place of the dashes, must still be read as the same key.
  await enter(key.toLowerCase().replaceAll("-", " "));
  await waitFor(() => expect(onEnrolled).toHaveBeenCalledOnce());
  expect(onEnrolled.mock.calls[0]?.[0].identityKey).toBe(person.identityKey);
});

/**
 * Adding a second device with the password is what leaves a key backup at the service. A person
 * straight from newPerson has none, and the screen then goes directly to the other ways.
 */
async function withKeyBackup(name: string): Promise<Person> {
  const person = await newPerson(page.service, name);
  const { creds, account } = await signIn(person);
  const seed = new Uint8Array(person.seed);
  await addDeviceWithSeed(creds.accounts, account, seed, "Second", undefined, person.password);
  return person;
}

test("the key backup opens with the mailed code; coming back soon sends no second one", async () => {
  const person = await withKeyBackup("Mara");
  await setUp(person, false);
  await screen.findByText(`Enter the 6-digit code we sent to ${person.email}.`);
  // Read before the screen is left, so that the last part proves that this first code still works
  // after coming back.
  const code = mailedCode(page.service, person.email);
  await press("Account recovery");
  await press("Back to the email code");
  await screen.findByText(`Enter the 6-digit code we sent to ${person.email}.`);
  // Going to the other ways and back mounts the unlock form anew, yet there may be just one mail
  // with a code.
  expect(page.service.mails.filter((mail) => mail.code && mail.subject.includes("new device"))).toHaveLength(
    1,
  );

  // Typed with a gap in the middle, as in "123 456", which the field has to accept.
  await userEvent.type(screen.getByLabelText("Verification code"), `${code.slice(0, 3)} ${code.slice(3)}`);
  // The code alone isn't enough here: without a password from the sign-in, the form asks for it.
  expect(await isOff("Unlock")).toBe(true);
  const password = screen.getByLabelText("Password");
  await userEvent.type(password, "mistyped{Enter}");
  expect(await alertText()).toMatch(/^That password doesn't open your key backup/);
  await userEvent.clear(password);
  // Only the password is typed again. The code from before the mistake is still in its field and
  // still counts.
  await userEvent.type(password, `${person.password}{Enter}`);
  await waitFor(() => expect(onEnrolled).toHaveBeenCalledOnce());
});

test("a device that is ready after the person turned to another account isn't opened", async () => {
  const person = await withKeyBackup("Gone");
  const { unmount } = await setUp(person);
  const field = await screen.findByLabelText("Verification code");
  await screen.findByText(/code we sent/);
  const path = "/v2/account/devices";
  // The slow answer leaves time to take the screen away while the enrolment is under way.
  page.service.trouble({ kind: "delay", path, ms: 50 });
  const answered = vi.spyOn(AccountApi.prototype, "enroll");
  await userEvent.type(field, `${mailedCode(page.service, person.email)}{Enter}`);
  // Unmounting any earlier would stop before the request, and the test would pass without reaching
  // the late answer.
  await waitFor(() => expect(answered).toHaveBeenCalled());
  unmount();
  await answered.mock.results[0]?.value;
  // Gives the code after the answer a moment to run, so that a wrong call of onEnrolled would
  // show.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(onEnrolled).not.toHaveBeenCalled();
  answered.mockRestore();
});

test("an account that needs no code is set up at once with the password of the sign-in", async () => {
  const person = await withKeyBackup("Test");
  const blob = AccountApi.prototype.keyUnlock;
  // The real start makes the service mail a code, which the replaced keyUnlock needs later. The
  // screen itself only gets the mocked answer that nothing was delivered.
  await (await signIn(person)).creds.accounts.startKeyUnlock();
  const code = mailedCode(page.service, person.email);
  vi.spyOn(AccountApi.prototype, "startKeyUnlock").mockResolvedValue({
    email: person.email,
    expiresAt: Date.now() + MINUTE,
    delivery: "none",
  });
  const unlock = vi.spyOn(AccountApi.prototype, "keyUnlock").mockImplementation(function (this: AccountApi) {
    return blob.call(this, code);
  });
  await setUp(person);
  await waitFor(() => expect(onEnrolled).toHaveBeenCalledOnce());
  // The screen must send null for the code. The mailed one is put in only behind the spy.
  expect(unlock).toHaveBeenCalledWith(null);
  vi.restoreAllMocks();
});

test("the other ways are open when the backup can't be checked", async () => {
  const person = await withKeyBackup("Otto");
  // The first check fails with a server error. After "Try again" the backup is found, and the form
  // for the code appears.
  page.service.trouble({ kind: "refuse", path: "/v2/account/key-backup", status: 500, code: "internal" });
  await setUp(person);
  expect(await alertText()).toContain("Couldn't check whether your keys are backed up.");
  await button("Approve from my phone");
  await press("Try again");
  await screen.findByLabelText("Verification code");
});

/**
 * The code is shown with a space in it, which is taken out for the phone and for comparing.
 */
const linkCode = async () =>
  ((await screen.findByLabelText(/^Link code/)).textContent ?? "").replace(" ", "");
const deviceKey = () => screen.getByRole("figure").textContent;

/** Shows a phone link whose polls come when the test says so. */
async function linkByPhone(phone: Person) {
  // Only the timeouts are faked, so Date stays real. They also run along with real time, which
  // keeps the finders working.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"], shouldAdvanceTime: true });
  const shown = await setUp(phone);
  fireEvent.click(await button("Approve from my phone"));
  return shown;
}
/**
 * Two seconds are enough for the screen's next poll to come due.
 */
const poll = () => act(() => vi.advanceTimersByTime(2000));

test("a phone approves this browser, after a code that ran out and a moment without network", async () => {
  const phone = await newPerson(page.service, "Fenja");
  await linkByPhone(phone);
  const first = [await linkCode(), deviceKey()];
  // Moves the service past the life of the code, so that the next poll finds it expired.
  page.service.pass(30 * MINUTE);
  poll();
  expect(await alertText()).toContain("That code expired.");
  fireEvent.click(await button("New code"));
  const code = await linkCode();
  expect(first).not.toContain(code);
  // A new code comes with new device keys, so neither the old code nor the old fingerprint may
  // show again.
  expect(first).not.toContain(deviceKey());

  // Only the next request fails; later ones go through. The screen must keep its code and go on
  // polling.
  const requests = vi.spyOn(globalThis, "fetch").mockRejectedValueOnce(new TypeError("offline"));
  poll();
  await waitFor(() => expect(requests).toHaveBeenCalledOnce());
  requests.mockRestore();
  expect(await linkCode()).toBe(code);
  const fingerprint = deviceKey();
  // The phone's first token has run out by now.
  const { accessToken: token } = await AccountApi.anonymous("").refresh(phone.refreshToken);
  await approveFromPhone(page.service.origin, { ...phone, token }, code);
  poll();
  await waitFor(() => expect(onEnrolled).toHaveBeenCalledOnce());
  const keys = onEnrolled.mock.calls[0]?.[0].keys;
  // The fingerprint that was on the screen must belong to the signing key that is really enrolled,
  // as it is what a person can compare.
  expect(await pairingFingerprint(keys?.signingPublic ?? "")).toBe(fingerprint);
});

test("an approval that comes too late adds nothing, and its seed is overwritten", async () => {
  const phone = await newPerson(page.service, "Tardy");
  const { unmount } = await linkByPhone(phone);
  await approveFromPhone(page.service.origin, phone, await linkCode());
  // Without a replacement the spy lets the real decryption run and records its result, the opened
  // seed.
  const opened = vi.spyOn(crypto.subtle, "decrypt");
  const ask = fetch;
  // Takes the screen away after the answer to the poll has come in but before the screen's code
  // receives it.
  const requests = vi.spyOn(globalThis, "fetch").mockImplementation(async (...request) => {
    const answer = await ask(...request);
    unmount();
    return answer;
  });
  poll();
  const seed = await vi.waitFor(() => {
    const result = opened.mock.settledResults[0];
    if (result?.type !== "fulfilled") throw new Error("The approval hasn't been opened yet");
    // A Uint8Array over the decrypted buffer is a view, not a copy, so it shows when the code
    // under test overwrites that memory.
    return new Uint8Array(result.value);
  });
  await vi.waitFor(() => expect(seed).toEqual(new Uint8Array(32)));
  // The poll is the only request: no enrolment may follow it.
  expect(requests).toHaveBeenCalledOnce();
  expect(onEnrolled).not.toHaveBeenCalled();
  vi.restoreAllMocks();
});
