/*
 * Renders the dialog with a hand-made engine, so that the tests decide when accepting finishes and
 * whether it fails. They pass their alerts, and if need be their own acceptIdentity, to show, and
 * then watch the button, the notice and onClose. The dialog may close only after acceptIdentity
 * has succeeded.
 */
import { cleanup, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test, vi } from "vitest";
import type { ClientEngine } from "../engine/client-engine";
import { INITIAL_APP_STATE } from "../state/app-state";
import { AppStateStore } from "../state/app-state-store";
import { EngineProvider } from "../state/engine-context";
import type { IdentityPin } from "./identity-directory";
import { SecurityKeyChangedDialog } from "./security-key-changed-dialog";

/**
 * The cast allows a partial pin, since the dialog reads no more than userId and changedTo.
 */
const alert = { userId: "jo", changedTo: "new key" } as IdentityPin;

function show(identityAlerts: IdentityPin[], acceptIdentity = vi.fn(async (_userId: string) => {})) {
  const engine = {
    state: new AppStateStore({ ...INITIAL_APP_STATE, identityAlerts }),
    notice: vi.fn(),
    acceptIdentity,
  };
  const onClose = vi.fn();
  render(
    <EngineProvider engine={engine as unknown as ClientEngine}>
      <SecurityKeyChangedDialog userId="jo" onClose={onClose} />
    </EngineProvider>,
  );
  return { ...engine, onClose };
}

const accept = () => userEvent.click(screen.getByRole("button", { name: "Continue with the new key" }));

// A dialog left in the document would be found by the last test, which expects none.
afterEach(cleanup);

test("the new key is trusted once, and only when the user says so", async () => {
  // Filled in when accepting is called. Until finish runs, the promise stays pending and the
  // dialog can be examined in between.
  let finish = () => {};
  const accepting = vi.fn(() => new Promise<void>((resolve) => (finish = resolve)));
  const { onClose } = show([alert], accepting);
  screen.getByRole("dialog", { name: "This person's security key changed" });
  await accept();
  // The button is disabled by now, so this click must not lead to a second call.
  await accept();
  expect(accepting.mock.calls).toEqual([["jo"]]);
  expect(onClose).not.toHaveBeenCalled();
  finish();
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
});

test("a failure leaves the dialog open for another try", async () => {
  const { notice, onClose } = show([alert], vi.fn().mockRejectedValue(new Error("No room left")));
  await accept();
  await waitFor(() => expect(notice).toHaveBeenCalledWith("error", "No room left"));
  expect(onClose).not.toHaveBeenCalled();
  // A button that stayed disabled after the failure would leave the user no way to try again.
  expect(screen.getByRole<HTMLButtonElement>("button", { name: "Continue with the new key" }).disabled).toBe(
    false,
  );
});

test("without an alert there is nothing to decide", () => {
  show([{ ...alert, userId: "somebody else" }]);
  expect(screen.queryByRole("dialog")).toBeNull();
});
