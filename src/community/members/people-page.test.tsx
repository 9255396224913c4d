/*
 * Renders the people page for an owner against prepared answers. One test follows the grouping,
 * the names and a search that finds nobody; the other has the service refuse a change of role and
 * then lets the list change from outside. Both start from the same helper, which takes answers to
 * add or replace.
 */
import { act, fireEvent, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it, vi } from "vitest";
import { ApiError } from "../../application/api/api";
import { makeOrg, makeUser } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import PeoplePage from "./people-page";

const org = makeOrg("o1", { myRole: "OWNER" });
const detail = {
  org,
  permissions: { isOwner: true, canViewDirectory: true, canInvite: true, canBan: true, canLeave: false },
  stats: { members: 3 },
} as never;
/**
 * `hoist` is what gives the role a group of its own. Cleo is the one who has it, so the other two
 * are counted under "Members — 2".
 */
const gardeners = { id: "r1", name: "Gardeners", hoist: true, position: 0 };
const people = [
  { ...makeUser("ada"), orgRole: "OWNER" },
  { ...makeUser("ben"), orgRole: "MEMBER", nickname: "Benny", title: "Labels everything" },
  { ...makeUser("cleo"), orgRole: "MEMBER", customRoles: [gardeners] },
];

/**
 * Requests with a query find nobody and those without return the three people. Answers given by a
 * test are spread last and win over these.
 */
const open = (answers: object = {}) =>
  renderSignedIn(<PeoplePage title="Members" detail={detail} />, {
    state: {
      orgs: [org],
      connection: "online",
      server: { features: ["community-moderation"] } as never,
    },
    answers: {
      "GET /v1/orgs/o1": detail,
      "GET /v1/orgs/o1/members": ({ route }: { route: string }) => ({
        members: route.includes("?q=") ? [] : people,
      }),
      ...answers,
    },
  });

it("groups people under the roles that stand out, and finds nobody where there is nobody", async () => {
  await open();
  const group = await screen.findByRole("region", { name: "Gardeners" });
  within(group).getByRole("heading", { name: "Gardeners — 1" });
  within(group).getByText("Cleo");
  screen.getByRole("heading", { name: "Members — 2" });
  // The nickname leads and the person's own name follows in brackets.
  expect(screen.getByText("Benny").closest("strong")?.textContent).toBe("Benny (Ben)");
  screen.getByText("@ben · Labels everything");
  await userEvent.type(screen.getByRole("searchbox", { name: "Search people" }), "zoe");
  await screen.findByText("No one matches.");
});

it("says under the row what the service refused, and shows what another moderator has changed", async () => {
  const engine = await open({
    "PATCH /v1/orgs/o1/members/ben": new ApiError(403, "forbidden", "You can't do that to this member."),
  });
  fireEvent.click(await screen.findByRole("button", { name: "Manage Ben" }));
  fireEvent.click(await screen.findByRole("menuitem", { name: /^Make admin/ }));
  expect((await screen.findByRole("alert")).textContent).toBe("You can't do that to this member.");
  // From here on the service knows Ada alone, but the page still shows the list it has.
  engine.answers["GET /v1/orgs/o1/members"] = { members: people.slice(0, 1) };
  // The member lists follow this revision, so moving it past the present makes them load again.
  act(() => engine.state.update((state) => ({ ...state, communitiesRev: performance.now() + 1 })));
  await vi.waitFor(() => expect(screen.queryByText("Benny")).toBeNull());
});
