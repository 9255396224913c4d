/*
 * These tests drive the sign-in-again screen as a person would, by labels and button names, with
 * an engine object whose `signInAgain` is a mock. The first test is one long walk in which each
 * step builds on the fields that earlier steps filled, so its order matters. The second creates an
 * account with `signUp`, resets its password with the mailed code, and checks which address the
 * screen then hands to the engine.
 */
import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test, vi } from "vitest";
import { mailedCode, signUp } from "../../../service/testing/people";
import type { DeviceRecord } from "../account/keys/device-record";
import { servePage } from "../account/testing/served-page";
import { ApiClient, ApiError } from "../api/api";
import { ReadableError } from "../readable-error";
import { ReauthScreen } from "./reauth-screen";

const page = servePage();
// Unmounts what a test rendered, so that the next one's label queries don't match fields left over
// from it.
afterEach(cleanup);

/**
 * `getByRole` throws when no such button exists, so each press also proves that the button is
 * shown.
 */
const press = (name: string) => userEvent.click(screen.getByRole("button", { name }));
const type = (label: string, text: string) => userEvent.type(screen.getByLabelText(label), text);
/**
 * Answers null when no alert is shown, so that its absence can be compared too.
 */
const alertText = () => screen.queryByRole("alert")?.textContent ?? null;

test("the person signs in again, with a second step and the account's new address when needed", async () => {
  const signInAgain = vi.fn(async (_password: string, _email?: string, _totpCode?: string) => {});
  const device = { account: { id: "a", email: "mira@example.test" } } as DeviceRecord;
  const onSignOut = vi.fn(async () => {});
  const engine = { api: new ApiClient(""), device, signInAgain, signInAgainWithProvider: vi.fn() };
  render(
    <ReauthScreen
      engine={engine}
      displayName="Mira"
      hasOthers={false}
      unsentNote=" One is lost."
      onSignOut={onSignOut}
    />,
  );
  screen.getByText(/Enter the password for mira@example.test to continue/);
  expect(screen.getByLabelText("Password")).toBe(document.activeElement);

  await press("Continue");
  expect(alertText()).toBe("Enter your password.");
  // Holds for one call only; after it the mock resolves again unless another refusal is queued.
  signInAgain.mockRejectedValueOnce(new ApiError(403, "totp_required", "Enter the code."));
  await type("Password", "long walks{Enter}");
  const code = "Code from your authenticator app";
  // The request for a second step isn't shown as an error: the new field appears with the focus in
  // it.
  expect([screen.getByLabelText(code), alertText()]).toEqual([document.activeElement, null]);

  await press("Your account uses a different email now?");
  await type(code, " 12 ");
  await type("Your account's email now", "mira");
  await press("Continue");
  // "mira" is stopped before the engine is called, which is why the next refusal is queued only
  // after this.
  expect(alertText()).toBe("Enter an email address like you@example.com.");
  const refusal = "OS secure storage is unavailable. Enable your system credential store and try again.";
  signInAgain.mockRejectedValueOnce(new ReadableError(refusal));
  await type("Your account's email now", "@Elsewhere.test{Enter}");
  expect(alertText()).toBe(refusal);
  // Four submits made only two calls, since the empty password and the incomplete address never
  // got there. The code " 12 " arrives trimmed.
  expect(signInAgain.mock.calls).toEqual([
    ["long walks", undefined, undefined],
    ["long walks", "mira@elsewhere.test", "12"],
  ]);

  // The keys on this browser go with the account, so that one press isn't enough.
  await press("Sign out");
  screen.getByText(/keys on this computer will be erased.* One is lost\.$/);
  await press("Stay signed in");
  expect(onSignOut).not.toHaveBeenCalled();
  await press("Sign out");
  await press("Log out");
  expect(onSignOut).toHaveBeenCalledOnce();
});

test("a forgotten password is replaced here, also when the account has another address now", async () => {
  const { email } = await signUp(page.service, "Nia");
  const signInAgain = vi.fn(async () => {});
  const device = { account: { id: "a", email: "nia@earlier.test" } } as DeviceRecord;
  const engine = { api: new ApiClient(""), device, signInAgain, signInAgainWithProvider: vi.fn() };
  const alone = { displayName: "Nia", hasOthers: false, unsentNote: "", onSignOut: vi.fn() };
  render(<ReauthScreen engine={engine} {...alone} />);
  await press("I forgot my password");
  // The field starts with the earlier address, and typing would only add to it.
  await userEvent.clear(screen.getByLabelText("Email"));
  await type("Email", `${email}{Enter}`);
  await screen.findByLabelText("Reset code");
  await type("Reset code", mailedCode(page.service, email));
  await type("New password", "the longest walk{Enter}");
  await screen.findByText(/^Your password was changed/);
  await type("Password", "the longest walk{Enter}");
  // The reset address differs from the device's, so it goes along as the second argument without
  // being typed again.
  expect(signInAgain).toHaveBeenCalledWith("the longest walk", email, undefined);
});
