/*
 * Checks in which order notification rules win, and how the notifications page shows them and
 * answers clicks, against stubbed browser globals. The table of rules runs `ruleSource` twice on
 * each conversation, first with the plain preferences and then under a community pause. The page
 * tests render with one shared state and act as a user would. Before each test the hook resets
 * preferences, permission and fetch, so a test that needs another permission calls `allow` again
 * before it renders.
 */
import { screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test, vi } from "vitest";
import type { WorkspacePrefs } from "../../../contract/conversations/workspace-prefs";
import { ApiError } from "../../application/api/api";
import { initRuntimeConfig } from "../../application/api/config";
import { getPreferences, resetPreferences } from "../../application/preferences/prefs";
import { byId, makeConversation, makeOrg } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import NotificationsPage from "./notifications-page";
import { ruleSource } from "./rule-source";

/**
 * One reading serves the whole file, so a pause that ends a single millisecond before or after it
 * falls on a known side.
 */
const NOW = Date.now();
const channel = (id: string, categoryId: string | null = null) =>
  makeConversation(id, { type: "CHANNEL", name: id, orgId: "club", categoryId });

/**
 * `muted` has a level of its own and a running pause, and is listed below in the category `quiet`,
 * so it shows that the pause wins. The pause of `over` ended at NOW - 1, so it falls through to
 * the community's default.
 */
const PREFS: WorkspacePrefs = {
  starred: [],
  sections: [],
  collapsed: [],
  notify: { own: "all", muted: "all" },
  mutedUntil: { muted: NOW + 60_000, over: NOW - 1 },
  categoryNotify: { quiet: "none" },
  community: { level: "mentions", suppressEveryone: false },
};

test.each([
  [channel("muted", "quiet"), "Conversation pause"],
  [channel("own", "quiet"), "Conversation override"],
  [channel("other", "quiet"), "Category default"],
  [channel("over"), "Community default"],
  [makeConversation("friend"), "Default"],
])("the rule for $id", (conversation, source) => {
  expect(ruleSource(PREFS, conversation, NOW)).toBe(source);
  const paused = { ...PREFS, community: { ...PREFS.community, mutedUntil: NOW + 1 } } as WorkspacePrefs;
  // A conversation's own pause is the one rule that outranks the community's. `own`, for example,
  // goes from "Conversation override" to "Community pause", while `muted` keeps its source.
  const expected = conversation.id === "muted" ? source : "Community pause";
  expect(ruleSource(paused, conversation, NOW)).toBe(expected);
});

function allow(permission: NotificationPermission, requested = permission) {
  // Asking writes the answer back into the stub, so a later read of `Notification.permission`
  // agrees with what the request returned. Without `requested`, asking changes nothing.
  const notice = { permission, requestPermission: vi.fn(async () => (notice.permission = requested)) };
  vi.stubGlobal("Notification", notice);
}

beforeEach(async () => {
  resetPreferences();
  allow("default");
  vi.stubGlobal("fetch", async () => Response.json({}));
  await initRuntimeConfig().catch(() => {});
});

const state = {
  orgs: [makeOrg("club", { name: "Windowsill Club" })],
  conversations: byId(channel("seeds"), makeConversation("friend")),
  nav: { club: PREFS },
};

test("conversations are found with what decides about them, and a failed pause says so", async () => {
  const answers = { "PATCH /v1/users/me": new ApiError(500, "oops", "") };
  await renderSignedIn(<NotificationsPage title="Notifications" />, { state, answers });
  await userEvent.type(screen.getByRole("searchbox", { name: "Find notification rules" }), "SEED");
  const list = within(screen.getByRole("list", { name: "Conversations" }));
  // `textContent` joins neighbouring elements without a space, hence "ClubCommunity" and
  // "defaultOnly". No rule in PREFS names `seeds`, so the community's level decides.
  expect(list.getByRole("button").textContent).toBe("#seeds Windowsill ClubCommunity defaultOnly mentions");
  // This adds to what is already typed, so the search becomes "SEEDzzz".
  await userEvent.type(screen.getByRole("searchbox"), "zzz");
  screen.getByText("No matching conversations.");
  await userEvent.click(screen.getByRole("button", { name: "Pause all for 1 hour" }));
  await screen.findByText("That didn't work. Try again.");
  screen.getByText("Account notifications active");
});

test.each([
  ["granted", true, "on"],
  ["denied", false, "off"],
] as const)("notices that the browser has %s", async (answer, isOn, choice) => {
  allow("default", answer);
  await renderSignedIn(<NotificationsPage title="Notifications" />, { state });
  await userEvent.click(screen.getByRole("switch", { name: "Desktop notifications" }));
  await vi.waitFor(() =>
    expect(getPreferences()).toMatchObject({ notifications: isOn, notifyChoice: choice }),
  );
});

test("where the desktop app shows none, the way leads to its settings", async () => {
  allow("denied");
  vi.stubGlobal("vantroDesktop", {});
  const opened = vi.fn();
  // `once` drops the listener after the click, so it doesn't linger into the next test.
  window.addEventListener("vantro:desktop-settings", opened, { once: true });
  await renderSignedIn(<NotificationsPage title="Notifications" />, { state });
  await userEvent.click(screen.getByRole("button", { name: "Desktop settings" }));
  expect(opened).toHaveBeenCalled();
  screen.getByText(/^This computer can't receive notifications while Vantro is closed/);
});

test("the switch doesn't promise notices that this computer can't show", async () => {
  allow("granted");
  vi.stubGlobal("vantroDesktop", { state: async () => ({ withoutEffect: ["notifications"] }) });
  await renderSignedIn(<NotificationsPage title="Notifications" />, { state });
  await screen.findByText(/^This computer can't show notifications yet/);
});
