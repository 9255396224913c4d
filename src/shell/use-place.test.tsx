import { act, screen } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { useState } from "react";
import { expect, test } from "vitest";
import { PLACES, refreshCommunities } from "../application/engine/connection/places";
import { navigateTo, routePath, useRoute } from "../application/navigation/routes";
import { updatePreferences } from "../application/preferences/prefs";
import { ModalDialog } from "../application/ui/dialogs/dialog";
import { TextField } from "../application/ui/forms/forms";
import { COMMUNITY_CHANNELS } from "../community/channels/channel-lists";
import { byId, makeConversation, makeOrg } from "../testing/records";
import { renderSignedIn } from "../testing/signed-in";
import { useBackgroundRoute } from "./use-place";

function Place() {
  return <output>{routePath(useBackgroundRoute(useRoute()))}</output>;
}

function Letter() {
  const [text, setText] = useState("");
  return (
    <ModalDialog title="Letter" onClose={() => setText("")}>
      <TextField label="Text" value={text} onValue={setText} />
    </ModalDialog>
  );
}

const OUT_OF_COMMUNITY = "You aren't in Pots any more.";
const OUT_OF_CHANNEL = "That conversation isn't available to you.";

test.each([
  ["a community", "reading there", OUT_OF_COMMUNITY],
  ["a community", "in the settings", OUT_OF_COMMUNITY],
  ["a channel", "reading there", OUT_OF_CHANNEL],
  ["a channel", "in the settings", OUT_OF_CHANNEL],
])("who loses %s while %s is told so once, and goes on writing elsewhere", async (lost, doing, told) => {
  navigateTo({ section: "home", conversationId: "c1" });
  updatePreferences({ orgId: "o1" });
  const engine = await renderSignedIn(
    <>
      <Place />
      <Letter />
    </>,
    {
      areas: [PLACES, COMMUNITY_CHANNELS],
      state: {
        synced: true,
        orgs: [makeOrg("o1", { name: "Pots" })],
        conversations: byId(makeConversation("c1", { type: "CHANNEL", orgId: "o1" })),
      },
      answers: { "GET /v1/orgs": { orgs: [] } },
    },
  );
  if (doing === "in the settings") act(() => navigateTo({ section: "settings" }));
  await userEvent.type(screen.getByRole("textbox"), "Dear Ada");
  await act(async () => {
    if (lost === "a community") await refreshCommunities(engine);
    else engine.state.update((state) => ({ ...state, conversations: {} }));
  });
  expect(screen.getByRole("status").textContent).toBe("/home");
  expect(engine.state.get().notices.map(({ text }) => text)).toEqual([told]);
  expect(screen.getAllByRole("dialog")).toHaveLength(1);
  expect(screen.getByRole<HTMLInputElement>("textbox").value).toBe("Dear Ada");
});
