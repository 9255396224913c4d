import { act, fireEvent, screen } from "@testing-library/react";
import { expect, onTestFinished, test, vi } from "vitest";
import { EMPTY_WORKSPACE_PREFS } from "../../../../contract/conversations/workspace-prefs";
import { NOTHING_SAID } from "../../../application/engine/reading/conversation-summaries";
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

test("a ticket that was closed stands in its opener's list until they have read it", async () => {
  const archived = { type: "CHANNEL", orgId: "club", archived: true } as const;
  const ticket = makeConversation("t1", { ...archived, name: "ticket-1-help", closedTicket: true });
  const other = makeConversation("c1", { ...archived, name: "old" });
  const summary = (id: string, unread: number) => ({
    ...{ id, unread, mentions: 0, readUpTo: 0, lastActivityAt: 0, draft: "" },
    ...NOTHING_SAID,
  });
  const unread = (count: number) => byId(summary("t1", count), summary("c1", 1));
  const { state } = await renderSignedIn(<ChannelPanel orgId="club" />, {
    state: { orgs: [makeOrg("club")], conversations: byId(ticket, other), local: unread(2) },
  });
  const listed = () =>
    screen.queryAllByRole("link", { name: /^Channel/ }).map(({ textContent }) => textContent);
  expect(listed()).toEqual([expect.stringContaining("ticket-1-help")]);
  act(() => state.update((current) => ({ ...current, local: unread(0) })));
  expect(listed()).toEqual([]);
});

test("what was read in a folded category makes room only once nobody points at the list", async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  const channel = (id: string) => makeConversation(id, { type: "CHANNEL", orgId: "club", name: id });
  const summary = { id: "ants", mentions: 0, readUpTo: 0, lastActivityAt: 0, draft: "", ...NOTHING_SAID };
  const unread = (count: number) => ({ local: byId({ ...summary, unread: count }) });
  const { state } = await renderSignedIn(<ChannelPanel orgId="club" />, {
    state: {
      orgs: [makeOrg("club")],
      conversations: byId(channel("ants"), channel("zoo")),
      nav: { club: { ...EMPTY_WORKSPACE_PREFS, collapsed: ["category:none"] } },
      ...unread(1),
    },
  });
  const listed = () => screen.queryAllByRole("link").length;
  fireEvent.pointerMove(screen.getByRole("link", { name: /ants/ }));
  act(() => state.update((current) => ({ ...current, ...unread(0) })));
  expect(listed()).toBe(1);
  await act(() => vi.advanceTimersByTimeAsync(5000));
  expect(listed()).toBe(0);

  // Whoever folds it themselves sees that it has folded.
  const fold = (...collapsed: string[]) =>
    act(() =>
      state.update((current) => ({
        ...current,
        nav: { club: { ...EMPTY_WORKSPACE_PREFS, collapsed } },
      })),
    );
  fold();
  act(() => state.update((current) => ({ ...current, ...unread(1) })));
  fireEvent.pointerMove(screen.getByRole("link", { name: /ants/ }));
  act(() => state.update((current) => ({ ...current, ...unread(0) })));
  fold("category:none");
  expect(listed()).toBe(0);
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
