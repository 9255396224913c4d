/*
 * Checks that a friend's row follows the app's state rather than the record it was given, and that
 * being blocked overrides a presence that says online.
 */
import { act, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { knownUsers, makeUser } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { FriendRow } from "./friend-row";

test("a friend's new status shows while the list stays as it was fetched", async () => {
  const ben = makeUser("ben", { statusText: "At lunch" });
  const { state } = await renderSignedIn(<FriendRow person={ben} />, { state: { users: knownUsers(ben) } });
  expect(screen.getByText("At lunch")).toBeDefined();
  // Changes the state alone. The row is still given the old record with "At lunch".
  const users = knownUsers({ ...ben, statusText: "Back again" });
  act(() => state.update((current) => ({ ...current, users })));
  expect(screen.getByText("Back again")).toBeDefined();
});

test("shows a blocked person as away, whatever they are", async () => {
  // Both fields say online, so "Offline" below can come from isBlocked alone.
  const eve = makeUser("eve", { online: true, presence: "online" });
  const row = <FriendRow person={eve} line="Blocked" isBlocked />;
  await renderSignedIn(row, { state: { users: knownUsers(eve) } });
  expect(screen.getByLabelText("Offline")).toBeDefined();
});
