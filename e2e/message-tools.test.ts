/** What the tools of a message lie over, which only a real browser can tell. */
import { expect, test } from "vitest";
import { timelinesForFile } from "./reading-place";

const open = await timelinesForFile();

/** The words under the tools that are shown: those of their own message, and those of others. */
function coveredWords(): { own: string[]; others: string[] } {
  const tools = document.querySelector(".message-tools");
  const bar = tools?.firstElementChild?.getBoundingClientRect();
  const covered = { own: [] as string[], others: [] as string[] };
  if (!tools || !bar) return covered;
  const words = document.createRange();
  for (const body of document.querySelectorAll(".message-row-body")) {
    const walker = document.createTreeWalker(body, NodeFilter.SHOW_TEXT);
    while (walker.nextNode()) {
      words.selectNode(walker.currentNode);
      // A line is higher than its letters.
      const isUnder = ({ left, right, top, bottom }: DOMRect) =>
        left < bar.right && right > bar.left && top + 6 < bar.bottom && bottom - 6 > bar.top;
      if (![...words.getClientRects()].some(isUnder)) continue;
      covered[body.parentElement === tools.parentElement ? "own" : "others"].push(words.toString());
    }
  }
  return covered;
}

test("the tools cover no words, but for the end of the line above a message that leaves no room", async () => {
  const page = await open("n=60&still");
  await page.setViewportSize({ width: 800, height: 700 });
  const long = "A line that ends where the tools would be, as most of them do when people write a lot";
  await page.evaluate((text) => {
    for (const [id, words] of Object.entries({ m57: text, m58: "Short", m59: text })) {
      window.timeline.change(id, { text: words, reactions: {} });
    }
  }, long);
  const coveredBy = async (id: string) => {
    await page.locator(`#msg-${id}`).hover({ position: { x: 100, y: 12 } });
    await page.locator(`#msg-${id} .message-tools`).waitFor();
    return page.evaluate(coveredWords);
  };
  expect(await coveredBy("m57")).toMatchObject({ own: [] });
  expect(await coveredBy("m58")).toEqual({ own: [], others: [] });
  expect(await coveredBy("m59")).toEqual({ own: [], others: [] });

  // In a narrow window there are fewer, and the arrow keys lead from the last to the first that is left.
  await page.setViewportSize({ width: 600, height: 700 });
  // Of somebody who moves by mouse, the composer takes the focus back.
  await page.keyboard.press("End");
  await page.getByRole("button", { name: "More actions" }).press("ArrowRight");
  expect(await page.getByRole("button", { name: "Add reaction" }).and(page.locator(":focus")).count()).toBe(
    1,
  );
});

test("on its way to the tools above a long message, a hand may cross the message before it", async () => {
  const page = await open("n=60&still");
  const long =
    "A line that ends where the tools would be, as most of them do when people write a lot ".repeat(4);
  await page.evaluate((text) => {
    for (const id of ["m57", "m58"]) window.timeline.change(id, { text, reactions: {} });
  }, long);
  await page.locator("#msg-m58").hover();
  const tool = page.locator("#msg-m58").getByRole("button", { name: "Reply", exact: true });
  const { x = 0, y = 0 } = (await tool.boundingBox()) ?? {};
  await page.mouse.move(x - 200, y + 8, { steps: 5 });
  await page.waitForTimeout(100);
  expect(await page.locator("#msg-m57:hover").count()).toBe(1);
  await page.mouse.move(x + 8, y + 8, { steps: 5 });
  expect(await page.locator("#msg-m58 .message-tools:hover").count()).toBe(1);
});
