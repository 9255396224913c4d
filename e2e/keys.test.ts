/** On a slow service: what somebody types goes where they have just gone, and to nobody else. */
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

test("who writes in a thread goes on with it after a click in its channel", async () => {
  await pressTool("Reply in thread");
  await reply.fill("Half a ");
  await pressTool("React 👍");
  await page.keyboard.type("sentence");
  expect(await reply.inputValue()).toBe("Half a sentence");
  expect(await box.inputValue()).toBe("");
  await reply.fill("");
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
