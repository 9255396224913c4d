/*
 * Runs the account page on a test engine whose answers are keyed by method and route, and checks
 * both what a person sees and what is sent. openPage sets up the engine, renders the page and
 * hands back what the tests look at afterwards. Several tests replace an entry in engine.answers
 * halfway, to play a server whose state has moved on; that has to happen before the press that
 * makes the page ask again.
 */
import { act, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it, vi } from "vitest";
import { AccountActionsProvider } from "../../application/account/account-actions";
import { ApiError } from "../../application/api/api";
import { LocalStore } from "../../application/storage/local-store";
import { makeEngine } from "../../testing/engine";
import { renderSignedIn } from "../../testing/signed-in";
import AccountPage from "./account-page";

/**
 * The tests depend on this address: its masked form, and its spelling when an account is deleted.
 */
const ACCOUNT = { id: "1", email: "ada@example.test" };
/**
 * The standard answer about the account. It has no emailStaysUntil, which the page takes as null,
 * so the address may be changed.
 */
const OWN_ACCOUNT = {
  account: {
    ...ACCOUNT,
    name: "Ada",
    createdAt: 1,
    legacyLinkedAt: null,
    selectedWorkspaceId: null,
    identity: null,
  },
  session: { id: "here", deviceId: "here", createdAt: 1 },
};
/**
 * Label and id are the same word, so a test can look for "phone" on the screen and find it again
 * at the end of a route.
 */
const session = (id: string, current = false) => {
  return { id, label: id, deviceId: null, createdAt: 1, lastUsedAt: null, current };
};

/**
 * The test's own answers are spread last and so replace the standard ones for the same route.
 * Without an account, the device counts as one that signs in with its key alone.
 */
async function openPage(features: string[], answers: Record<string, unknown> = {}, account?: typeof ACCOUNT) {
  const engine = await makeEngine({
    state: { server: { features } as never },
    answers: { "GET /v2/account": OWN_ACCOUNT, "GET /v2/account/sessions": { sessions: [] }, ...answers },
  });
  // Comes before rendering, because the page picks its form by the account stored on the device.
  await engine.saveDevice({ ...engine.device, account });
  // What only the whole engine has.
  Object.assign(engine, {
    // Stores the address on the device, where a test can read back what the page has passed on.
    accountEmailChanged: async (email: string) => {
      await engine.saveDevice({ ...engine.device, account: { ...ACCOUNT, email } });
    },
    setSigningOut: vi.fn(),
    session: { forget: async () => {} },
  });
  const onSignedOut = vi.fn(async () => {});
  await renderSignedIn(
    <AccountActionsProvider onSignedOut={onSignedOut}>
      <AccountPage title="My Account" />
    </AccountActionsProvider>,
    engine,
  );
  // Reads the log afresh at each call, so it can be asked at any point of a test. Reading requests
  // are left out; what remains are those that change something.
  const sent = () => engine.requests.filter(({ route }) => !route.startsWith("GET"));
  return { engine, sent, onSignedOut };
}

/**
 * Limits the search to one card. It throws when there is no region of that name, so it also checks
 * that the card is there.
 */
const card = (name: string | RegExp) => within(screen.getByRole("region", { name }));
const press = (name: string, where: Pick<typeof screen, "getByRole"> = screen) =>
  userEvent.click(where.getByRole("button", { name }));

it("offers nothing to a browser that has no e-mail account", async () => {
  const { engine } = await openPage(["two-step"]);
  screen.getByText(/linked to your account with your phone/);
  // The server has the feature, yet nothing asks for its state: the card that would do so isn't
  // mounted without an account.
  expect(engine.requests.filter(({ route }) => route.includes("totp"))).toEqual([]);
});

// Goes through turning on two-step sign-in from start to end, with an empty password and a short
// code on the way that must not reach the server.
it("takes a code as people type it, shows the backup codes once, and keeps no secret", async () => {
  const off = { available: true, enabled: false, enabledAt: null, backupCodesLeft: 0 };
  const { engine, sent } = await openPage(
    ["two-step"],
    {
      "GET /v2/account/totp": off,
      "POST /v2/account/totp/setup": { secret: "ABCDEFGHIJ", uri: "otpauth://totp/Vantro?secret=ABCDEFGHIJ" },
      "POST /v2/account/totp/enable": { backupCodes: ["AAAA-BBBB", "CCCC-DDDD"] },
    },
    ACCOUNT,
  );
  await screen.findByText("Two-step sign-in · Off");
  const step = card(/^Two-step/);
  await press("Turn on", step);
  await press("Continue", step);
  // The empty password is refused on the page; the list of sent bodies at the end has no trace of
  // it.
  step.getByText("Enter your password.");
  await userEvent.type(step.getByLabelText("Current password"), "long walks{Enter}");
  await step.findByText("ABCD EFGH IJ");
  const code = step.getByLabelText("Then enter the 6-digit code it shows");
  // Five digits are one too few, so this too stays on the page.
  await userEvent.type(code, "12345{Enter}");
  step.getByText("Enter the 6-digit code your app shows.");
  await userEvent.clear(code);
  await userEvent.type(code, "123 456");
  // Set before the code is sent, so that the next reading finds it on. The count is 1 although two
  // codes were handed out: the text further down can thus only come from the server's answer, not
  // from counting the list.
  engine.answers["GET /v2/account/totp"] = { ...off, enabled: true, enabledAt: 1, backupCodesLeft: 1 };
  await press("Turn on", step);
  await step.findByText("AAAA-BBBB");
  // The optional space catches the secret both in groups of four, as shown, and in one piece, as
  // it would stand in the uri.
  expect(document.body.innerHTML).not.toMatch(/ABCD ?EFGH/);
  await press("I've saved them", step);
  await step.findByText(/1 backup code left/);
  expect(document.body.innerHTML).not.toContain("AAAA-BBBB");
  // Two requests in all: the password for the setup, then the code, typed as "123 456" and sent
  // without its space.
  expect(sent().map(({ body }) => body)).toEqual([{ password: "long walks" }, { code: "123456" }]);
});

it("doesn't call an account good, or two-step sign-in off, as long as it doesn't know", async () => {
  const failed = new ApiError(500, "server", "The server had a problem.");
  const features = ["two-step", "account-standing"];
  // Both readings fail, so the page knows neither state.
  const answers = { "GET /v2/account/totp": failed, "GET /v2/account/standing": failed };
  const { engine } = await openPage(features, answers, ACCOUNT);
  const standing = card("Account standing");
  await standing.findByText("The server had a problem.");
  // A name given as a string must match in full, so a heading that went on with "· Off" wouldn't
  // be found.
  screen.getByRole("heading", { name: "Two-step sign-in" });
  // The warning runs out 3,600,000 ms from now, which is one hour, so it still holds while the
  // test runs.
  const warning = { id: "1", reason: "Spam", createdAt: 1, expiresAt: Date.now() + 3_600_000 };
  engine.answers["GET /v2/account/standing"] = { level: "very_limited", warnings: [warning] };
  await press("Try again", standing);
  await standing.findByText("Your account is very limited");
  // Very limited is the third of four levels, so the first three are marked as reached and the
  // last is not.
  expect(
    standing.getByRole("list", { name: "Standing: Very limited" }).querySelectorAll(".reached"),
  ).toHaveLength(3);
});

it("moves to the new address at once, and shows the whole of it only when asked", async () => {
  // The first answer has the address masked, the second in full; only the second may end up in the
  // card.
  const answers = {
    "POST /v2/account/email": { email: "a***@new.test", expiresAt: 2 },
    "POST /v2/account/email/confirm": { email: "ada@new.test" },
  };
  const { engine, sent } = await openPage(["email-change"], answers, ACCOUNT);
  const own = card("Your account");
  own.getByText("a***@example.test");
  await press("Edit email");
  await userEvent.type(screen.getByLabelText("New email"), "ada@new.test");
  // Looked up inside the dialog, since the password card on the page has a field with the same
  // label.
  await userEvent.type(within(screen.getByRole("dialog")).getByLabelText("Current password"), "long walks");
  await press("Send code");
  await userEvent.type(await screen.findByLabelText("Code"), "123-456");
  await press("Change email");
  // The answer to GET /v2/account still holds the old address, so the new one must come from the
  // confirmation and not from reading again.
  await own.findByText("a***@new.test");
  await press("Reveal");
  own.getByText("ada@new.test");
  expect(engine.device.account?.email).toBe("ada@new.test");
  const asked = { password: "long walks", newEmail: "ada@new.test" };
  // Unlike the two-step code, this one goes out just as it was typed, hyphen included.
  expect(sent().map(({ body }) => body)).toEqual([asked, { code: "123-456" }]);
});

it("says until when the address stays to somebody who has begun afresh", async () => {
  // Months count from 0, so 4 is May. The date is built in local time, so noon is meant where the
  // test runs.
  const account = { ...OWN_ACCOUNT.account, emailStaysUntil: new Date(2090, 4, 7, 12).getTime() };
  await openPage(["email-change"], { "GET /v2/account": { ...OWN_ACCOUNT, account } }, ACCOUNT);
  await screen.findByText(/this address stays until May 7, 2090, 12:00/);
  expect(screen.queryByRole("button", { name: "Edit email" })).toBeNull();
});

it("asks nobody for a password who has none", async () => {
  // Whatever asks through the global fetch gets this list of providers, whichever address it asks
  // for.
  vi.stubGlobal("fetch", async () => Response.json({ providers: ["google"] }));
  const google = { provider: "google", email: null, connectedAt: 1 };
  // The false here is what makes the page leave out everything that needs a password.
  const answers = {
    "GET /v2/account/identities": { password: false, identities: [google], providers: ["google", "discord"] },
  };
  await openPage(["two-step", "recovery-codes", "account-delete"], answers, ACCOUNT);
  // Has to wait: until the identities are in, the page takes it that there is a password and shows
  // the cards that need one.
  await screen.findByText(/^To add an email password, sign out and choose Forgot password/);
  await press("Delete my account…");
  // The space before the word lets the pattern catch labels such as "Current password".
  expect(screen.queryByLabelText(/ password$/i)).toBeNull();
  const [, discord] = card("Connected Accounts").getAllByRole("button", { name: "Connect" });
  // If there were no second button, nothing would be clicked and the search for the dialog would
  // throw.
  if (discord) await userEvent.click(discord);
  const dialog = within(screen.getByRole("dialog", { name: "Connect a sign-in method" }));
  dialog.getByText(/^Your account has no password/);
  expect(dialog.queryByLabelText(/password/i)).toBeNull();
  for (const name of [/^Two-step/, "Recovery codes"])
    expect(screen.queryByRole("region", { name })).toBeNull();
});

it("shows what a new password has ended: the other sessions, and the key backup", async () => {
  const answers = {
    "GET /v2/account/sessions": { sessions: [session("phone"), session("here", true)] },
    "GET /v2/account/key-backup": { exists: true, updatedAt: 1 },
    "POST /v2/account/password": { ok: true },
  };
  const { engine } = await openPage(["key-backup"], answers, ACCOUNT);
  await screen.findByText("phone");
  const backup = card("Key backup");
  await backup.findByText(/^On:/);
  // Both answers change before the password does. The cards read them again only because the
  // password card reports its change to the page.
  engine.answers["GET /v2/account/sessions"] = { sessions: [session("here", true)] };
  engine.answers["GET /v2/account/key-backup"] = { exists: false, updatedAt: null };
  const password = card("Password");
  await userEvent.type(password.getByLabelText("Current password"), "long walks");
  await userEvent.type(password.getByLabelText("New password"), "seven grey geese{Enter}");
  await password.findByText(/^Password changed/);
  await backup.findByText(/^Off:/);
  // The sessions are read again in the background, so the row may go a little after the text above
  // has changed.
  await waitFor(() => expect(screen.queryByText("phone")).toBeNull());
});

it("signs out everywhere else first, and stays when that fails", async () => {
  // A session that is already gone counts as ended: the run goes on to the laptop instead of
  // stopping here.
  const gone = new ApiError(404, "not_found", "That session has ended already.");
  const answers = {
    "GET /v2/account/sessions": { sessions: [session("phone"), session("here", true), session("laptop")] },
    "DELETE /v2/account/sessions/phone": gone,
    "DELETE /v2/account/sessions/laptop": new ApiError(503, "busy", "Come back later."),
    "DELETE /v1/devices/here": {},
  };
  const { engine, sent, onSignedOut } = await openPage([], answers, ACCOUNT);
  await press("Log out everywhere");
  const dialog = within(screen.getByRole("dialog"));
  await press("Log out everywhere", dialog);
  await dialog.findByText("Come back later.");
  // The 503 stops the run before this browser's own turn, so the person is still signed in and can
  // try again.
  expect(onSignedOut).not.toHaveBeenCalled();
  engine.answers["DELETE /v2/account/sessions/laptop"] = {};
  await press("Log out everywhere", dialog);
  await waitFor(() => expect(onSignedOut).toHaveBeenCalled());
  // The first run ends at the laptop. The second starts over with the phone, still answered by
  // 404, then the laptop, and only then comes "here", which is the device's route and not that of
  // a session.
  expect(sent().map(({ route }) => route.split("/").at(-1))).toEqual([
    "phone",
    "laptop",
    "phone",
    "laptop",
    "here",
  ]);
});

it("ends an account that is deleted here as well, also when that takes a second try", async () => {
  const answers = { "DELETE /v2/account": new ApiError(403, "invalid_credentials", "No.") };
  const { engine, sent, onSignedOut } = await openPage(["account-delete"], answers, ACCOUNT);
  const end = card("Delete account");
  await press("Delete my account…", end);
  const confirm = end.getByRole<HTMLButtonElement>("button", { name: "Delete my account" });
  await userEvent.type(end.getByLabelText("Current password"), "long walks");
  // The password alone isn't enough; the address has to be typed as well.
  expect(confirm.disabled).toBe(true);
  // Capitals differ from the stored address on purpose: "ADA" has to pass for "ada".
  await userEvent.type(end.getByLabelText("Type your email to confirm"), "ADA@example.test");
  await userEvent.click(confirm);
  await end.findByText("That password isn't right. Nothing was deleted.");
  // A refused deletion leaves the engine running.
  expect(engine.live.aborted).toBe(false);

  engine.answers["DELETE /v2/account"] = { deleted: true, deletedAt: 1 };
  // Only the first call fails; later ones go through to the real erase.
  const erase = vi.spyOn(LocalStore, "erase").mockRejectedValueOnce(new Error("busy"));
  await userEvent.click(confirm);
  await end.findByText("Your account is deleted, but this computer's copy of it couldn't be erased.");
  expect(onSignedOut).not.toHaveBeenCalled();
  await press("Erase it now", end);
  await waitFor(() => expect(onSignedOut).toHaveBeenCalled());
  expect(erase).toHaveBeenCalledTimes(2);
  // One refused deletion and one that worked. Erasing again sends nothing, since the account is
  // already gone from the server.
  expect(sent()).toHaveLength(2);
  act(() => erase.mockRestore());
});
