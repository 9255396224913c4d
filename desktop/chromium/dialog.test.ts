import { expect, onTestFinished, test, vi } from "vitest";
import { temporaryFolder } from "../testing/files";
import { closeBrowser, startBrowser } from "./browser";
import { BrowserWindow } from "./browser-window";
import { dialog } from "./dialog";
import type { Page } from "./page";

// The real one starts a whole app as soon as it is imported.
vi.mock("./app", () => ({ app: { isReady: () => true } }));
// However busy the machine is, a box waits until its window has said how it looks.
const LOOK_LIMIT = 200;
vi.mock("node:timers/promises", async (importOriginal) => {
  const original = await importOriginal<typeof import("node:timers/promises")>();
  const setTimeout = (delay: number, value: unknown) =>
    delay === LOOK_LIMIT ? new Promise(() => {}) : original.setTimeout(delay, value);
  return { ...original, setTimeout };
});

async function pageOf(box: BrowserWindow | undefined): Promise<Page> {
  const { page } = box?.webContents ?? {};
  const isDrawn = await page?.call(() => document.querySelector("button") !== null, []).catch(() => false);
  return page && isDrawn ? page : new Promise((resolve) => setTimeout(() => resolve(pageOf(box)), 20));
}

/** As the app's page is while something is unread: its icon has a count on it, and its policy lets it fetch little. */
const DARK_PAGE = `data:text/html,<html style=color-scheme:dark><link rel=icon href="data:image/png,">
  <meta http-equiv=Content-Security-Policy content="connect-src 'none'">The window under the boxes`;

test("a box shows its texts as they are in its window's colours, and answers the chosen button or how it was closed", async () => {
  await startBrowser({ profile: temporaryFolder(), flags: [], onStray: () => {}, onLoss: () => {} });
  onTestFinished(closeBrowser);
  const parent = new BrowserWindow();
  await parent.loadURL(DARK_PAGE);
  const open = () => {
    const detail = "<img src=x>";
    const answer = dialog.showMessageBox(parent, {
      message: "<b>Why?</b>",
      detail,
      buttons: ["No", "Yes"],
      cancelId: 7,
    });
    return { answer, box: BrowserWindow.getAllWindows().at(-1) };
  };

  const answered = open();
  const page = await pageOf(answered.box);
  expect(await page.call(() => document.body.textContent, [])).toBe("<b>Why?</b><img src=x>NoYes");
  const ground = await page.call(() => getComputedStyle(document.documentElement).backgroundColor, []);
  expect(ground).toBe("rgb(30, 31, 34)");
  page.call(() => document.querySelectorAll("button")[1]?.click(), []).catch(() => {});
  expect((await answered.answer).response).toBe(1);

  const closed = open();
  await (await pageOf(closed.box)).close();
  expect((await closed.answer).response).toBe(7);
});
