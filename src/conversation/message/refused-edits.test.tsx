import { screen, waitFor } from "@testing-library/react";
import { expect, test } from "vitest";
import { servePage } from "../../application/account/testing/served-page";
import { openDirectConversation } from "../../application/engine/conversations";
import { sendText } from "../../application/engine/messages/compose";
import { outboxSettled } from "../../application/engine/messages/outbox";
import { deleteForEveryone, editMessage } from "../../application/engine/messages/own-changes";
import { openConversation } from "../../application/engine/messages/windows";
import type { LocalMessage } from "../../application/messages/local-message";
import { useAppState } from "../../application/state/engine-context";
import type { TestEngine } from "../../testing/engine";
import { renderSignedIn } from "../../testing/signed-in";
import { type LivePerson, liveAccount } from "../../testing/two-people";
import { MessageList } from "../timeline/message-list";

const page = servePage();
const NO_RIGHTS = {
  post: false,
  postNow: false,
  react: false,
  addReactions: false,
  startThreads: false,
  moderate: false,
  moderateThreads: false,
};

function Timeline({ id }: { id: string }) {
  const window = useAppState(({ messages }) => messages[id]) ?? { items: [], hasMore: false };
  const loadNothing = async () => {};
  return <MessageList conversationId={id} {...window} onLoadOlder={loadNothing} rights={NO_RIGHTS} />;
}

test.each([
  ["", "Ada", "Ben", false],
  [", also over a restart", "Cleo", "Dan", true],
])(
  "the words of an edit stay to be copied when its message was deleted before they went out%s",
  async (_, name, friend, isRestarted) => {
    const [ada, ben] = [await liveAccount(page.service, name), await liveAccount(page.service, friend)];
    const elsewhere = await ada.secondDevice();
    const id = await openDirectConversation(ada.engine, ben.userId);
    const said = ({ engine }: LivePerson) => engine.state.get().messages[id]?.items.at(-1) as LocalMessage;
    await openConversation(ada.engine, id);
    await sendText(ada.engine, id, "Lunch?");
    await outboxSettled(ada.engine);
    await openConversation(elsewhere.engine, id);
    page.service.trouble({ kind: "refuse", path: "/v2/messages", times: 1, status: 503, code: "busy" });
    await editMessage(ada.engine, said(ada), "Lunch at one, at the old mill?");
    await outboxSettled(ada.engine);
    await deleteForEveryone(elsewhere.engine, said(elsewhere));
    await outboxSettled(elsewhere.engine);
    if (isRestarted) await openConversation(await ada.restart(), id);
    else ada.engine.socket.reconnectNow();
    await renderSignedIn(<Timeline id={id} />, ada.engine as unknown as TestEngine);
    const words = await screen.findByRole("textbox", { name: "What you were writing" }, { timeout: 20_000 });
    expect(words).toHaveProperty("value", "Lunch at one, at the old mill?");
    await waitFor(() => expect(said(ada).deleted).toBe(true));
    const [notice] = ada.engine.state.get().notices;
    expect(notice?.text).toBe("Your edit wasn't saved. That message is no longer available.");
  },
);
