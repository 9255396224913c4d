/*
 * Takes downloads through a running browser and checks the final state the host hears: ended by
 * the host while running, refused at its announcement, or failed because its place can't be
 * written. The profile, the origin server and the browser must be ready before `prepareDownloads`,
 * which subscribes to the running browser's session. From then on a click on a link in the page
 * leads to "will-download" on `appSession`, and the item it carries tells how it ended.
 */
import { once } from "node:events";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { ORIGIN } from "../../contract/deployment";
import { temporaryFolder } from "../testing/files";
import { browser, closeBrowser, startBrowser } from "./browser";
import { BrowserWindow } from "./browser-window";
import { prepareDownloads } from "./downloads";
import { startOriginServer } from "./origin-server";
import { prepareProfile } from "./profile";
import { appSession } from "./session";

/** A file that is never complete, so that its download ends only when somebody ends it. */
function endless(): ReadableStream {
  return new ReadableStream({ start: (stream) => stream.enqueue(new Uint8Array(1000)) });
}

test("the host hears of a download while the user is asked for its place, and may refuse it", async () => {
  const home = temporaryFolder();
  vi.stubEnv("HOME", home);
  onTestFinished(() => void vi.unstubAllEnvs());
  const profile = join(home, "profile");
  prepareProfile(profile, []);
  const flags = await startOriginServer(ORIGIN, ({ url }) =>
    url.endsWith("/file") ? new Response(endless()) : new Response("A page with files"),
  );
  await startBrowser({ profile, flags, onStray: () => {}, onLoss: () => {} });
  onTestFinished(closeBrowser);
  await prepareDownloads();
  const window = new BrowserWindow();
  await window.loadURL(ORIGIN);
  const download = async (address = "/file") => {
    let ended: Promise<unknown[]> | undefined;
    // A short one may end in the moment in which it is announced.
    appSession.once("will-download", (_event, item) => {
      ended = once(item, "done");
    });
    const announced = once(appSession, "will-download");
    await window.webContents.page?.evaluate(`{
      const link = document.createElement("a");
      link.href = ${JSON.stringify(address)};
      link.download = "file";
      link.click();
    }`);
    const [, item, page] = await announced;
    expect(page).toBe(window.webContents);
    // `done` travels inside an object because an async function waits for a promise it returns
    // directly, and `download` would then not return before the end.
    return { item, done: ended?.then(([, state]) => state) };
  };

  const { item, done } = await download();
  expect(await Promise.race([done, once(item, "updated").then(() => "running")])).toBe("running");
  item.cancel();
  expect(await done).toBe("cancelled");

  // `begin` looks at `defaultPrevented` after its listeners have run and then cancels the item
  // itself, hence "cancelled".
  appSession.once("will-download", (event) => event.preventDefault());
  expect(await (await download()).done).toBe("cancelled");

  // Nothing can be written there.
  const downloadPath = join(profile, "Default", "Preferences");
  await browser().session.send("Browser.setDownloadBehavior", {
    behavior: "allow",
    downloadPath,
    eventsEnabled: true,
  });
  // The five bytes arrive whole and nobody calls `cancel`, so an end within 50 ms counts as
  // "interrupted".
  expect(await (await download("data:,whole")).done).toBe("interrupted");
});
