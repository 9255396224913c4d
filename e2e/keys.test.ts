/** On a slow service: what somebody types goes where they have just gone, and to nobody else. */
import type { Locator } from "playwright-core";
import { beforeAll, expect, test, vi } from "vitest";
import { newPerson } from "../service/testing/people";
import { serviceForFile } from "../service/testing/running";
import { newCommunity, say } from "../service/testing/talk";
import { follow, press, signUpIn } from "./sign-up";
import { appForFile } from "./start-app";

const service = await serviceForFile();
const ben = await newPerson(service, "Ben");
const community = await newCommunity(service, ben, "Cleo");
const general = community.channels.general ?? "";
const { page } = await appForFile({ service });

const QUESTION = "Who waters the plants?";
const box = page.getByRole("textbox", { name: "Message general" });
const reply = page.getByRole("textbox", { name: "Reply in thread" });
const question = page.getByRole("article").filter({ hasText: QUESTION }).first();
let root = "";

beforeAll(async () => {
  for (let number = 1; number <= 60; number++) await say(service, ben, general, `Line ${number}`);
  root = await say(service, ben, general, QUESTION);
  await signUpIn(page, service, community, "Ada");
  await page.getByRole("link", { name: "Channel general" }).click();
  await box.waitFor();
});

const slow = (path: string, ms: number) => service.trouble({ kind: "delay", ms, path });
const pressTool = (name: string) =>
  vi.waitFor(async () => {
    await page.mouse.move(0, 0);
    await question.hover();
    await question.getByRole("button", { name }).first().click({ timeout: 5000 });
  });

test("a reply is for its thread, however that was opened and whatever key comes first", async () => {
  const roads = {
    "a click": () => pressTool("Reply in thread"),
    "its address": () => follow(page, `/home/c/${general}/thread/${root}`),
  };
  const keys = {
    letters: () => page.keyboard.type("I do"),
    "a bare modifier": async () => {
      await page.keyboard.press("Shift");
      await page.keyboard.type("I do");
    },
    "a paste": async () => {
      await page.evaluate(() => {
        const clipboardData = new DataTransfer();
        clipboardData.setData("text/plain", "I do");
        const paste = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
        if (document.activeElement?.dispatchEvent(paste)) document.execCommand("insertText", false, "I do");
      });
    },
    "an input method": async () => {
      const ime = await page.context().newCDPSession(page);
      await ime.send("Input.imeSetComposition", { text: "I d", selectionStart: 3, selectionEnd: 3 });
      await ime.send("Input.insertText", { text: "I do" });
    },
  };
  for (const [road, open] of Object.entries(roads)) {
    for (const [key, write] of Object.entries(keys)) {
      slow(`/v2/conversations/${general}/message-collections`, 300);
      await box.click();
      await open();
      await write();
      const tried = [road, key];
      await expect.poll(async () => [...tried, await reply.inputValue()]).toEqual([...tried, "I do"]);
      expect([...tried, await box.inputValue()]).toEqual([...tried, ""]);
      await reply.fill("");
      await press(page, "Close panel");
      await reply.waitFor({ state: "detached" });
    }
  }
});

test("a space presses and scrolls each time, and is no text", async () => {
  const log = page.getByRole("log", { name: "Messages" });
  const mute = page.getByRole("button", { name: /^(Mute|Unmute)$/ }).first();
  const deeds: [Locator, () => Promise<unknown>][] = [
    [mute, () => mute.getAttribute("aria-label")],
    [log, () => log.evaluate(({ scrollTop }) => scrollTop)],
  ];
  await log.evaluate((element) => element.scrollTo(0, 0));
  for (const [control, state] of deeds) {
    await control.focus();
    for (const time of ["first", "second"]) {
      const before = await state();
      await page.keyboard.press("Space");
      await expect.poll(async () => [time, await state()]).not.toEqual([time, before]);
      // Sooner, another press would be the second of a double one.
      await page.waitForTimeout(600);
    }
  }
  expect(await box.inputValue()).toBe("");
});

test("whoever has clicked into the messages writes in the box, and still scrolls and marks there", async () => {
  const log = page.getByRole("log", { name: "Messages" });
  const line = (number: number) => page.getByText(`Line ${number}`, { exact: true });
  await line(50).click();
  await box.and(page.locator(":focus")).waitFor();
  await line(52).click({ modifiers: ["Shift"] });
  expect(await page.evaluate(() => String(getSelection()))).toContain("Line 51");
  await line(52).click();
  await box.and(page.locator(":focus")).waitFor();
  const place = await log.evaluate(({ scrollTop }) => scrollTop);
  await page.keyboard.press("PageUp");
  await expect.poll(() => log.evaluate(({ scrollTop }) => scrollTop)).toBeLessThan(place);
  await page.keyboard.type("Me");
  expect(await box.inputValue()).toBe("Me");
  await box.fill("");
});

test("beside a thread, a click leads to its box, and only one into the channel's leads back", async () => {
  await pressTool("React 👍");
  await pressTool("Reply in thread");
  await reply.waitFor();
  const panel = page.getByRole("complementary", { name: "Thread" });
  const inThread = () => panel.getByText(QUESTION).click();
  const follows = panel.getByRole("button", { name: "Follow", exact: true });
  const roads: [string, from: Locator, half: string, click: () => Promise<unknown>, meant: Locator][] = [
    ["a message of the thread", box, "", inThread, reply],
    ["a reaction in the thread", box, "", () => panel.getByRole("button", { name: /^👍 1/ }).click(), reply],
    ["a button of the thread", box, "", () => follows.click(), reply],
    ["the way to the thread that is open", box, "", () => pressTool("Reply in thread"), reply],
    ["a half-written message to all", box, "Half ", inThread, box],
    ["a message of the channel", reply, "", () => page.getByRole("main").getByText(QUESTION).click(), reply],
    ["a tool in the channel", reply, "", () => pressTool("React ❤️"), reply],
  ];
  for (const [name, from, half, click, meant] of roads) {
    await from.click();
    await page.keyboard.type(half);
    await click();
    await page.keyboard.type("Me");
    const other = meant === box ? reply : box;
    await expect.poll(() => meant.inputValue(), { message: name }).toBe(`${half}Me`);
    expect([name, await other.inputValue()]).toEqual([name, ""]);
    await meant.fill("");
  }
  await press(page, "Close panel");
});

test("keys that came early do all that they were pressed for", async () => {
  await page.keyboard.press("Control+k");
  await page.keyboard.type("Cleo");
  await page.getByRole("option", { name: /^Cleo/ }).waitFor();
  slow("/v1/conversations/dm", 300);
  for (const words of ["", "ok"]) {
    await page.keyboard.type(words);
    await page.keyboard.press("Enter");
  }
  await page.getByRole("article").filter({ hasText: "ok" }).waitFor();
  expect(await page.getByRole("textbox", { name: "Message Cleo" }).inputValue()).toBe("");
});

test("after a right click in a text, keys press buttons as ever", async () => {
  const field = page.getByRole("textbox", { name: "Message Cleo" });
  await field.click({ button: "right" });
  await page.keyboard.press("Shift+Tab");
  await page.keyboard.press("Space");
  await page.getByRole("menu").waitFor();
  await page.keyboard.press("Escape");
});
