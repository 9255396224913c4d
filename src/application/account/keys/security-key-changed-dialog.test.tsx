/*
 * Renders the dialog for one contact against a signed-in engine and checks what its accept button
 * does to the pin in the store. Both tests go through show, then look at the screen, the store and
 * the onClose mock. A failed write has to leave the dialog open, so that the same button works at
 * the second click.
 */
import { screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test, vi } from "vitest";
import { renderSignedIn } from "../../../testing/signed-in";
import type { IdentityPin } from "./identity-directory";
import { SecurityKeyChangedDialog } from "./security-key-changed-dialog";

const alert: IdentityPin = { userId: "jo", identityKey: "old key", changedTo: "new key", verified: false };

async function show(...identityAlerts: IdentityPin[]) {
  const onClose = vi.fn();
  const engine = await renderSignedIn(<SecurityKeyChangedDialog userId="jo" onClose={onClose} />, {
    state: { identityAlerts },
  });
  // The store comes with the engine that renderSignedIn returns, so the pin can't be written
  // earlier. The accept button needs it there.
  await engine.store.putPin(alert);
  return { ...engine, onClose };
}

const accept = () => userEvent.click(screen.getByRole("button", { name: "Continue with the new key" }));

test("the new key is trusted only when the user says so, also at the second try", async () => {
  const { store, onClose } = await show(alert);
  screen.getByRole("dialog", { name: "This person's security key changed" });
  expect((await store.pin("jo"))?.identityKey).toBe("old key");

  // Just the first write fails, and with a programmer's text, so the banner has to show the
  // dialog's own sentence. The second click reaches the real putPin.
  vi.spyOn(store, "putPin").mockRejectedValueOnce(new TypeError("x is undefined"));
  await accept();
  expect((await screen.findByRole("alert")).textContent).toBe("Couldn't accept the key");
  expect(onClose).not.toHaveBeenCalled();

  await accept();
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  expect(await store.pin("jo")).toMatchObject({ identityKey: "new key", changedTo: null });
});

test("without an alert there is nothing to decide", async () => {
  await show({ ...alert, userId: "somebody else" });
  expect(screen.queryByRole("dialog")).toBeNull();
});
