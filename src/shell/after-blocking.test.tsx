import { screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import type { ReactNode } from "react";
import { expect, test } from "vitest";
import { doubtMessages } from "../application/history/backup-copies";
import { SearchPanel } from "../conversation/panels/search/search-panel";
import { makeEngine } from "../testing/engine";
import { makeMessage } from "../testing/local-message";
import { byId, knownUsers, makeConversation, makeUser } from "../testing/records";
import { renderSignedIn } from "../testing/signed-in";
import { RemindersPanel } from "./later/reminders-panel";
import { SavedList } from "./later/saved-list";
import SearchDialog from "./search/search-dialog";

const conversation = makeConversation("c1");
const saved = { conversationId: "c1", messageId: "m", savedAt: 1, remindAt: null, done: false };
const content = { title: "Saved message", source: "later", ref: { kind: "message", messageId: "m" } };
const reminder = { id: "r", state: "scheduled", dueAt: 9e12, firedAt: null, recurrence: null, content };
const search = async (role: string) => userEvent.type(screen.getByRole(role), "lemon");

test.each<[string, ReactNode, () => Promise<unknown>]>([
  ["what is saved for later", <SavedList key="" />, async () => {}],
  ["the reminders", <RemindersPanel key="" />, async () => {}],
  ["the search", <SearchDialog key="" onClose={() => {}} />, () => search("combobox")],
  [
    "the search in a conversation",
    <SearchPanel key="" conversation={conversation} section="dms" onClose={() => {}} />,
    () => search("searchbox"),
  ],
])(
  "a message that is no longer to be seen once somebody was blocked goes from %s that was open all the time",
  async (_, piece, use) => {
    const engine = await makeEngine({
      state: {
        server: { features: ["saved-items", "reminders"] } as never,
        conversations: byId(conversation),
        users: knownUsers(makeUser("anna")),
        nav: { personal: { starred: [], sections: [], saved: [saved] } as never },
        reminders: { available: true, locked: false, items: [reminder] as never },
      },
      answers: { "GET /v2/messages/search": { messages: [] } },
    });
    await engine.store.putMessage(makeMessage("m", 1, { text: "Lemon cake" }));
    await renderSignedIn(piece, engine);
    await use();
    const isShown = () => document.body.textContent?.includes("Lemon cake");
    await waitFor(() => expect(isShown()).toBe(true));
    await doubtMessages(engine);
    await waitFor(() => expect(isShown()).toBe(false));
  },
);
