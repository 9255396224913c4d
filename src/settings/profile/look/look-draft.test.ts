/*
 * Runs the look draft hook against an engine with prepared answers and checks undoing, applying
 * and conflicts. The hook is given the plain look as the saved one, while the server's answer may
 * hold a different look; that gap plays the part of another device.
 */
import { act, renderHook, waitFor } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import type { ProfileStyle } from "../../../../contract/people/people-records";
import { DEFAULT_PROFILE_STYLE } from "../../../../contract/people/profile-style";
import { makeEngine } from "../../../testing/engine";
import { makeUser } from "../../../testing/records";
import { useLookDraft } from "./look-draft";

const PLAIN = DEFAULT_PROFILE_STYLE;

/**
 * `latest` is what the server reports when the draft is applied, not what the hook starts from.
 */
async function startDraft(latest: Partial<ProfileStyle>) {
  const user = {
    ...makeUser("me"),
    identityKey: "key",
    fingerprint: "0",
    styleRevision: "7",
    profileStyle: { ...PLAIN, ...latest },
  };
  const engine = await makeEngine({
    answers: { "GET /v1/users/me": { user }, "PUT /v1/users/me/profile-style": null },
  });
  const onApplied = vi.fn();
  const { result } = renderHook(() => useLookDraft(engine, PLAIN, onApplied));
  const sent = () => engine.requests.filter(({ route }) => route.startsWith("PUT")).map(({ body }) => body);
  // `draft` is a function because each render yields a new result; a stored one would go on
  // showing the old state.
  return { draft: () => result.current, sent, onApplied };
}

it("takes changes back one by one", async () => {
  const { draft } = await startDraft({});
  act(() => draft().save({ effect: "stars" }));
  act(() => draft().save({ effect: null, nameFont: "pixel" }));
  // The history now holds {} and { effect: "stars" }. The first undo brings back the stars and
  // drops the font, the second returns to no changes.
  act(() => draft().undo());
  expect(draft().style).toEqual({ ...PLAIN, effect: "stars" });
  act(() => draft().undo());
  expect([draft().style, draft().dirty]).toEqual([PLAIN, false]);
});

it("applies on top of what another device changed elsewhere in the look", async () => {
  const { draft, sent, onApplied } = await startDraft({ nameFont: "pixel" });
  act(() => draft().save({ effect: "stars" }));
  act(() => draft().apply());
  await waitFor(() => expect(draft().dirty).toBe(false));
  expect(onApplied).toHaveBeenCalled();
  // The font from the other device isn't touched: just the changed field is sent, with the
  // revision that was fetched.
  expect(sent()).toEqual([{ effect: "stars", baseStyleRevision: "7" }]);
  expect(draft().error).toBeNull();
});

it("saves nothing over a newer choice, and keeps the draft", async () => {
  // Here both sides changed the effect, to "glow" there and "stars" here, so applying must stop
  // before the PUT.
  const { draft, sent } = await startDraft({ effect: "glow" });
  act(() => draft().save({ effect: "stars" }));
  act(() => draft().apply());
  await waitFor(() => expect(draft().error).toMatch(/^Your look changed on another device/));
  expect([sent(), draft().style.effect]).toEqual([[], "stars"]);
});
