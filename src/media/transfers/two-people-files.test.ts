/** Two accounts exchange files over the real service, which goes away in the middle of it. */
import * as v from "valibot";
import { expect, test, vi } from "vitest";
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import { servePage } from "../../application/account/testing/served-page";
import { ApiError } from "../../application/api/api";
import { isAppBusy } from "../../application/busy";
import { openDirectConversation } from "../../application/engine/conversations";
import type { Engine } from "../../application/engine/engine";
import { sendText } from "../../application/engine/messages/compose";
import { openConversation } from "../../application/engine/messages/windows";
import { liveAccount } from "../../testing/two-people";
import { uploadAttachments } from "./attachments";
import { downloadAttachment, streamAttachment } from "./download";
import type { OutgoingFile } from "./outgoing-file";
import { getTransferManager } from "./transfer-manager";

// Vitest hoists these mocks above the imports, so the transfer modules already see the small
// limits when they load. A file of 10,000 bytes still goes in one piece, while one of 10,001 is
// cut into chunks of 4096.
vi.mock("../limits", () => ({
  SINGLE_SHOT_MAX_BYTES: 10_000,
  DEFAULT_CHUNK_BYTES: 4096,
  HELD_MAX_BYTES: 50_000,
  SHARED_MAX_BYTES: 1_000_000,
}));
// With parts of 20,000 bytes a file of 90,000 needs five, since four hold only 80,000. The tests
// below count on a fifth part, so both numbers have to change together.
vi.mock("../../../service/attachments/limits", () => ({
  ATTACHMENT_MAX_BYTES: 1_000_000,
  FILE_MAX_BYTES: 1_000_000,
  PART_BYTES: 20_000,
}));

const page = servePage();

function randomBytes(size: number): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(size);
  // getRandomValues refuses more than 65,536 bytes per call. For 90,000 bytes the second call gets
  // the remaining 24,464, because subarray stops at the end of the array.
  for (let at = 0; at < size; at += 65_536) crypto.getRandomValues(bytes.subarray(at, at + 65_536));
  return bytes;
}

function outgoing(name: string, bytes: Uint8Array<ArrayBuffer>): OutgoingFile {
  // The size has to match the blob's, or start throws. The bytes don't enter the transfer's id,
  // and lastModified is fixed here, so files of equal size need another name or caption to be
  // separate jobs.
  return { name, type: "", size: bytes.length, lastModified: 1, source: new Blob([bytes]) };
}

const bytesOf = async (file: Blob) => new Uint8Array(await file.arrayBuffer());

/** What the newest message of the conversation carries. */
function received({ state }: Engine, id: string): Promise<AttachmentRef[]> {
  return vi.waitFor(() => {
    // Until the conversation and a message with files are there, this gives an empty list, which
    // fails the expectation and makes waitFor try again.
    const { attachments = [] } = state.get().messages[id]?.items.at(-1) ?? {};
    expect(attachments).not.toEqual([]);
    return attachments;
  });
}

async function talking(one: string, other: string) {
  const [{ engine: sender }, reader] = [
    await liveAccount(page.service, one),
    await liveAccount(page.service, other),
  ];
  const id = await openDirectConversation(sender, reader.userId);
  await openConversation(reader.engine, id);
  return { sender, reader: reader.engine, id };
}

test("small and large files arrive as they left, sent at once or in the background", async () => {
  const { sender, reader, id } = await talking("Ada", "Ben");
  const sizes = [1, 10_000, 10_001, 90_000];
  const sent = sizes.map(randomBytes);
  const files = sent.map((bytes, index) => outgoing(`${index}.bin`, bytes));
  await sendText(sender, id, "at once", { attachments: await uploadAttachments(sender, id, files) });
  await compare(await received(reader, id));
  await getTransferManager(sender).start(id, files, "in the background");
  // start answers before anything is sent. Without this wait, received could return the first
  // message's files, which have the same names, sizes and chunks.
  await vi.waitFor(() => expect(reader.state.get().messages[id]?.items).toHaveLength(2));
  await compare(await received(reader, id));

  async function compare(refs: readonly AttachmentRef[]) {
    expect(refs.map(({ name, size, chunk }) => [name, size, chunk])).toEqual([
      ["0.bin", 1, undefined],
      ["1.bin", 10_000, undefined],
      ["2.bin", 10_001, 4096],
      ["3.bin", 90_000, 4096],
    ]);
    for (const [index, ref] of refs.entries()) {
      expect(await bytesOf(await downloadAttachment(reader, ref))).toEqual(sent[index]);
    }
  }
});

/** The service goes and comes back, at another address. */
async function restartService(): Promise<void> {
  await page.service.restart();
  window.happyDOM?.setURL(`${page.service.origin}/`);
}

const PARTS = { path: "/v1/attachments/parts", method: "PUT" };

test("a file goes on where it was when the service is killed, on the way there and back", async () => {
  const { sender, reader, id } = await talking("Cleo", "Dan");
  const bytes = randomBytes(90_000);
  const manager = getTransferManager(sender);
  // Two of the five parts are still on their way when the service goes.
  page.service.trouble({ kind: "delay", ...PARTS, times: 2, ms: 600_000 });
  await manager.start(id, [outgoing("video.mp4", bytes)], "");
  await vi.waitFor(() => expect(manager.list()[0]?.files[0]?.done).toBeGreaterThan(40_000));
  expect(isAppBusy()).toBe(true);
  // No resume is called after this. If the run fails for want of a connection, fail sets isCutOff
  // and the refreshed hook takes the job up again through resumeCutOff.
  await restartService();
  const [ref] = await received(reader, id);
  if (!ref) throw new Error("No file came");
  // The reader can have the message before the sender's run has forgotten its record and released
  // its busy mark.
  await vi.waitFor(() => expect(isAppBusy()).toBe(false));

  const download = `/v1/attachments/${ref.id}`;
  page.service.trouble({ kind: "cut", path: download });
  const progress: number[] = [];
  // Not awaited yet, so that the service can be restarted once the first bytes have been reported.
  const whole = downloadAttachment(reader, ref, ({ done }) => progress.push(done));
  await vi.waitFor(() => expect(progress.at(-1)).toBeGreaterThan(0));
  await restartService();
  expect(await bytesOf(await whole)).toEqual(bytes);

  page.service.trouble({ kind: "cut", path: download });
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  await streamAttachment(reader, ref, async (piece) => void pieces.push(piece));
  expect(await bytesOf(new Blob(pieces))).toEqual(bytes);
});

test("an upload that failed sends only the rest, and one that is discarded leaves nothing", async () => {
  const { sender, reader, id } = await talking("Eve", "Fay");
  const manager = getTransferManager(sender);
  const statusOf = (job: string) => manager.list(id).find((each) => each.id === job)?.status;
  const sending = vi.spyOn(XMLHttpRequest.prototype, "send");
  const failAtPart5 = () => {
    const json = sender.api.json.bind(sender.api);
    const failing = vi.spyOn(sender.api, "json").mockImplementation((method, path, schema, options) => {
      // A request without a body would stringify to undefined, which has no includes, hence the
      // null.
      if (!JSON.stringify(options?.body ?? null).includes('"n":5'))
        return json(method, path, schema, options);
      // Restored before it rejects, so just one request fails. A retry within the same run would
      // get through and the job would never show as failed, so the error must be one that isn't
      // retried.
      failing.mockRestore();
      return Promise.reject(new ApiError(409, "busy", "Try again later."));
    });
  };

  failAtPart5();
  const resumed = await manager.start(id, [outgoing("a.bin", randomBytes(90_000))], "Here");
  await vi.waitFor(() => expect(statusOf(resumed)).toBe("failed"));
  expect(manager.list(id)[0]?.error).toBe("Try again later.");
  // Forgets the sends of the first try but keeps the spy, so that only those after resume are
  // counted.
  sending.mockClear();
  manager.resume(resumed);
  // A sent job stays on the list for 1.5 seconds; after that its status here would be undefined.
  await vi.waitFor(() => expect(statusOf(resumed)).toBe("sent"));
  // The last part, and the two at most that were on their way when it failed.
  expect(sending.mock.calls.length).toBeLessThanOrEqual(3);
  expect(await received(reader, id)).toHaveLength(1);

  failAtPart5();
  const discarded = await manager.start(id, [outgoing("b.bin", randomBytes(90_000))], "Or not");
  await vi.waitFor(() => expect(statusOf(discarded)).toBe("failed"));
  // Read before the discard, which deletes the record and with it the upload's id.
  const record = await sender.store.getValue(`transfer:${discarded}`);
  const uploadId = /"uploadId":"(\w+)"/.exec(JSON.stringify(record))?.[1];
  const parts = () => sender.api.json("GET", `/v1/attachments/uploads/${uploadId}/parts`, v.unknown());
  // Shows that the upload exists now; otherwise the 404 below would prove nothing.
  await parts();
  manager.discard(discarded);
  // discard returns nothing to await. It deletes the stored record before it discards the upload,
  // so once this is a 404 the record can be checked without waiting.
  await vi.waitFor(() => expect(parts()).rejects.toMatchObject({ status: 404 }));
  expect([statusOf(discarded), await sender.store.getValue(`transfer:${discarded}`)]).toEqual([
    undefined,
    undefined,
  ]);
  // Still only the resumed message: the discarded one never reached the reader.
  expect(reader.state.get().messages[id]?.items).toHaveLength(1);
});
