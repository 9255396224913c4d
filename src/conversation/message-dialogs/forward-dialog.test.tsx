import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { makeMessage } from "../../testing/local-message";
import { byId, makeConversation } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import ForwardDialog from "./forward-dialog";

test("only places that show messages are offered", async () => {
  const channel = { type: "CHANNEL", orgId: "o", joined: true } as const;
  await renderSignedIn(<ForwardDialog message={makeMessage("m", 1)} onClose={() => {}} />, {
    state: {
      conversations: byId(
        makeConversation("talk", { ...channel, name: "talk" }),
        makeConversation("lounge", { ...channel, name: "lounge", voice: true }),
      ),
    },
  });
  await screen.findByText("#talk");
  expect(screen.queryByText(/lounge/)).toBeNull();
});
