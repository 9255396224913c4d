import { act, cleanup, createEvent, fireEvent, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { isPageHeld } from "../../application/navigation/page-hold";
import { parseRoute } from "../../application/navigation/routes";
import type { TestEngine } from "../../testing/engine";
import { renderSignedIn } from "../../testing/signed-in";
import { LostConversation } from "../lost-conversation";
import { field, GROUP, openComposer, press } from "./testing/composer-page";
import { ThreadWords } from "./thread-words";
import { isWrittenAt } from "./writing";

const SPOKEN = { blob: new Blob(["la"]), mime: "audio/webm", durationMs: 3000 };

vi.mock("../../media/voice/voice-recorder", () => ({
  VoiceRecorder: class {
    elapsedMs = 3000;
    start = async () => {};
    stop = async () => SPOKEN;
    cancel = () => {};
  },
}));

const button = (name: string | RegExp) => screen.findByRole("button", { name });

async function speak() {
  fireEvent.click(await button("Record a voice message"));
  await button("Stop");
}

async function recordAll() {
  await speak();
  fireEvent.click(await button("Stop"));
  await button("Send voice message");
}

async function paste() {
  const files = [new File(["...."], "image.png", { type: "image/png" })];
  fireEvent(field(), createEvent.paste(field(), { clipboardData: { files, types: ["Files"] } }));
  await button("Remove image.png");
}

const CONVERSATION = "/home/c/c1";
const THREAD = "/home/c/c1/thread/m1";

test.each([
  ["a voice message", CONVERSATION, recordAll, /^voice-.*webm$/, "Delete voice message"],
  ["one that is still being spoken", CONVERSATION, speak, /^voice-.*webm$/, "Delete voice message"],
  ["a pasted picture", CONVERSATION, paste, /^image.png$/, "Remove image.png"],
  ["one in a thread", THREAD, paste, /^image.png$/, "Remove image.png"],
])("%s outlives its conversation, to be saved or let go", async (_, path, make, fileName, removal) => {
  vi.stubGlobal("MediaRecorder", { isTypeSupported: () => true });
  const saved: string[] = [];
  vi.spyOn(HTMLAnchorElement.prototype, "click").mockImplementation(function (this: HTMLAnchorElement) {
    saved.push(this.download);
  });
  const route = parseRoute(path);
  const threadRoot = route.threadRoot ?? undefined;
  const engine: TestEngine = await openComposer(GROUP, { props: { threadRoot } });
  if (threadRoot) await renderSignedIn(<ThreadWords conversationId="c1" threadRoot={threadRoot} />, engine);
  expect(isWrittenAt(engine, route)).toBe(false);
  await make();

  act(() => engine.state.update((state) => ({ ...state, conversations: {} })));
  expect(isWrittenAt(engine, route)).toBe(true);
  cleanup();
  expect(isWrittenAt(engine, route)).toBe(true);
  await renderSignedIn(<LostConversation conversationId="c1" route={route} />, engine);
  fireEvent.click(await button(/^Save/));
  expect(saved).toEqual([expect.stringMatching(fileName)]);
  expect(isPageHeld()).toBe(true);

  fireEvent.click(await button(removal));
  expect(screen.queryByRole("button", { name: /^Save/ })).toBeNull();
  expect([isPageHeld(), isWrittenAt(engine, route)]).toEqual([false, false]);
});

test("who loses a conversation while files are on their way there learns what has become of them", async () => {
  const route = parseRoute(CONVERSATION);
  const engine = await openComposer(GROUP);
  await paste();
  press("Enter");
  await button("Discard image.png");
  act(() => engine.state.update((state) => ({ ...state, conversations: {} })));
  expect(isWrittenAt(engine, route)).toBe(true);
  fireEvent.click(await button("Discard image.png"));
  expect(isWrittenAt(engine, route)).toBe(false);
});
