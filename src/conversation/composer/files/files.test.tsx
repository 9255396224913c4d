import { act, cleanup, createEvent, fireEvent, render, screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { ApiError } from "../../../application/api/api";
import { restoreUnsentTexts } from "../../../application/engine/unsent-texts";
import { isPageHeld } from "../../../application/navigation/page-hold";
import type { ExpressionPickerProps } from "../../../expressions/expression-picker";
import { getTransferManager } from "../../../media/transfers/transfer-manager";
import { makeEngine } from "../../../testing/engine";
import { renderSignedIn } from "../../../testing/signed-in";
import { CHANNEL, field, GROUP, openComposer, press, sent, type } from "../testing/composer-page";
import { ThreadWords } from "../thread-words";
import { DropHint, useFileDrop } from "./file-drop";

const NOTES = new File(["notes"], "notes.txt", { type: "text/plain" });
const FILM = new File(["....ftypisom"], "film.mp4", { type: "video/mp4" });

function paste(files: File[], types = ["Files"]): boolean {
  const event = createEvent.paste(field(), { clipboardData: { files, types } });
  fireEvent(field(), event);
  return event.defaultPrevented;
}

const waiting = () => screen.queryAllByRole("listitem").map(({ textContent }) => textContent);

it("has whoever closes the page asked while files wait, also in another conversation", async () => {
  const engine = await openComposer(GROUP);
  expect(isPageHeld()).toBe(false);
  paste([NOTES]);
  await vi.waitFor(() => expect(waiting()).toHaveLength(1));
  cleanup();
  expect(isPageHeld()).toBe(true);
  await openComposer(GROUP, { engine });
  fireEvent.click(screen.getByRole("button", { name: "Remove notes.txt" }));
  expect(isPageHeld()).toBe(false);
});

it("hands pasted files to the transfers with the text and whom it calls, and brings both back when that fails", async () => {
  const engine = await openComposer(GROUP, { props: { threadRoot: "m1" } });
  const start = vi.spyOn(getTransferManager(engine), "start");
  start.mockRejectedValueOnce(new ApiError(0, "full", "No room.")).mockResolvedValueOnce("job");
  expect(paste([NOTES])).toBe(true);
  await vi.waitFor(() => expect(waiting()).toEqual(["notes.txt5 B"]));
  type("Here");
  press("Enter");
  expect(field().value).toBe("");
  await vi.waitFor(() => expect(field().value).toBe("Here"));
  expect(waiting()).toHaveLength(1);
  expect(engine.state.get().notices.at(-1)?.text).toBe("No room.");

  press("Enter");
  await vi.waitFor(() => expect(waiting()).toEqual([]));
  const file = { name: "notes.txt", size: 5, source: expect.any(File) };
  const place = { replyTo: undefined, threadRoot: "m1", roleMentions: [] };
  const [, files, text, options, onEnd] = start.mock.lastCall ?? [];
  expect([files, text, options]).toEqual([[expect.objectContaining(file)], "Here", place]);

  type("And more");
  act(() => onEnd?.("cancelled"));
  expect([field().value, waiting()]).toEqual(["Here\nAnd more", ["notes.txt5 B"]]);

  press("Enter");
  fireEvent.click(await screen.findByRole("button", { name: "Discard notes.txt" }));
  await vi.waitFor(() => expect([field().value, waiting()]).toEqual(["Here\nAnd more", []]));
});

/** Answers with the account as it is after the next start. */
async function crashWhileSending(text: string, props: { threadRoot?: string } = {}) {
  const engine = await openComposer(GROUP, { props });
  vi.spyOn(getTransferManager(engine), "start").mockReturnValue(new Promise(() => {}));
  paste([NOTES]);
  await vi.waitFor(() => expect(waiting()).toHaveLength(1));
  type(text);
  press("Enter");
  await vi.waitFor(async () => expect(await engine.store.getValue("unsentTexts")).toBeTruthy());
  cleanup();
  const restarted = await makeEngine({ state: engine.state.get(), disk: engine.disk });
  await restoreUnsentTexts(restarted);
  return restarted;
}

it("brings the text back after a crash while its files were on their way, and asks for them again", async () => {
  const restarted = await crashWhileSending("Here");
  await openComposer(GROUP, { engine: restarted });
  expect(field().value).toBe("Here");
  screen.getByText("Vantro closed before this was sent. Choose the file again: notes.txt");
  expect(await restarted.store.getValue("unsentTexts")).toBeUndefined();
});

it("brings a reply back into its thread after a crash, and not into the conversation around it", async () => {
  const thread = { threadRoot: "m1" };
  const restarted = await crashWhileSending("Between us", thread);
  await openComposer(GROUP, { engine: restarted });
  expect(field().value).toBe("");
  cleanup();
  await renderSignedIn(<ThreadWords conversationId="c1" threadRoot="m1" />, restarted);
  await openComposer(GROUP, { engine: restarted, props: thread });
  expect(field().value).toBe("Between us");
});

it("sends files once, however often Enter is pressed until the transfers have them", async () => {
  const engine = await openComposer(GROUP);
  const start = vi.spyOn(getTransferManager(engine), "start").mockReturnValue(new Promise(() => {}));
  paste([NOTES]);
  await vi.waitFor(() => expect(waiting()).toHaveLength(1));
  press("Enter");
  await vi.waitFor(() => expect(start).toHaveBeenCalled());
  await vi.waitFor(() => expect(field().disabled).toBe(false));
  press("Enter");
  await act(async () => {});
  expect(start).toHaveBeenCalledOnce();
});

it("keeps waiting files for who looks at another conversation, but not those that are being sent", async () => {
  const engine = await openComposer(GROUP);
  paste([NOTES]);
  await vi.waitFor(() => expect(waiting()).toHaveLength(1));
  cleanup();
  await openComposer(GROUP, { engine });
  expect(waiting()).toHaveLength(1);

  const start = vi.spyOn(getTransferManager(engine), "start").mockReturnValue(new Promise(() => {}));
  press("Enter");
  await vi.waitFor(() => expect(start).toHaveBeenCalled());
  cleanup();
  await openComposer(GROUP, { engine });
  expect(waiting()).toHaveLength(0);
});

it("brings files that couldn't be sent back to whoever has looked elsewhere meanwhile", async () => {
  const engine = await openComposer(GROUP);
  let refuse = (_error: Error) => {};
  const refused = new Promise<string>((_, reject) => {
    refuse = reject;
  });
  const start = vi.spyOn(getTransferManager(engine), "start").mockReturnValue(refused);
  paste([NOTES]);
  await vi.waitFor(() => expect(waiting()).toHaveLength(1));
  press("Enter");
  await vi.waitFor(() => expect(start).toHaveBeenCalled());
  cleanup();
  await openComposer(GROUP, { engine });
  expect(waiting()).toHaveLength(0);
  refuse(new ApiError(0, "full", "No room."));
  await vi.waitFor(() => expect(waiting()).toHaveLength(1));
});

const PARROT = { id: "emj_1", orgId: "o1", name: "parrot", sha256: "0".repeat(64), animated: true };
const PICKED = { ...PARROT, kind: "emoji" as const, size: 1, createdAt: 1 };

const PICTURE = { url: "https://media.tenor.com/wave.gif", width: 320.4, height: 0 };

/** In place of the real one, which asks the service for all that it offers. */
vi.mock("../../../expressions/picker", () => ({
  usePreparedPickers: () => {},
  ExpressionPicker: ({ community, onGif }: ExpressionPickerProps) => (
    <>
      <button type="button" onClick={() => community.onEmoji(PICKED)}>
        Pick
      </button>
      <button
        type="button"
        onClick={() => onGif({ id: "g1", title: "", preview: PICTURE, gif: PICTURE }, "tenor")}
      >
        Wave
      </button>
    </>
  ),
}));

it("sends a GIF at once, and lets the user go on with the text", async () => {
  const engine = await openComposer(GROUP, { props: { threadRoot: "m1" } });
  type("Hello");
  fireEvent.click(screen.getByRole("button", { name: "GIFs" }));
  const wave = screen.getByRole("button", { name: "Wave" });
  wave.focus();
  fireEvent.click(wave);
  const gif = { provider: "tenor", id: "g1", url: PICTURE.url, width: 320, height: 1 };
  await vi.waitFor(() => expect(sent(engine)).toMatchObject([{ text: PICTURE.url, threadRoot: "m1", gif }]));
  expect(field().value).toBe("Hello");
  expect(document.activeElement).toBe(field());
});

it("sends the community's emoji that the text names with it, also beside files", async () => {
  const engine = await openComposer(CHANNEL);
  const start = vi.spyOn(getTransferManager(engine), "start").mockResolvedValue("job");
  for (const files of [[], [NOTES]]) {
    if (files.length > 0) paste(files);
    await vi.waitFor(() => expect(waiting()).toHaveLength(files.length));
    fireEvent.click(screen.getByRole("button", { name: "Insert emoji" }));
    fireEvent.click(screen.getByRole("button", { name: "Pick" }));
    expect(field().value).toBe(":parrot: ");
    press("Enter");
  }
  await vi.waitFor(() => expect(start).toHaveBeenCalled());
  await vi.waitFor(() => expect(sent(engine)).toMatchObject([{ text: ":parrot:", customEmoji: [PARROT] }]));
  expect(start.mock.lastCall?.[3]).toMatchObject({ rich: { customEmoji: [PARROT] } });
});

/** Needs a browser that can play and record videos. */
vi.mock("../../../media/transfers/optimize-video", () => ({
  optimizeVideo: (_file: File, signal: AbortSignal, onProgress: (percent: number) => void) => {
    onProgress(40);
    return new Promise((_, reject) => {
      signal.addEventListener("abort", () => reject(signal.reason));
    });
  },
}));

it("shows how far a video is, and gives everything back without a word when the user calls it off", async () => {
  const engine = await openComposer(GROUP);
  paste([FILM]);
  await vi.waitFor(() => expect(waiting()).toHaveLength(1));
  type("Look");
  press("Enter");
  await screen.findByText("Optimizing video… 40%");
  // Also for whoever has looked elsewhere meanwhile.
  cleanup();
  await openComposer(GROUP, { engine });
  screen.getByText("Optimizing video… 40%");
  // They write on meanwhile.
  type("And then");
  fireEvent.click(screen.getByRole("button", { name: "Cancel sending film.mp4" }));
  await vi.waitFor(() => expect(field().value).toBe("Look\nAnd then"));
  screen.getByRole("button", { name: "Remove film.mp4" });
  expect(document.activeElement).toBe(field());
  expect(engine.state.get().notices).toEqual([]);
});

it("tells what has become of files that were on their way when the channel closed", async () => {
  const engine = await openComposer(CHANNEL, {
    answers: { "POST /v1/attachments/uploads": new ApiError(403, "forbidden", "This channel is archived") },
  });
  paste([NOTES]);
  await vi.waitFor(() => expect(waiting()).toHaveLength(1));
  press("Enter");
  cleanup();
  await openComposer({ ...CHANNEL, archived: true, canPost: false }, { engine });
  screen.getByRole("note");
  await screen.findByText("This channel is archived");
});

it("leaves pasted text alone that has a picture of itself beside it", async () => {
  await openComposer(GROUP);
  expect(paste([NOTES], ["text/plain", "text/html", "Files"])).toBe(false);
  expect(paste([], ["text/plain"])).toBe(false);
});

function DropPlace() {
  const drop = useFileDrop(true);
  return (
    <section aria-label="Place" {...drop.handlers}>
      {drop.over && <DropHint title="Crew" />}
      <p>{drop.dropped.map(({ name }) => name).join()}</p>
    </section>
  );
}

it("takes files that are dropped on a screen, but no links", async () => {
  render(<DropPlace />);
  const place = screen.getByRole("region");
  const drag = (kind: "dragEnter" | "dragLeave" | "drop", types = ["Files"]) =>
    fireEvent[kind](place, { dataTransfer: { types, files: [NOTES] } });
  const hint = () => screen.queryByText("Drop files to send them to Crew") !== null;
  drag("dragEnter", ["text/uri-list"]);
  expect(hint()).toBe(false);
  // Onto the screen, then onto something in it.
  drag("dragEnter");
  drag("dragEnter");
  drag("dragLeave");
  expect(hint()).toBe(true);
  drag("drop");
  expect(hint()).toBe(false);
  expect(screen.getByText("notes.txt")).toBeTruthy();
});
