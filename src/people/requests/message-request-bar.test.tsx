/*
 * Checks the two sides of a message request. For the receiver, each answer is clicked in a
 * signed-in app with prepared replies, and the place the app is at is noted when the conversation
 * is fetched again. For the sender, the banner's text is compared for different numbers of
 * messages sent.
 */
import { screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test } from "vitest";
import { navigateTo } from "../../application/navigation/routes";
import { byId, makeConversation } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { MessageRequestBar } from "./message-request-bar";
import { MessageRequestSentBanner } from "./request-banners";

test.each([
  ["Accept", "/dms/c/talk"],
  ["Decline", "/dms"],
  ["Block", "/dms"],
])("%s leads to %s before the conversation is looked up again", async (label, place) => {
  // An incoming request that is still open, so the bar has something to answer.
  const talk = makeConversation("talk", { request: { state: "pending", incoming: true, limit: 3 } });
  const places: string[] = [];
  // Starts inside the conversation. Otherwise being at "/dms" afterwards wouldn't prove that
  // declining or blocking had left it.
  navigateTo({ section: "dms", conversationId: "talk" });
  const { requests } = await renderSignedIn(<MessageRequestBar conversation={talk} name="Carl" />, {
    state: { conversations: byId(talk) },
    answers: {
      "POST /v1/conversations/talk/request": { ok: true },
      "GET /v1/conversations/talk": () => {
        // Noted while the lookup is being answered, which catches the order of the two steps and
        // not just where the user ends up.
        places.push(location.pathname);
        return { conversation: talk };
      },
    },
  });
  await userEvent.click(screen.getByRole("button", { name: label }));
  // The lookup comes some time after the click, hence the polling. The list must hold exactly one
  // place, so a missing lookup fails too.
  await expect.poll(() => places).toEqual([place]);
  // The answer has to be the very first request, and its action is the button's label in small
  // letters: "Accept" sends "accept".
  expect(requests[0]?.body).toEqual({ action: label.toLowerCase() });
});

// With a limit of 3, the rows cover nothing sent, which leaves all 3, one sent, which leaves 3 - 1
// = 2 "more", and 3 sent, which leaves none and changes the sentence.
test.each([
  [0, "They'll see your messages if they accept. You can send 3 until then."],
  [1, "Message request sent. They'll see your messages if they accept. You can send 2 more until then."],
  [
    3,
    "Message request sent. They'll see your messages if they accept. You can't send more until they accept.",
  ],
])("after %i messages, the sender reads: %s", async (sent, text) => {
  const request = { state: "pending", incoming: false, sent, limit: 3 };
  await renderSignedIn(<MessageRequestSentBanner request={request} />);
  expect(screen.getByRole("status").textContent).toBe(text);
});
