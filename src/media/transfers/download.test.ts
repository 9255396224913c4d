/*
 * Seals small files with the real encryption, serves them as canned answers by route, and checks
 * what downloadAttachment and saveAttachment make of them. As key, nonce and hash are real, a
 * changed hash or a wrong type meets the same checks as in use. The engine's list of requests
 * tells whether a file was fetched again or shared, and the disk and file picker are stubs that
 * record what was written, closed, aborted or removed.
 */
import { expect, test, vi } from "vitest";
import { utf8 } from "../../../contract/crypto/bytes";
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import { ApiError } from "../../application/api/api";
import { isAppBusy } from "../../application/busy";
import { makeEngine } from "../../testing/engine";
import { encryptAttachmentChunked, encryptAttachmentSingleShot } from "../cipher/attachment-crypto";
import { downloadAttachment } from "./download";
import { saveAttachment } from "./save-attachment";

// With a limit of 100 for shared files, two files of 60 bytes are already too many, so tests
// needn't move megabytes.
vi.mock("../limits", () => ({
  SINGLE_SHOT_MAX_BYTES: 10,
  DEFAULT_CHUNK_BYTES: 1024,
  HELD_MAX_BYTES: 100_000,
  SHARED_MAX_BYTES: 100,
}));

const SCRIPT = utf8("<script>alert(1)</script>");

/** A service that has these files. */
async function engineWith(files: Record<string, Uint8Array<ArrayBuffer> | Blob>) {
  // A function makes a new Response for each request, since a body can be read only once and some
  // files are fetched twice.
  const answers = Object.entries(files).map(([id, bytes]) => [
    `GET /v1/attachments/${id}`,
    () => new Response(bytes),
  ]);
  return makeEngine({ answers: Object.fromEntries(answers) });
}

async function sealed(id: string, plain: Uint8Array<ArrayBuffer>, mime: string) {
  const { ciphertext, ...keys } = await encryptAttachmentSingleShot(plain);
  const ref: AttachmentRef = { id, name: id, mime, size: plain.length, ...keys };
  return { ciphertext, ref };
}

test("a received file is opened as what its bytes are, and never as a page", async () => {
  // These six bytes are the signature of a GIF, so they win over the declared text/html.
  const picture = await sealed("picture", utf8("GIF89a"), "text/html");
  const page = await sealed("page", SCRIPT, "image/svg+xml");
  const engine = await engineWith({ picture: picture.ciphertext, page: page.ciphertext });
  expect((await downloadAttachment(engine, picture.ref)).type).toBe("image/gif");
  const opened = await downloadAttachment(engine, page.ref);
  expect([opened.type, await opened.text()]).toEqual([
    "application/octet-stream",
    "<script>alert(1)</script>",
  ]);
  // The chunked format takes another path, where the type comes from the reference alone, so
  // text/html has to be refused there too.
  const { chunk, ciphertext, ...keys } = await encryptAttachmentChunked(new Blob([SCRIPT]), {});
  const large = { ...page.ref, ...keys, chunk, id: "large", mime: "text/html" };
  const other = await engineWith({ large: ciphertext });
  expect((await downloadAttachment(other, large)).type).toBe("application/octet-stream");
  // The hash is part of the name under which files are shared, so this reference can't be answered
  // with the good file from before.
  const forged = downloadAttachment(other, { ...large, sha256: page.ref.sha256 });
  await expect(forged).rejects.toThrow("This file didn't pass its integrity check and wasn't opened.");
  // Holds after the failure as well, because the busy mark is released in a finally.
  expect(isAppBusy()).toBe(false);
});

test("whoever shows the same file shares it, until others need the room", async () => {
  // 60 and 60 make 120, which is over 100, so opening the second drops the first.
  const [one, two] = [
    await sealed("one", new Uint8Array(60), ""),
    await sealed("two", new Uint8Array(60), ""),
  ];
  const engine = await engineWith({ one: one.ciphertext, two: two.ciphertext });
  const [first, second] = await Promise.all([1, 2].map(() => downloadAttachment(engine, one.ref)));
  expect([engine.requests.length, first]).toEqual([1, second]);
  // The pair above cost one request, the second file costs another, and the first has to be
  // fetched again: three.
  await downloadAttachment(engine, two.ref);
  await downloadAttachment(engine, one.ref);
  expect(engine.requests).toHaveLength(3);
  // A failed download must not stay shared, or the retry below would get the old refusal.
  engine.answers["GET /v1/attachments/three"] = new ApiError(403, "forbidden", "No");
  const three = { ...one.ref, id: "three" };
  await expect(downloadAttachment(engine, three)).rejects.toThrow("No");
  engine.answers["GET /v1/attachments/three"] = () => new Response(one.ciphertext);
  await downloadAttachment(engine, three);
});

test("a large file goes to the disk while it arrives, and what isn't whole doesn't stay there", async () => {
  const plain = utf8("x".repeat(3000));
  const { ciphertext, ...keys } = await encryptAttachmentChunked(new Blob([plain]), {});
  const ref: AttachmentRef = { id: "film", name: "../film.mp4", mime: "video/mp4", size: 3000, ...keys };
  const engine = await engineWith({ film: ciphertext });
  const pick = (isNew: boolean) => {
    const written: Uint8Array<ArrayBuffer>[] = [];
    const disk = {
      write: async (piece: (typeof written)[number]) => void written.push(piece),
      close: vi.fn(),
      abort: vi.fn(async () => {}),
    };
    const file = {
      createWritable: async () => disk,
      // An empty file is one the picker has just created, while "old" is one whose content was
      // there before and must survive a failure.
      getFile: async () => new Blob(isNew ? [] : ["old"]),
      remove: vi.fn(),
    };
    const showSaveFilePicker = vi.fn(async () => file);
    vi.stubGlobal("showSaveFilePicker", showSaveFilePicker);
    return { written, disk, file, showSaveFilePicker };
  };

  const good = pick(true);
  await saveAttachment(engine, ref);
  expect(good.showSaveFilePicker).toHaveBeenCalledWith({ suggestedName: "film.mp4" });
  expect(await new Blob(good.written).text()).toBe("x".repeat(3000));
  expect(good.disk.close).toHaveBeenCalled();

  for (const isNew of [true, false]) {
    const { disk, file } = pick(isNew);
    const damaged = saveAttachment(engine, { ...ref, sha256: "other" });
    await expect(damaged).rejects.toThrow("This file didn't pass its integrity check and wasn't opened.");
    // No close, one abort without arguments, and removal only of the new file.
    expect([disk.close.mock.calls, disk.abort.mock.calls, file.remove.mock.calls.length]).toEqual([
      [],
      [[]],
      isNew ? 1 : 0,
    ]);
  }

  const full = pick(true);
  full.disk.write = () => Promise.reject(new DOMException("Full", "QuotaExceededError"));
  // What has failed has ended by itself.
  full.disk.abort.mockRejectedValue(new TypeError("Errored"));
  // The failing abort must neither replace this message nor keep the file from being removed.
  await expect(saveAttachment(engine, ref)).rejects.toThrow("There's no room left on that disk.");
  expect(full.file.remove).toHaveBeenCalled();
});
