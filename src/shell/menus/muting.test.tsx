import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { EMPTY_WORKSPACE_PREFS } from "../../../contract/conversations/workspace-prefs";
import { AnchoredMenu } from "../../application/ui/menus/menu";
import { makeChannelRow } from "../../community/channels/channel-tree";
import { makeConversation } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { useMuteEntries } from "./muting";

const OPEN = { anchor: document.body, point: null, close: () => {} };
const CHANNEL = makeChannelRow(makeConversation("c1", { name: "zoo" }), true, 0, 0, true, false);

function Menu() {
  const muted = { what: "channel", title: "#zoo", channels: [CHANNEL] } as const;
  const entries = useMuteEntries(muted, { orgId: "club", show: () => {} });
  return <AnchoredMenu menu={OPEN} label="#zoo" entries={entries} />;
}

test.each([
  ["the channel alone", {}, false],
  ["its whole community", { mutedUntil: Date.now() + 60_000 }, true],
])("with %s muted, the channel's menu offers only what it can do", async (_, more, isOff) => {
  const community = { level: "mentions", suppressEveryone: false, ...more } as const;
  await renderSignedIn(<Menu />, { state: { nav: { club: { ...EMPTY_WORKSPACE_PREFS, community } } } });
  const unmute = await screen.findByRole<HTMLButtonElement>("menuitem", { name: /^Unmute channel/ });
  expect(unmute.disabled || unmute.getAttribute("aria-disabled") === "true").toBe(isOff);
  expect(screen.queryByText("The community is muted") !== null).toBe(isOff);
});
