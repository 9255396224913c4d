import { act, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { NOTHING_SAID } from "../../application/engine/reading/conversation-summaries";
import type { LocalMessage } from "../../application/messages/local-message";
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

test("the places stay in their order while others write", async () => {
  const groups = ["Trip", "Choir"].map((name) => makeConversation(name, { type: "GROUP", name }));
  const { state } = await renderSignedIn(<ForwardDialog message={makeMessage("m", 1)} onClose={() => {}} />, {
    state: { conversations: byId(...groups) },
  });
  const places = () => screen.getAllByRole("option").map(({ textContent }) => textContent);
  const before = places();
  const summary = {
    unread: 1,
    mentions: 0,
    readUpTo: 0,
    lastActivityAt: Date.now(),
    draft: "",
    ...NOTHING_SAID,
  };
  act(() => state.update((current) => ({ ...current, local: byId({ id: "Trip", ...summary }) })));
  expect([before.length, places()]).toEqual([2, before]);
});

test.each([
  ["", "🎤 Voice message"],
  ["Listen", "1 file"],
])("with the words %j, a voice message is shown as %s", async (text, shown) => {
  const voice = { mime: "audio/webm", voice: true } as unknown as LocalMessage["attachments"][number];
  const message = makeMessage("m", 1, { text, attachments: [voice] });
  await renderSignedIn(<ForwardDialog message={message} onClose={() => {}} />);
  expect(screen.getByRole("region", { name: "What's forwarded" }).textContent).toBe(text + shown);
});
