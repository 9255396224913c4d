/*
 * Renders the whole settings view at a path and follows it down to the requests it sends, with the
 * server's answers given by route. `openSettings` decides whether the user counts as staff and
 * returns an engine that records requests. A test can also replace an answer on that engine after
 * the first load, to see how the page takes a later failure.
 */
import { screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it } from "vitest";
import { AccountActionsProvider } from "../../application/account/account-actions";
import { ApiError } from "../../application/api/api";
import { parseRoute } from "../../application/navigation/routes";
import { renderSignedIn } from "../../testing/signed-in";
import SettingsView from "../settings-view";

/**
 * `usage` leaves out most metrics on purpose of the summary, which has to show them as 0.
 */
const MAKERS = {
  id: "org_1",
  name: "Makers",
  createdAt: 1,
  usage: { "seats.members": 6, "storage.bytes": 2048 },
  limits: [{ key: "members", limit: 50 }],
};

async function openSettings(path: string, isStaff: boolean, answers: object = {}) {
  return renderSignedIn(
    <AccountActionsProvider onSignedOut={async () => {}}>
      <SettingsView route={parseRoute(path)} community={null} />
    </AccountActionsProvider>,
    { answers: { "GET /v1/platform/me": { platformAdmin: isStaff }, ...answers } },
  );
}

it("gives the service's staff pages of their own, which set limits and take them away", async () => {
  const usage = { days: 30, workspaces: [MAKERS] };
  const engine = await openSettings("/settings/usage", true, {
    "GET /v1/admin/usage": usage,
    "PUT /v1/admin/orgs/org_1/limits": { limits: [] },
  });
  const group = await screen.findByRole("group", { name: "Administration" });
  expect(within(group).getAllByRole("button")).toHaveLength(2);
  await screen.findByText(/6 members · 0 active · 2.0 KB stored/);
  await userEvent.click(screen.getByRole("button", { name: /^Makers/ }));
  const save = screen.getByRole<HTMLButtonElement>("button", { name: "Save limits" });
  // The texts still equal the saved limits, so there is nothing to save.
  expect(save.disabled).toBe(true);
  await userEvent.clear(screen.getByLabelText("Members (including guests)"));
  // 3.5 MB would be a whole number of bytes, but the typed number itself must be whole. This one
  // field blocks saving, although the cleared one beside it is a valid change.
  await userEvent.type(screen.getByLabelText("Stored file bytes (MB)"), "3.5");
  screen.getByText("Limits are whole numbers, 0 or more.");
  expect(save.disabled).toBe(true);
  // Two steps back turn "3.5" into "3", which is sent as 3145728 bytes.
  await userEvent.type(screen.getByLabelText("Stored file bytes (MB)"), "{Backspace}{Backspace}");
  await userEvent.click(save);
  const changes = engine.requests.filter(({ route }) => route.startsWith("PUT"));
  // Matching against an array also checks its length, so exactly one PUT was sent. The null for
  // `members` takes that limit away.
  expect(changes).toMatchObject([{ body: { limits: { members: null, "storage.bytes": 3 * 1024 * 1024 } } }]);
  expect(screen.queryByRole("dialog")).toBeNull();
});

it("shows no other period's numbers for one that can't be loaded", async () => {
  const engine = await openSettings("/settings/usage", true, {
    "GET /v1/admin/usage": { days: 30, workspaces: [MAKERS] },
  });
  await screen.findByText("Makers");
  // Replaced after the first load, so the rows for 30 days are already there when the request for
  // 7 days fails.
  engine.answers["GET /v1/admin/usage"] = new ApiError(503, "busy", "Come back later.");
  await userEvent.click(screen.getByRole("button", { name: "7 days" }));
  await screen.findByText("Come back later.");
  expect(screen.queryByText("Makers")).toBeNull();
});

it("lists them for nobody else, and says what an older service lacks", async () => {
  await openSettings("/settings/health", false, {
    "GET /v1/admin/health": new ApiError(404, "not_found", "There is nothing at this address."),
  });
  // The text comes from `fetchServiceHealth`, which puts it in place of the message that the 404
  // carried.
  await screen.findByText(/^This server doesn't report its health yet/);
  expect(screen.queryByText("Administration")).toBeNull();
});
