/**
 * Brings a sealed file to the service. Its bytes go straight to addresses that the service has signed, those of a large
 * file in parts; where that isn't possible they go through the API. A checkpoint tells where to go on after a failure.
 */
import { ApiError, readAnswer } from "../../application/api/api";
import { withQuery } from "../../application/api/path";
import type { Engine } from "../../application/engine/engine";
import type { SealedFile } from "../cipher/chunked-cipher";
import { OPAQUE_TYPE } from "../file-types";
import { uploadParts } from "./multipart-upload";
import { putSigned } from "./signed-put";
import { isRetryableTransferError, isUnreachable, throwIfUploadCancelled } from "./transfer-rules";
import {
  discardUpload,
  type SignedUpload,
  UploadApi,
  type UploadedPart,
  UploadResult,
  type UploadSession,
} from "./upload-api";
import { sendUploadRequest, type UploadSender } from "./upload-request";

/**
 * With parts set, only the completing request is left and no bytes are sent again.
 */
interface DirectCheckpoint {
  route: "direct";
  uploadId: string;
  /** Absent for a file that goes in one piece. */
  partSize?: number;
  /** Once all of them are stored. */
  parts?: readonly UploadedPart[];
}
/**
 * The route through the API has no place to go on from: a later attempt sends the whole file
 * again.
 */
export type UploadCheckpoint = { route: "api" } | DirectCheckpoint;

export interface UploadOptions {
  send?: UploadSender;
  /** Bytes of the ciphertext. */
  onProgress?(done: number): void;
  signal?: AbortSignal;
  /** Where an earlier attempt has stopped. */
  checkpoint?: UploadCheckpoint;
  /**
   * May be called several times in one upload. The latest checkpoint replaces those before it,
   * also when the route changes from direct to API.
   */
  onCheckpoint?(checkpoint: UploadCheckpoint): void;
}

interface Upload extends Required<Pick<UploadOptions, "send" | "onProgress" | "onCheckpoint">> {
  engine: Engine;
  api: UploadApi;
  conversationId: string;
  ciphertext: Blob;
  sha256: string;
  signal?: AbortSignal;
}

/** Answers the service's id of the file. */
export async function uploadCiphertext(
  engine: Engine,
  conversationId: string,
  { blob: ciphertext, sha256 }: SealedFile,
  { signal, checkpoint, ...options }: UploadOptions = {},
): Promise<string> {
  // A signal that has already ended stops the upload before the service hears of it.
  throwIfUploadCancelled(signal);
  const { send = sendUploadRequest, onProgress = () => {}, onCheckpoint = () => {} } = options;
  const api = new UploadApi(engine, signal);
  const upload = { engine, api, conversationId, ciphertext, sha256, send, onProgress, onCheckpoint, signal };
  try {
    // Awaited inside the try, as is the line below; otherwise a rejection would pass by the catch.
    if (checkpoint?.route === "api") return await uploadThroughApi(upload);
    return await uploadDirectly(upload, checkpoint);
  } catch (error) {
    // Whatever error an aborted request has ended with, the caller hears of the cancelling
    // instead.
    throwIfUploadCancelled(signal);
    throw error;
  }
}

async function uploadDirectly(upload: Upload, checkpoint?: DirectCheckpoint): Promise<string> {
  // No new session is started. The true lets sendDirectly begin anew if the service no longer
  // knows this upload.
  if (checkpoint) return sendDirectly(upload, checkpoint, true);
  const { api, conversationId, ciphertext, sha256 } = upload;
  let session: UploadSession;
  try {
    session = await api.start(conversationId, ciphertext.size, sha256);
  } catch (error) {
    // Only this code leads to the other route; any other failure to start goes to the caller.
    if (codeOf(error) !== "direct_upload_unavailable") throw error;
    return uploadThroughApi(upload);
  }
  const { uploadId } = session;
  // A session for one piece brings its signed address along, whereas one in parts brings only the
  // size to cut by. An undefined partSize therefore marks the single piece from here on.
  const partSize = session.mode === "multipart" ? session.partSize : undefined;
  const signed = session.mode === "single" ? session.upload : undefined;
  const place: DirectCheckpoint = { route: "direct", uploadId, partSize };
  // Told before any byte is sent, so that an interruption can go on with this upload.
  upload.onCheckpoint(place);
  return sendDirectly(upload, place, false, signed);
}

async function sendDirectly(
  upload: Upload,
  place: DirectCheckpoint,
  isResumed: boolean,
  signed?: SignedUpload,
): Promise<string> {
  const { api, ciphertext } = upload;
  const { uploadId, partSize } = place;
  try {
    if (place.parts) return await api.complete(uploadId, place.parts);
    if (partSize === undefined) {
      // The address that came with the session serves the first attempt only. Later attempts, and
      // a resumed upload, which has none, ask for a fresh one.
      const sign = async (attempt: number) => (attempt === 1 && signed) || api.freshUrl(uploadId);
      await putSigned(sign, ciphertext, upload);
      return await api.complete(uploadId);
    }
    const parts = await uploadParts({ ...upload, uploadId, partSize, isResumed });
    // Told before completing: if that request fails, the next attempt repeats it alone.
    upload.onCheckpoint({ ...place, parts });
    return await api.complete(uploadId, parts);
  } catch (error) {
    // The service has forgotten it.
    if (isResumed && error instanceof ApiError && [404, 410].includes(error.status)) {
      // Without a checkpoint the new upload isn't a resumed one, so a second 404 or 410 goes to
      // goOnAfter and can't start a loop.
      return uploadDirectly(upload);
    }
    return goOnAfter(error, upload, place);
  }
}

/** Finds another way for the file, or leaves the upload so that a later attempt can go on with it. */
async function goOnAfter(error: unknown, upload: Upload, place: DirectCheckpoint): Promise<string> {
  const { engine, api, signal } = upload;
  const { uploadId, partSize } = place;
  // Comes before anything is discarded, so a cancelled upload stays with the service.
  throwIfUploadCancelled(signal);
  // Only for a file in one piece. While the browser reports itself offline, the API would be no
  // easier to reach, so the error is handled below.
  if (partSize === undefined && isUnreachable(error) && navigator.onLine) {
    // The bytes may have arrived although their answer didn't.
    const id = await api.complete(uploadId).catch((later) => {
      // Null means that nothing shows the bytes to be there, and the file takes the other route.
      if (isUnreachable(later) || codeOf(later) === "not_uploaded") return null;
      throw later;
    });
    if (id !== null) return id;
    // The direct upload is dropped whether the other route succeeds or fails, since the checkpoint
    // has moved to the API by then. A failure to drop it is swallowed and hides no result.
    return uploadThroughApi(upload).finally(() => discardUpload(engine, uploadId));
  }
  // Without the list, the next attempt goes through the parts again instead of repeating a
  // completion that was turned down.
  if (codeOf(error) === "upload_incomplete") upload.onCheckpoint({ ...place, parts: undefined });
  // After a 409 or an error worth retrying, the upload is kept for a later attempt. Anything else
  // ends it, such as the 507 in the tests.
  const mayGoOn = isRetryableTransferError(error) || (error instanceof ApiError && error.status === 409);
  if (!mayGoOn) await discardUpload(engine, uploadId);
  throw error;
}

async function uploadThroughApi(upload: Upload): Promise<string> {
  const { engine, conversationId, ciphertext, send, onProgress, signal } = upload;
  const { credentials, base } = engine.api;
  // Told before the size check and the sending, so a later attempt comes straight here.
  upload.onCheckpoint({ route: "api" });
  // While the server's limit isn't known, any size is sent.
  const limit = engine.state.get().server?.attachmentMaxBytes ?? Number.POSITIVE_INFINITY;
  if (ciphertext.size > limit) {
    // Rounded down so that the message doesn't promise too much: 10,000,000 bytes become 9 MB.
    const megabytes = Math.floor(limit / 2 ** 20);
    throw new ApiError(413, "too_large", `This server accepts files up to ${megabytes} MB.`);
  }
  const url = base + withQuery("/v1/attachments", { conversationId });
  const post = () => {
    // Read at each call, so that the second request carries the token that signing in again has
    // brought.
    const token = credentials?.token();
    const headers = {
      "content-type": OPAQUE_TYPE,
      ...(token && { authorization: `Bearer ${token}` }),
    };
    return send({ method: "POST", url, headers, body: ciphertext }, onProgress, signal);
  };
  const answer = await post().catch(async (error) => {
    const isRefused = error instanceof ApiError && error.status === 401;
    // Only a 401 followed by a successful sign-in leads to one more request, with the whole body.
    // If that is refused too, its error goes to the caller.
    if (!isRefused || !(await credentials?.reauthenticate())) throw error;
    return post();
  });
  return readAnswer(answer, UploadResult, 200).id;
}

/**
 * Null for foreign errors, which equals none of the codes compared here.
 */
function codeOf(error: unknown): string | null {
  return error instanceof ApiError ? error.code : null;
}
