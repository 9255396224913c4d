/*
 * Clicks the passkey button twice in a rendered SignInOptions, with the API and the browser's
 * prompt both faked. The first prompt ends as if the user had closed it, the second as if the
 * browser had refused. Both attempts run on one mounted component, so the test also shows that a
 * closed prompt leaves the button ready for another try.
 */
import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test, vi } from "vitest";
import { servePage } from "../account/testing/served-page";
import { ApiClient } from "../api/api";
import { SignInOptions } from "./sign-in-options";

const page = servePage();
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

/** The browser's passkey prompt, which ends with these failures one after another. */
function promptsThatFail(...names: string[]) {
  // The name is what tells these errors apart; the message is the same for each.
  const failures = names.map((name) => Object.assign(new Error("x"), { name }));
  const get = vi.fn(async () => {
    // Each call uses up one failure, so the names must stand in the order of the clicks.
    throw failures.shift();
  });
  // Spies on the getter, as navigator.credentials is an accessor and not a plain value.
  vi.spyOn(navigator, "credentials", "get").mockReturnValue({ get } as unknown as CredentialsContainer);
}

test("a closed passkey prompt is no failure, a refused one is", async () => {
  promptsThatFail("NotAllowedError", "SecurityError");
  const onSignedIn = vi.fn(async () => {});
  const api = new ApiClient("");
  vi.spyOn(api, "json").mockImplementation(async (_method, path) =>
    path.endsWith("config") ? { providers: [] } : { challengeId: "c", options: { challenge: "AAAA" } },
  );
  const nowhere = () => {};
  render(
    <SignInOptions
      ctx={{ api, deviceName: "Laptop" }}
      trouble={null}
      initialView="options"
      awaited={false}
      canSignUp={false}
      passkeyRpId={new URL(page.service.origin).hostname}
      onSignedIn={onSignedIn}
      onUnverified={nowhere}
      onSignUp={nowhere}
      onForgot={nowhere}
    />,
  );
  const passkey = await screen.findByRole<HTMLButtonElement>("button", { name: "Sign in with a passkey" });
  await userEvent.click(passkey);
  expect([passkey.disabled, screen.queryByRole("alert")]).toEqual([false, null]);
  await userEvent.click(passkey);
  expect((await screen.findByRole("alert")).textContent).toBe("This computer won't use passkeys for Vantro.");
  expect(onSignedIn).not.toHaveBeenCalled();
});
