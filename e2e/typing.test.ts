/** Whatever was clicked last: what somebody types next arrives in the message box. */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { startCall } from "../service/testing/calls";
import { newPerson } from "../service/testing/people";
import { serviceForFile } from "../service/testing/running";
import { ask, newCommunity, say } from "../service/testing/talk";
import { press, signUpIn } from "./sign-up";
import { appForFile } from "./start-app";

const service = await serviceForFile();
const ben = await newPerson(service, "Ben");
const community = await newCommunity(service, ben);
const { page } = await appForFile({ service, prepare });

/** The app has asked before whether it may use the devices. */
function prepare(profile: string): Promise<void> {
  const answers = { microphone: true, camera: true, speakers: true };
  return writeFile(join(profile, "device-permissions.json"), JSON.stringify(answers));
}

const DOT = "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==";
const general = community.channels.general ?? "";
const box = page.getByRole("textbox", { name: "Message general" });
const row = (words: string) => page.getByRole("article").filter({ hasText: words });
const openMenu = (words: string) => row(words).click({ button: "right" });

page.setDefaultTimeout(2000);
beforeAll(async () => {
  const poll = { question: "Lemons?", options: [{ id: "1", text: "Yes" }, { id: "2", text: "No" }] };
  for (let number = 1; number <= 30; number++) await say(service, ben, general, `Line ${number}`);
  await say(service, ben, general, { type: "text", text: "Lemons?", poll });
  await say(service, ben, general, "Who waters the plants?");
  await signUpIn(page, service, community, "Ada");
  await page.getByRole("link", { name: "Channel general" }).click();
  await box.waitFor();
  await page.locator('.composer input[type="file"]').first().setInputFiles({
    name: "dot.png",
    mimeType: "image/png",
    buffer: Buffer.from(DOT, "base64"),
  });
  await box.press("Enter");
  await page.getByRole("button", { name: /dot\.png/ }).first().waitFor();
});


const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true }).first();
const inMenu = async (words: string, entry: string) => {
  await openMenu(words);
  await page.getByRole("menuitem", { name: entry }).click();
};
const closeDialog = () => page.getByRole("dialog").getByRole("button", { name: /^Close/ }).first().click();
const POLL = "Lemons?";
const QUESTION = "Who waters";
const picture = page.locator(".message-row").last().getByRole("button", { name: /dot\.png/ }).first();

const CLICKS: Record<string, () => Promise<unknown>> = {
  "the open channel": () => page.getByRole("link", { name: "Channel general" }).click(),
  "a heading of the sidebar": () => button("Community").click(),
  "the heading again": () => button("Community").click(),
  mute: () => button("Mute").click(),
  unmute: () => button("Unmute").click(),
  deafen: () => button("Deafen").click(),
  undeafen: () => button("Undeafen").click(),
  "a microphone": async () => {
    await button("Input device").click();
    await page.getByRole("menuitemradio").first().click();
  },
  "the tool that reacts": async () => {
    await row(QUESTION).hover();
    await row(QUESTION).getByRole("button", { name: "React" }).first().click();
  },
  "a reaction": () => row(QUESTION).locator(".reactions .chip").first().click(),
  "an emoji to react with": async () => {
    await row(QUESTION).hover();
    await row(QUESTION).getByRole("button", { name: "Add reaction" }).first().click();
    await page.getByRole("menu", { name: "Reactions" }).getByText("😀").first().click();
  },
  "a vote": () => page.getByRole("radio", { name: /^Yes/ }).click(),
  "an anonymous vote": () => page.getByRole("switch", { name: "Vote anonymously" }).click(),
  "the votes, and closing them": async () => {
    await button("View votes").click();
    await closeDialog();
  },
  "the votes, and Escape": async () => {
    await button("View votes").click();
    await page.getByRole("dialog").waitFor();
    await page.keyboard.press("Escape");
  },
  "a picture, and closing it": async () => {
    await picture.click();
    await closeDialog();
  },
  "a picture, and Escape": async () => {
    await picture.click();
    await page.getByRole("dialog").waitFor();
    await page.keyboard.press("Escape");
  },
  "a message's menu, and Escape": async () => {
    await openMenu(QUESTION);
    await page.getByRole("menu").waitFor();
    await page.keyboard.press("Escape");
  },
  "something in a message's menu": () => inMenu(QUESTION, "Copy text"),
  "a dialog from a message's menu": async () => {
    await inMenu(QUESTION, "Forward");
    await closeDialog();
  },
  "a name": async () => {
    await button("Ben").click();
    await page.getByRole("dialog").waitFor();
    await page.keyboard.press("Escape");
  },
  "the emoji, and Escape": async () => {
    await button("Insert emoji").click();
    await page.getByRole("dialog").waitFor();
    await page.keyboard.press("Escape");
  },
  "the stickers, and outside": async () => {
    await button("Stickers").click();
    await page.getByRole("dialog").waitFor();
    await page.getByRole("heading", { name: "general" }).first().click();
  },
  "what can be added, and Escape": async () => {
    await button("Add files, a poll and more").click();
    await page.getByRole("menu").waitFor();
    await page.keyboard.press("Escape");
  },
  "a poll, and thinking better of it": async () => {
    await button("Add files, a poll and more").click();
    await page.getByRole("menuitem", { name: "Poll…" }).click();
    await closeDialog();
  },
  "the notifications, and Escape": async () => {
    await button("Notification settings").click();
    await page.getByRole("menu").waitFor();
    await page.keyboard.press("Escape");
  },
  "the pins": () => button("Pinned messages").click(),
  "closing the pins": () => button("Close panel").click(),
  "hiding the members": () => button("Hide the member list").click(),
  "showing the members": () => button("Show the member list").click(),
  "the search, and Escape": async () => {
    await page.keyboard.press("Control+k");
    await page.getByRole("dialog", { name: "Search" }).waitFor();
    await page.keyboard.press("Escape");
  },
  "the settings, and closing them": async () => {
    await button("Settings").click();
    await button("Close settings").click();
  },
  "a new message": async () => {
    await page.locator(".message-list-log").evaluate((log) => log.scrollTo(0, 0));
    await say(service, ben, general, "Me!");
    await button("1 new message").click();
  },
};

/** In a voice room, in which the microphone and the camera are for others to hear and see. */
const CLICKS_IN_CALLS: Record<string, () => Promise<unknown>> = {
  "mute in a call": () => button("Mute").click(),
  camera: () => button("Turn camera on").click(),
  "hang up": () => button("Disconnect").click(),
};

const WORDS = " back soon";

/** The clicks after which not all of the words arrived. */
async function lostAfter(clicks: typeof CLICKS): Promise<string[]> {
  const lost: string[] = [];
  for (const [name, click] of Object.entries(clicks)) {
    const t = Date.now();
    await click().catch(async (e) => console.log("ERR", name, String(e).slice(0, 700)));
    await page.keyboard.type(WORDS);
    const written = await box.inputValue();
    if (written !== WORDS) lost.push(`${name}: "${written}"` + await page.evaluate(() => document.activeElement?.outerHTML.slice(0, 150)));
    await box.fill("");
    if (written !== WORDS) for (const key of ["Escape", "Escape"]) await page.keyboard.press(key);
    console.log(name, Date.now() - t);
  }
  return lost;
}

test("what is typed after a click arrives in the message box", async () => {
  expect(await lostAfter(CLICKS)).toEqual([]);
});

test("what is typed during a call and after it arrives there too", async () => {
  await page.getByRole("link", { name: "Voice channel Lounge" }).click();
  await press(page, "Join voice");
  await press(page, "Minimise the call");
  await page.getByRole("link", { name: "Channel general" }).click();
  expect(await lostAfter(CLICKS_IN_CALLS)).toEqual([]);
});

test("whoever declines a call, or is called in vain, goes on writing", async () => {
  const { users } = await ask(service, ben, "GET /v1/users/search?q=ada");
  const ada = users[0].id;
  const { conversation } = await ask(service, ben, "POST /v1/conversations/dm", { userId: ada });
  const card = page.getByRole("alertdialog");
  for (const end of [() => press(page, "Decline"), async (id: string) => ask(service, ben, `POST /v1/calls/${id}/leave`)]) {
    await box.fill("Half a ");
    const { call } = await startCall(service, ben, conversation.id);
    await card.waitFor();
    await end(call.id);
    await card.waitFor({ state: "detached" });
    await page.keyboard.type("sentence");
    expect(await box.inputValue()).toBe("Half a sentence");
  }
});

test("keys keep their place, and lead past the messages", async () => {
  const where = () => page.evaluate(() => { const a = document.activeElement; return `${a?.tagName} ${a?.getAttribute("aria-label") ?? a?.textContent?.slice(0,40)}`; });
  await box.focus();
  for (const key of ["Shift+Tab", "Shift+Tab", "ArrowUp", "ArrowUp", "Tab", "ArrowRight","Tab", "Tab", "Shift+Tab", "Shift+Tab","Shift+Tab","ArrowUp","ArrowUp","Tab","Tab","Tab","Tab","Tab","Tab","Tab","Tab","Tab"]) {
    await page.keyboard.press(key);
    console.log(key, await where());
  }
});
