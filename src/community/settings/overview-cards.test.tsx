/*
 * Drives the cards of the community settings as a signed-in person would, and checks what reaches
 * the service. Cards are rendered with canned answers keyed by method and path, and the requests
 * made are recorded for the assertions. Some answers keep state or are swapped halfway through a
 * test, which is how saving, failing and trying again are played out. Fields and buttons are
 * mostly found by role and name, so a changed label breaks these tests.
 */
import { cleanup, screen, waitFor, within } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import * as v from "valibot";
import { beforeEach, expect, test, vi } from "vitest";
import type { Org } from "../../../contract/communities/community-records";
import { ApiError } from "../../application/api/api";
import { byId, makeOrg, makeUser } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { AppearanceCard } from "../look/appearance-card";
import { TagCard } from "../look/tag-card";
import { OrgDetail } from "../org-records";
import { serverWith } from "../testing/server";
import { DetailsCard } from "./details-card";
import { DiscoverySection } from "./discovery-card";
import { GuestPolicyCard } from "./guest-policy-card";
import { MembershipCard } from "./membership-card";
import { OwnershipCard } from "./ownership-card";

/**
 * Shared by the tests, so it must not be altered. A test that needs another community spreads this
 * one into a new object, and keeping copies it.
 */
const club = makeOrg("o1", { name: "Club", myRole: "OWNER", description: "Old" });

// The address outlives a test: deleting a community ends at /home, and whatever runs next would
// otherwise start there.
beforeEach(() => window.history.replaceState(null, "", "/workspace/overview"));

/** A service that keeps what is saved. */
function keeping(org: Org) {
  // A copy, so that a PATCH doesn't write into the shared club. The answers copy it once more, so
  // that a later PATCH can't reach into a record the page already holds.
  const kept = { ...org };
  return {
    "GET /v1/orgs": () => ({ orgs: [{ ...kept }] }),
    "GET /v1/orgs/o1": () => ({ org: { ...kept }, permissions: {} }),
    "PATCH /v1/orgs/o1": ({ body }: { body: unknown }) => void Object.assign(kept, body),
  };
}

/**
 * Gives the bodies in the order they were sent. Comparing the whole list thus also checks how many
 * requests there were: a second PATCH would fail a toEqual with one entry.
 */
const sent = (requests: readonly { route: string; body: unknown }[], route: string) =>
  requests.filter((request) => request.route === route).map(({ body }) => body);
const button = (name: string) => screen.getByRole("button", { name });
const isDisabled = (name: string) => button(name).hasAttribute("disabled");

// The PATCH must hold the name and nothing else. Sending the unchanged description along could
// undo what another admin has just written there.
test("only what was changed is saved, as somebody else may be at the rest", async () => {
  const { requests } = await renderSignedIn(<DetailsCard org={club} />, { answers: keeping(club) });
  const name = screen.getByRole("textbox", { name: "Name" });
  await userEvent.type(name, "  ");
  // "Club" followed by two spaces is no change once trimmed, so there is nothing to save. The
  // trailing space of "Garden Club " is likewise gone from the body below.
  expect(isDisabled("Save")).toBe(true);
  await userEvent.clear(name);
  await userEvent.type(name, "Garden Club ");
  await userEvent.click(button("Save"));
  await waitFor(() => expect(sent(requests, "PATCH /v1/orgs/o1")).toEqual([{ name: "Garden Club" }]));
});

test("a tag is made of what was typed, and taken away with the text", async () => {
  const { requests } = await renderSignedIn(<TagCard org={{ ...club, tag: "OLD" }} canEdit />, {
    answers: keeping({ ...club, tag: "OLD" }),
  });
  const field = screen.getByRole<HTMLInputElement>("textbox", { name: "Community tag" });
  await userEvent.clear(field);
  await userEvent.type(field, "s-");
  // The field itself corrects the text: the letter is raised and the hyphen dropped. What remains
  // is one character, too little to save, and "ill" then makes it "SILL".
  expect(field.value).toBe("S");
  expect(isDisabled("Save tag")).toBe(true);
  await userEvent.type(field, "ill");
  await userEvent.click(button("Save tag"));
  await waitFor(() => expect(sent(requests, "PATCH /v1/orgs/o1")).toEqual([{ tag: "SILL" }]));
});

// One case for each way to fail: 0 is under the minimum, 366 over the maximum, 2.5 isn't whole and
// "3e" isn't a number. A field of type number would report "3e" as empty, which would pass as no
// limit.
test.each(["0", "366", "2.5", "3e"])("guests can't stay for %s days", async (days) => {
  await renderSignedIn(<GuestPolicyCard org={club} />);
  await userEvent.type(screen.getByRole("textbox"), days);
  expect(isDisabled("Save")).toBe(true);
});

// The second render is given what the first returned, so it goes on with the same engine. A copy
// of the listing left over from before the save would show up here as "Old".
test("whoever comes back finds the line for Discover that they have just saved", async () => {
  const listing = { discoverable: true, description: "Old", listed: true };
  const route = "/v1/orgs/o1/discovery";
  const change = ({ body }: { body: unknown }) => Object.assign(listing, body);
  const answers = { [`GET ${route}`]: () => ({ ...listing }), [`PUT ${route}`]: change };
  const engine = await renderSignedIn(<DiscoverySection orgId="o1" />, { answers });
  const line = () => screen.findByRole<HTMLInputElement>("textbox", { name: "One-line description" });
  await userEvent.type(await line(), " and new");
  await userEvent.click(button("Save"));
  // Waits until the save is through. Unmounting earlier would test an interrupted save instead.
  await screen.findByRole("button", { name: "Saved" });
  cleanup();
  await renderSignedIn(<DiscoverySection orgId="o1" />, engine);
  expect((await line()).value).toBe("Old and new");
});

// Colour and banner go out as separate requests, so one can succeed while the other fails. The
// next try must then send just what is still missing.
test("a banner that was refused waits for the next try, and the colour is saved", async () => {
  // Gives the picture's preview a fixed address, so that the test doesn't hang on the environment
  // being able to make one.
  vi.stubGlobal("URL", Object.assign(URL, { createObjectURL: () => "blob:new", revokeObjectURL: () => {} }));
  // Read through a function when the request comes, so assigning to it later changes what the
  // second try gets.
  let answer: unknown = new ApiError(413, "too_large", "That picture is too large.");
  const { requests } = await renderSignedIn(<AppearanceCard org={club} canEdit />, {
    state: { orgs: [club], server: serverWith("animated-community-images") },
    answers: { ...keeping(club), "PUT /v1/orgs/o1/banner": () => answer },
  });
  await userEvent.click(button("Teal"));
  const picture = new File([new Uint8Array(4)], "banner.gif", { type: "image/gif" });
  await userEvent.upload(document.querySelector("input[type=file]") as HTMLInputElement, picture);
  await userEvent.click(button("Save appearance"));
  await screen.findByText("That picture is too large.");
  // The colour was saved although the banner was refused with 413.
  expect(sent(requests, "PATCH /v1/orgs/o1")).toEqual([{ accent: "#14b8a6" }]);
  answer = {};
  await userEvent.click(button("Save appearance"));
  // With nothing left to save there is nothing to cancel. Waiting for that first makes the count
  // below cover the whole second try, which must not have sent the colour again.
  await waitFor(() => expect(isDisabled("Cancel")).toBe(true));
  expect(sent(requests, "PATCH /v1/orgs/o1")).toHaveLength(1);
});

/**
 * Put through the schema and not just cast, so the card gets a detail of the shape the app itself
 * works with.
 */
const owner = v.parse(OrgDetail, { org: club, permissions: { isOwner: true } });

// The first try fails with 503 and the second succeeds. Both must carry the same body, so that a
// repeated request can be told from a new one.
test("a community ends by its exact name, and once however often it is tried", async () => {
  const { requests, answers } = await renderSignedIn(<MembershipCard {...owner} />, {
    state: { orgs: [club] },
    answers: { "DELETE /v1/orgs/o1": new ApiError(503, "busy", "Try again later.") },
  });
  await userEvent.click(button("Delete community…"));
  const field = screen.getByRole("textbox");
  // The space at the end is deliberate: unlike the transfer of ownership, deletion doesn't trim
  // the name before comparing.
  await userEvent.type(field, "Club ");
  expect(isDisabled("Delete community")).toBe(true);
  await userEvent.type(field, "{Backspace}");
  await userEvent.click(button("Delete community"));
  await screen.findByText("Try again later.");
  // Changes the answers object that the render handed back, which replaces the failure without
  // rendering anew.
  answers["DELETE /v1/orgs/o1"] = {};
  await userEvent.click(button("Delete community"));
  await waitFor(() => expect(window.location.pathname).toBe("/home"));
  const [first, second] = sent(requests, "DELETE /v1/orgs/o1");
  expect(second).toEqual(first);
  // Matches loosely, as the body may hold more than the name. The line before has already compared
  // the two bodies in full.
  expect(first).toMatchObject({ confirmName: "Club" });
});

// Of the four members Ben alone may be offered: Ada and "me" are owners already, and Gus is a
// guest.
test("a community is handed to a member, not to a guest or another owner", async () => {
  const members = [
    makeUser("ada", { orgRole: "OWNER" }),
    makeUser("ben", { orgRole: "MEMBER" }),
    makeUser("gus", { orgRole: "GUEST" }),
    makeUser("me", { orgRole: "OWNER" }),
  ];
  const { requests } = await renderSignedIn(<OwnershipCard org={club} />, {
    state: { users: byId(...members) },
    answers: { "GET /v1/orgs/o1/members": { members }, "POST /v1/orgs/o1/ownership": {} },
  });
  await userEvent.click(button("Transfer ownership…"));
  const dialog = within(screen.getByRole("dialog"));
  const options = await dialog.findAllByRole("option");
  expect(options.map(({ textContent }) => textContent)).toEqual([expect.stringContaining("Ben")]);
  if (options[0]) await userEvent.click(options[0]);
  // The leading space is ignored when the name is compared, yet the request carries the text
  // exactly as typed.
  await userEvent.type(dialog.getByRole("textbox"), " Club");
  await userEvent.click(dialog.getByRole("button", { name: "Transfer" }));
  await waitFor(() =>
    expect(sent(requests, "POST /v1/orgs/o1/ownership")).toEqual([{ userId: "ben", confirmName: " Club" }]),
  );
});
