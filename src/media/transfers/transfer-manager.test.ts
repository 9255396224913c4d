/*
 * Runs the transfer manager against a test engine, with uploading, previews and video conversion
 * replaced by mocks, while encryption and the sending of messages run for real. Each test starts
 * transfers, steers them through what the mocks answer, and then reads the job list, the stored
 * messages and the notices. The manager works on after `start` has answered, so the tests wait for
 * a state with `vi.waitFor` before they take the next step. The mocks are shared by the whole
 * file, which is why uploads and conversions are reset before each test.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { ApiError } from "../../application/api/api";
import { isAppBusy } from "../../application/busy";
import { ReadableError } from "../../application/readable-error";
import { makeEngine } from "../../testing/engine";
import { byId, makeConversation } from "../../testing/records";
import { optimizeVideo } from "./optimize-video";
import type { OutgoingFile } from "./outgoing-file";
import { makePreviewThumbnail } from "./preview-thumbnail";
import { TransferManager } from "./transfer-manager";
import { uploadCiphertext } from "./upload";

// Vitest lifts these calls above the imports, so the manager and the modules below it already get
// the mocks when they load.
vi.mock("./upload", () => ({ uploadCiphertext: vi.fn() }));
// Null stands for a file without a preview. Such a file takes a single upload, and the upload
// counts in the first two tests rest on that.
vi.mock("./preview-thumbnail", () => ({ makePreviewThumbnail: vi.fn(async () => null) }));
vi.mock("./optimize-video", () => ({ optimizeVideo: vi.fn() }));
const uploading = vi.mocked(uploadCiphertext);
beforeEach(() => {
  // A reset also drops queued one-time answers, so one that a test hasn't used up can't reach the
  // next test.
  uploading.mockReset();
  vi.mocked(optimizeVideo).mockReset();
});

async function makeManager() {
  // Counts up with each posted message, so no two messages of one engine get the same server time.
  let serverTs = 0;
  const engine = await makeEngine({
    state: { conversations: byId(makeConversation("c")) },
    answers: { "POST /v2/messages": () => ({ messageId: "m", serverTs: ++serverTs }) },
  });
  const manager = new TransferManager(engine);
  // Undefined once the job has left the list, which is how a test sees that it was discarded.
  const statusOf = (id: string) => manager.list().find((job) => job.id === id)?.status;
  const messages = () => engine.store.latestMessages("c", 9);
  return { engine, manager, statusOf, messages };
}

function file(name: string, text = "text"): OutgoingFile {
  // Name, size and the date 1 are what a test repeats when it chooses the file again.
  // `text.length` equals the size in bytes only for plain ASCII, so the texts keep to that.
  return { name, type: "text/plain", size: text.length, lastModified: 1, source: new Blob([text]) };
}

/** Uploads that stay under way until they are let go. */
function heldUploads() {
  // Grows by one function for each upload that begins, so its length tells how many have begun.
  // The id is put together on release: with two begun, letting the first go answers "file 2".
  const release: (() => void)[] = [];
  uploading.mockImplementation(
    () => new Promise((done) => release.push(() => done(`file ${release.length}`))),
  );
  return release;
}

test("the same files are one message, two messages go out at a time, and the app says that it is busy", async () => {
  const { manager, statusOf } = await makeManager();
  const release = heldUploads();
  const first = await manager.start("c", [file("a")], "");
  // The first job is still under way here. The same conversation, file and text lead back to it,
  // while another text on the next line makes a job of its own.
  expect(await manager.start("c", [file("a")], "")).toBe(first);
  const second = await manager.start("c", [file("a")], "Another text");
  await manager.start("c", [file("b")], "");
  // Three jobs exist by now, but only two uploads have begun; the third job starts when one of
  // them is let go.
  await vi.waitFor(() => expect(release).toHaveLength(2));
  expect(isAppBusy()).toBe(true);
  expect(manager.list("c").map(({ files }) => files[0]?.phase)).toEqual([
    "uploading",
    "uploading",
    "waiting",
  ]);
  release[0]?.();
  await vi.waitFor(() => expect(release).toHaveLength(3));
  // The first function is called a second time here, which does nothing, as its promise is
  // settled.
  for (const finish of release) finish();
  await vi.waitFor(() => expect(statusOf(second)).toBe("sent"));
  await vi.waitFor(() => expect([isAppBusy(), manager.list()]).toEqual([false, []]));
});

test("a file that was changed since it was chosen is asked for again, and then the message goes out once", async () => {
  const { manager, statusOf, messages } = await makeManager();
  uploading.mockResolvedValue("file");
  const changed = file("b");
  // A real slice would be a new Blob without the failing `arrayBuffer`. Answering the blob itself
  // makes the read fail whether it is sliced first or not.
  vi.spyOn(changed.source, "slice").mockReturnValue(changed.source);
  vi.spyOn(changed.source, "arrayBuffer").mockRejectedValue(new DOMException("Changed", "NotReadableError"));
  const job = await manager.start("c", [file("a"), changed], "Both");
  await vi.waitFor(() => expect(statusOf(job)).toBe("interrupted"));
  expect(manager.list()[0]).toMatchObject({
    error: 'Choose "b" again to continue.',
    files: [{ phase: "done" }, { needsFile: true }],
  });
  expect(await messages()).toEqual([]);

  // Clears the count but keeps the answer, so the single call expected below shows that "a" wasn't
  // uploaded again.
  uploading.mockClear();
  // Another object, but with the name, the 4 bytes and the date of the file that was asked for.
  manager.resume(job, [new File(["text"], "b", { lastModified: 1 })]);
  await vi.waitFor(() => expect(statusOf(job)).toBe("sent"));
  expect(uploading).toHaveBeenCalledTimes(1);
  expect(await messages()).toMatchObject([{ text: "Both", attachments: [{ name: "a" }, { name: "b" }] }]);
});

test("a picture goes out with its preview, or without when there is no room for that", async () => {
  const { engine, manager, messages } = await makeManager();
  const preview = new File(["small"], "a-preview.webp", { type: "image/webp" });
  vi.mocked(makePreviewThumbnail).mockResolvedValue({ file: preview, w: 800, h: 600 });
  uploading.mockResolvedValue("id");
  await manager.start("c", [file("a")], "");
  await vi.waitFor(async () => expect(await messages()).toHaveLength(1));
  const noRoom = new ApiError(413, "quota_exceeded", "Full");
  // The original uses up the first answer and its preview the second, because the preview is only
  // uploaded after the original.
  uploading.mockResolvedValueOnce("id").mockRejectedValueOnce(noRoom);
  await manager.start("c", [file("b")], "");
  await vi.waitFor(async () => expect(await messages()).toHaveLength(2));
  const [first, second] = (await messages()).map(({ attachments }) => attachments[0]);
  expect(first).toMatchObject({
    w: 800,
    h: 600,
    thumbnail: { name: "a-preview.webp", mime: "image/webp", size: 5 },
  });
  // The measures describe the original, so they stay when the preview is dropped.
  expect([second?.w, second?.thumbnail]).toEqual([800, undefined]);
  const text = "The preview could not fit in your storage allowance. The original file is ready.";
  // A single notice for both messages: the one whose preview went out caused none.
  expect(engine.state.get().notices).toMatchObject([{ kind: "info", text }]);
});

test("what the connection has failed goes on with it, anything else waits for the user", async () => {
  const { engine, manager, statusOf, messages } = await makeManager();
  const told = () => engine.state.get().notices.map(({ text }) => text);
  uploading.mockRejectedValueOnce(new ApiError(0, "network", "Offline"));
  const ended: string[] = [];
  const cutOff = await manager.start("c", [file("a")], "Cut off", {}, (how) => ended.push(how));
  await vi.waitFor(() => expect(statusOf(cutOff)).toBe("failed"));
  // A lost connection leaves neither a mark on the conversation nor a notice, unlike the refusal
  // below.
  expect([engine.state.get().notSent, told()]).toEqual([[], []]);
  uploading.mockRejectedValueOnce(new ApiError(403, "forbidden", "No"));
  const refused = await manager.start("c", [file("b")], "Refused", {}, (how) => ended.push(how));
  await vi.waitFor(() => expect(statusOf(refused)).toBe("failed"));
  // Its user may be elsewhere.
  expect([engine.state.get().notSent, told()]).toEqual([["c"], [expect.stringMatching(/wasn't sent\. No$/)]]);
  uploading.mockResolvedValue("file");
  manager.resumeCutOff();
  await vi.waitFor(() => expect(statusOf(cutOff)).toBe("sent"));
  // Uploads would succeed by now, so it is still failed only because `resumeCutOff` has passed it
  // over.
  expect(statusOf(refused)).toBe("failed");
  expect(await messages()).toMatchObject([{ text: "Cut off" }]);
  manager.discard(refused);
  // Neither failure was reported as an end. The callback given to `start` outlives the failed
  // attempt and hears "sent" from the resumed one.
  await vi.waitFor(() => expect(ended).toEqual(["sent", "discarded"]));
  expect(statusOf(refused)).toBeUndefined();
  expect([engine.state.get().notSent, told()]).toEqual([[], []]);
});

test("when the account stops, what runs is interrupted and holds nothing up", async () => {
  const { engine, manager, statusOf } = await makeManager();
  // Settles only through the signal, and with a plain error, so "interrupted" can't come from what
  // the error says.
  uploading.mockImplementation(
    (_engine, _id, _file, { signal } = {}) =>
      new Promise((_, reject) => signal?.addEventListener("abort", () => reject(new Error("Stopped")))),
  );
  const job = await manager.start("c", [file("a")], "");
  await vi.waitFor(() => expect(uploading).toHaveBeenCalled());
  engine.stop();
  await vi.waitFor(() => expect([statusOf(job), isAppBusy()]).toEqual(["interrupted", false]));
});

/**
 * Each call makes a new object and a new Blob with the same facts, 9 bytes and date 1. A repeated
 * film is thus recognised by what it is, not by identity.
 */
const film = (): OutgoingFile => ({
  ...file("film.mov", "long film"),
  type: "video/quicktime",
  quality: "auto",
});

test("a film is made smaller on its way, once however often it is sent, and holds up nothing else", async () => {
  const { manager, statusOf, messages } = await makeManager();
  uploading.mockResolvedValue("id");
  let finish = (_smaller: File) => {};
  vi.mocked(optimizeVideo).mockImplementationOnce((_film, _signal, onProgress) => {
    // The conversion reports a percentage, and the job shows it as `done`: 40 here, not a count of
    // bytes.
    onProgress(40);
    return new Promise((resolve) => {
      finish = resolve;
    });
  });
  const job = await manager.start("c", [film()], "Look");
  await vi.waitFor(() =>
    expect(manager.list("c")[0]?.files[0]).toMatchObject({ phase: "preparing", done: 40 }),
  );
  expect(await manager.start("c", [film()], "Look")).toBe(job);
  await manager.start("c", [film()], "Another film");
  await manager.start("c", [file("a")], "Meanwhile");
  await vi.waitFor(async () => expect(await messages()).toMatchObject([{ text: "Meanwhile" }]));
  // Two films were started, yet one conversion has begun: the second film waits for the first,
  // while the text file has gone past both.
  expect(optimizeVideo).toHaveBeenCalledTimes(1);
  finish(new File(["film"], "film.mp4", { type: "video/mp4" }));
  await vi.waitFor(() => expect(statusOf(job)).toBe("sent"));
  // The text file's message comes first, as it went out while the film was still held.
  const [, sent] = await messages();
  expect(sent).toMatchObject({
    text: "Look",
    attachments: [{ name: "film.mp4", mime: "video/mp4", size: 4 }],
  });
});

test("a film that can't be made smaller is its user's again, who hears why", async () => {
  const { engine, manager } = await makeManager();
  vi.mocked(optimizeVideo).mockRejectedValueOnce(new ReadableError("Select Original file."));
  const ended = vi.fn();
  await manager.start("c", [film()], "Look", {}, ended);
  await vi.waitFor(() =>
    expect(engine.state.get().notices).toMatchObject([{ text: "Select Original file." }]),
  );
  // The transfer isn't left as failed: it disappears from the list, and the callback hears
  // "cancelled" exactly once.
  expect([ended.mock.calls, manager.list()]).toEqual([[["cancelled"]], []]);
});

test("a film that has to be chosen again is made smaller again", async () => {
  const { manager, statusOf, messages } = await makeManager();
  uploading.mockResolvedValue("id");
  const smaller = new File(["film"], "film.mp4", { type: "video/mp4" });
  const lost = new File(["lost"], "film.mp4", { type: "video/mp4" });
  // The conversion succeeds, but its result can't be read when it is to be encrypted.
  vi.spyOn(lost, "slice").mockReturnValue(lost);
  vi.spyOn(lost, "arrayBuffer").mockRejectedValue(new DOMException("Gone", "NotReadableError"));
  vi.mocked(optimizeVideo).mockResolvedValueOnce(lost).mockResolvedValueOnce(smaller);
  const job = await manager.start("c", [film()], "Look");
  await vi.waitFor(() => expect(statusOf(job)).toBe("interrupted"));
  // The user chooses the original film, not the smaller one, so it has to go through the
  // conversion again and gets the second queued answer.
  manager.resume(job, [new File(["long film"], "film.mov", { lastModified: 1 })]);
  await vi.waitFor(() => expect(statusOf(job)).toBe("sent"));
  expect(await messages()).toMatchObject([{ attachments: [{ name: "film.mp4", size: 4 }] }]);
});

test("what an earlier life of the account has left goes on with the files that are chosen again", async () => {
  const { engine, manager, messages } = await makeManager();
  // Keeps the first manager in its upload for good, so its transfer is unfinished when the second
  // one reads it.
  heldUploads();
  const smaller = new File(["film"], "film.mp4", { type: "video/mp4" });
  vi.mocked(optimizeVideo).mockResolvedValue(smaller);
  const job = await manager.start("c", [file("a"), film()], "Both");
  await vi.waitFor(() => expect(uploading).toHaveBeenCalled());

  // Shares only the engine with the first manager, so it knows the job from what was stored.
  // Reading that takes a moment, hence the wait.
  const next = new TransferManager(engine);
  await vi.waitFor(() => expect(next.list()).toMatchObject([{ status: "interrupted" }]));
  uploading.mockReset();
  uploading.mockResolvedValue("id");
  const chosen = { a: "text", "film.mov": "long film" };
  next.resume(
    job,
    Object.entries(chosen).map(([name, text]) => new File([text], name, { lastModified: 1 })),
  );
  await vi.waitFor(async () =>
    expect(await messages()).toMatchObject([{ attachments: [{ name: "a" }, { name: "film.mp4" }] }]),
  );
  // Once for each manager: the smaller film of the first isn't used by the second.
  expect(optimizeVideo).toHaveBeenCalledTimes(2);
});
