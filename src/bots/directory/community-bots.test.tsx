/*
 * Follows two bots through a community's page: Dice is added from the directory, Wren by its id,
 * and then removing Dice fails. The made-up server keeps a list of members that grows with each
 * install, so the page shows a bot as present only after it has read the members again. The steps
 * depend on their order, as the counts in the headings and the answer to the next install come
 * from the steps before.
 */
import { screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test, vi } from "vitest";
import { ApiError } from "../../application/api/api";
import type { OrgDetail } from "../../community/org-records";
import { serverWith } from "../../community/testing/server";
import { makeOrg, makeUser } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { CommunityBots } from "./community-bots";

/**
 * Only the org is filled in, and the cast stands for the rest, so a component that reads more of
 * the detail needs more here.
 */
const detail = { org: makeOrg("o1", { name: "Club" }) } as OrgDetail;
/**
 * Built for the edges of a directory row: a category the client doesn't know, no description, no
 * owner, and one command more than the row names.
 */
const listed = {
  id: "b1",
  username: "dice",
  displayName: "Dice",
  description: "",
  category: "brand-new",
  installCount: 1,
  commands: ["a", "b", "c", "d", "e"].map((name) => ({ name, description: "" })),
  owner: null,
  listedAt: 1,
};
const found = { id: "b2", username: "wren", displayName: "Wren", public: false, owner: null, commands: 0 };
const press = (name: string) => userEvent.click(screen.getByRole("button", { name }));

test("bots come by their id or from the directory, and go again", async () => {
  const members = [makeUser("ada")];
  // Makes the answer to an install. The member joins when the request is answered, not when add is
  // called, and only Dice counts as newly installed.
  const add = (id: string) => () => {
    members.push(makeUser(id, { bot: true, displayName: id === "b1" ? "Dice" : "Wren" }));
    return { installed: id === "b1" };
  };
  const answers: Record<string, unknown> = {
    "GET /v1/orgs/o1/members": () => ({ members: [...members] }),
    "GET /v1/bot-directory": { bots: [listed], nextCursor: null },
    "GET /v2/bots/b2": { bot: found },
    "POST /v1/orgs/o1/bots": add("b1"),
    "DELETE /v1/orgs/o1/bots/b1": new ApiError(503, "down", "The server had a problem."),
  };
  const engine = await renderSignedIn(<CommunityBots detail={detail} />, {
    state: { server: serverWith("bots", "bot-directory") },
    answers,
  });
  // All five commands are counted but /e isn't named, and the missing owner leaves no gap between
  // the dots.
  await screen.findByText("@dice · in 1 community · 5 commands: /a /b /c /d");
  await press("Add Dice");
  await screen.findByText("Bots here · 1");
  // The button turns only when the new member has come back as part of the installed set.
  expect(screen.getByRole("button", { name: "Dice is added" })).toHaveProperty("disabled", true);

  // Changes the same object the server answers from, so the next install brings in Wren.
  answers["POST /v1/orgs/o1/bots"] = add("b2");
  const field = screen.getByLabelText("Bot ID");
  await userEvent.type(field, "no such.id");
  await press("Look up");
  screen.getByText(/^A bot ID is letters/);
  await userEvent.clear(field);
  // The spaces must be trimmed away, as only the route ending in b2 has an answer.
  await userEvent.type(field, " b2 ");
  await press("Look up");
  await userEvent.click(await screen.findByRole("button", { name: "Add to community" }));
  // The server said installed: false, which the card tells as news while still emptying the field.
  await screen.findByText("Wren is already here.");
  expect(field).toHaveProperty("value", "");

  const here = await screen.findByRole("region", { name: "Bots here · 2" });
  // Both rows have a Remove button; the first is Dice, whose removal is set to fail.
  await userEvent.click(within(here).getAllByRole("button", { name: "Remove" })[0] as HTMLElement);
  await userEvent.click(within(screen.getByRole("dialog")).getByRole("button", { name: "Remove" }));
  await screen.findByText("The server had a problem.");
  // A removal that fails must leave both bots in the list.
  expect(within(here).getAllByRole("listitem")).toHaveLength(2);

  await userEvent.type(screen.getByRole("searchbox"), "dice");
  await userEvent.click(screen.getByRole("radio", { name: "Games" }));
  // Waits because the typed words reach the request only after a pause. Choosing "Games" leaves
  // the sort at most_used, and the null cursor isn't in the address.
  await vi.waitFor(() =>
    expect(engine.requests.at(-1)?.route).toBe("GET /v1/bot-directory?q=dice&category=games&sort=most_used"),
  );
});
