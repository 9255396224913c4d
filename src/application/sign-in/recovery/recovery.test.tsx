/*
 * Drives three of the recovery forms through their visible labels and buttons, with the API
 * client's `json` method spied on. Input that can't work has to end in an alert without a request,
 * and input that can has to reach the service in its cleaned form, after which the callback gets
 * the result. All the tests share one client and one spy, so the recorded calls are cleared after
 * each test.
 */
import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test, vi } from "vitest";
import { ApiClient, ApiError } from "../../api/api";
import { RecoverAccountForm, RecoverConfirmForm, ResetPasswordForm } from "./recovery";

const user = userEvent.setup({ delay: null });
afterEach(() => {
  cleanup();
  answer.mockClear();
});

/**
 * Stands in for `onBack`, which none of these tests should trigger; a call fails the test.
 */
const used = () => expect.unreachable("no screen comes here without the service's answer");
const ctx = { api: new ApiClient(""), deviceName: "Laptop" };
/**
 * With no answer queued, the spy calls the real method. A test therefore queues an answer before
 * each submission that is meant to get through.
 */
const answer = vi.spyOn(ctx.api, "json");
/**
 * Keeps the path, which is the second argument, and the body from the fourth.
 */
const sent = () => answer.mock.calls.map(([, path, , options]) => [path, options?.body]);

/**
 * Fields that aren't named keep what they held, so `submit({})` sends the form again as it stands.
 * An empty text only clears its field. The result is the alert's text, or null when there is none.
 */
async function submit(fields: Record<string, string>) {
  for (const [label, text] of Object.entries(fields)) {
    const input = screen.getByLabelText(label);
    await user.clear(input);
    if (text) await user.type(input, text);
  }
  await user.click(screen.getByRole("button", { name: /^(Continue|Set password|Move my account)$/ }));
  return screen.queryByRole("alert")?.textContent ?? null;
}

test("a recovery starts only with what can work, and sends the code as it was typed", async () => {
  const onStarted = vi.fn();
  render(<RecoverAccountForm ctx={ctx} initialEmail="" onStarted={onStarted} onBack={used} />);
  const fields = { "Your account's current email": "a@b.test", "Recovery code": " ABCD EFGH-JKLM " };
  const emailNow = { ...fields, "New email address": "new@B.test" };
  expect(await submit({ ...emailNow, "Your account's current email": "a" })).toContain(
    "like you@example.com",
  );
  // Eleven symbols once the dashes are gone, one too few.
  expect(await submit({ ...emailNow, "Recovery code": "ABCD-EFGH-JKL" })).toContain("12 characters");
  expect(await submit({ ...emailNow, "New email address": " " })).toBe("Enter your email address.");
  // Equal to the current address after trimming and lowercasing, so it is no new one.
  expect(await submit({ ...emailNow, "New email address": " A@B.test" })).toContain("must be different");
  expect(answer).not.toHaveBeenCalled();
  answer.mockRejectedValueOnce(new ApiError(400, "invalid_code", "That code was used already."));
  expect(await submit(emailNow)).toBe("That code was used already.");
  answer.mockResolvedValueOnce({ ticket: "t", email: "new@b.test", expiresAt: 1 });
  // The refused attempt left the fields filled, and the same input goes through now, with the
  // earlier alert gone.
  expect(await submit({})).toBeNull();
  // The spaces around the code are gone, but the space and the dash inside it stay.
  const body = { email: "a@b.test", code: "ABCD EFGH-JKLM", newEmail: "new@b.test" };
  // The refused attempt was recorded as well, so only the last call counts here.
  expect(sent().at(-1)).toEqual(["/v2/auth/recover/start", body]);
  expect(onStarted).toHaveBeenCalledWith("t", "new@b.test");
});

test("the new address is confirmed by six digits and a password that isn't the address", async () => {
  const onDone = vi.fn();
  render(<RecoverConfirmForm ctx={ctx} ticket="t" newEmail="new@b.test" onDone={onDone} onBack={used} />);
  const fields = { "Code from the email": "123 - 456", "New password": "long walks at night" };
  expect(await submit({ ...fields, "Code from the email": "12345" })).toContain("Enter the 6-digit code");
  // With its leading space this is 11 characters, long enough for a password, so it is refused for
  // being the address despite the space and the capital.
  expect(await submit({ ...fields, "New password": " New@b.test" })).toContain("can't be your email");
  answer.mockResolvedValueOnce({ email: "new@b.test", remainingCodes: 1 });
  expect(await submit(fields)).toBeNull();
  const body = { ticket: "t", code: "123456", newPassword: "long walks at night" };
  expect(sent()).toEqual([["/v2/auth/recover/complete", body]]);
  expect(onDone).toHaveBeenCalledWith("new@b.test", 1);
});

test("a reset code of any form is sent, but not an empty one", async () => {
  const onDone = vi.fn();
  render(<ResetPasswordForm ctx={ctx} email="a@b.test" onDone={onDone} onBack={used} />);
  const password = "long walks at night";
  expect(await submit({ "Reset code": "  ", "New password": password })).toBe(
    "Enter the code from the email.",
  );
  // The code has no fixed form here, so "x1" passes and the complaint is about the password.
  expect(await submit({ "Reset code": "x1", "New password": "short" })).toBe("Use at least 10 characters.");
  answer.mockResolvedValueOnce({ ok: true });
  expect(await submit({ "Reset code": " x1 ", "New password": password })).toBeNull();
  expect(sent()).toEqual([
    ["/v2/auth/password/reset", { email: "a@b.test", code: "x1", newPassword: password }],
  ]);
});
