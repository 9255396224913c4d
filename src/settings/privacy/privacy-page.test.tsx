/*
 * Renders privacy cards in a signed-in test app with canned server answers, and drives them as a
 * user would. Answers are keyed by method and path; one may be a plain value, an error or a
 * function that returns a promise. The promise form lets the last test hold requests back and
 * answer them late.
 */
import { fireEvent, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it, vi } from "vitest";
import { AccountActionsProvider } from "../../application/account/account-actions";
import { ApiError } from "../../application/api/api";
import { makeEngine } from "../../testing/engine";
import { makeOrg } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { LeaveManyDialog } from "./leave-many-dialog";
import { ProfileVisibilityCard } from "./profile-visibility-card";
import { SignOutCard } from "./sign-out-card";

it("leaves up to a hundred communities at once, and none that the user owns", async () => {
  // Club 0 is owned and the other 101 are joined, one more than may be left at once. Padding to
  // three digits keeps alphabetical and numeric order the same, so box 1 is Club 001 either way.
  const orgs = Array.from({ length: 102 }, (_, number) => {
    const name = `Club ${String(number).padStart(3, "0")}`;
    return makeOrg(`club${number}`, { name, myRole: number === 0 ? "OWNER" : "MEMBER" });
  });
  // This reply names one community whatever was sent, so the hundred ids have to be checked in the
  // request body at the end.
  const left = { left: ["club1"], skippedOwned: [], notMember: [] };
  const engine = await renderSignedIn(<LeaveManyDialog onClose={() => {}} />, {
    state: { orgs },
    answers: { "POST /v2/orgs/leave": left },
  });
  const boxes = screen.getAllByRole<HTMLInputElement>("checkbox");
  expect(boxes[0]?.disabled).toBe(true);
  // These are 101 clicks. The last one comes after a hundred boxes are ticked and must have no
  // effect.
  for (const box of boxes.slice(1)) box.click();
  expect(boxes.at(-1)?.checked).toBe(false);
  await userEvent.click(screen.getByRole("button", { name: "Next" }));
  await userEvent.click(screen.getByRole("button", { name: "Leave 100 communities" }));
  await screen.findByText("You left 1 community: Club 001.");
  expect(engine.requests.at(-1)?.body).toMatchObject({ orgIds: { length: 100 } });
});

it("signs out also where the service can't confirm it, but not without asking", async () => {
  const engine = await makeEngine({
    answers: { "DELETE /v1/devices/here": new ApiError(503, "busy", "The server is busy.") },
  });
  // What only the whole engine has.
  const stop = vi.fn();
  Object.assign(engine, { setSigningOut: vi.fn(), handOver: async () => {}, stop });
  Object.assign(engine, { session: { forget: async () => {} } });
  const onSignedOut = vi.fn(async () => {});
  await renderSignedIn(
    <AccountActionsProvider onSignedOut={onSignedOut}>
      <SignOutCard />
    </AccountActionsProvider>,
    engine,
  );
  await userEvent.click(screen.getByRole("button", { name: "Sign out" }));
  await userEvent.click(within(screen.getByRole("dialog")).getByRole("button", { name: "Sign out" }));
  const doubt = within(await screen.findByRole("dialog", { name: "The server couldn't confirm" }));
  doubt.getByText("The server is busy.");
  // Pressing Enter again after the first attempt must land on staying, not on "Sign out anyway".
  expect(document.activeElement).toBe(doubt.getByRole("button", { name: "Stay signed in" }));
  expect(stop).not.toHaveBeenCalled();
  await userEvent.click(doubt.getByRole("button", { name: "Sign out anyway" }));
  await vi.waitFor(() => expect(onSignedOut).toHaveBeenCalled());
});

it("shows what another device has set meanwhile, but never an answer from before the last change here", async () => {
  const open = Object.fromEntries(
    ["photo", "bio", "name", "birthday", "phone", "lastSeen", "findByPhone", "findByUsername"].map(
      (field) => [field, "everyone"],
    ),
  );
  // Holds one resolver for each GET in the order the requests were made, so `loads[2]` answers the
  // third load whenever the test likes.
  const loads: ((bio: string) => void)[] = [];
  await renderSignedIn(<ProfileVisibilityCard />, {
    answers: {
      "GET /v1/users/me": () =>
        new Promise((answer) => loads.push((bio) => answer({ user: { privacy: { ...open, bio } } }))),
      "PUT /v1/users/me/privacy": { privacy: { ...open, bio: "nobody" } },
    },
  });
  const bio = screen.getByRole<HTMLSelectElement>("combobox", { name: "Bio" });
  loads[0]?.("everyone");
  await waitFor(() => expect(bio.disabled).toBe(false));
  fireEvent.focus(window);
  loads[1]?.("contacts");
  await waitFor(() => expect(bio.value).toBe("contacts"));

  // Starts the third load and leaves it open while the choice below is saved, which makes its
  // answer older than the change.
  fireEvent.focus(window);
  await userEvent.selectOptions(bio, "Nobody");
  await waitFor(() => expect(bio.value).toBe("nobody"));
  loads[2]?.("contacts");
  // Gives the late answer a timer turn to be handled. Checked at once, the value would still be
  // `nobody` even if the card went on to accept the old answer.
  await new Promise((done) => setTimeout(done));
  expect(bio.value).toBe("nobody");
});
