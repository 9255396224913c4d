import { act, cleanup, screen } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { expect, test } from "vitest";
import { byId, makeConversation } from "../testing/records";
import { renderSignedIn } from "../testing/signed-in";
import { otherWordsIn } from "./message/unfinished-edits";
import { NewForumPostDialog } from "./new-forum-post-dialog";

const forum = makeConversation("c1", { type: "CHANNEL", orgId: "o1", format: "forum" });
const channel = makeConversation("c1", { type: "CHANNEL", orgId: "o1" });

test.each([
  ["whoever loses the forum has the words of their post", {}, ["Lemons\n\nAll about them"]],
  ["so has who sees it become a text channel", byId(channel), ["Lemons\n\nAll about them"]],
  ["whoever closes the dialog has done with them", byId(forum), []],
])("%s", async (_, conversations, left) => {
  const engine = await renderSignedIn(
    <NewForumPostDialog conversation={forum} onClose={() => {}} onPosted={() => {}} />,
    { state: { conversations: byId(forum) } },
  );
  await userEvent.type(screen.getByLabelText("Title"), "Lemons");
  await userEvent.type(screen.getByLabelText("Post"), "All about them");
  act(() => engine.state.update((state) => ({ ...state, conversations })));
  cleanup();
  expect(otherWordsIn(engine, "c1")).toEqual(left);
});
