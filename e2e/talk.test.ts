/** Two people with two windows: one starts a community, the other comes by its link, and they talk. */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { serviceForFile } from "../service/testing/running";
import { ask } from "../service/testing/talk";
import { press, signUp, tokenOf } from "./sign-up";
import { appForFile } from "./start-app";

const service = await serviceForFile();
const [ada, ben] = await Promise.all([appForFile({ service }), appForFile({ service })]);
await Promise.all([signUp(ada.page, service, "Ada"), signUp(ben.page, service, "Ben")]);

const field = (page: Page) => page.getByPlaceholder("Message #general");

async function say(page: Page, words: string): Promise<void> {
  await field(page).fill(words);
  await field(page).press("Enter");
}

const said = (page: Page) => page.locator(".message-text").allInnerTexts();

it("who comes by a link reads and writes, and nothing is lost while a window or the service is away", async () => {
  await ada.page.getByRole("button", { name: "Create a community" }).first().click();
  await ada.page.getByLabel("Name", { exact: true }).fill("Windowsill Club");
  await press(ada.page, "Create community");
  await press(ada.page, "Invite people");
  const link = ada.page.getByRole("textbox", { name: "Invitation link" });
  await expect.poll(() => link.inputValue()).toContain("/invite/");
  const address = await link.inputValue();
  await ada.page.keyboard.press("Escape");

  await ben.page.getByRole("button", { name: "Create a community" }).first().click({ button: "right" });
  await ben.page.getByRole("menuitem", { name: "Join with a code" }).click();
  await ben.page.getByRole("dialog").getByRole("textbox").fill(address);
  await ben.page.keyboard.press("Enter");
  await press(ben.page, "Join Windowsill Club");
  for (const { page } of [ada, ben]) await page.getByRole("link", { name: "Channel general" }).click();

  const isMarkedRead = ada.page.waitForResponse("**/v2/messages");
  await say(ben.page, "Hello everybody");
  await expect.poll(() => said(ada.page)).toEqual([expect.stringContaining("Hello everybody")]);
  await isMarkedRead;

  // The service takes the message, but its answer never comes.
  service.trouble({ kind: "cut", path: "/v2/messages" });
  await say(ada.page, "Good morning");
  await expect.poll(() => said(ben.page)).toHaveLength(2);
  await ada.restart();
  for (const { page } of [ada, ben]) {
    await expect
      .poll(() => said(page))
      .toEqual([expect.stringContaining("Hello everybody"), expect.stringContaining("Good morning")]);
  }
});

it("a conversation under the settings stays as it was left, and what comes meanwhile is unread", async () => {
  const { page } = ada;
  const timeline = await page.getByRole("log").elementHandle();
  await page.getByRole("banner").getByRole("button", { name: "Settings", exact: true }).click();
  await page.getByRole("dialog", { name: "Settings" }).waitFor();
  await say(ben.page, "Anybody there?");
  await expect.poll(() => said(page)).toHaveLength(3);
  await page.getByRole("link", { name: "Channel general 1 unread" }).waitFor({ state: "attached" });
  await page.keyboard.press("Escape");
  await page.getByRole("link", { name: "Channel general", exact: true }).waitFor();
  expect(await timeline?.evaluate((element) => element.isConnected)).toBe(true);
});

/** In the channel that Ben has open or in a thread there, long before the end. */
async function callAda(words: string, threadRoot?: string): Promise<void> {
  const token = await tokenOf(ben.page);
  const { users } = await ask(service, { token }, "GET /v1/users/search?q=ada");
  const [, conversationId = ""] = /\/c\/([^/]+)/.exec(ben.page.url()) ?? [];
  const post = (text: string, mentions: string[] = []) => {
    const payload = { type: "text", text, mentions, threadRoot };
    const body = {
      conversationId,
      messageId: crypto.randomUUID(),
      cls: "message",
      sentAt: Date.now(),
      payload,
    };
    return ask(service, { token }, "POST /v2/messages", body);
  };
  await post(words, [users[0].id]);
  for (let number = 0; number < 25; number++) await post(`Something else ${number}`);
}

async function expectInSight(page: Page, words: string): Promise<void> {
  const isInSight = (element: Element) => {
    const [row, log] = [element, element.closest("[role=log]")].map((box) => box?.getBoundingClientRect());
    return row && log && row.top >= log.top && row.bottom <= log.bottom;
  };
  await expect.poll(() => page.getByRole("log").getByText(words).last().evaluate(isInSight)).toBe(true);
}

it("a mention far up is where Activity leads, and is over once it was seen", async () => {
  const { page } = ada;
  await page.getByRole("link", { name: "Channel welcome" }).click();
  await callAda("Ada, who has the key?");
  await page
    .getByRole("link", { name: /^Channel general \d+ unread, 1 mention$/ })
    .waitFor({ state: "attached" });
  await page.getByRole("banner").getByRole("button", { name: "Activity" }).click();
  await page
    .getByRole("main", { name: "Activity" })
    .getByRole("button", { name: /general/ })
    .click();
  await expectInSight(page, "Ada, who has the key?");
  await page.getByRole("link", { name: "Channel general 25 unread" }).waitFor({ state: "attached" });
});

it("a channel opens where somebody called, and goes on at its end for whoever answers there", async () => {
  const { page } = ada;
  await page.getByRole("link", { name: "Channel welcome" }).click();
  await callAda("Ada, who has the map?");
  await page.getByRole("link", { name: "Channel general" }).click();
  await expectInSight(page, "Ada, who has the map?");
  await page.getByRole("link", { name: /^Channel general \d+ unread$/ }).waitFor();
  await say(page, "It hangs in the hall");
  await expectInSight(page, "It hangs in the hall");
  await page.getByRole("link", { name: "Channel general", exact: true }).waitFor();
});

it("a channel leads to the thread that calls, which opens at one call after the other", async () => {
  const { page } = ada;
  await say(ben.page, "Who comes?");
  const row = ben.page.getByRole("article").filter({ hasText: "Who comes?" });
  const root = (await row.getAttribute("id"))?.replace("msg-", "");
  await page.getByRole("link", { name: "Channel welcome" }).click();
  // Nobody may write more in so short a time.
  await service.pass(60_000);
  await callAda("Ada, do you?", root);
  await callAda("Ada, do you drive?", root);
  await page.getByRole("link", { name: /^Channel general.* 2 mentions$/ }).click();
  await expectInSight(page, "Who comes?");
  for (const [words, left] of [
    ["Ada, do you?", /^Channel general.* 1 mention$/],
    ["Ada, do you drive?", /^Channel general$/],
  ] as const) {
    await page.getByRole("button", { name: "52 replies" }).click();
    await expectInSight(page, words);
    await page.getByRole("link", { name: left }).waitFor();
    await press(page, "Close panel");
  }
});
