import type { Page } from "playwright-core";
import { afterAll } from "vitest";
import { openTimelineBrowser } from "../src/conversation/timeline/testing/open-timeline.mjs";

/** For the first lines of a test file: opens conversations that stand still, until the file ends. */
export async function timelinesForFile(): Promise<(query: string) => Promise<Page>> {
  const browser = await openTimelineBrowser();
  afterAll(() => browser.close());
  return async (query) => {
    const page = await browser.open(query);
    await stillness(page);
    return page;
  };
}

/** Until nothing moves any more. */
export const stillness = (page: Page) =>
  page.evaluate(async () => {
    const log = document.querySelector(".message-list-log");
    const frames = (count: number) =>
      new Promise<void>((done) => {
        const next = (left: number) => (left === 0 ? done() : requestAnimationFrame(() => next(left - 1)));
        next(count);
      });
    for (let before = Number.NaN; before !== log?.scrollTop; await frames(8)) before = log?.scrollTop ?? 0;
  });
