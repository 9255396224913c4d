/*
 * Checks saving many files from the plan to the finished run: limits, distinct names, the pace of
 * plain downloads, and what is left in a folder after a failure and a stop. The transfers are
 * mocked and the folder is an object in memory, so an empty engine is enough. Files get their own
 * id as content, which lets the results show which file landed under which name.
 */
import { expect, test, vi } from "vitest";
import type { AttachmentRef } from "../../../../contract/messages/attachment-ref";
import type { Engine } from "../../../application/engine/engine";
import { ReadableError } from "../../../application/readable-error";
import { planBulkSave, runBulkSave, type SaveReport } from "./bulk-save";
import type { GalleryFile } from "./gallery-items";
import { uniqueFileNames } from "./unique-names";

vi.mock("../../../media/transfers/download", () => ({
  downloadAttachment: async (_: unknown, { id }: AttachmentRef) => new Blob([id]),
  streamAttachment: async (_: unknown, { id }: AttachmentRef, sink: (bytes: Uint8Array) => Promise<void>) => {
    // Writes before it throws, so the broken file fails halfway with part of it already handed
    // over.
    await sink(new TextEncoder().encode(id));
    if (id === "broken") throw new ReadableError("It didn't pass its check.");
  },
}));

const item = (id: string, name: string, size = 1): GalleryFile => {
  // The message is "m" throughout, so keys read "m/one", and two items with the same id count as
  // the same file.
  const ref = { id, name, size, mime: "image/png", key: "", nonce: "", sha256: "", chunk: 4096 };
  return { ref, conversationId: "c", messageId: "m", senderUserId: "ben", outgoing: false, at: 1 };
};

// The cases lie just past the limits: 201 files against 200, and one byte over 4 GiB. That byte is
// lost in rounding, which is why both sizes read 4.0 GB.
test.each([
  [[], "Select the files to save first."],
  [
    Array.from({ length: 201 }, (_, at) => item(`${at}`, "a")),
    "That's 201 files. Save at most 200 at a time, in parts.",
  ],
  [
    [item("a", "a", 4 * 1024 ** 3), item("b", "b", 1)],
    "That's 4.0 GB. Save at most 4.0 GB at a time, in parts.",
  ],
])("what can't be saved together is refused with the reason", (items, problem) => {
  expect(planBulkSave(items)).toEqual({ problem });
});

test("names are told apart, also where letters large and small are the same", () => {
  const names = ["Photo.JPG", "photo.jpg", ".env", ".ENV", "photo (1).jpg"];
  // A name made unique can take one that comes later: "photo.jpg" becomes "photo (1).jpg", so the
  // real "photo (1).jpg" has to move on to "photo (1) (1).jpg". A leading dot doesn't start an
  // extension, hence ".ENV (1)".
  expect(uniqueFileNames(names)).toEqual([
    "Photo.JPG",
    "photo (1).jpg",
    ".env",
    ".ENV (1)",
    "photo (1) (1).jpg",
  ]);
});

/** A folder of the disk, as far as saving needs one. */
function makeFolder(files: Record<string, string>) {
  const missing = () => new DOMException("", "NotFoundError");
  const folder = {
    async getFileHandle(name: string, { create = false } = {}) {
      // Asking without create is how a caller finds out that a name is free, so a missing file has
      // to throw as the browser does.
      if (!(name in files) && !create) throw missing();
      // Creating leaves an empty entry at once, before anything is written. A failed save must
      // therefore remove it, or it would show up in the final comparison.
      files[name] ??= "";
      let text = "";
      const write = async (part: Blob | Uint8Array<ArrayBuffer>) => {
        text += await new Blob([part]).text();
      };
      // Contents appear under the name on close, not while writing, like a real writable file
      // stream.
      const close = async () => {
        files[name] = text;
      };
      return { createWritable: async () => ({ write, close, abort: async () => {} }) };
    },
    async removeEntry(name: string) {
      delete files[name];
    },
  };
  return folder as unknown as FileSystemDirectoryHandle;
}

test("without a folder no more downloads begin at once than a browser lets through", async () => {
  const begun: number[] = [];
  // Stands in for the click on a download link and notes when it came.
  vi.spyOn(HTMLAnchorElement.prototype, "click").mockImplementation(() => void begun.push(performance.now()));
  const plan = planBulkSave(Array.from({ length: 11 }, (_, at) => item(`${at}`, `${at}.png`)));
  // Narrows the plan to the one with files, and shows the reason should planning fail.
  if ("problem" in plan) throw new Error(plan.problem);
  await runBulkSave(
    {} as Engine,
    plan.files,
    null,
    () => {},
    () => false,
  );
  expect(begun).toHaveLength(11);
  // Measured in real time: the eleventh download has to begin more than a second after the first.
  expect((begun[10] ?? 0) - (begun[0] ?? 0)).toBeGreaterThan(1000);
});

test("files land beside what is there; one that fails leaves nothing, and the run can be stopped", async () => {
  const picked = [
    item("one", "../../photo.jpg"),
    item("broken", "a:b.png"),
    item("two", "photo.jpg"),
    item("three", "late.png"),
    item("three", "late.png"),
  ];
  const plan = planBulkSave(picked);
  if ("problem" in plan) throw new Error(plan.problem);
  const files: Record<string, string> = { "photo.jpg": "mine" };
  const reports: Record<string, SaveReport> = {};
  const report = (key: string, state: SaveReport) => {
    reports[key] = state;
  };
  // True as soon as "two" has any report, even "saving". The run asks between files, so "two" is
  // still finished and "three" is the first to be cancelled.
  const isStopped = () => reports["m/two"] !== undefined;
  await runBulkSave({} as Engine, plan.files, makeFolder(files), report, isStopped);
  // The plan names "one" photo.jpg and "two" photo (1).jpg. The folder already holds photo.jpg, so
  // "one" moves to photo (1).jpg, which pushes "two" to photo (1) (1).jpg. The user's own file
  // keeps its content.
  expect(files).toEqual({ "photo.jpg": "mine", "photo (1).jpg": "one", "photo (1) (1).jpg": "two" });
  // Five were picked but four are reported, since the two with id "three" share a key.
  expect(reports).toEqual({
    "m/one": { status: "saved" },
    "m/broken": { status: "failed", error: "It didn't pass its check." },
    "m/two": { status: "saved" },
    "m/three": { status: "cancelled" },
  });
});
