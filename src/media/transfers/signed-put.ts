/** Sends bytes to an address that the service has signed for them, with a fresh address for each new attempt. */
import { ApiError } from "../../application/api/api";
import {
  backOff,
  isRetryableTransferError,
  TRANSFER_ATTEMPTS,
  throwIfUploadCancelled,
} from "./transfer-rules";
import type { SignedUpload } from "./upload-api";
import type { UploadSender } from "./upload-request";

export interface Sending {
  send: UploadSender;
  /** Bytes of this body; a new attempt begins at 0 again. */
  onProgress(sent: number): void;
  signal?: AbortSignal;
}

export async function putSigned(
  sign: (attempt: number) => Promise<SignedUpload>,
  body: Blob,
  { send, onProgress, signal }: Sending,
): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    try {
      const { method, url, headers } = await sign(attempt);
      await send({ method, url, headers, body }, onProgress, signal);
      return;
    } catch (error) {
      throwIfUploadCancelled(signal);
      const status = error instanceof ApiError ? error.status : null;
      if (status === 412) return; // an earlier attempt has arrived
      const mayTryAgain = isRetryableTransferError(error) || status === 403;
      if (!mayTryAgain || attempt === TRANSFER_ATTEMPTS) throw error;
    }
    onProgress(0);
    await backOff(attempt, signal);
  }
}
