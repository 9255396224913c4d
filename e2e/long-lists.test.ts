/** What only a real browser can tell of long lists: what they cost, what is drawn, and that the reader keeps their place. */
import type { Page } from "playwright-core";
import { afterAll, expect, test } from "vitest";
import { openBrowser } from "../service/testing/media-page";
import { buildPage, openBuilt } from "./built-page";

const browser = await openBrowser();
afterAll(() => browser.close());
const lists = await buildPage("application/ui/lists/testing/long-list-page.tsx");

async function openPage(query: string): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 800, height: 800 } });
  await openBuilt(page, lists, `/?${query}`);
  await page.getByRole("button", { name: "Open" }).waitFor();
  return page;
}

const open = (page: Page) => page.getByRole("button", { name: "Open" }).click();

/** The first row that can be seen, and how far it stands below the edge. */
function placeOf(page: Page) {
  return page.evaluate(() => {
    const scroller = document.querySelector(".scroller");
    const top = scroller?.getBoundingClientRect().top ?? 0;
    const rows = [...document.querySelectorAll("[data-row]")];
    const row = rows.find((one) => one.getBoundingClientRect().bottom > top);
    return [row?.getAttribute("data-row"), Math.round((row?.getBoundingClientRect().top ?? 0) - top)];
  });
}

const scrollTo = (page: Page, top: number) =>
  page.locator(".scroller").evaluate((scroller, place) => {
    scroller.scrollTop = place;
  }, top);

const nextFrames = (page: Page) =>
  page.evaluate(
    () =>
      new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(() => setTimeout(done, 50)))),
  );

const focused = (page: Page) => page.evaluate(() => document.activeElement?.textContent);

test("a list of ten thousand draws no more than one of a hundred", async () => {
  const drawn = ["n=100", "n=10000"].map(async (query) => {
    const page = await openPage(query);
    await open(page);
    await nextFrames(page);
    return page.locator(".scroller *").count();
  });
  const [few = 0, many] = await Promise.all(drawn);
  expect(few).toBeGreaterThan(50);
  expect(many).toBe(few);
});

test.each(["n=10000", "n=10000&uneven"])("%s: rows stand wherever the list is scrolled to", async (query) => {
  const page = await openPage(query);
  await open(page);
  for (const top of [0, 300, 5000, 200_000, 90, 480_000, 10_000_000]) {
    await scrollTo(page, top);
    await nextFrames(page);
    const gaps = await page.evaluate(() => {
      const { top, bottom } = document.querySelector(".scroller")?.getBoundingClientRect() ?? new DOMRect();
      return [...document.querySelectorAll(".drawn-rows-room")].filter((room) => {
        const box = room.getBoundingClientRect();
        return box.bottom > top + 1 && box.top < bottom - 1;
      }).length;
    });
    expect([top, gaps, await page.locator("[data-row]").count()]).toEqual([top, 0, expect.any(Number)]);
    expect(await page.locator("[data-row]").count()).toBeLessThan(60);
  }
});

test.each(["n=10000", "n=10000&uneven"])(
  "%s: rows that come above leave the reader in place",
  async (query) => {
    const page = await openPage(query);
    await open(page);
    for (const top of [150, 300, 7003]) {
      await scrollTo(page, top);
      await nextFrames(page);
      const before = await placeOf(page);
      await page.getByRole("button", { name: "Add above" }).click();
      await nextFrames(page);
      expect(await placeOf(page)).toEqual(before);
    }
  },
);

test("the keys reach every row, go on after one is removed, and Tab leaves the list", async () => {
  const page = await openPage("n=10000");
  await open(page);
  const press = (key: string) => page.keyboard.press(key);
  await page.getByRole("button", { name: "Row 0" }).focus();
  await press("End");
  expect(await focused(page)).toBe("Row 9999");
  await press("ArrowUp");
  expect(await focused(page)).toBe("Row 9998");
  // However busy the machine is, its letters follow each other.
  await page.clock.install({ time: 0 });
  await page.clock.pauseAt(1000);
  await page.keyboard.type("row 5000");
  await page.clock.resume();
  expect(await focused(page)).toBe("Row 5000");
  await nextFrames(page);
  expect(await page.getByRole("listitem").nth(5).getAttribute("aria-setsize")).toBe("10000");
  await press("Tab");
  expect(await focused(page)).toBe("Remove");
  await press("ArrowDown");
  await press("Enter");
  await nextFrames(page);
  for (const next of ["Row 5002", "Remove", "After the list"]) {
    await press("Tab");
    expect(await focused(page)).toBe(next);
  }
});
