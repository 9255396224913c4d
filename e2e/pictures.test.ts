/** Pictures are made ready to be sent in the real browser. */
import { afterAll, expect, test } from "vitest";
import { openBrowser } from "../service/testing/media-page";
import type { PicturePage } from "../src/expressions/testing/picture-page";
import { buildPage, openBuilt } from "./built-page";

const browser = await openBrowser();
afterAll(() => browser.close());
const page = await browser.newPage();
await openBuilt(page, await buildPage("expressions/testing/picture-page.ts"));
await page.waitForFunction(() => "picturePage" in window);

test.each<[photo: Parameters<PicturePage["photo"]>, becomes: string]>([
  [[2600, 1000, "image/jpeg"], "holiday.webp image/webp 2560×985 5"],
  [[2700, 900, "image/jpeg"], "unchanged"],
  [[1700, 100, "image/jpeg", "original"], "unchanged"],
  [[1700, 100, "image/jpeg", "standard"], "holiday.jpg image/jpeg 1600×94 5"],
  [[300, 200, "image/png", "hd"], "holiday.png image/png 300×200 5"],
])("a photo gets smaller where that helps: %j", async (photo, becomes) => {
  expect(await page.evaluate((given) => window.picturePage.photo(...given), photo)).toBe(becomes);
});

test("no photo says where it was taken, unless the original is asked for", async () => {
  const tellsPlace = (...photo: Parameters<PicturePage["tellsPlace"]>) =>
    page.evaluate((given) => window.picturePage.tellsPlace(...given), photo);
  expect([await tellsPlace(2700, 900), await tellsPlace(8, 8), await tellsPlace(1700, 100)]).not.toContain(
    true,
  );
  expect(await tellsPlace(2700, 900, "original")).toBe(true);
});

test("a community's emoji and stickers are cut to size, and what can't be used says why", async () => {
  const expression = (kind: "emoji" | "sticker") =>
    page.evaluate((its) => window.picturePage.expression(1000, 500, its), kind);
  expect(await expression("emoji")).toBe("image/png 128×64 true");
  expect(await expression("sticker")).toBe("image/png 320×160 true");
  const refusal = (start: string, length: number) =>
    page.evaluate(([text, size]) => window.picturePage.refusal(text, size), [start, length] as const);
  expect(await refusal("GIF89a", 300_000)).toContain("animated image is over 256 KB");
  expect(await refusal("no picture", 100)).toContain("couldn't be read");
});

test("of a clip, others get the silent beginning that they see", async () => {
  const { seconds, kinds } = await page.evaluate(() => window.picturePage.avatar(5));
  expect(kinds).toEqual(["video"]);
  expect(seconds).toBeGreaterThan(2);
  expect(seconds).toBeLessThan(4);
});
