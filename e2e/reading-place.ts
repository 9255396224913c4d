import type { Page } from "playwright-core";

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
