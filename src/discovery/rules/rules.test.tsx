/*
 * Runs the bar that asks for agreement, the start of the rules channel and the settings page
 * against canned answers. `club` supplies the signed-in state and a table of answers by method and
 * path, in which a test replaces single entries to cause a failure or to record what is sent. Its
 * answers share one variable, so agreeing in one request changes what a later fetch of the
 * communities returns.
 */
import { screen, waitFor, within } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import * as v from "valibot";
import { beforeEach, expect, it, vi } from "vitest";
import type { Org } from "../../../contract/communities/community-records";
import type { CommunityRule } from "../../../contract/communities/community-rule-records";
import { ApiError } from "../../application/api/api";
import { OrgDetail } from "../../community/org-records";
import { makeOrg } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { RulesAgreeBar } from "./rules-agree-bar";
import { RulesConversationStart } from "./rules-conversation-start";
import RulesSettingsPage from "./rules-settings-page";

const KIND = { id: "r1", title: "Be kind", description: "Also on Mondays" };
const summary = { channelId: "c1", required: true, count: 1, agreedAt: null, mustAgree: true };

// The address outlives a test, so it is set anew before each one. It names `c2`, while the rules
// channel is `c1`.
beforeEach(() => window.history.replaceState(null, "", "/home/c/c2"));

/** A service with these rules, which remembers who has agreed. */
function club(rules: CommunityRule[], more: Partial<Org> = {}) {
  const org = makeOrg("o1", { name: "Club", rulesChannel: summary, ...more });
  // Keeps the name and the other overrides of `org`, but replaces `rulesChannel` as a whole, even
  // one that came in through `more`.
  const agreed = { ...org, rulesChannel: { ...summary, mustAgree: false, agreedAt: 5 } };
  // The answer for the communities is a function that reads this when it is called; a plain object
  // there would go on returning the org from before the agreement.
  let current = org;
  return {
    state: { orgs: [org] },
    answers: {
      "GET /v1/orgs": () => ({ orgs: [current] }),
      "GET /v1/orgs/o1/rules": { ...summary, rules },
      "POST /v1/orgs/o1/rules/agree": () => {
        current = agreed;
        return { ...agreed.rulesChannel, rules };
      },
    } as Record<string, unknown>,
  };
}

it("asks in the composer's place, and again after a failure, until the user agrees", async () => {
  const { state, answers } = club([KIND]);
  // Put aside so that the working answer can return after the failure, while the same dialog is
  // still open.
  const agree = answers["POST /v1/orgs/o1/rules/agree"];
  answers["POST /v1/orgs/o1/rules/agree"] = new ApiError(503, "busy", "The service is busy.");
  const engine = await renderSignedIn(<RulesAgreeBar orgId="o1" />, { state, answers });
  await userEvent.click(screen.getByRole("button", { name: "Read the rules" }));
  const dialog = within(await screen.findByRole("dialog", { name: "Rules" }));
  await dialog.findByText("Also on Mondays");
  await userEvent.click(dialog.getByRole("button", { name: "I agree" }));
  await dialog.findByText("The service is busy.");
  engine.answers["POST /v1/orgs/o1/rules/agree"] = agree;
  await userEvent.click(dialog.getByRole("button", { name: "I agree" }));
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
  // A closed dialog alone wouldn't show that the agreement was kept, so the app's state must have
  // lost `mustAgree` too.
  expect(engine.state.get().orgs[0]?.rulesChannel?.mustAgree).toBe(false);
});

// The cases fix an order of precedence: listed rules win over the community's plain text, the text
// fills in for an empty list, and the notice appears when both are missing.
it.each([
  ["the words from before there was a list", [], "No spam", "No spam"],
  ["that there are none", [], null, "This community hasn't written its rules yet."],
  ["the list first", [KIND], "No spam", "Be kind"],
])("begins the rules channel with %s", async (_, rules, plain, text) => {
  // `mustAgree` is false while `agreedAt` is still null from `summary`, which is the state of
  // someone who was never asked.
  const { state, answers } = club(rules, { rules: plain, rulesChannel: { ...summary, mustAgree: false } });
  await renderSignedIn(<RulesConversationStart orgId="o1" />, { state, answers });
  await screen.findByText(text);
  // Whoever was never asked to agree isn't told that they did.
  expect(screen.queryByRole("button")).toBeNull();
  expect(screen.queryByText("You agreed to these rules.")).toBeNull();
});

it("says that the rules can't be had", async () => {
  const { state, answers } = club([]);
  answers["GET /v1/orgs/o1/rules"] = new ApiError(503, "busy", "Busy");
  await renderSignedIn(<RulesConversationStart orgId="o1" />, { state, answers });
  expect((await screen.findByRole("alert")).textContent).toBe("Couldn't load the rules. Try again.");
});

it("shows members' view of what is written, and saves it once it makes sense", async () => {
  const { state, answers } = club([KIND]);
  // Plays a service that gives ids to new rules. The default `id` stands before the spread, so a
  // rule that brings its own, such as `r1`, keeps it.
  const put = vi.fn(({ body }) => ({
    ...summary,
    rules: body.rules.map((rule: object) => ({ id: "new", ...rule })),
  }));
  answers["PUT /v1/orgs/o1/rules"] = put;
  const detail = v.parse(OrgDetail, { org: state.orgs[0], permissions: {} });
  await renderSignedIn(<RulesSettingsPage title="Rules" detail={detail} />, { state, answers });
  const save = () => screen.getByRole("button", { name: "Save" });
  await userEvent.click(await screen.findByRole("button", { name: "Add a rule" }));
  // The description is filled in first, which leaves the new row in the one state that must block
  // saving. Its field has a name that goes on after `Rule 2: `, while the title's field is called
  // exactly `Rule 2`.
  await userEvent.type(screen.getByRole("textbox", { name: /^Rule 2: / }), "Hide the ending");
  await screen.findByText(/Every rule needs a title\.$/);
  expect(save().hasAttribute("disabled")).toBe(true);
  await userEvent.type(screen.getByRole("textbox", { name: "Rule 2" }), "No spoilers");
  await userEvent.click(screen.getByRole("button", { name: "Move rule 2 up" }));
  await userEvent.click(screen.getByRole("button", { name: "Add a rule" }));
  // There are three rows by now, but the heading says 2 because the one just added is blank.
  const preview = within(screen.getByRole("region", { name: "Rules · 2" }));
  // `textContent` joins number, title and description without spaces. The numbers follow the new
  // order, so the moved rule is 1.
  expect(preview.getAllByRole("listitem").map(({ textContent }) => textContent)).toEqual([
    "1No spoilersHide the ending",
    "2Be kindAlso on Mondays",
  ]);
  await userEvent.click(save());
  await screen.findByText("Rules saved.");
  const spoilers = { title: "No spoilers", description: "Hide the ending" };
  // The body has the order after the move, no id for the new rule and no trace of the blank row.
  expect(put.mock.calls[0]?.[0].body).toEqual({ channelId: "c1", required: true, rules: [spoilers, KIND] });
  // Once saved, the form holds the two stored rules again, so the blank third row is gone.
  expect(screen.queryByRole("textbox", { name: "Rule 3" })).toBeNull();
});
