import { act, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test } from "vitest";
import { ApiError } from "../../../application/api/api";
import { setPinned } from "../../../application/engine/messages/own-changes";
import { makeEngine, type TestEngineOptions } from "../../../testing/engine";
import { makeMessage } from "../../../testing/local-message";
import { byId, makeConversation } from "../../../testing/records";
import { renderSignedIn } from "../../../testing/signed-in";
import { PinnedPanel } from "./pinned-panel";

const conversation = makeConversation("c1");

async function open(options: TestEngineOptions = {}, messages = [makeMessage("old", 1, { pinned: true })]) {
  const engine = await makeEngine({
    ...options,
    state: { conversations: byId(conversation), ...options.state },
  });
  await engine.store.putMessages(messages);
  await renderSignedIn(<PinnedPanel conversation={conversation} section="dms" onClose={() => {}} />, engine);
  return engine;
}

const shown = () =>
  screen.queryAllByRole("listitem").map(({ textContent }) => /Message (\w+)/.exec(textContent ?? "")?.[1]);

test("a service without collections leaves what this device has, the newest first", async () => {
  const messages = [
    makeMessage("one", 1, { pinned: true }),
    makeMessage("two", 2),
    makeMessage("three", 3, { pinned: true }),
    makeMessage("gone", 4, { pinned: true, deleted: true }),
  ];
  const engine = await open({}, messages);
  await waitFor(() => expect(shown()).toEqual(["three", "one"]));
  screen.getByText(/Showing cached messages/);
  expect(screen.queryByRole("button", { name: "Next page" })).toBeNull();
  expect(engine.requests).toEqual([]);
});

test("what is pinned and unpinned here shows before the service has heard of it", async () => {
  const served = { messages: [], changes: [], context: [], threads: [], more: false, nextCursor: null };
  const engine = await open({
    state: { server: { features: ["message-collections"] } as never },
    answers: { "GET /v2/conversations/c1/message-collections": served },
  });
  await waitFor(() => expect(shown()).toEqual(["old"]));
  const message = makeMessage("new", 5);
  await engine.store.putMessage(message);
  await setPinned(engine, message, true);
  await waitFor(() => expect(shown()).toEqual(["new", "old"]));
  const [first] = screen.getAllByRole("button", { name: "Unpin" });
  if (first) await userEvent.click(first);
  await waitFor(() => expect(shown()).toEqual(["old"]));
});

test("a page that can't be had says why, and is tried again", async () => {
  const served = { messages: [], changes: [], context: [], threads: [], more: true, nextCursor: null };
  const engine = await open({
    state: { server: { features: ["message-collections"] } as never },
    answers: { "GET /v2/conversations/c1/message-collections": served },
  });
  await screen.findByText("Incomplete message collection cursor");
  engine.answers["GET /v2/conversations/c1/message-collections"] = new ApiError(
    503,
    "busy",
    "Come back later.",
  );
  await userEvent.click(screen.getByRole("button", { name: "Refresh" }));
  await screen.findByText("Come back later.");
  engine.answers["GET /v2/conversations/c1/message-collections"] = { ...served, more: false };
  // By itself, too, once the connection is back.
  act(() => engine.state.update((state) => ({ ...state, connection: "online" })));
  await waitFor(() => expect(shown()).toEqual(["old"]));
  expect(screen.queryByRole("alert")).toBeNull();
});
