/*
 * Runs the onboarding dialog against canned server answers and checks what it sends, where it
 * leads and what it tells the user. The asking helper builds the signed-in state and a map from
 * route to answer, in which an ApiError makes that route refuse. Tests replace single routes in
 * it, and the first one does so while the dialog is open.
 */
import { screen, waitFor } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { beforeEach, expect, it, vi } from "vitest";
import type { Org } from "../../../contract/communities/community-records";
import { ApiError } from "../../application/api/api";
import { makeOrg } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import OnboardingRunner from "./onboarding-runner";

/**
 * Option ids grow from the question's id: prompt("q1", "Tea") offers q1a as "Tea yes" and q1b as
 * "Tea no".
 */
const prompt = (id: string, title: string, more: object = {}) => ({
  id,
  title,
  options: [
    { id: `${id}a`, title: `${title} yes` },
    { id: `${id}b`, title: `${title} no` },
  ],
  ...more,
});
const PROMPTS = [
  prompt("q1", "Tea", { required: true }),
  prompt("q2", "Cake", { single: true, required: true }),
];

// The address outlives a test: the first one ends at /home/c/c1, so it has to be put back.
beforeEach(() => window.history.replaceState(null, "", "/home/c/c2"));

/**
 * The overrides are spread last and so win over the defaults. State and GET /v1/orgs share one
 * list, so fetching the communities again changes nothing.
 */
function asking(more: Record<string, unknown> = {}, org: Partial<Org> = {}) {
  const orgs = [makeOrg("o1", { onboarding: true, ...org })];
  return {
    state: { orgs },
    answers: {
      "GET /v1/orgs": { orgs },
      "GET /v1/orgs/o1/onboarding": { enabled: true, prompts: PROMPTS, answered: ["q1b"] },
      "POST /v1/orgs/o1/onboarding/finish": { startChannelId: "c1" },
      ...more,
    } as Record<string, unknown>,
  };
}

/**
 * Finds buttons only. Answers to a question that takes just one are radios and have to be clicked
 * by that role.
 */
const press = (name: string) => userEvent.click(screen.getByRole("button", { name }));

it("insists on what has to be answered, sends the whole choice, and leads to where members begin", async () => {
  const onClose = vi.fn();
  const { requests, answers } = await renderSignedIn(
    <OnboardingRunner orgId="o1" onClose={onClose} />,
    asking({ "POST /v1/orgs/o1/onboarding/answers": new ApiError(403, "limit_reached", "Too many roles.") }),
  );
  await screen.findByRole("dialog", { name: "A few questions" });
  // The served answers hold q1b, so this press takes a chosen answer back and leaves the required
  // question empty.
  await press("Tea no");
  await press("Done");
  expect(screen.getByRole("alert").textContent).toBe('Answer "Tea"');
  await press("Tea yes");
  expect(screen.queryByRole("alert")).toBeNull();
  // Cake takes one answer, so the second click replaces the first and only q2b gets sent.
  await userEvent.click(screen.getByRole("radio", { name: "Cake yes" }));
  await userEvent.click(screen.getByRole("radio", { name: "Cake no" }));
  await press("Done");
  await screen.findByText("Too many roles.");
  expect(window.location.pathname).toBe("/home/c/c2");

  // Changing the map lets the next try through, with the choices made before the refusal still in
  // place.
  answers["POST /v1/orgs/o1/onboarding/answers"] = {};
  await press("Done");
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  // The refused try went to the same route, so the last request is the one to look at.
  const sent = requests.findLast(({ route }) => route.endsWith("/answers"));
  expect(sent?.body).toEqual({ optionIds: ["q1a", "q2b"] });
  expect(window.location.pathname).toBe("/home/c/c1");
});

// The refusal about the rules is told in the app's own words instead of the server's "No", while
// the one about a question passes on the server's message.
it.each([
  [new ApiError(403, "rules_not_agreed", "No"), "Agree to this community's rules first, then finish."],
  [new ApiError(403, "question_not_answered", 'Answer "Tea" first.'), 'Answer "Tea" first.'],
])("finishes without questions that can't be had, and says why it can't: %s", async (refusal, text) => {
  const onClose = vi.fn();
  const engine = await renderSignedIn(
    <OnboardingRunner orgId="o1" onClose={onClose} />,
    asking({
      "GET /v1/orgs/o1/onboarding": new ApiError(404, "not_found", "Gone"),
      "POST /v1/orgs/o1/onboarding/finish": refusal,
    }),
  );
  // It closes even though finishing failed, so the reason has to outlive the dialog as a notice.
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  expect(engine.state.get().notices.map((notice) => notice.text)).toEqual([text]);
});

it("finishes nothing for who leaves for later", async () => {
  const onClose = vi.fn();
  const { requests } = await renderSignedIn(<OnboardingRunner orgId="o1" onClose={onClose} />, asking());
  await screen.findByRole("dialog");
  await press("Later");
  expect(onClose).toHaveBeenCalledOnce();
  // Neither answers nor the finish may have been posted.
  expect(requests.filter(({ route }) => route.startsWith("POST"))).toEqual([]);
});
