/*
 * Checks the guide from three sides: the pure functions that work out ticks and progress, the home
 * card as it reacts to ticks, hiding and edits, and the way from a stored guide through the
 * settings draft and back. All three tests start from one fixture and change copies of it, so they
 * don't depend on each other's order.
 */
import { act, screen } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { expect, it } from "vitest";
import type { CommunityGuide } from "../../../contract/communities/community-records";
import { makeOrg } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { GuideHomeCard } from "./guide-home-card";
import { guideDraft, writtenGuide } from "./guide-rows";
import { addGuideTicks, GUIDE_CHANGED, guideProgress, markGuideTasksDone } from "./guide-ticks";

/**
 * Two tasks share channel c1 to show that one visit ticks both. "Old" has no id, so it can't be
 * ticked, yet it counts in the total of four.
 */
const guide: CommunityGuide = {
  welcome: "Hi",
  tasks: [
    { id: "t1", title: "Say hello", channelId: "c1" },
    { id: "t2", title: "Read on", channelId: "c1" },
    { title: "Old", channelId: "c1" },
    { id: "t3", title: "Look", channelId: "c2" },
  ],
  resources: [{ id: "r1", title: "FAQ", channelId: "c3", description: "Short answers" }],
};

it("ticks every task of a channel once, and none that has no id", () => {
  const ticks = addGuideTicks(new Map([["o2", ["x"]]]), "o1", guide, "c1");
  expect([...ticks]).toEqual([
    ["o2", ["x"]],
    ["o1", ["t1", "t2"]],
  ]);
  // `toBe` matters here: `markGuideTasksDone` compares identity to decide whether to write to the
  // store at all.
  expect(addGuideTicks(ticks, "o1", guide, "c1")).toBe(ticks);
  // The done list is t1, t2 and "gone". The last matches no task, so the result is 2 of 4 and not
  // 3.
  expect(guideProgress(guide, [...(ticks.get("o1") ?? []), "gone"])).toEqual([2, 4]);
});

it("shows what is done as soon as a channel was opened, and stays away until something else is in it", async () => {
  const org = makeOrg("o1", { guide });
  const engine = await renderSignedIn(<GuideHomeCard orgId="o1" />, { state: { orgs: [org] } });
  await screen.findByText("Get started · 0 of 4");
  // `markGuideTasksDone` only writes to the store and raises no event, so the test sends
  // GUIDE_CHANGED itself.
  await act(async () => {
    await markGuideTasksDone(engine.store, "o1", guide, "c2");
    window.dispatchEvent(new Event(GUIDE_CHANGED));
  });
  await screen.findByText("Get started · 1 of 4");
  expect(screen.getByRole("button", { name: "Done Look" })).toBeTruthy();

  await userEvent.click(screen.getByRole("button", { name: "Hide the guide for now" }));
  expect(screen.queryByRole("region")).toBeNull();
  const change = (next: CommunityGuide) =>
    act(async () => engine.state.update((state) => ({ ...state, orgs: [{ ...org, guide: next }] })));
  // A description isn't part of `guideSignature`, so the guide still counts as the one put away.
  // The welcome is part of it, and the next change brings the card back.
  await change({ ...guide, resources: guide.resources.map((row) => ({ ...row, description: "Long" })) });
  expect(screen.queryByRole("region")).toBeNull();
  await change({ ...guide, welcome: "Hello" });
  expect(screen.getByRole("region", { name: "Community guide" })).toBeTruthy();
});

it("keeps what the settings don't show of a guide", () => {
  const stored = { ...guide, colour: "green" };
  const draft = guideDraft(stored);
  const resources = draft.resources.map((row) => ({ ...row, title: " Questions " }));
  // A row with neither id nor channel is unfinished. It has to be missing from the result, whose
  // tasks equal the stored ones.
  const blank = { title: "New", channelId: null };
  expect(writtenGuide(stored, { welcome: " ", tasks: [...draft.tasks, blank], resources })).toEqual({
    ...stored,
    welcome: null,
    resources: [{ ...guide.resources[0], title: "Questions" }],
  });
});
