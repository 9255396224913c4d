/** Whether the place of somebody who reads further up holds, which only a real browser can tell. */
import { expect, test } from "vitest";
import { stillness, timelinesForFile } from "./reading-place";

const page = await (await timelinesForFile())("n=300");

/** Lines end at half pixels, while the view scrolls by whole ones: nothing stays any closer. */
const ONE_STEP = 1;

/** In the middle of the view, or right below it where the line of a new day stands there. */
const middleRow = () =>
  page.evaluateHandle(() => {
    for (let y = 400; ; y += 8) {
      const row = document.elementFromPoint(300, y)?.closest(".message-row");
      if (row) return row;
      if (y > window.innerHeight) throw new Error("There is no message in the middle of the view");
    }
  });

/** How far a row that is in view moves on the screen. */
async function movementDuring(act: () => Promise<unknown>): Promise<number> {
  const row = await middleRow();
  const { id, top } = await row.evaluate((one) => ({ id: one.id, top: one.getBoundingClientRect().top }));
  await act();
  await stillness(page);
  const now = await page.evaluate((same) => document.getElementById(same)?.getBoundingClientRect().top, id);
  return (now ?? Number.NaN) - top;
}

/** The id of the message that many rows above the one in the middle of the view. */
const above = async (rows: number) =>
  (await middleRow()).evaluate((middle, distance) => {
    const all = [...document.querySelectorAll(".message-row")];
    return all[all.indexOf(middle) - distance]?.id.slice("msg-".length) ?? "";
  }, rows);

const CHANGES: Record<string, () => Promise<unknown>> = {
  "an older page comes": () => page.evaluate(() => window.timeline.loadOlder()),
  "messages arrive": () =>
    page.evaluate(async () => {
      for (let count = 0; count < 5; count++) await window.timeline.arrive();
    }),
  "a message above grows": async () => {
    const id = await above(8);
    await page.evaluate(
      (message) => window.timeline.change(message, { text: "and many more lines ".repeat(60) }),
      id,
    );
  },
  "a message above goes": async () => {
    const id = await above(8);
    await page.evaluate((message) => window.timeline.remove(message), id);
  },
};

test("whoever reads further up is moved by nothing but their own wheel while pages come", async () => {
  await page.mouse.move(500, 400);
  await page.mouse.wheel(0, -4000);
  await stillness(page);
  const pages = 5;
  const moved = await movementDuring(async () => {
    for (let count = 0; count < pages; count++) {
      await page.mouse.wheel(0, -30);
      await page.evaluate(() => window.timeline.loadOlder());
      for (let notch = 1; notch < 8; notch++) await page.mouse.wheel(0, -30);
    }
  });
  expect(Math.abs(moved - pages * 8 * 30)).toBeLessThanOrEqual((pages * ONE_STEP) / 2);
});

test.each(Object.entries(CHANGES))("whoever reads further up stays there while %s", async (_name, change) => {
  await page.locator(".message-list-log").evaluate((log) => log.scrollTo(0, 9000));
  await stillness(page);
  expect(Math.abs(await movementDuring(change))).toBeLessThanOrEqual(ONE_STEP);
});

test.each([0, 60])(
  "whoever comes to %i px below the top stays there while the older page comes",
  async (top) => {
    const moved = await page.evaluate(async (wanted) => {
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

test("a message that is jumped to comes to the middle and stands out", async () => {
  const row = page.locator("#msg-m120");
  const highlighted = page.locator("#msg-m120[class*=highlight]");
  await Promise.all([highlighted.waitFor(), page.evaluate(() => window.timeline.jump("m120"))]);
  await stillness(page);
  const offCentre = await row.evaluate((element) => {
    const { top, bottom } = element.getBoundingClientRect();
    const log = element.closest(".message-list-log")?.getBoundingClientRect();
    return log ? (top + bottom - log.top - log.bottom) / 2 : Number.NaN;
  });
  expect(Math.abs(offCentre)).toBeLessThanOrEqual(1);
  await highlighted.waitFor({ state: "detached" });
});
