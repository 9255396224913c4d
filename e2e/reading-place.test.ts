/** Whether the reader's place holds, which only a real browser can tell. */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, onTestFinished, test } from "vitest";
import {
  openTimelineBrowser,
  type TimelineBrowser,
} from "../src/conversation/timeline/testing/open-timeline.mjs";

let browser: TimelineBrowser;
beforeAll(async () => {
  browser = await openTimelineBrowser();
});
afterAll(() => browser?.close());

async function open(query: string): Promise<Page> {
  const page = await browser.open(query);
  onTestFinished(() => page.context().close());
  return page;
}

/** Until nothing moves any more. */
const stillness = (page: Page) =>
  page.evaluate(async () => {
    const log = document.querySelector(".message-list-log");
    const frames = (count: number) =>
      new Promise<void>((done) => {
        const next = (left: number) => (left === 0 ? done() : requestAnimationFrame(() => next(left - 1)));
        next(count);
      });
    for (let before = Number.NaN; before !== log?.scrollTop; await frames(8)) before = log?.scrollTop ?? 0;
  });

/** The browser tells the height in whole pixels, and so up to one more than there is to scroll. */
const pixelsBelow = (page: Page) =>
  page
    .locator(".message-list-log")
    .evaluate((log) => Math.max(0, log.scrollHeight - log.scrollTop - log.clientHeight - 1));

/** Lines end at half pixels, while the view scrolls by whole ones: nothing stays any closer. */
const ONE_STEP = 1;

/** How far a row that is in view moves on the screen. */
async function movementDuring(page: Page, act: () => Promise<unknown>): Promise<number> {
  const { id, top } = await page.evaluate(() => {
    const row = document.elementFromPoint(300, 400)?.closest(".message-row");
    return { id: row?.id ?? "", top: row?.getBoundingClientRect().top ?? 0 };
  });
  await act();
  await stillness(page);
  const now = await page.evaluate((row) => document.getElementById(row)?.getBoundingClientRect().top, id);
  return (now ?? Number.NaN) - top;
}

/** The id of the message that many rows above the one in the middle of the view. */
const above = (page: Page, rows: number) =>
  page.evaluate((distance) => {
    const all = [...document.querySelectorAll(".message-row")];
    const middle = document.elementFromPoint(300, 400)?.closest(".message-row");
    return all[(middle ? all.indexOf(middle) : 0) - distance]?.id.slice("msg-".length) ?? "";
  }, rows);

const CHANGES: Record<string, (page: Page) => Promise<unknown>> = {
  "an older page comes": (page) => page.evaluate(() => window.timeline.loadOlder()),
  "messages arrive": (page) =>
    page.evaluate(async () => {
      for (let count = 0; count < 5; count++) await window.timeline.arrive();
    }),
  "a message above grows": async (page) => {
    const id = await above(page, 8);
    await page.evaluate(
      (message) => window.timeline.change(message, { text: "and many more lines ".repeat(60) }),
      id,
    );
  },
  "a message above goes": async (page) => {
    const id = await above(page, 8);
    await page.evaluate((message) => window.timeline.remove(message), id);
  },
};

/** Opening a page takes most of the time, so those who begin at the same place share one. */
function sharedPage(query: string): { readonly page: Page } {
  let page: Page;
  beforeAll(async () => {
    page = await browser.open(query);
    await stillness(page);
  });
  afterAll(() => page.context().close());
  return {
    get page() {
      return page;
    },
  };
}

describe("whoever reads further up", () => {
  const shared = sharedPage("n=300");

  test("is moved by nothing but their own wheel while pages come", async () => {
    const { page } = shared;
    await page.mouse.move(500, 400);
    await page.mouse.wheel(0, -4000);
    await stillness(page);
    const pages = 5;
    const moved = await movementDuring(page, async () => {
      for (let count = 0; count < pages; count++) {
        await page.mouse.wheel(0, -30);
        await page.evaluate(() => window.timeline.loadOlder());
        for (let notch = 1; notch < 8; notch++) await page.mouse.wheel(0, -30);
      }
    });
    expect(Math.abs(moved - pages * 8 * 30)).toBeLessThanOrEqual((pages * ONE_STEP) / 2);
  });

  test.each(Object.entries(CHANGES))("stays there while %s", async (_name, change) => {
    const { page } = shared;
    await page.locator(".message-list-log").evaluate((log) => log.scrollTo(0, 9000));
    await stillness(page);
    expect(Math.abs(await movementDuring(page, () => change(page)))).toBeLessThanOrEqual(ONE_STEP);
  });

  test.each([0, 60])(
    "and comes to %i px below the top stays there while the older page comes",
    async (top) => {
      const moved = await shared.page.evaluate(async (wanted) => {
        const log = document.querySelector(".message-list-log");
        log?.scrollTo(0, wanted);
        const row = document.querySelectorAll(".message-row")[3];
        const before = row?.getBoundingClientRect().top ?? Number.NaN;
        const count = document.querySelectorAll(".message-row").length;
        while (document.querySelectorAll(".message-row").length === count)
          await new Promise(requestAnimationFrame);
        return (row?.getBoundingClientRect().top ?? Number.NaN) - before;
      }, top);
      expect(Math.abs(moved)).toBeLessThanOrEqual(ONE_STEP);
    },
  );
});

describe("whoever is at the end", () => {
  const shared = sharedPage("n=120&still");

  test("came there at once, follows what comes, and is told of it while they read further up", async () => {
    const { page } = shared;
    expect(await pixelsBelow(page)).toBe(0);
    await page.evaluate(() => window.timeline.arrive());
    await stillness(page);
    expect(await pixelsBelow(page)).toBe(0);

    await page.locator(".message-list-log").evaluate((log) => log.scrollTo(0, 500));
    await page.getByRole("button", { name: "Jump to latest" }).waitFor();
    await page.evaluate(() => window.timeline.arrive());
    await page.getByRole("button", { name: "1 new message" }).click();
    await stillness(page);
    expect(await pixelsBelow(page)).toBe(0);
    expect(await page.getByRole("button", { name: /latest|new message/ }).count()).toBe(0);
  });

  test("stays there while a panel opens beside it and wraps the lines anew", async () => {
    const { page } = shared;
    await page.evaluate(() => window.timeline.change("m119", { text: "and many more lines ".repeat(60) }));
    await stillness(page);
    await page.evaluate(() => {
      document.body.style.width = "500px";
      // Having shifted the view for the new lines, the browser may tell that before it tells the new size.
      document.querySelector(".message-list-log")?.dispatchEvent(new Event("scroll"));
    });
    await stillness(page);
    expect(await pixelsBelow(page)).toBe(0);
  });

  test("stays there while the newest message grows by what it links to", async () => {
    const { page } = shared;
    await page.evaluate(() => {
      const newest = [...document.querySelectorAll<HTMLElement>(".message-row")].at(-1);
      if (newest) newest.style.paddingBottom = "90px";
      // That of the message's own arrival, which the browser tells with the next frame.
      document.querySelector(".message-list-log")?.dispatchEvent(new Event("scroll"));
    });
    await stillness(page);
    expect(await pixelsBelow(page)).toBe(0);
  });
});

test("a conversation that is little higher than its window opens at its very end", async () => {
  const page = await open("n=8&still&whole");
  await stillness(page);
  const overflow = await page
    .locator(".message-list-log")
    .evaluate((log) => log.scrollHeight - log.clientHeight);
  expect(overflow).toBeGreaterThan(16);
  expect(await pixelsBelow(page)).toBe(0);
});

test("a message that is jumped to comes to the middle and stands out", async () => {
  const page = await open("n=600");
  await stillness(page);
  await page.evaluate(() => window.timeline.jump("m120"));
  const row = page.locator("#msg-m120");
  const highlighted = page.locator("#msg-m120[class*=highlight]");
  await highlighted.waitFor();
  await stillness(page);
  const offCentre = await row.evaluate((element) => {
    const { top, bottom } = element.getBoundingClientRect();
    const log = element.closest(".message-list-log")?.getBoundingClientRect();
    return log ? (top + bottom - log.top - log.bottom) / 2 : Number.NaN;
  });
  expect(Math.abs(offCentre)).toBeLessThanOrEqual(1);
  await highlighted.waitFor({ state: "detached" });
});
