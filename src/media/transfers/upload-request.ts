/** Sends the bytes of an upload and tells how many have gone. */
import { ApiError } from "../../application/api/api";
import { throwIfUploadCancelled, UploadCancelled } from "./transfer-rules";

/** Counted anew with each byte that moves: a slow line needs longer than this for a part. */
const LONGEST_SILENCE_MS = 120_000;
/** The browser sets these itself and refuses to be told. */
const BROWSER_HEADERS: ReadonlySet<string> = new Set(["content-length", "host", "connection"]);

export interface UploadRequest {
  method: string;
  url: string;
  headers: Readonly<Record<string, string>>;
  body: Blob;
}

/** Answers the text of the answer. */
export type UploadSender = (
  request: UploadRequest,
  onProgress: (sent: number) => void,
  signal?: AbortSignal,
) => Promise<string>;

export const sendUploadRequest: UploadSender = async ({ method, url, headers, body }, onProgress, signal) => {
  throwIfUploadCancelled(signal);
  const request = new XMLHttpRequest();
  request.open(method, url);
  for (const [name, value] of Object.entries(headers)) {
    if (!BROWSER_HEADERS.has(name.toLowerCase())) request.setRequestHeader(name, value);
  }
  const abort = () => request.abort();
  signal?.addEventListener("abort", abort);
  let silence: ReturnType<typeof setTimeout> | undefined;
  try {
    return await new Promise<string>((resolve, reject) => {
      const failed = (message: string) => reject(new ApiError(0, "network", message));
      const waitOn = () => {
        clearTimeout(silence);
        silence = setTimeout(() => {
          failed("The upload timed out. Try again to resume.");
          abort();
        }, LONGEST_SILENCE_MS);
      };
      request.upload.onprogress = ({ loaded }) => {
        waitOn();
        onProgress(loaded);
      };
      request.onload = () => {
        const { status } = request;
        if (status >= 200 && status < 300) resolve(request.responseText);
        else reject(new ApiError(status, "upload_failed", `The upload was refused (${status}).`));
      };
      request.onerror = () => failed("The upload was interrupted. Check your connection and try again.");
      request.onabort = () => reject(new UploadCancelled());
      waitOn();
      request.send(body);
    });
  } finally {
    clearTimeout(silence);
    signal?.removeEventListener("abort", abort);
  }
};
