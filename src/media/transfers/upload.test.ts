/*
 * Runs uploadCiphertext against an engine with canned answers and a sender whose outcomes each
 * test lists in order. The helper gives back the file's id or the error's code, together with the
 * addresses that bytes were sent to, the checkpoints and the API's requests. The tests compare
 * these to tell which way a file took and whether its upload was kept or dropped.
 */
import { expect, test, vi } from "vitest";
import { ApiError } from "../../application/api/api";
import { makeEngine, type TestEngineOptions } from "../../testing/engine";
import { type UploadCheckpoint, uploadCiphertext } from "./upload";
import type { UploadRequest } from "./upload-request";

// Retries wait for nothing here; the other rules stay the real ones, so the number of attempts and
// the choice of errors are tested as they are.
vi.mock("./transfer-rules", async (original) => ({ ...(await original<object>()), backOff: async () => {} }));

const FILE = { blob: new Blob(["sealed bytes"]), sha256: "hash" };
const RESULT = { id: "file", size: 12, expiresAt: null };
const NETWORK = new ApiError(0, "network", "Gone");
const signed = (url: string) => ({
  method: "PUT",
  url: `https://store.test/${url}`,
  headers: {},
  expiresAt: 1,
});
const SINGLE = { mode: "single", uploadId: "up", upload: signed("first"), expiresAt: 1 };

const ANSWERS = {
  "POST /v1/attachments/uploads": SINGLE,
  "POST /v1/attachments/uploads/*/url": { upload: signed("fresh") },
  "POST /v1/attachments/uploads/*/complete": RESULT,
  "DELETE /v1/attachments/uploads/*": {},
};

/** Uploads with these outcomes of the sent bytes, one after another; null means that they have arrived. */
async function upload(
  outcomes: (ApiError | null)[],
  answers: TestEngineOptions["answers"] = {},
  checkpoint?: UploadCheckpoint,
) {
  // The answers of a test come last, so they replace a usual one with the same key.
  const engine = await makeEngine({ answers: { ...ANSWERS, ...answers } });
  const sent: string[] = [];
  const checkpoints: UploadCheckpoint[] = [];
  const send = async ({ method, url }: UploadRequest) => {
    sent.push(`${method} ${url.replace("https://store.test/", "")}`);
    // An empty list gives undefined, which counts as arrived just as null does.
    const outcome = outcomes.shift();
    if (outcome) throw outcome;
    return JSON.stringify(RESULT);
  };
  const options = {
    send,
    checkpoint,
    onCheckpoint: (reached: UploadCheckpoint) => void checkpoints.push(reached),
  };
  // A failure becomes its code, so that tests can compare it in the same field as the id of a
  // success.
  const result = await uploadCiphertext(engine, "conversation", FILE, options).catch((error) => error.code);
  const requests = engine.requests.map(({ route }) => route.replace("/v1/attachments/uploads", ""));
  return { result, sent, checkpoints, requests };
}

const refused = (status: number) => new ApiError(status, "upload_failed", "Refused");
const THROUGH_API = "POST /v1/attachments?conversationId=conversation";
const forgotten = new ApiError(404, "upload_not_found", "Ended");

test("bytes that don't arrive are sent again to a fresh address; those that did aren't", async () => {
  const tried = await upload([refused(503), refused(403), null]);
  expect([tried.result, tried.sent]).toEqual(["file", ["PUT first", "PUT fresh", "PUT fresh"]]);
  // A 412 counts as arrived: nothing is sent again and the upload is completed.
  expect(await upload([refused(412)])).toMatchObject({ result: "file", sent: ["PUT first"] });
});

test("a refusal for good gives the upload up; after the fourth failure it can go on later", async () => {
  const full = await upload([refused(507)]);
  expect([full.result, full.sent, full.requests.at(-1)]).toEqual([
    "upload_failed",
    ["PUT first"],
    "DELETE /up",
  ]);
  const busy = await upload([refused(503), refused(503), refused(503), refused(503)]);
  expect([busy.result, busy.sent.length]).toEqual(["upload_failed", 4]);
  expect(busy.requests).not.toContain("DELETE /up");
});

test("where the storage can't be reached, the file goes through the API", async () => {
  const unavailable = new ApiError(501, "direct_upload_unavailable", "No");
  const without = await upload([null], { "POST /v1/attachments/uploads": unavailable });
  expect(without).toMatchObject({ result: "file", sent: [THROUGH_API], checkpoints: [{ route: "api" }] });

  // Four lost attempts use up the direct way, and this answer confirms that the bytes are missing.
  // The fifth outcome, null, is for the request through the API.
  const missing = { "POST /v1/attachments/uploads/*/complete": new ApiError(409, "not_uploaded", "Missing") };
  const blocked = await upload([NETWORK, NETWORK, NETWORK, NETWORK, null], missing);
  expect([blocked.result, blocked.sent.at(-1), blocked.requests.at(-1)]).toEqual([
    "file",
    THROUGH_API,
    "DELETE /up",
  ]);
  // Only the answers were lost.
  expect((await upload([NETWORK, NETWORK, NETWORK, NETWORK])).sent).not.toContain(THROUGH_API);
});

test("an upload that the service has forgotten begins anew, once", async () => {
  const checkpoint: UploadCheckpoint = { route: "direct", uploadId: "old" };
  const once = await upload([null], { "POST /v1/attachments/uploads/old/url": forgotten }, checkpoint);
  expect([once.result, once.sent]).toEqual(["file", ["PUT first"]]);
  // Completing fails for the old upload and for the new one. The second failure must come out
  // instead of starting a third upload.
  const always = await upload([], { "POST /v1/attachments/uploads/*/complete": forgotten }, checkpoint);
  expect(always.result).toBe("upload_not_found");
});
