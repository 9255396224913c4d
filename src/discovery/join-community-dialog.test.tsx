import { screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it, vi } from "vitest";
import { ORIGIN } from "../../contract/deployment";
import { ApiError } from "../application/api/api";
import { getPreferences } from "../application/preferences/prefs";
import { makeOrg } from "../testing/records";
import { renderSignedIn } from "../testing/signed-in";
import JoinCommunityDialog from "./join-community-dialog";

const preview = (given: object = {}) => ({
  org: { id: "o1", name: "Windowsill Club", memberCount: 3 },
  role: "MEMBER",
  alreadyMember: false,
  ...given,
});
const ENDED = new ApiError(404, "invalid_invite", "This invitation doesn't work any more.");
const press = (name: string) => userEvent.click(screen.getByRole("button", { name }));

it.each([
  ["ABCD-EFGH-JKMN", "ABCD-EFGH-JKMN"],
  ["our-community", "our-community"],
  // Links that opened the app have lost their case.
  ["OUR-COMMUNITY", "our-community"],
])("asks at once what a link ending in %s is for, and again when that failed", async (code, asked) => {
  const answers = [new ApiError(503, "down", "Down for a moment."), preview()];
  const engine = await renderSignedIn(<JoinCommunityDialog code={code} onClose={() => {}} />, {
    answers: { "POST /v1/invites/preview": () => answers.shift() },
  });
  expect((await screen.findByRole("alert")).textContent).toContain("Down for a moment.");
  await press("Continue");
  await screen.findByText("You've been invited to join");
  expect(engine.requests.map(({ body }) => body)).toEqual([{ code: asked }, { code: asked }]);
});

it("tries a pasted link again that names an invitation in the community's own words", async () => {
  const answers = [new ApiError(503, "down", "Down for a moment."), preview()];
  await renderSignedIn(<JoinCommunityDialog onClose={() => {}} />, {
    answers: { "POST /v1/invites/preview": () => answers.shift() },
  });
  await userEvent.type(screen.getByLabelText("Invitation code"), `${ORIGIN}/invite/our-community`);
  await press("Continue");
  await screen.findByText("Down for a moment.");
  await press("Continue");
  await screen.findByText("You've been invited to join");
});

it("finds the code in a pasted message, and tells when the invitation ends before its guest has joined", async () => {
  const onClose = vi.fn();
  const accepts = [ENDED, { org: makeOrg("o1") }];
  const engine = await renderSignedIn(<JoinCommunityDialog onClose={onClose} />, {
    answers: {
      "POST /v1/invites/preview": preview(),
      "POST /v1/invites/accept": () => accepts.shift(),
    },
  });
  await press("Continue");
  expect(screen.getByRole("alert").textContent).toContain("Enter the invitation code you were given.");
  await userEvent.type(screen.getByLabelText("Invitation code"), "Come in: abcd-efgh-jkmn!");
  await press("Continue");
  await userEvent.click(await screen.findByRole("button", { name: "Join Windowsill Club" }));
  expect((await screen.findByRole("alert")).textContent).toContain(ENDED.message);
  await press("Join Windowsill Club");
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled());
  expect(getPreferences().orgId).toBe("o1");
  expect(engine.requests.filter(({ route }) => route.endsWith("accept"))[0]?.body).toEqual({
    code: "ABCD-EFGH-JKMN",
  });
});

it("opens the community of a member without asking anybody", async () => {
  const onClose = vi.fn();
  const engine = await renderSignedIn(<JoinCommunityDialog code="ABCD-EFGH-JKMN" onClose={onClose} />, {
    answers: { "POST /v1/invites/preview": preview({ alreadyMember: true, banned: true }) },
  });
  await userEvent.click(await screen.findByRole("button", { name: "You're already in. Open it" }));
  expect(onClose).toHaveBeenCalled();
  expect(screen.queryByRole("alert")).toBeNull();
  expect(engine.requests).toHaveLength(1);
});
