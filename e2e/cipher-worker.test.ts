/** The worker for large files in the real browser, under the policy of the app's pages. */
import { afterAll, expect, test } from "vitest";
import { ORIGIN } from "../contract/deployment";
import { contentSecurityPolicy } from "../desktop/main/protocol";
import { openBrowser } from "../service/testing/media-page";
import type {} from "../src/media/testing/cipher-page";
import { buildPage } from "./built-page";

const NETWORK = { apiOrigin: ORIGIN, websocketUrl: "wss://socket.test", connectOrigins: [] };

/** So that a few megabytes are a large file. */
const smallLimits = {
  name: "small-limits",
  enforce: "pre" as const,
  transform: (code: string, id: string) =>
    id.endsWith("/media/limits.ts") ? code.replace("68_157_440", "1_000_000") : null,
};

const browser = await openBrowser();
afterAll(() => browser.close());
const built = await buildPage("media/testing/cipher-page.ts", smallLimits);

test("the worker seals and opens a large file as the page does, and keeps it off the memory", async () => {
  const page = await browser.newPage();
  const headers = { "content-security-policy": contentSecurityPolicy(NETWORK as never) };
  await page.route(`${ORIGIN}/**`, (route) =>
    route.fulfill({ headers, ...built(new URL(route.request().url()).pathname) }),
  );
  await page.goto(`${ORIGIN}/home`);
  await page.waitForFunction(() => "cipherPage" in window);
  const found = await page.evaluate(async () => {
    const { cipherPage } = window;
    const size = 3_000_001;
    const file = new Blob([new Uint8Array(size).fill(3)]);
    const [key, nonce] = [new Uint8Array(32), new Uint8Array(12)];
    const chunk = 1_048_576;
    const sealing = await cipherPage.importAttachmentKey(key, nonce, "encrypt");
    const there = await cipherPage.encryptChunkedViaWorker(file, sealing, chunk);
    const quiet = { onProgress: () => {}, isCancelled: () => false };
    const here = await cipherPage.encryptChunks(file, sealing, chunk, quiet);
    const opening = await cipherPage.importAttachmentKey(key, nonce, "decrypt");
    const announced = { size, chunk, sha256: here.sha256, mime: "video/mp4" };
    const opened = await cipherPage.decryptChunkedViaWorker(there.blob, opening, announced);
    const isOnDisk = there.blob instanceof File;
    await cipherPage.discardCiphertext(there.blob);
    return {
      isWorkerUsed: cipherPage.getCipherWorker() !== null,
      isSame: there.sha256 === here.sha256 && there.blob.size === here.blob.size,
      types: [there.blob.type, opened.type],
      isWhole:
        opened.size === size &&
        new Uint8Array(await opened.slice(-9).arrayBuffer()).every((byte) => byte === 3),
      isOnDisk,
      isReadableAfterwards: await there.blob
        .slice(0, 1)
        .arrayBuffer()
        .then(
          () => true,
          () => false,
        ),
    };
  });
  expect(found).toEqual({
    isWorkerUsed: true,
    isSame: true,
    types: ["application/octet-stream", "video/mp4"],
    isWhole: true,
    isOnDisk: true,
    isReadableAfterwards: false,
  });
});
