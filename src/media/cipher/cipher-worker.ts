/** Runs in the worker `vantro-cipher`, so that a large file doesn't hold up the page. */
import type { CipherRequest } from "./cipher-messages";
import { answerCipherRequests } from "./cipher-worker-jobs";

const answer = answerCipherRequests((reply) => self.postMessage(reply));
self.onmessage = ({ data }: MessageEvent<CipherRequest>) => void answer(data);
