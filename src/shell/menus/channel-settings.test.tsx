/*
 * Checks that archiving a channel asks first when people are talking in it, and goes ahead at once
 * when nobody is. A small component draws the entries of useChannelEndEntries in an open menu,
 * together with the dialog they may show. Each case renders it signed in, clicks "Archive channel"
 * and watches the engine's recorded requests. With a warning, no request may go out before the
 * question is agreed to; without one, the click alone must lead to it.
 */
import { fireEvent, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { AnchoredMenu } from "../../application/ui/menus/menu";
import { type ChannelRow, makeChannelRow } from "../../community/channels/channel-tree";
import { makeConversation } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import type { PanelPlace } from "../sidebar/community/place";
import { useChannelEndEntries } from "./channel-settings";

/**
 * A menu that is open from the first render, with the body as its anchor and a close that does
 * nothing.
 */
const OPEN = { anchor: document.body, point: null, close: () => {} };
/**
 * Ends in the channel's id, so it has to agree with the "lounge" given to makeConversation.
 */
const ROUTE = "PATCH /v1/conversations/lounge";

/**
 * The dialog's ui has to be drawn beside the menu, or the question would never appear on the
 * screen.
 */
function Menu({ row }: { row: ChannelRow }) {
  const { show, ui } = useOwnDialog();
  // The cast passes just orgId and show, the two fields that the hook takes from its place.
  const entries = useChannelEndEntries(row, { orgId: "o1", show } as PanelPlace);
  return (
    <>
      <AnchoredMenu menu={OPEN} label={row.name} entries={entries} />
      {ui}
    </>
  );
}

test.each([
  [["anna"], "1 person is talking in it. Their call ends."],
  [[], null],
])(
  "a channel in which %j are talking is archived after this question: %j",
  async (participantIds, warning) => {
    // A call is present in both cases; what differs is who is in it. One participant gives the "1
    // person" warning, and an empty list gives no question.
    const activeCall = { id: "call", video: false, state: "ACTIVE", startedAt: 1, participantIds };
    const channel = makeConversation("lounge", {
      type: "CHANNEL",
      name: "lounge",
      canManage: true,
      activeCall,
    });
    const row = makeChannelRow(channel, true, 0, 0, false, true);
    const engine = await renderSignedIn(<Menu row={row} />, {
      state: { conversations: { lounge: channel } },
    });
    const isAsked = () => engine.requests.some(({ route }) => route === ROUTE);
    fireEvent.click(screen.getByRole("menuitem", { name: "Archive channel" }));
    if (warning) {
      expect((await screen.findByRole("dialog")).textContent).toContain(warning);
      // The dialog is already open here, so this proves that the request is held back until
      // "Archive" is clicked.
      expect(isAsked()).toBe(false);
      fireEvent.click(screen.getByRole("button", { name: "Archive" }));
    }
    // The request is made in an async function that nobody awaits, so the test polls for it.
    await vi.waitFor(() => expect(isAsked()).toBe(true));
  },
);
