/*
 * Drives the sign-in flow by its labels, buttons and headings against a service that answers
 * requests, and checks what the person reads and what reaches onSave and onReady. Accounts are
 * made either on screen or directly at the service, and the codes to type are taken from the mail
 * it sent. Failures are arranged with page.service.trouble, or with a mock that refuses once,
 * before the step that is to meet them. The tests share one page, one user and the two mocks, so
 * calls, session storage and the rendered flow are cleared between them.
 */
import { cleanup, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { SessionGrant } from "../../../contract/accounts/account-records";
import { encodeRecoveryKey } from "../../../contract/crypto/recovery-key";
import { totpCode } from "../../../service/accounts/two-step";
import { request } from "../../../service/testing/client";
import {
  expectOk,
  mailedCode,
  newPerson,
  type Person,
  signIn as signInDirectly,
  signUp,
} from "../../../service/testing/people";
import type { DeviceRecord } from "../account/keys/device-record";
import { holdAnswers } from "../account/testing/held-answer";
import { servePage } from "../account/testing/served-page";
import { ReadableError } from "../readable-error";
import type { SavedAccount } from "../storage/account-directory";
import { SignInFlow } from "./sign-in-flow";

const page = servePage();
const user = userEvent.setup({ delay: null });
/**
 * Both succeed unless a test queues a refusal, which is used up by one call.
 */
const onSave = vi.fn(async (_device: DeviceRecord, _grant: SessionGrant, _recoveryCode: string) => {});
const onReady = vi.fn(async (_device: DeviceRecord, _grant: SessionGrant) => {});

function show(savedAccounts: SavedAccount[] = [], onUseSavedAccount?: (database: string) => Promise<void>) {
  render(
    <SignInFlow
      savedAccounts={savedAccounts}
      onUseSavedAccount={onUseSavedAccount}
      onSave={onSave}
      onReady={onReady}
    />,
  );
}

/**
 * The find queries wait for the element and fail when there is none or more than one, so a press
 * also proves that its button is there exactly once.
 */
const button = (name: string) => screen.findByRole<HTMLButtonElement>("button", { name });
const press = async (name: string) => user.click(await button(name));
const field = (label: string) => screen.findByLabelText<HTMLInputElement>(label);
/**
 * Each step has its own heading, so waiting for one is how the tests wait for a step to arrive.
 */
const heading = (name: string) => screen.findByRole("heading", { level: 2, name });
const alertText = async () => (await screen.findByRole("alert")).textContent;

/**
 * Replaces what the field holds. A text ending in {Enter} also submits the form, since user-event
 * reads braces as a key press.
 */
async function fill(label: string, text: string) {
  const input = await field(label);
  await user.clear(input);
  await user.type(input, text);
}

/**
 * Submits with Enter and returns without waiting for the outcome; the caller waits for the alert
 * or heading it expects.
 */
async function signInWithEmail({ email, password }: { email: string; password: string }) {
  await press("Continue with email");
  await fill("Email", email);
  await fill("Password", `${password}{Enter}`);
}

beforeEach(() => {
  // Forgets the calls but keeps the implementations, so both mocks go on succeeding.
  vi.clearAllMocks();
  sessionStorage.clear();
});
afterEach(cleanup);

describe("a new account", () => {
  async function signUpHere(name: string) {
    const email = `${name.toLowerCase()}@example.test`;
    show();
    await press("Create an account");
    expect(await field("Your name")).toBe(document.activeElement);
    await fill("Your name", name);
    await fill("Email", ` ${email.toUpperCase()} `);
    await fill("Password", "long walks at night{Enter}");
    await heading("Check your email");
    return email;
  }

  test("is made, confirmed and set up, and opens with its device", async () => {
    const email = await signUpHere("Ada");
    const code = mailedCode(page.service, email);
    // Seven digits are refused with a hint about the form of the code, and the real code can still
    // be entered afterwards.
    await fill("Code", "1234567{Enter}");
    expect(await alertText()).toBe("Enter the 6-digit code from the email.");
    // A code typed in two groups, such as "123 456", has to be accepted as well.
    await fill("Code", `${code.slice(0, 3)} ${code.slice(3)}{Enter}`);
    await press("Set up encryption");
    await heading("Save your recovery key");
    const [device, grant, recoveryCode] = onSave.mock.lastCall ?? [];
    // onSave gets the key with its hyphens, while the text content on screen has none.
    expect(screen.getByLabelText("Recovery key").textContent).toBe(recoveryCode?.replaceAll("-", ""));
    expect(device?.account).toEqual({ id: grant?.account.id, email });
    await user.click(screen.getByRole("checkbox"));
    await press("Open Vantro");
    // The flow adds what the service offers as a third argument. Other fields and features may
    // come along without failing the test.
    const server = expect.objectContaining({ features: expect.arrayContaining(["community-channels"]) });
    // Comparing the whole list of calls also proves that onReady was called once, with the very
    // device and grant that were saved.
    expect(onReady.mock.calls).toEqual([[device, grant, server]]);
  });

  test("keeps its recovery key in sight while this computer can't store the account", async () => {
    const refusal = "OS secure storage is unavailable. Enable your system credential store and try again.";
    const refuse = async () => {
      throw new ReadableError(refusal);
    };
    // The first refusal meets the save made before the key is shown, the second meets "Try again".
    // The third save, made on opening, succeeds.
    onSave.mockImplementationOnce(refuse).mockImplementationOnce(refuse);
    onReady.mockImplementationOnce(refuse);
    const email = await signUpHere("Bea");
    await fill("Code", `${mailedCode(page.service, email)}{Enter}`);
    await press("Set up encryption");

    // Kept for comparison at the end: the key on screen must stay the one made for this device,
    // whatever fails in between.
    const key = (await screen.findByLabelText("Recovery key")).textContent;
    expect(await alertText()).toContain(refusal);
    await press("Try again");
    await user.click(screen.getByRole("checkbox"));
    // Opening stores the account first, and fails once more by itself.
    await press("Open Vantro");
    expect(await alertText()).toBe(refusal);
    // Three saves are the first one, "Try again" and the one on opening; the single onReady is the
    // one that was refused.
    expect([onSave.mock.calls.length, onReady.mock.calls.length]).toEqual([3, 1]);
    expect(screen.getByLabelText("Recovery key").textContent).toBe(key);
    await press("Open Vantro");
    expect(screen.queryByRole("alert")).toBeNull();
    // The save count stays at 3, because a device that has been stored is not stored again when
    // only the opening is repeated.
    expect([onSave.mock.calls.length, onReady.mock.calls.length]).toEqual([3, 2]);
  });

  test("whose code was taken by a try that got no answer can go on", async () => {
    const email = await signUpHere("Clio");
    // The connection is cut on the confirmation itself, so the page can't know whether the code
    // was taken.
    page.service.trouble({ kind: "cut", path: "/v2/auth/email/verify" });
    await fill("Code", `${mailedCode(page.service, email)}{Enter}`);
    expect(await alertText()).toContain("Can't reach the Vantro server");
    // Nothing is typed again: the code is still in the field and is sent a second time.
    await press("Confirm");
    await heading("Set up your security keys");
  });

  test("whose code was right can go on when only the sign-in after it failed", async () => {
    const email = await signUpHere("Cleo");
    // The 90 seconds are one and a half minutes, which the message gives as 2 minutes.
    const busy = { status: 429, code: "rate_limited", retryAfter: 90 };
    // Refuses the sign-in that follows the confirmation, not the confirmation. The next "Confirm"
    // has to get past a code that is already used.
    page.service.trouble({ kind: "refuse", path: "/v2/auth/login", ...busy });
    await fill("Code", `${mailedCode(page.service, email)}{Enter}`);
    expect(await alertText()).toBe("Too many attempts. Try again in 2 minutes.");
    await press("Confirm");
    await heading("Set up your security keys");
  });
});

describe("whoever has mixed up signing in and signing up", () => {
  test("finds the way to a new account beside the refusal, and the typed address there", async () => {
    show();
    await signInWithEmail({ email: "Hal@example.test", password: "hal is new here" });
    // The button sits inside the alert, so its label follows the message in the text content
    // without a space.
    expect(await alertText()).toBe("That email and password don't match.Create an account");
    // The offer beside the refusal must not stand next to a second button of the same name.
    expect(screen.getAllByRole("button", { name: "Create an account" })).toHaveLength(1);
    await press("Create an account");
    expect((await field("Email")).value).toBe("hal@example.test");
    expect(await field("Your name")).toBe(document.activeElement);
    await press("Sign in instead");
    expect((await field("Email")).value).toBe("hal@example.test");
  });

  test("reads the same for an address with an account as for a new one, and gets on from there", async () => {
    // An account from signUp has no keys yet and ends at "Set up your security keys"; one from
    // newPerson has them and ends at "Set up this computer".
    const ina = await signUp(page.service, "Ina");
    const words: (string | undefined)[] = [];
    for (const email of [ina.email, "ibo@example.test"]) {
      show();
      await press("Create an account");
      await fill("Your name", "Ina");
      await fill("Email", email);
      await fill("Password", "another long walk{Enter}");
      await heading("Check your email");
      // The address is the one difference allowed between the two pages; any other would tell
      // whether it has an account.
      words.push(document.body.textContent?.replaceAll(email, "the address"));
      if (email === ina.email) {
        await press("Sign in instead");
        expect((await field("Email")).value).toBe(email);
        // Uses the password from before, not the one just typed at sign-up: signing up again must
        // leave the existing account as it was.
        await fill("Password", `${ina.password}{Enter}`);
        await heading("Set up your security keys");
      }
      // The next round renders a second flow, and the queries would find everything twice with the
      // first still there.
      cleanup();
    }
    expect(words[0]).toBe(words[1]);
  });
});

describe("signing in", () => {
  test("says what is wrong and keeps what was typed, also while looking for help", async () => {
    const dora = await signUp(page.service, "Dora");
    show();
    await signInWithEmail({ email: "dora@example", password: "wrong" });
    expect(await alertText()).toBe("Enter an email address like you@example.com.");
    expect(document.activeElement).toBe(await field("Email"));
    expect(document.querySelectorAll("[aria-invalid]")).toHaveLength(1);
    await fill("Email", `${dora.email}{Enter}`);
    const refusal = "That email and password don't match.Create an account";
    // The alert about the address may still be in sight, so a single look could read the old text;
    // this repeats until the new one is there.
    await waitFor(async () => expect(await alertText()).toBe(refusal));
    await press("Having trouble signing in?");
    await press("Back to sign in");
    expect([(await field("Email")).value, (await field("Password")).value]).toEqual([dora.email, "wrong"]);

    // Some password managers set the value without telling React, and then only say that there was input.
    const password = await field("Password");
    // React takes note of a value assigned this way and then sees no change in the input event, so
    // onChange stays silent. The sign-in gets through only if the password is taken from the field
    // itself.
    password.value = dora.password;
    password.dispatchEvent(new Event("input", { bubbles: true }));
    await press("Sign in");
    await heading("Set up your security keys");
  });

  test("asks for the second step of an account that has one", async () => {
    const eve = await newPerson(page.service, "Eve");
    const call = (path: string, body: object) =>
      expectOk(request(page.service.origin, `POST /v2/account/totp/${path}`, body, eve.token));
    // The order matters: enable needs a code worked out from the secret that setup returns, and in
    // turn gives the backup codes used below.
    const { secret } = await call("setup", { password: eve.password });
    const { backupCodes } = await call("enable", { code: totpCode(secret, Date.now()) });

    show();
    await signInWithEmail(eve);
    const label = "Authenticator or backup code";
    expect(await field(label)).toBe(document.activeElement);
    // Being asked for the second step is no failure, so it must not arrive with an alert.
    expect(screen.queryByRole("alert")).toBeNull();
    // Five digits with a hyphen are too few for an authenticator code.
    await fill(label, "123-45{Enter}");
    expect(await alertText()).toContain("Enter the 6-digit code");
    await press("Back");
    expect([(await field("Email")).value, (await field("Password")).value]).toEqual([
      eve.email,
      eve.password,
    ]);
    await press("Sign in");
    // A backup code goes into the same field as the code from the authenticator.
    await fill(label, `${backupCodes[0]}{Enter}`);
    await heading("Set up this computer");
  });

  test("to an address that isn't confirmed leads to its confirmation", async () => {
    const email = "fay@example.test";
    const password = "fay likes long walks";
    // Registers at the service directly and leaves the address unconfirmed, so the flow learns of
    // it only on signing in.
    await expectOk(request(page.service.origin, "POST /v2/auth/register", { name: "Fay", email, password }));
    show();
    await signInWithEmail({ email, password });
    await heading("Check your email");
    await press("Send a new code");
    await screen.findByText(`If ${email} is waiting for a code, a new one is on its way.`);
    // Types without choosing a field, which works only if the focus is in the code field after a
    // new code was sent.
    await user.keyboard(`${mailedCode(page.service, email)}{Enter}`);
    await heading("Set up your security keys");
  });

  test("and setting up are done once, also when this computer can't store the device at first", async () => {
    const gwen = await newPerson(page.service, "Gwen");
    onReady.mockRejectedValueOnce(new ReadableError("The disk is full."));
    show();
    await signInWithEmail(gwen);
    await user.click(await screen.findByRole("tab", { name: "Use my recovery key" }));
    // The recovery key is this person's own seed in written form, so the browser joins the
    // existing identity rather than making a new one.
    await fill("Recovery key", await encodeRecoveryKey(new Uint8Array(gwen.seed)));
    await press("Set up this computer");
    await heading("This computer couldn't be set up");
    expect(await alertText()).toBe("The disk is full.");
    await press("Try again");
    // Trying again hands over the same device and grant; enrolling anew would leave a second
    // device behind.
    expect(onReady.mock.calls[1]).toEqual(onReady.mock.calls[0]);
    expect(onReady.mock.lastCall?.[0].userId).toBe(gwen.userId);
  });

  test("that takes its time doesn't call back somebody who has turned to something else", async () => {
    const finn = await signUp(page.service, "Finn");
    const login = holdAnswers("/v2/auth/login");
    show();
    await signInWithEmail(finn);
    // Without this wait the person might turn away before the request is sent, and no late answer
    // would be tested.
    await login.isHeld();
    await press("Having trouble signing in?");
    await user.click(await screen.findByRole("button", { name: /I forgot my password/ }));
    // The grant arrives while the reset is in sight. The flow compares the step in sight with the
    // one that asked, and drops it.
    login.release();
    await press("Send code");
    await heading("Choose a new password");
  });

  test("that ends elsewhere before the browser is set up starts again with the address filled in", async () => {
    const gil = await newPerson(page.service, "Gil");
    show();
    page.service.trouble({
      kind: "refuse",
      path: "/v2/account/key-backup",
      status: 401,
      code: "unauthorized",
    });
    // The refused question about the key backup sends the session to its refresh, and this refusal
    // ends it for good. The reason, account_disabled, picks the text shown.
    page.service.trouble({ kind: "refuse", path: "/v2/auth/refresh", status: 401, code: "account_disabled" });
    await signInWithEmail(gil);
    await screen.findByText("This account is disabled.");
    await press("Continue with email");
    // The step after an ended session carries the account's address, so only the password has to
    // be typed again.
    expect((await field("Email")).value).toBe(gil.email);
  });
});

describe("an account that is saved on this browser", () => {
  const savedAs = async (person: Person): Promise<SavedAccount> => {
    // Signs in once to learn the account's id, which the person's own record is not asked for.
    const { account } = await expectOk(signInDirectly(page.service, person));
    const { userId, username, name: displayName } = person;
    return { database: "db-2", userId, accountId: account.id, username, displayName, avatarColor: 0 };
  };
  const sessionsOf = async ({ token }: Person) =>
    (await expectOk(request(page.service.origin, "GET /v2/account/sessions", null, token))).sessions.length;

  test.each([
    ["Hana", "opens"],
    ["Hilda", "opens, also when its device signs in with its key alone,"],
  ])("(%s) %s instead of being set up again, and the new sign-in ends", async (name, how) => {
    const hana = await newPerson(page.service, name);
    const saved = await savedAs(hana);
    // Without an account id the saved entry can be matched only by its user id, which equals that
    // of the account's identity.
    if (how !== "opens") saved.accountId = null;
    // Counted after savedAs, whose own sign-in would otherwise upset the comparison.
    const before = await sessionsOf(hana);
    const useSaved = vi.fn(async () => {});
    show([saved], useSaved);
    await signInWithEmail(hana);
    await waitFor(() => expect(useSaved).toHaveBeenCalledWith("db-2"));
    // The flow signs out only after the saved account has opened, so the count may be one higher
    // for a moment.
    await waitFor(async () => expect(await sessionsOf(hana)).toBe(before));
    // The mock replaces nothing, so the flow stays where it was; what matters is that no setup
    // step appeared.
    await heading("Sign in with email");
  });

  test("but can't be used any more is set up again, and the person is told", async () => {
    const ivo = await newPerson(page.service, "Ivo");
    // A saved account that fails to open is not the end: the new session is kept for setting up,
    // and the error's text goes along as the notice.
    show([await savedAs(ivo)], async () => {
      throw new ReadableError("This account was removed from this computer. Add it again to sign in.");
    });
    await signInWithEmail(ivo);
    await heading("Set up this computer");
    await screen.findByText("This account was removed from this computer. Add it again to sign in.");
    await press("Use a different account");
    await heading("Sign in to Vantro");
  });
});

test("the ways back into an account end at the sign-in, with the address and what comes next", async () => {
  const jo = await newPerson(page.service, "Jo");
  const codesRoute = "POST /v2/account/recovery-codes";
  // Made first, while the token still works: the password reset below signs out every session.
  const { codes } = await expectOk(
    request(page.service.origin, codesRoute, { password: jo.password }, jo.token),
  );
  show();
  await press("Continue with email");
  await fill("Email", jo.email);
  await press("Having trouble signing in?");
  await user.click(await screen.findByRole("button", { name: /I forgot my password/ }));
  await press("Send code");
  await heading("Choose a new password");
  await fill("Reset code", mailedCode(page.service, jo.email));
  await fill("New password", "another long walk{Enter}");
  await screen.findByText(/^Your password was changed and every session signed out/);

  await press("Having trouble signing in?");
  await user.click(await screen.findByRole("button", { name: /I can't get into my email/ }));
  expect((await field("Your account's current email")).value).toBe(jo.email);
  // The code is accepted with spaces in place of its hyphens.
  await fill("Recovery code", codes[0].replaceAll("-", " "));
  await fill("New email address", "jo@elsewhere.test{Enter}");
  await heading("Confirm your new address");
  await fill("Code from the email", mailedCode(page.service, "jo@elsewhere.test"));
  await fill("New password", "the longest walk{Enter}");
  // One code of ten has just been used, which leaves 9.
  await screen.findByText(/^Your account now uses jo@elsewhere.test.* 9 recovery codes are left;/);
  expect((await field("Email")).value).toBe("jo@elsewhere.test");
  expect(await field("Password")).toBe(document.activeElement);
  // The password has changed twice by now, from the first one to "another long walk" and then to
  // this one; signing in proves that the last change counts.
  await fill("Password", "the longest walk{Enter}");
  await heading("Set up this computer");
});

test("an unreachable service leaves the sign-in by e-mail, and the rest comes with the network", async () => {
  const failure = { kind: "refuse", path: "/v1/server-info", status: 503, code: "down" } as const;
  // Two refusals: one for the question asked on opening, one for "Refresh". The question set off
  // by the online event is the first to be answered.
  page.service.trouble({ ...failure, times: 2 });
  show();
  expect(await alertText()).toContain("Could not check all sign-in methods.");
  expect(await button("Continue with email")).toBeTruthy();
  // Signing up is offered only once the service has said what it supports, while signing in by
  // e-mail doesn't wait for that.
  expect(screen.queryByRole("button", { name: "Create an account" })).toBeNull();
  await press("Refresh");
  // The button is disabled while a question is under way, so this lets the second refusal arrive
  // before the network "returns".
  await waitFor(async () => expect((await button("Refresh")).disabled).toBe(false));
  window.dispatchEvent(new Event("online"));
  await button("Create an account");
  expect(screen.queryByRole("alert")).toBeNull();
});
