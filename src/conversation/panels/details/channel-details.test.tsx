/*
 * Renders a channel's details for someone who manages it, presses the button for adding a
 * description, and checks that the focus lands in the topic field.
 */
import { screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test } from "vitest";
import { makeConversation } from "../../../testing/records";
import { renderSignedIn } from "../../../testing/signed-in";
import { ChannelDetails } from "./channel-details";

test("whoever manages a channel describes it right where its beginning sends them", async () => {
  // The button appears only while the topic is empty and canManage is true.
  const channel = makeConversation("c1", { type: "CHANNEL", orgId: "o1", topic: null, canManage: true });
  await renderSignedIn(<ChannelDetails conversation={channel} section="home" onClose={() => {}} />);
  await userEvent.click(screen.getByRole("button", { name: "Add description" }));
  expect(document.activeElement).toBe(screen.getByRole("textbox", { name: "Topic" }));
});
