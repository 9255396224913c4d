import { fireEvent, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { makeOrg } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { CommunityRail } from "./community-rail";

test("the menu of a community is about the one that was pointed at, not the selected one", async () => {
  const orgs = [makeOrg("club", { name: "Club" }), makeOrg("choir", { name: "Choir" })];
  await renderSignedIn(<CommunityRail orgId="club" section="home" />, { state: { orgs } });
  fireEvent.contextMenu(screen.getByRole("button", { name: "Choir" }));
  expect(screen.getByRole("menu").getAttribute("aria-label")).toBe("Choir");
});
