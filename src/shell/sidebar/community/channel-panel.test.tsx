import { act, screen } from "@testing-library/react";
import { expect, onTestFinished, test, vi } from "vitest";
import { EMPTY_WORKSPACE_PREFS } from "../../../../contract/conversations/workspace-prefs";
import { byId, makeConversation, makeOrg } from "../../../testing/records";
import { renderSignedIn } from "../../../testing/signed-in";
import { ChannelPanel } from "./channel-panel";

test("a channel isn't muted any more as soon as its mute has ended", async () => {
  vi.useFakeTimers({ now: 1000, shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  await renderSignedIn(<ChannelPanel orgId="club" />, {
    state: {
      orgs: [makeOrg("club")],
      conversations: byId(makeConversation("c1", { type: "CHANNEL", orgId: "club", name: "zoo" })),
      nav: { club: { ...EMPTY_WORKSPACE_PREFS, mutedUntil: { c1: 3_600_000 } } },
    },
  });
  const isMuted = () => screen.getByRole("link", { name: /^Channel zoo/ }).classList.contains("muted");
  expect(isMuted()).toBe(true);
  await act(() => vi.advanceTimersByTimeAsync(3_600_000));
  expect(isMuted()).toBe(false);
});
