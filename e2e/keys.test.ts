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
    await question.getByRole("button", { name, exact: true }).first().click({ timeout: 5000 });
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
    }
  }
  expect(await box.inputValue()).toBe("");
});

test("whoever has clicked on a message writes in the box, and words that were marked there stay marked", async () => {
  const line = page.getByText("Line 50", { exact: true });
  await line.dblclick({ position: { x: 8, y: 8 } });
  expect(await page.evaluate(() => String(getSelection()).trim())).toBe("Line");
  await line.click();
  await box.and(page.locator(":focus")).waitFor();
  await page.keyboard.type("Me");
  expect(await box.inputValue()).toBe("Me");
  await box.fill("");
});

test("beside a thread, every way into it leads to its box, and only the channel's own box or an answer leads back", async () => {
  const panel = page.getByRole("complementary", { name: "Thread" });
  const channel = page.getByRole("main");
  const menu = page.getByRole("menu");
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  /** Step by step, from the message box. */
  const tabTo = async (place: Locator, key = "Tab") => {
    while (!(await place.evaluate((element) => element.contains(document.activeElement)))) await press(key);
  };
  const stepTo = async (place: Locator) => {
    await place.getByRole("log").focus();
    await press("ArrowUp");
  };
  const mute = page.getByRole("button", { name: "Mute", exact: true });
  const follows = panel.getByRole("button", { name: /^Follow/ });
  const half = "Half ";
  const roads: [string, from: Locator, () => Promise<unknown>, meant: Locator, amidWords?: Locator][] = [
    ["a click on a message", box, () => panel.getByText(QUESTION).click(), reply, box],
    ["a reaction", box, () => panel.getByRole("button", { name: /^👍/ }).click(), reply, box],
    ["a button", box, () => follows.click(), reply, box],
    ["Tab", box, () => tabTo(panel), reply, box],
    ["an arrow key", box, () => stepTo(panel), reply, box],
    ["a screen reader", box, () => panel.getByRole("article").first().focus(), reply, box],
    [
      "a menu that closes",
      box,
      async () => {
        await stepTo(panel);
        await press("Shift+F10");
        await menu.waitFor();
        await press("Escape");
      },
      reply,
      box,
    ],
    ["the way to the open thread", box, () => pressTool("Reply in thread"), reply],
    ["its address", box, () => follow(page, `/home/c/${general}/thread/${root}`), reply],
    ["a message of the channel", reply, () => channel.getByText(QUESTION).click(), reply],
    ["a tool in the channel", reply, () => pressTool("React ❤️"), reply],
    ["an arrow key in the channel", reply, () => stepTo(channel), reply],
    ["Tab, past the channel's box", reply, () => tabTo(mute, "Shift+Tab"), reply],
    ["Tab, to the channel's box", reply, () => tabTo(box, "Shift+Tab"), box],
    [
      "a button of the channel's box, by keys",
      reply,
      async () => {
        await tabTo(channel.getByRole("button", { name: "Insert emoji" }), "Shift+Tab");
        await press("Enter");
        await page.getByRole("searchbox", { name: /emoji/i }).waitFor();
        await press("Escape");
      },
      box,
    ],
    ["an answer", reply, () => pressTool("Reply"), box],
    ["the same answer again", reply, () => pressTool("Reply"), box],
  ];
  await say(service, ben, general, { type: "reaction", target: root, emoji: "👍", add: true });
  await pressTool("Reply in thread");
  for (const [name, from, go, meant, amidWords = meant] of roads) {
    for (const [inChannel, inThread] of [
      ["", ""],
      [half, ""],
      ["", half],
    ] as const) {
      await box.fill(inChannel);
      await reply.fill(inThread);
      await from.click();
      await go();
      await page.keyboard.type("Me");
      const taker = inChannel ? amidWords : meant;
      const words = [
        taker === box ? `${inChannel}Me` : inChannel,
        taker === reply ? `${inThread}Me` : inThread,
      ];
      const written = async () => [await box.inputValue(), await reply.inputValue()];
      await expect
        .poll(written, { message: `${name}, with "${inChannel}" and "${inThread}"` })
        .toEqual(words);
    }
  }
  for (const field of [box, reply]) await field.fill("");
  await page.getByRole("button", { name: "Close panel" }).click();
});

test("with a half-written reply, a search leads to whom it has found, and what is typed at the question is for nobody", async () => {
  const introductions = community.channels.introductions ?? "";
  const threadRoot = await say(service, ben, introductions, "Who feeds the cat?");
  await say(service, ben, introductions, { type: "text", text: "Tuna", threadRoot });
  await say(service, ben, general, { type: "text", text: "Marmalade", threadRoot: root });
  await page.getByRole("link", { name: "Channel introductions" }).click();
  await page.getByRole("article").filter({ hasText: "cat" }).waitFor();
  const cleo = page.getByRole("textbox", { name: "Message Cleo" });
  const roads: [found: string, answer: string | null, meant: Locator, written: string][] = [
    ["Marmalade", null, reply, "Half Me"],
    ["Cleo", "Keep writing", reply, "Half Me"],
    ["Tuna", "Discard", reply, "Me"],
    ["Cleo", "Discard", cleo, "Me"],
  ];
  for (const [found, answer, meant, written] of roads) {
    await follow(page, `/home/c/${general}/thread/${root}`);
    await reply.fill("Half ");
    await page.keyboard.press("Control+k");
    await page.keyboard.type(found);
    await page
      .getByRole("option", { name: new RegExp(found) })
      .first()
      .waitFor();
    slow("/v1/conversations/dm", 300);
    await page.keyboard.press("Enter");
    if (answer) {
      await page.getByRole("dialog", { name: "Discard your reply?" }).waitFor();
      await page.keyboard.type("Nobody");
      await press(page, answer);
    }
    // A message that was found takes the focus from the box.
    const message = page.getByRole("article").filter({ hasText: found });
    await meant.or(message).and(page.locator(":focus")).waitFor();
    await page.keyboard.type("Me");
    await expect.poll(() => meant.inputValue(), { message: `${found}, ${answer}` }).toBe(written);
    const all = page.getByRole("textbox");
    const texts = () => all.evaluateAll((fields) => fields.map((field) => "value" in field && field.value));
    expect((await texts()).filter(Boolean)).toEqual([written]);
    await meant.fill("");
  }
});

test("an Enter that is pressed twice, or held, sends no draft where it leads", async () => {
  const cleo = page.getByRole("textbox", { name: "Message Cleo" });
  await cleo.fill("Half a ");
  await page.getByRole("link", { name: "Home and messages" }).click();
  await page.keyboard.press("Control+k");
  await page.keyboard.type("Cleo");
  await page.getByRole("option", { name: /^Cleo/ }).waitFor();
  const pressedAt = Date.now() / 1000;
  for (const _ of ["meant", "held", "held"]) await page.keyboard.down("Enter");
  await page.keyboard.up("Enter");
  await cleo.and(page.locator(":focus")).waitFor();
  // A busy machine takes a while to pass it on.
  await page.waitForTimeout(500);
  const keys = await page.context().newCDPSession(page);
  const again = { key: "Enter", code: "Enter", windowsVirtualKeyCode: 13, timestamp: pressedAt + 0.2 };
  for (const type of ["keyDown", "keyUp"] as const)
    await keys.send("Input.dispatchKeyEvent", { ...again, type });
  await page.keyboard.type("thought");
  expect(await cleo.inputValue()).toBe("Half a thought");
});

test("after a right click in a text, keys press buttons as ever", async () => {
  const field = page.getByRole("textbox", { name: "Message Cleo" });
  await field.click({ button: "right" });
  await page.keyboard.press("Shift+Tab");
  await page.keyboard.press("Space");
  await page.getByRole("menu").waitFor();
  await page.keyboard.press("Escape");
});
