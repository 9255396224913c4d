/*
 * Checks the bell through its menu, against an engine with canned answers. Each test opens the
 * menu with given preferences and server features, then reads the entries or picks one. The
 * changes go through the real preference code, so the tests wait until the engine's state shows
 * them.
 */
import { screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test, vi } from "vitest";
import {
  EMPTY_WORKSPACE_PREFS,
  type WorkspacePrefs,
} from "../../../../contract/conversations/workspace-prefs";
import { refreshPreferences } from "../../../application/preferences/workspace-prefs-sync";
import { makeEngine } from "../../../testing/engine";
import { byId, makeConversation } from "../../../testing/records";
import { renderSignedIn } from "../../../testing/signed-in";
import { ChannelNotificationBell } from "./notification-bell";

/**
 * Its category is the key under which the first test sets a level, and its workspace is the one
 * that the canned answers serve.
 */
const channel = makeConversation("c1", { type: "CHANNEL", orgId: "o1", categoryId: "loud" });

/**
 * Gives back a reader for the current preferences, not a snapshot, so that a test can ask again
 * after a change. The canned PUT echoes what was sent, with revision 2 after the loaded 1.
 */
async function open(given: Partial<WorkspacePrefs>, features: string[] = []) {
  const engine = await makeEngine({
    state: { server: { features } as never, conversations: byId(channel) },
    answers: {
      "GET /v1/me/preferences/o1": {
        workspaceId: "o1",
        rev: 1,
        prefs: { ...EMPTY_WORKSPACE_PREFS, ...given },
      },
      "PUT /v1/me/preferences/o1": ({ body }: { body: object }) => ({ workspaceId: "o1", rev: 2, ...body }),
    },
  });
  // Loaded before rendering, so the menu opens with the given preferences in place.
  await refreshPreferences(engine, ["o1"]);
  await renderSignedIn(<ChannelNotificationBell channel={channel} />, engine);
  await userEvent.click(screen.getByRole("button"));
  const choose = (name: string) => userEvent.click(screen.getByRole("menuitem", { name }));
  return { prefs: () => engine.state.get().nav.o1, choose };
}

test("a channel that was silenced for good goes back to what its category says", async () => {
  // Unmuting removes the channel's own "none", which leaves an empty record and lets the
  // category's "mentions" apply.
  const { prefs, choose } = await open({ notify: { c1: "none" }, categoryNotify: { loud: "mentions" } });
  screen.getByText("Muted until you turn it back on");
  screen.getByRole("menuitemradio", { name: "Default (Only @mentions)" });
  await choose("Unmute");
  await vi.waitFor(() => expect(prefs()?.notify).toEqual({}));
  screen.getByRole("button", { name: "Notification settings" });
});

test("a mute for some hours ends by itself, where the service can do that", async () => {
  const { prefs, choose } = await open({}, ["channel-preferences"]);
  // Read before the click, so the stored end is at least this plus 10,800,000 ms, however long the
  // click takes.
  const now = Date.now();
  await choose("For 3 hours");
  await vi.waitFor(() => expect(prefs()?.mutedUntil?.c1).toBeGreaterThanOrEqual(now + 3 * 3_600_000));
  screen.getByRole("button", { name: /^Notifications muted until/ });
});

test("elsewhere a channel can only be muted for good", async () => {
  await open({});
  // The levels have the role menuitemradio, so this lists only the muting entries.
  expect(screen.getAllByRole("menuitem").map(({ textContent }) => textContent)).toEqual([
    "Until I turn it back on",
  ]);
});
