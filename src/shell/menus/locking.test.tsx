/*
 * Checks the entry that locks and unlocks a community, as drawn from useLockEntries in an open
 * menu. Each test renders it signed in, with a community, a server feature and a faked answer for
 * the user's permissions. The first test covers a lock that has run out and compares the
 * explanation under each of two features. The second covers a running lock, its hint and the
 * request that ends it.
 */
import { fireEvent, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import type { Org } from "../../../contract/communities/community-records";
import type { ServerInfo } from "../../../contract/server-info";
import { AnchoredMenu } from "../../application/ui/menus/menu";
import { makeOrg } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { useLockEntries } from "./locking";

const OPEN = { anchor: document.body, point: null, close: () => {} };

/**
 * The hook needs a component to run in, and this one adds nothing but the menu.
 */
function Menu({ org }: { org: Org }) {
  return <AnchoredMenu menu={OPEN} label={org.name} entries={useLockEntries(org)} />;
}

/**
 * The same community goes into the state and into the faked answer, so both sources agree. The
 * permissions come only with that answer, which is why the tests wait with findByRole before they
 * click.
 */
async function open(given: Partial<Org>, permissions: object, feature = "community-safety") {
  const org = makeOrg("o1", given);
  return renderSignedIn(<Menu org={org} />, {
    state: { orgs: [org], server: { features: [feature] } as unknown as ServerInfo },
    answers: { "GET /v1/orgs/o1": { org, permissions, myRoles: [] }, "PUT /v1/orgs/o1/lock": {} },
  });
}

test.each([
  ["community-safety", "Nobody new can join and only moderators can chat."],
  ["security-actions", "Nobody new can join."],
])("with %s, who keeps order is told what a lock means", async (feature, meaning) => {
  // Both times lie one millisecond in the past, so they must count as over and the entry must read
  // "Lock community". This case has canBan alone, without canManageOrg.
  await open({ lockedUntil: Date.now() - 1, invitesPausedUntil: Date.now() - 1 }, { canBan: true }, feature);
  fireEvent.click(await screen.findByRole("menuitem", { name: "Lock community" }));
  expect(screen.getByText(`Lock for how long? ${meaning}`)).toBeTruthy();
});

test("a lock says how long it lasts, and ends at once", async () => {
  // The lock has a minute left, ample for it to be still running when the entry is drawn.
  const engine = await open({ lockedUntil: Date.now() + 60_000 }, { canManageOrg: true });
  // Matches just the beginning of the name, since the item's text also contains the hint with the
  // end of the lock.
  const unlock = await screen.findByRole("menuitem", { name: /^Unlock community/ });
  expect(unlock.textContent).toContain("Locked until ");
  fireEvent.click(unlock);
  // A null duration is the request that ends the lock, and it is sent by the click itself, with no
  // question in between.
  await vi.waitFor(() =>
    expect(engine.requests).toContainEqual(
      expect.objectContaining({ route: "PUT /v1/orgs/o1/lock", body: { duration: null } }),
    ),
  );
});
