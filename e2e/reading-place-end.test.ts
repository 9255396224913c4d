/** Whether somebody who is at the end of a conversation stays there, which only a real browser can tell. */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { stillness, timelinesForFile } from "./reading-place";

const open = await timelinesForFile();
const page = await open("n=120&still");

/** The browser tells the height in whole pixels, and so up to one more than there is to scroll. */
const pixelsBelow = (conversation: Page) =>
  conversation
    .locator(".message-list-log")
    .evaluate((log) => Math.max(0, log.scrollHeight - log.scrollTop - log.clientHeight - 1));

test("it opens at the newest message, follows it, and counts what comes while its reader is further up", async () => {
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

test("whoever is at the end stays there while a panel opens beside it and wraps the lines anew", async () => {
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

test("whoever is at the end stays there while the newest message grows by what it links to", async () => {
  await page.evaluate(() => {
    const newest = [...document.querySelectorAll<HTMLElement>(".message-row")].at(-1);
    if (newest) newest.style.paddingBottom = "90px";
    // That of the message's own arrival, which the browser tells with the next frame.
    document.querySelector(".message-list-log")?.dispatchEvent(new Event("scroll"));
  });
  await stillness(page);
  expect(await pixelsBelow(page)).toBe(0);
});

test("a pointer that was left lying on a message's tools holds nothing back, and meets no other tools", async () => {
  const talk = await open("n=60&still");
  await talk.locator("#msg-m58").hover();
  await talk.locator("#msg-m58").getByRole("button", { name: "Forward" }).hover();
  await talk.evaluate(() => window.timeline.arrive());
  await stillness(talk);
  expect(await pixelsBelow(talk)).toBe(0);
  expect(await talk.locator(".message-tools:hover").count()).toBe(0);
});

test("whoever was led to a message near the end follows what comes after it", async () => {
  const talk = await open("n=60&still");
  await talk.evaluate(() => window.timeline.jump("m58"));
  await talk.locator("#msg-m58.highlight").waitFor();
  for (let count = 0; count < 10; count++) await talk.evaluate(() => window.timeline.arrive());
  await stillness(talk);
  expect(await pixelsBelow(talk)).toBe(0);
});

test("after a click among the messages, the page keys turn the timeline, unless a long text needs them", async () => {
  const talk = await open("n=60&still");
  const top = () => talk.locator(".message-list-log").evaluate((log) => log.scrollTop);
  await talk.mouse.click(450, 500);
  const end = await top();
  await talk.keyboard.press("PageUp");
  const above = await top();
  expect(above).toBeLessThan(end - 300);
  await talk.getByRole("textbox").fill("A long story\n".repeat(40));
  await stillness(talk);
  await talk.keyboard.press("PageUp");
  await stillness(talk);
  expect(await top()).toBe(above);
  await talk.getByRole("textbox").fill("Short");
  await talk.keyboard.press("PageDown");
  expect(await top()).toBeGreaterThan(above + 300);
});

test("a conversation that is little higher than its window opens at its very end", async () => {
  const small = await open("n=8&still&whole");
  const overflow = await small
    .locator(".message-list-log")
    .evaluate((log) => log.scrollHeight - log.clientHeight);
  expect(overflow).toBeGreaterThan(16);
  expect(await pixelsBelow(small)).toBe(0);
});
