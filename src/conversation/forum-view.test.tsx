import { act, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test } from "vitest";
import { readingPlace, viewedConversation } from "../application/engine/reading/reading-place";
import { makeEngine } from "../testing/engine";
import { makeMessage } from "../testing/local-message";
import { byId, knownUsers, makeConversation, makeUser } from "../testing/records";
import { renderSignedIn } from "../testing/signed-in";
import { ForumView } from "./forum-view";

test("a forum lists its posts, opens their threads, and counts as read", async () => {
  const forum = makeConversation("c1", { type: "CHANNEL", orgId: "o1", format: "forum" });
  const items = [
    makeMessage("1", 1, { text: "Basil turns yellow\n\nLower leaves go first." }),
    makeMessage("2", 2, { text: "Which soil for tubs?", senderUserId: "me", outgoing: true }),
    makeMessage("3", 3, { text: "Too much water.", threadRootId: "1" }),
  ];
  const engine = await makeEngine({
    state: {
      conversations: byId(forum),
      users: knownUsers(makeUser("anna"), makeUser("me")),
      messages: { c1: { items, hasMore: false, historyReady: true } },
    },
  });
  Object.assign(readingPlace(engine), { conversationId: "c1", isReady: true, isFocused: true });
  await renderSignedIn(<ForumView conversation={forum} section="home" />, engine);

  const posts = screen.getByRole("list", { name: "Posts" });
  expect([...posts.querySelectorAll("strong")].map((title) => title.textContent)).toEqual([
    "Basil turns yellow",
    "Which soil for tubs?",
  ]);
  expect(viewedConversation(engine)).toBe("c1");
  // A jump to an old post shows others for a moment.
  const showOthers = (detached: boolean) =>
    act(() =>
      engine.state.update((state) => ({
        ...state,
        messages: { c1: { items, hasMore: false, historyReady: true, detached } },
      })),
    );
  readingPlace(engine).atLatest = false;
  showOthers(true);
  expect(viewedConversation(engine)).toBeNull();
  showOthers(false);
  expect(viewedConversation(engine)).toBe("c1");
  await userEvent.click(screen.getByRole("button", { name: /Basil.*1 reply/s }));
  expect(location.pathname).toContain("/c1/thread/1");
});

test.each([true, false])("an empty forum names New post only where that button is: %s", async (canPost) => {
  const forum = makeConversation("c1", { type: "CHANNEL", orgId: "o1", format: "forum", canPost });
  const messages = { c1: { items: [], hasMore: false, historyReady: true } };
  await renderSignedIn(<ForumView conversation={forum} section="home" />, {
    state: { conversations: byId(forum), messages },
  });
  const title = await screen.findByText(/^No posts yet\./);
  const isNamed = title.textContent?.includes("New post");
  expect([isNamed, screen.queryByRole("button", { name: "New post" }) !== null]).toEqual([canPost, canPost]);
});
