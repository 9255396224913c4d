/*
 * Runs the backup against a service whose answers each test sets, and looks at three things: the
 * sizes of the uploads, the backup's state, and the messages that come back. setUp gives the
 * device its keys, runHistory starts the work, and flush uploads at once what would otherwise wait
 * for a timer. Tests that need a failure replace an answer before or during the run.
 */
import { expect, test, vi } from "vitest";
import { identityPublicKeyFromSeed } from "../../../contract/crypto/device-keys";
import { deriveHistoryKeys, type HistoryKeys } from "../../../contract/crypto/seed-keys";
import { makeEngine, type TestEngineOptions } from "../../testing/engine";
import { makeMessage } from "../../testing/local-message";
import { byId, makeConversation } from "../../testing/records";
import { ApiError } from "../api/api";
import { openConversation } from "../engine/messages/windows";
import { backupCopies, doubtMessages, findMessages } from "./backup-copies";
import { sealMessage } from "./history-items";
import { HISTORY, runHistory, unlockHistoryBackup } from "./live-history";

const seed = () => new Uint8Array(32).fill(7);
const identityKey = await identityPublicKeyFromSeed(seed());
const keys = await deriveHistoryKeys(seed(), "me");

/** An account whose service takes uploads, unless the test has another answer. */
async function setUp(history: HistoryKeys, answers: TestEngineOptions["answers"] = {}) {
  const uploads: number[] = [];
  let seq = 0;
  // Numbers the items as a single uploading device would see it. The uploader moves its cursor
  // only if seq less items equals it: from 0, an upload of 149 gives 149 - 149 = 0, and then one
  // of 51 gives 200 - 51 = 149.
  const take = ({ body }: { body: unknown }) => {
    const { length } = (body as { items: unknown[] }).items;
    uploads.push(length);
    seq += length;
    return { seq, items: length, bytes: 1 };
  };
  // Without this feature the uploader never asks the service to keep files. The test's answers
  // come last, so they win over the usual ones.
  const engine = await makeEngine({
    state: { server: { features: ["attachment-keep"] } as never },
    answers: {
      "GET /v1/history/items": { items: [], next: 0, more: false },
      "PUT /v1/history/items": take,
      ...answers,
    },
  });
  await engine.saveDevice({ ...engine.device, identityKey, history });
  return {
    engine,
    uploads,
    flush: async () => HISTORY.handOver?.(engine),
    backup: () => engine.state.get().history.backup,
  };
}

test("many messages go up in several parts, and one that is too large holds up nothing", async () => {
  const { engine, uploads, flush, backup } = await setUp(keys);
  const messages = Array.from({ length: 200 }, (_, at) => makeMessage(`m${at}`, at));
  await engine.store.putMessages([makeMessage("large", 0, { text: "x".repeat(70_000) }), ...messages]);
  await runHistory(engine);
  await flush();
  // The large message counts as handled without being sent, so 149 + 51 makes the 200 others, and
  // nothing stays pending.
  expect(uploads).toEqual([149, 51]);
  expect(backup()).toMatchObject({ mode: "on", pending: 0, error: null });
});

test("what waits since before somebody was blocked doesn't cover what others have backed up meanwhile", async () => {
  const { engine, uploads, flush, backup } = await setUp(keys);
  // Started first, so that the uploader hears of the messages written below and has them waiting
  // when the doubt comes.
  await runHistory(engine);
  const call = { callId: "c", video: false };
  await engine.store.putMessages([makeMessage("old", 1), makeMessage("call", 2, { kind: "call", call })]);
  await doubtMessages(engine);
  await flush();
  // "old" has left the store by the time its turn comes, so it is dropped from the queue without
  // an upload. Only the call goes up.
  expect([uploads, backup().pending]).toEqual([[1], 0]);
});

test("a message counts as backed up once the service has promised to keep its files", async () => {
  const busy = new ApiError(503, "busy", "Busy");
  const { engine, uploads, flush, backup } = await setUp(keys, { "POST /v1/attachments/*/keep": busy });
  const file = { name: "plan.pdf", mime: "", size: 1, key: "", nonce: "", sha256: "" };
  // The thumbnail is a file with an id of its own, so this one message needs two promises.
  const thumbnail = { ...file, id: "small", mime: "image/png" } as const;
  const attachments = [{ ...file, id: "file", thumbnail }];
  // It has to be recent, because files of messages older than seven days aren't asked for.
  await engine.store.putMessage(makeMessage("m", Date.now(), { attachments }));
  await runHistory(engine);
  const error = "Waiting to keep files on the server";
  await expect(flush()).rejects.toThrow(error);
  // The message itself is uploaded by now, but it stays pending until its files are settled.
  expect(backup()).toMatchObject({ pending: 1, error });

  const kept: string[] = [];
  engine.answers["POST /v1/attachments/*/keep"] = ({ route }: { route: string }) => {
    kept.push(route);
    // A 404 settles the matter as well: a file that is gone can't be kept, and must not hold up
    // its message forever.
    return route.includes("small") ? new ApiError(404, "not_found", "Gone") : {};
  };
  await flush();
  // The second flush shows that nothing is asked for twice.
  await flush();
  expect(kept).toEqual(["POST /v1/attachments/file/keep", "POST /v1/attachments/small/keep"]);
  // Still one upload: the retry finds the message already known to the backup and only goes on
  // with the files.
  expect([uploads, backup().pending, backup().error]).toEqual([[1], 0, null]);
});

test("a device whose keys can only read asks for the account's own, and takes no others", async () => {
  const { name, length } = keys.enc.algorithm as AesKeyAlgorithm;
  // The same kind of key as the account's, but without the right to encrypt, so the device could
  // read a backup and add nothing to it.
  const enc = await crypto.subtle.generateKey({ name, length }, false, ["decrypt"]);
  const { engine, uploads, flush, backup } = await setUp({ ...keys, enc });
  await engine.store.putMessage(makeMessage("m", 1));
  await runHistory(engine);
  await flush();
  expect([uploads, backup().mode]).toEqual([[], "needs-keys"]);
  // Another seed gives another identity key than the one saved with the device, and so it is
  // refused.
  const wrong = unlockHistoryBackup(engine, new Uint8Array(32).fill(8));
  await expect(wrong).rejects.toThrow("That key belongs to a different Vantro account.");
  await unlockHistoryBackup(engine, seed());
  await flush();
  // The message has waited all along and goes up once the right keys are there.
  expect([uploads, backup().mode]).toEqual([[1], "on"]);
});

test("a backup that breaks off comes back once the service is there again", async () => {
  // The service breaks off between two pages. Since each page is handed out once, the second
  // attempt can only succeed by going on after the first page.
  const item = await sealMessage(keys, makeMessage("m", 1, { text: "The plan" }));
  const pages = [
    { items: [{ ...item, seq: 1 }], next: 1, more: true },
    new ApiError(503, "busy", "Busy"),
    { items: [{ ...(await sealMessage(keys, makeMessage("n", 2))), seq: 2 }], next: 2, more: false },
  ];
  const answers = {
    "GET /v1/history/items": () => pages.shift(),
    "GET /v2/messages/summary": { conversations: [] },
  };
  const { engine } = await setUp(keys, answers);
  const status = () => engine.state.get().history.status;
  HISTORY.refreshed?.(engine);
  await vi.waitFor(() => expect(status()).toBe("error"));
  HISTORY.refreshed?.(engine);
  await vi.waitFor(() => expect(status()).toBe("done"));
  // "m" has survived the failure, and no page is left over.
  expect([backupCopies(engine).ids(), pages]).toEqual([["m", "n"], []]);
});

test("what was sealed for this account comes back from the backup alone, and stays", async () => {
  const stored = [makeMessage("m", 2, { sealed: true, text: "Between us" }), makeMessage("gone", 1)];
  const items = await Promise.all(stored.map((message) => sealMessage(keys, message)));
  const none = { messages: [], changes: [], more: false, nextCursor: null };
  // The service knows neither message: its pages are empty, and a question about a single one gets
  // a 404. Only the backup can bring anything back.
  const { engine } = await setUp(keys, {
    "GET /v1/history/items": {
      items: items.map((item, at) => ({ ...item, seq: at + 1 })),
      next: 2,
      more: false,
    },
    "GET /v2/messages/summary": { conversations: [] },
    "GET /v2/conversations/c1/messages": ({ route }: { route: string }) =>
      route.includes("around") ? new ApiError(404, "message_not_found", "Gone") : none,
  });
  const conversations = byId(makeConversation("c1"));
  engine.state.update((state) => ({ ...state, conversations }));
  const shown = () => engine.state.get().messages.c1?.items.map(({ id }) => id);
  // Opened before the backup is read, so the restored message has to appear in a window that is
  // already on screen.
  await openConversation(engine, "c1");
  await runHistory(engine);
  expect(shown()).toEqual(["m"]);
  // The search asks the service about "gone", and the 404 removes that copy. The sealed message
  // isn't given up for such an answer.
  expect((await findMessages(engine, () => true, 9)).map(({ id }) => id)).toEqual(["m"]);
  await openConversation(engine, null);
  // The new opening gets an empty page, which sets no end, so what the device has stored is shown.
  await openConversation(engine, "c1");
  expect(shown()).toEqual(["m"]);
});

test("a service without history gets none", async () => {
  const off = new ApiError(404, "not_found", "Not found");
  const { engine, uploads, flush } = await setUp(keys, { "GET /v1/history/items": off });
  await engine.store.putMessage(makeMessage("m", 1));
  await runHistory(engine);
  await flush();
  // The 404 ends in a state of its own and not in an error, and the flush goes through with
  // nothing sent.
  expect([uploads, engine.state.get().history.status]).toEqual([[], "unsupported"]);
});
