import { screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, it, vi } from "vitest";
import { AccountActionsProvider } from "../application/account/account-actions";
import { ApiError } from "../application/api/api";
import { parseRoute, useRoute } from "../application/navigation/routes";
import { makeOrg } from "../testing/records";
import { renderSignedIn } from "../testing/signed-in";
import CommunitySettings from "./community-settings";
import SettingsView from "./settings-view";

beforeEach(() => window.history.replaceState(null, "", "/home"));

it.each([
  ["/settings/security", "Privacy & security", "Privacy & security"],
  ["/settings/storage", "My Profile", "My Profile"],
  ["/settings/you", "My Profile", undefined],
])("opens %s", async (path, title, listed) => {
  await renderSignedIn(
    <AccountActionsProvider onSignedOut={async () => {}}>
      <SettingsView route={parseRoute(path)} community={null} />
    </AccountActionsProvider>,
  );
  await screen.findByRole("heading", { level: 1, name: title });
  const pages = within(screen.getByRole("navigation", { name: "Settings pages" }));
  expect(pages.queryByRole("button", { current: "page" })?.textContent).toBe(listed);
});

it("brings the open page into sight in the list", async () => {
  const shown = vi.spyOn(Element.prototype, "scrollIntoView");
  const club = makeOrg("club");
  await renderSignedIn(<CommunitySettings route={parseRoute("/workspace/meetings")} community={club} />, {
    state: { orgs: [club], server: { features: ["community-channels", "meetings"] } as never },
    answers: { "GET /v1/orgs/club": { org: club, permissions: {} } },
  });
  const row = await screen.findByRole("button", { current: "page" });
  expect(shown.mock.contexts).toContain(row);
  shown.mockRestore();
});

const OpenSettings = () => <SettingsView route={useRoute()} community={null} />;

it("begins each page at its top", async () => {
  window.history.replaceState(null, "", "/settings/advanced");
  await renderSignedIn(
    <AccountActionsProvider onSignedOut={async () => {}}>
      <OpenSettings />
    </AccountActionsProvider>,
  );
  const column = (await screen.findByRole("heading", { name: "Advanced" })).closest(".scroll") as HTMLElement;
  column.scrollTop = 300;
  await userEvent.click(screen.getByRole("button", { name: "Appearance" }));
  await screen.findByRole("heading", { level: 1, name: "Appearance" });
  expect(column.scrollTop).toBe(0);
});

it("narrows the list to what is looked for", async () => {
  await renderSignedIn(
    <AccountActionsProvider onSignedOut={async () => {}}>
      <SettingsView route={parseRoute("/settings/advanced")} community={null} />
    </AccountActionsProvider>,
  );
  const pages = within(screen.getByRole("navigation", { name: "Settings pages" }));
  const field = pages.getByRole<HTMLInputElement>("searchbox", { name: "Search settings" });
  await userEvent.type(field, "ringtone");
  pages.getByRole("button", { name: "Notifications Desktop alerts, sounds, read receipts and typing" });
  expect(pages.queryByRole("group", { name: "User settings" })).toBeNull();
  await userEvent.keyboard("{Enter}");
  expect(location.pathname).toBe("/settings/notifications");
  await userEvent.type(field, " zzz ");
  pages.getByText("No settings found for “ringtone zzz ”. Try a different word.");

  const heard = vi.fn();
  window.addEventListener("keydown", heard);
  await userEvent.keyboard("{Escape}");
  expect([field.value, heard.mock.calls.length]).toEqual(["", 0]);
  // Now it may close the settings.
  await userEvent.keyboard("{Escape}");
  expect(heard).toHaveBeenCalledOnce();
  window.removeEventListener("keydown", heard);
});

it("lists the pages that the user may change, and leads phones to them by a choice", async () => {
  const club = makeOrg("club", { name: "Windowsill Club" });
  const permissions = { effective: ["expressions.manage"], canInvite: false };
  await renderSignedIn(<CommunitySettings route={parseRoute("/workspace/invitations")} community={club} />, {
    state: { orgs: [club], server: { features: ["community-channels", "community-expressions"] } as never },
    answers: {
      "GET /v1/orgs/club": { org: club, permissions },
      "GET /v1/orgs/club/invites": { invites: [] },
    },
  });
  // The address of a page that isn't listed still opens it, and it says what is missing.
  await screen.findByText("Only owners, admins and branch or team managers can invite people.");
  const choice = screen.getByRole<HTMLSelectElement>("combobox", { name: "Community settings page" });
  const listed = ["Choose a settings page", "Profile", "Channels", "Emoji & stickers"];
  expect([...choice.options].map(({ text }) => text)).toEqual(listed);
  expect(choice.value).toBe("");
  await userEvent.selectOptions(choice, "expressions");
  expect(window.location.pathname).toBe("/workspace/expressions");
});

it("shows nothing more of a page to who has lost the right to it", async () => {
  const club = makeOrg("club");
  const bans = [{ userId: "u1", displayName: "Trudy", username: "trudy", bannedAt: 1 }];
  const answers: Record<string, unknown> = {
    "GET /v1/orgs/club": { org: club, permissions: { canBan: true } },
    "GET /v1/orgs/club/bans": { bans },
  };
  const { state } = await renderSignedIn(
    <CommunitySettings route={parseRoute("/workspace/bans")} community={club} />,
    {
      state: {
        orgs: [club],
        server: { features: ["community-channels", "community-moderation"] } as never,
      },
      answers,
    },
  );
  await screen.findByText(/Trudy/);
  answers["GET /v1/orgs/club"] = { org: club, permissions: { canBan: false } };
  answers["GET /v1/orgs/club/bans"] = new ApiError(403, "forbidden", "You can't ban people here.");
  state.update((current) => ({ ...current, communitiesRev: performance.now() }));
  await screen.findByText("You can't ban people here.");
  expect(screen.queryByText(/Trudy/)).toBeNull();
});

it.each([
  [
    ["members.approve", "reports.view"],
    ["Applications 2 waiting", "Reports 1 waiting"],
  ],
  [["reports.view"], ["Reports 1 waiting"]],
])("tells whoever holds %j what waits for their answer, until it has one", async (effective, waiting) => {
  const club = makeOrg("club");
  const answers: Record<string, unknown> = {
    "GET /v1/orgs/club": { org: club, permissions: { effective } },
    "GET /v1/orgs/club/applications": { applications: [], pending: 2 },
    "GET /v1/orgs/club/reports": { reports: [], open: 1 },
  };
  const features = ["community-channels", "join-applications", "reports"];
  const { state } = await renderSignedIn(
    <CommunitySettings route={parseRoute("/workspace/overview")} community={club} />,
    { state: { orgs: [club], server: { features } as never }, answers },
  );
  for (const name of waiting) await screen.findByRole("button", { name });
  expect(screen.getAllByRole("button", { name: /waiting/ })).toHaveLength(waiting.length);
  answers["GET /v1/orgs/club/reports"] = { reports: [], open: 0 };
  state.update((current) => ({ ...current, moderationRev: performance.now() }));
  await screen.findByRole("button", { name: "Reports" });
});

it("calls the pages of a team what older services do", async () => {
  const team = makeOrg("team", { name: "Acme" });
  await renderSignedIn(<CommunitySettings route={parseRoute("/workspace/channels")} community={team} />, {
    state: { orgs: [team], server: { features: ["meetings"] } as never },
    answers: { "GET /v1/orgs/team": { org: team, permissions: { canViewUsage: true } } },
  });
  const pages = within(screen.getByRole("navigation", { name: "Community pages" }));
  await pages.findByRole("button", { name: "Usage" });
  const listed = [
    "Overview",
    "People",
    "Invitations",
    "Channels",
    "Meetings",
    "Usage",
    "Back to conversations",
  ];
  expect(pages.getAllByRole("button").map(({ textContent }) => textContent)).toEqual(listed);
});
