import { act, cleanup, fireEvent, screen, waitFor, within } from "@testing-library/react";
import { useState } from "react";
import { beforeEach, expect, it, onTestFinished, vi } from "vitest";
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import { resetPreferences, updatePreferences } from "../../application/preferences/prefs";
import { ReadableError } from "../../application/readable-error";
import { renderSignedIn } from "../../testing/signed-in";
import { downloadAttachment } from "../transfers/download";
import MediaViewer from "./media-viewer";
import { MessageAttachments } from "./message-attachments";
import { useAttachmentUrl } from "./use-attachment-url";

// Vitest lifts this above the imports, so the components get the mock as well.
vi.mock("../transfers/download", () => ({ downloadAttachment: vi.fn() }));
const download = vi.mocked(downloadAttachment);

/**
 * The size of 2048 bytes is what the labels below show as 2.0 KB.
 */
const file = (id: string, mime: string, more: Partial<AttachmentRef> = {}): AttachmentRef => {
  return { id, name: id, mime, size: 2048, key: "", nonce: "", sha256: "", ...more };
};
/**
 * The preview has an id of its own, small-a for a, by which the list of downloads tells the two
 * apart.
 */
const photo = (id: string) =>
  file(id, "image/png", { thumbnail: { ...file(`small-${id}`, ""), mime: "image/webp" } });

/** How each watched element is shown to the page; the page has one observer for all. */
const outOfSight = new Map<Element, () => void>();
// In place before the first component is rendered.
vi.stubGlobal(
  "IntersectionObserver",
  class {
    constructor(private readonly tell: (entries: object[]) => void) {}
    /**
     * Watching alone reports nothing. The entry is handed over only when a test scrolls there.
     */
    observe = (target: Element) =>
      outOfSight.set(target, () => this.tell([{ target, isIntersecting: true }]));
    unobserve = (target: Element) => outOfSight.delete(target);
  },
);
const scrollThere = () =>
  act(async () => {
    // Goes over a copy, because showing an element may make components watch or leave others, and
    // a Map visits entries added during the loop.
    for (const show of [...outOfSight.values()]) show();
  });

beforeEach(() => {
  // The reset also clears the calls and any single answers left from the test before.
  download.mockReset().mockImplementation(async (_, { id }) => new Blob([id]));
  // Vitest calls a function returned from here after the test.
  return resetPreferences;
});
/**
 * The ids in the order in which they were asked for.
 */
const loaded = () => download.mock.calls.map(([, { id }]) => id);

it("loads nothing out of sight, and then only the previews", async () => {
  await renderSignedIn(<MessageAttachments files={["a", "b", "c", "d", "e", "f"].map(photo)} />);
  const album = screen.getByRole("group", { name: "6 photos" });
  expect(within(album).getAllByRole("button")).toHaveLength(4);
  expect(within(album).getByRole("button", { name: "Open photos, 2 more" })).toBeTruthy();
  expect(loaded()).toEqual([]);
  await scrollThere();
  // Neither the originals nor the previews of the two photos that aren't drawn may appear here.
  await waitFor(() => expect(loaded()).toEqual(["small-a", "small-b", "small-c", "small-d"]));
});

it("asks before it loads pictures for whoever wants that", async () => {
  updatePreferences({ autoLoadPhotos: false });
  await renderSignedIn(<MessageAttachments files={[file("a.png", "image/png")]} />);
  fireEvent.click(screen.getByRole("button", { name: "Load photo a.png, 2.0 KB" }));
  await scrollThere();
  await waitFor(() => expect(loaded()).toEqual(["a.png"]));
});

/** The first bytes of a PNG of 20,000 times 20,000 pixels, which needs no more than 75 kB. */
const HUGE = new Blob([
  Uint8Array.of(0x89, ...Buffer.from("PNG\r\n\x1a\n\0\0\0\rIHDR\0\0N \0\0N ", "latin1")),
]);

it("draws a picture that would fill the memory only for whoever asks, in the message and in the viewer", async () => {
  // Holds for every download of this test, so the viewer gets the same picture as the message.
  download.mockResolvedValue(HUGE);
  await renderSignedIn(<MessageAttachments files={[file("sky.png", "image/png")]} />);
  await scrollThere();
  const ask = await screen.findByRole("button", {
    name: "Load photo sky.png, 2.0 KB · 20,000 × 20,000 pixels",
  });
  expect(document.querySelector("img")).toBeNull();
  fireEvent.click(ask);
  await scrollThere();
  fireEvent.click(await screen.findByRole("img", { name: "sky.png" }));
  fireEvent.click(await screen.findByRole("button", { name: "Show it anyway" }));
  // Looked for inside the dialog, so that the picture in the message can't satisfy it.
  await within(screen.getByRole("dialog")).findByLabelText("Decoding image");
});

it("draws no such picture in an album, and none behind a preview", async () => {
  // Here the previews themselves are this large, although their references state only 2048 bytes.
  download.mockResolvedValue(HUGE);
  await renderSignedIn(<MessageAttachments files={["a", "b"].map(photo)} />);
  await scrollThere();
  await waitFor(() => expect(screen.queryByRole("img")).toBeNull());
  expect(document.querySelector("img")).toBeNull();
});

it("becomes a file with the reason when a picture can't be loaded, and a picture again once online", async () => {
  // Only the first download fails; the next falls back to the usual answer set before each test.
  download.mockRejectedValueOnce(new ReadableError("The service can't be reached."));
  const engine = await renderSignedIn(<MessageAttachments files={[photo("a.png")]} />, {
    state: { connection: "offline" },
  });
  await scrollThere();
  await screen.findByText("The service can't be reached.");
  // Nothing is pressed: the change of connection alone has to bring the second attempt.
  engine.state.update((state) => ({ ...state, connection: "online" }));
  await screen.findByRole("img", { name: "a.png" });
});

it("warns of what may run, and saves only when asked", async () => {
  // The folder part of the name must not reach the labels, which say just invitation.html.
  await renderSignedIn(<MessageAttachments files={[file("../invitation.html", "text/html")]} />);
  screen.getByText("Open only if you trust the sender.");
  expect(loaded()).toEqual([]);
  download.mockImplementationOnce((_, __, onProgress, signal) => {
    onProgress?.({ phase: "downloading", done: 50, total: 200 });
    // Never resolves, so the download stays under way until its signal is aborted. The 50 of 200
    // bytes told before give the 25%.
    return new Promise((_resolve, reject) => signal?.addEventListener("abort", () => reject(signal.reason)));
  });
  fireEvent.click(screen.getByRole("button", { name: "Download invitation.html, 2.0 KB" }));
  await screen.findByText("Downloading · 25%");
  fireEvent.click(screen.getByRole("button", { name: "Cancel downloading invitation.html" }));
  await screen.findByText("HTML · 2.0 KB");
  // Cancelling is the user's own wish and isn't announced as a failure.
  expect(screen.queryByRole("alert")).toBeNull();
});

/**
 * Keeps the place for the viewer, which is told where it stands and only asks to be moved.
 */
function OpenViewer({ onClose }: { onClose: () => void }) {
  const [at, setAt] = useState(0);
  return <MediaViewer items={["a", "b", "c"].map(photo)} at={at} onMove={setAt} onClose={onClose} />;
}

it("goes along the line with the arrow keys in either direction of writing, and closes with Escape", async () => {
  const onClose = vi.fn();
  await renderSignedIn(<OpenViewer onClose={onClose} />);
  // Sent to the element that has the focus, as a real key would be, so the test also depends on
  // where the viewer puts it.
  const press = (key: string) => fireEvent.keyDown(document.activeElement ?? document.body, { key });
  const shown = () => screen.getByRole("dialog").getAttribute("aria-label");
  expect(document.activeElement).toBe(screen.getByRole("button", { name: "Close" }));
  // Nothing comes before the first photo, so the viewer stays where it is.
  press("ArrowLeft");
  expect(shown()).toBe("a");
  press("ArrowRight");
  expect(shown()).toBe("b");
  document.documentElement.dir = "rtl";
  // Runs even if an expectation fails, so the direction doesn't leak into other tests.
  onTestFinished(() => document.documentElement.removeAttribute("dir"));
  // Written from right to left, the same key goes back from b to a.
  press("ArrowRight");
  expect(shown()).toBe("a");
  expect(onClose).not.toHaveBeenCalled();
  press("Escape");
  expect(onClose).toHaveBeenCalledOnce();
});

it("shares the file itself, without fetching what the page's policy forbids", async () => {
  const share = vi.fn(async (_data: ShareData) => {});
  Object.assign(navigator, { share, canShare: () => true });
  onTestFinished(() => void Object.assign(navigator, { share: undefined, canShare: undefined }));
  // Any attempt to read the picture through fetch would fail, so the shared file has to come from
  // the blob already loaded.
  vi.spyOn(globalThis, "fetch").mockRejectedValue(new TypeError("Refused by the page's policy"));
  await renderSignedIn(<OpenViewer onClose={() => {}} />);
  // The menu's button counts as disabled at first, and a click before that ends would be too
  // early.
  await waitFor(() =>
    expect(screen.getByRole("button", { name: "More" }).hasAttribute("aria-disabled")).toBe(false),
  );
  fireEvent.click(screen.getByRole("button", { name: "More" }));
  fireEvent.click(await screen.findByRole("menuitem", { name: "Share original…" }));
  await waitFor(() => expect(share).toHaveBeenCalledOnce());
  const [shared] = share.mock.lastCall?.[0].files ?? [];
  // The content is the id that was downloaded: a stands for the original, where the preview would
  // read small-a.
  expect([shared?.name, await shared?.text()]).toEqual(["a", "a"]);
});

it("closes with a click beside the picture, but not when that is dragged", async () => {
  const onClose = vi.fn();
  await renderSignedIn(<OpenViewer onClose={onClose} />);
  const ground = document.querySelector(".media-viewer-stage") as HTMLElement;
  // The click carries the place where the pointer was let go, and its distance from the press
  // tells a drag from a click.
  const press = (from: number, to: number) => {
    fireEvent.pointerDown(ground, { clientX: 9, clientY: from });
    fireEvent.click(ground, { clientX: 9, clientY: to });
  };
  // A way of 200 pixels is a drag and leaves the viewer open, while the 2 pixels further down
  // still pass for a click.
  press(400, 200);
  expect(onClose).not.toHaveBeenCalled();
  press(400, 402);
  expect(onClose).toHaveBeenCalledOnce();
});

/** Writes down what it was given for which file. */
function Address({ seen }: { seen: (string | null)[][] }) {
  // The same component goes from one file to the other without being mounted anew, so the hook
  // could still hold the first one's address.
  const [id, setId] = useState("a");
  const { url } = useAttachmentUrl(photo(id), true);
  seen.push([id, url]);
  return (
    <button type="button" onClick={() => setId("b")}>
      {url}
    </button>
  );
}

it("never takes one file for another", async () => {
  const seen: (string | null)[][] = [];
  await renderSignedIn(<Address seen={seen} />);
  fireEvent.click(await screen.findByRole("button", { name: /^blob:/ }));
  // Looks at the very first render with b, which must have no address yet; a later one might
  // already have the right one.
  expect(seen.find(([id]) => id === "b")).toEqual(["b", null]);
});

it("stops loading a large film for whoever turns away", async () => {
  // Never settles, so the film is still loading when the viewer goes away.
  download.mockReturnValue(new Promise(() => {}));
  const film = file("film.mp4", "video/mp4", { size: 900_000_000, chunk: 1_048_576 });
  await renderSignedIn(<MediaViewer items={[film]} at={0} onMove={() => {}} onClose={() => {}} />);
  await screen.findByRole("status", { name: "Decrypting film.mp4" });
  // The fourth argument of the download is its signal.
  const signal = download.mock.lastCall?.[3];
  expect(signal?.aborted).toBe(false);
  // Unmounts the viewer, which has to abort the download.
  cleanup();
  expect(signal?.aborted).toBe(true);
});
