import { act, fireEvent, screen } from "@testing-library/react";
import { expect, onTestFinished, test, vi } from "vitest";
import { EMPTY_WORKSPACE_PREFS } from "../../../../contract/conversations/workspace-prefs";
import {
  buildChannelTree,
  categoryPositions,
  makeChannelRow,
} from "../../../community/channels/channel-tree";
import { byId, makeConversation, makeOrg } from "../../../testing/records";
import { renderSignedIn } from "../../../testing/signed-in";
import { ChannelPanel } from "./channel-panel";
import { type MovedLayout, useMovedLayouts } from "./moved-layout";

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

const CATEGORIES = ["Plans", "Fun"].map((name, position) => ({ id: name, name, position }));
const ROWS = ["ants", "zoo"].map((name, position) =>
  makeChannelRow(makeConversation(name, { name, categoryId: "Fun", position }), true, 0, 0, false, false),
);

function Mover({ layout, id }: { layout: MovedLayout; id: string }) {
  const { save } = useMovedLayouts("club");
  const move = () => save(layout, { id, tree: buildChannelTree(ROWS, CATEGORIES, true) }, "No");
  return (
    <button type="button" onClick={move}>
      Move
    </button>
  );
}

test.each<[id: string, MovedLayout, told: string]>([
  ["zoo", { channels: categoryPositions("Fun", ["zoo", "ants"]) }, "zoo, Fun: 1 of 2"],
  ["ants", { channels: categoryPositions("Plans", ["ants"]) }, "ants, Plans: 1 of 1"],
  ["Fun", { categories: ["Fun", "Plans"] }, "Fun: 1 of 2"],
])("whoever moves %s hears where it stands", async (id, layout, told) => {
  await renderSignedIn(<Mover layout={layout} id={id} />);
  fireEvent.click(screen.getByRole("button"));
  await screen.findByText(told);
});
