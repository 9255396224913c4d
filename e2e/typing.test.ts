/** Whatever was clicked last: what somebody types next arrives in the message box. */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { beforeAll, expect, test, vi } from "vitest";
import { startCall } from "../service/testing/calls";
import { newPerson } from "../service/testing/people";
import { serviceForFile } from "../service/testing/running";
import { ask, newCommunity, newRole, openDirect, say } from "../service/testing/talk";
import { PATIENCE } from "../src/testing/patience";
import { press, signUpIn } from "./sign-up";
import { appForFile } from "./start-app";

const service = await serviceForFile();
const ben = await newPerson(service, "Ben");
const community = await newCommunity(service, ben, "Cleo");
const general = community.channels.general ?? "";
const { page } = await appForFile({ service, prepare });

/** The app has asked before whether it may use the devices. */
function prepare(profile: string): Promise<void> {
  const answers = { microphone: true, camera: true, speakers: true };
  return writeFile(join(profile, "device-permissions.json"), JSON.stringify(answers));
}

const QUESTION = "Who waters the plants?";
const DOT =
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==";

const box = page.getByRole("textbox", { name: "Message general" });
const button = (name: string) => page.getByRole("button", { name, exact: true }).first();
const dialog = page.getByRole("dialog");
const menu = page.getByRole("menu");
const question = page.getByRole("article").filter({ hasText: QUESTION }).first();
const picture = page.getByRole("button", { name: "Open image dot.png" });
/** The tools stand at the message that is pointed at, which still moves while others come and change. */
const pressTool = (name: string) =>
  vi.waitFor(async () => {
    await question.hover();
    await question.getByRole("button", { name }).first().click({ timeout: 10_000 });
  });
const openMenu = () => question.click({ button: "right" });
const closeDialog = () => dialog.getByRole("button", { name: "Close", exact: true }).first().click();

beforeAll(async () => {
  const options = ["Yes", "No"].map((text) => ({ id: text, text }));
  for (let number = 1; number <= 30; number++) await say(service, ben, general, `Line ${number}`);
  await say(service, ben, general, { type: "text", text: "Lemons?", poll: { question: "Lemons?", options } });
  await say(service, ben, general, QUESTION);
  await signUpIn(page, service, community, "Ada");
  await page.getByRole("link", { name: "Channel general" }).click();
  await box.waitFor();
  const file = { name: "dot.png", mimeType: "image/png", buffer: Buffer.from(DOT, "base64") };
  await page.locator('.composer input[type="file"]').first().setInputFiles(file);
  await button("Send").click();
  await picture.waitFor();
});

type Clicks = Readonly<Record<string, () => Promise<unknown>>>;

/** Opens something, and closes it by key, which it hears from when it has the focus. */
const openAndEscape =
  (open: () => Promise<unknown>, opened = dialog) =>
  async () => {
    await open();
    await opened.and(page.locator(":focus-within")).first().waitFor();
    await page.keyboard.press("Escape");
  };

const CLICKS: Clicks = {
  "the open channel": () => page.getByRole("link", { name: "Channel general" }).click(),
  "a heading of the sidebar": () => button("Information").click(),
  "a row's menu, and Escape": openAndEscape(
    () => page.getByRole("link", { name: "Channel general" }).click({ button: "right" }),
    menu,
  ),
  "the words of a message": () => question.getByText(QUESTION).click(),
  mute: () => button("Mute").click(),
  unmute: () => button("Unmute").click(),
  deafen: () => button("Deafen").click(),
  undeafen: () => button("Undeafen").click(),
  "a microphone": async () => {
    await button("Input device").click();
    await page.getByRole("menuitemradio").first().click();
  },
  "a tool of a message": () => pressTool("React 👍"),
  "a reaction": () => question.getByRole("button", { name: /^👍 1/ }).click(),
  "an emoji to react with": async () => {
    await pressTool("Add reaction");
    await menu.getByText("😀").first().click();
  },
  "a vote": () => page.getByRole("radio", { name: /^Yes/ }).click(),
  "a switch": () => page.getByRole("switch", { name: "Vote anonymously" }).click(),
  "the votes, and closing them": async () => {
    await button("View votes").click();
    await closeDialog();
  },
  "the votes, and Escape": openAndEscape(() => button("View votes").click()),
  "a picture, and closing it": async () => {
    await picture.click();
    await closeDialog();
  },
  "a picture, and Escape": openAndEscape(() => picture.click()),
  "a message's menu, and Escape": openAndEscape(openMenu, menu),
  "an entry of a message's menu": async () => {
    await openMenu();
    await page.getByRole("menuitem", { name: "Copy text" }).click();
  },
  "a dialog from a message's menu": async () => {
    await openMenu();
    await page.getByRole("menuitem", { name: "Forward" }).click();
    await closeDialog();
  },
  "a name, and Escape": openAndEscape(() => button("Ben").click()),
  "the emoji, and Escape": openAndEscape(() => button("Insert emoji").click()),
  "the stickers, and what lies beside them": async () => {
    await button("Stickers").click();
    await dialog.waitFor();
    await page.getByRole("heading", { name: "general" }).first().click();
  },
  "what can be added, and Escape": openAndEscape(() => button("Add files, a poll and more").click(), menu),
  "a poll, and thinking better of it": async () => {
    await button("Add files, a poll and more").click();
    await page.getByRole("menuitem", { name: "Poll…" }).click();
    await closeDialog();
  },
  "the notifications, and Escape": openAndEscape(() => button("Notification settings").click(), menu),
  "the pins": () => button("Pinned messages").click(),
  "closing the pins": () => button("Close panel").click(),
  "hiding the members": () => button("Hide the member list").click(),
  "showing the members": () => button("Show the member list").click(),
  "the search, and Escape": openAndEscape(() => page.keyboard.press("Control+k")),
  "the settings, and closing them": async () => {
    await button("Settings").click();
    await button("Close settings").click();
  },
  "a new message": async () => {
    await page.locator(".message-list-log").evaluate((log) => log.scrollTo(0, 0));
    await button("Jump to latest").waitFor();
    await say(service, ben, general, "Me!");
    await button("1 new message").click();
  },
};

/** What is put together from several keys needs a field from the first one on. */
const PUT_TOGETHER = "é";

/** The clicks after which not all of the words arrived. */
async function lostAfter(clicks: Clicks): Promise<string[]> {
  const lost: string[] = [];
  for (const [name, click] of Object.entries(clicks)) {
    await click();
    // Only where words get lost does this take long.
    await page
      .waitForFunction(() => document.activeElement?.matches(".composer-field"), null, { timeout: PATIENCE })
      .catch(() => {});
    await page.keyboard.insertText(PUT_TOGETHER);
    await page.keyboard.type(" ok");
    const written = await box.inputValue();
    if (written !== `${PUT_TOGETHER} ok`) lost.push(`${name}: "${written}"`);
    await box.fill("");
  }
  return lost;
}

test("what is typed after a click arrives in the message box", async () => {
  expect(await lostAfter(CLICKS)).toEqual([]);
});

test("whoever mutes themselves in a call stays muted while they write, and goes on after it", async () => {
  await page.getByRole("link", { name: "Voice channel Lounge" }).click();
  await press(page, "Join voice");
  await press(page, "Minimise the call");
  await page.getByRole("link", { name: "Channel general" }).click();
  const clicks = {
    mute: () => button("Mute").click(),
    camera: () => button("Turn camera on").click(),
    "nothing, and still muted": () => button("Unmute").waitFor(),
    "hang up": () => button("Disconnect").click(),
  };
  expect(await lostAfter(clicks)).toEqual([]);
});

test("whoever declines a call, or is called in vain, goes on writing", async () => {
  const { users } = await ask(service, ben, "GET /v1/users/search?q=ada");
  const conversationId = await openDirect(service, ben, { userId: users[0].id });
  const card = page.getByRole("alertdialog");
  const ends = [
    () => press(page, "Decline"),
    (call: string) => ask(service, ben, `POST /v1/calls/${call}/leave`),
  ];
  for (const end of ends) {
    await box.fill("Half a ");
    const { call } = await startCall(service, ben, conversationId);
    await card.waitFor();
    await end(call.id);
    await card.waitFor({ state: "detached" });
    await page.keyboard.type("sentence");
    expect(await box.inputValue()).toBe("Half a sentence");
  }
});

test("whoever opens a thread writes in it, and is asked before the words go with it", async () => {
  const reply = page.getByRole("textbox", { name: "Reply in thread" });
  await pressTool("Reply in thread");
  await reply.and(page.locator(":focus")).waitFor();
  await page.keyboard.type("Half a ");
  await press(page, "Pinned messages");
  await press(page, "Keep writing");
  await page.keyboard.type("sentence");
  expect(await reply.inputValue()).toBe("Half a sentence");
  await press(page, "Close panel");
  await press(page, "Discard");
  await reply.waitFor({ state: "detached" });
});

test("whoever opens a thread writes in it at once, and on the way to a person nobody else hears them", async () => {
  await box.fill("");
  const slow = (path: string) => service.trouble({ kind: "delay", ms: 400, path });
  slow(`/v2/conversations/${general}/message-collections`);
  await pressTool("Reply in thread");
  await page.keyboard.type("I do");
  const reply = page.getByRole("textbox", { name: "Reply in thread" });
  expect(await reply.inputValue()).toBe("I do");
  await reply.fill("");
  await press(page, "Close panel");

  await page.keyboard.press("Control+k");
  await page.keyboard.type("Cleo");
  await dialog.getByRole("option", { name: /^Cleo/ }).waitFor();
  slow("/v1/conversations/dm");
  await page.keyboard.press("Enter");
  await page.keyboard.type("Just you");
  const cleo = page.getByRole("textbox", { name: "Message Cleo" });
  await cleo.and(page.locator(":focus")).waitFor();
  await page.keyboard.type("Just you");
  expect(await cleo.inputValue()).toBe("Just you");
  await page.locator(".rail").getByRole("button", { name: "Makers" }).click();
  expect(await box.inputValue()).toBe("");
});

test("whoever goes to somebody they know, or to a message, writes there from the first letter", async () => {
  const { users } = await ask(service, ben, "GET /v1/users/search?q=ada");
  await openDirect(service, ben, { userId: users[0].id });
  const search = (words: string) => async () => {
    await page.keyboard.press("Control+k");
    await page.keyboard.type(words);
    await dialog.getByRole("option", { name: new RegExp(`^${words}`) }).waitFor();
    await page.keyboard.press("Enter");
  };
  const message = async () => {
    await page.getByRole("link", { name: "Home and messages" }).click();
    await page.getByRole("tab", { name: "Suggested" }).click();
    await press(page, "Message Ben");
  };
  const roads: [string, () => Promise<unknown>][] = [
    ["Ben", search("Ben")],
    ["Ben", message],
    ["general", search("Who waters")],
  ];
  for (const [name, go] of roads) {
    for (const path of ["/v1/conversations/dm", `/v2/conversations/${general}/messages`]) {
      service.trouble({ kind: "delay", ms: 400, path });
    }
    await go();
    await page.keyboard.type("hello");
    const field = page.getByRole("textbox", { name: `Message ${name}` });
    expect([name, await field.inputValue()]).toEqual([name, "hello"]);
    await field.fill("");
  }
  await page.locator(".rail").getByRole("button", { name: "Makers" }).click();
});

test("a word that is put together from several keys stays whole when its place comes meanwhile", async () => {
  await page.getByRole("link", { name: "Channel general" }).click();
  const keys = await page.context().newCDPSession(page);
  const compose = (text: string) =>
    keys.send("Input.imeSetComposition", { text, selectionStart: text.length, selectionEnd: text.length });
  const reply = page.getByRole("textbox", { name: "Reply in thread" });
  await pressTool("Reply in thread");
  await compose("に");
  await reply.waitFor();
  await compose("にほん");
  await keys.send("Input.insertText", { text: "にほん" });
  await expect.poll(() => reply.inputValue()).toBe("にほん");
  await reply.fill("");
  await press(page, "Close panel");
});

test("a screen without a message box has the focus itself, and its controls follow", async () => {
  const { channel } = await ask(service, ben, `POST /v1/orgs/${community.orgId}/channels`, {
    name: "ideas",
    kind: "PUBLIC",
  });
  await ask(service, ben, `PATCH /v1/conversations/${channel.id}`, { format: "forum" });
  const forum = page.getByRole("main", { name: "Conversation: ideas" }).and(page.locator(":focus"));
  await box.focus();
  await page.getByRole("link", { name: "Channel ideas" }).click();
  await forum.waitFor();
  await press(page, "New post");
  await dialog.getByLabel("Title").fill("Lemons");
  await press(page, "Post");
  const reply = page.getByRole("textbox", { name: "Reply in thread" });
  await reply.and(page.locator(":focus")).waitFor();
  await page.keyboard.type("And limes");
  expect(await reply.inputValue()).toBe("And limes");
  await reply.fill("");
  await press(page, "Close panel");

  await button("Activity").focus();
  await page.keyboard.press("Enter");
  await page.getByRole("tab", { name: "Threads" }).waitFor();
  await page.keyboard.press("Tab");
  await page.locator("main :focus").waitFor();
  for (const [way, screen] of [
    ["Activity", "Activity"],
    ["Saved for later", "Later"],
  ] as const) {
    await page.getByRole("link", { name: "Channel general" }).click();
    await pressTool("Reply in thread");
    await reply.and(page.locator(":focus")).waitFor();
    await button(way).click();
    await page.getByRole("main", { name: screen }).waitFor();
    await page.keyboard.press("Tab");
    await page.locator("main :focus").waitFor();
  }
  await page.getByRole("link", { name: "Channel general" }).click();
  await box.waitFor();
});

test("whoever moves by keys keeps their place until they type, and Tab leads past the messages", async () => {
  const focused = () =>
    page.evaluate(
      () => document.activeElement?.getAttribute("aria-label") ?? document.activeElement?.tagName,
    );
  const pressAll = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
    return focused();
  };
  await box.fill("Lemons");
  expect(await pressAll("Control+a", "Control+x", "Shift+Tab")).toBe("Add files, a poll and more");
  await page.keyboard.press("Space");
  await menu.waitFor();
  expect(await pressAll("Escape")).toBe("Add files, a poll and more");
  await page.keyboard.press("Control+v");
  await expect.poll(() => box.inputValue()).toBe("Lemons");

  expect(await pressAll("Shift+Tab", "Shift+Tab")).toBe("Messages");
  expect(await pressAll("ArrowUp")).toMatch(/^Ben, /);
  // Behind the name of who wrote it, its tools are one stop.
  expect(await pressAll("Tab", "Tab", "ArrowRight")).toBe("React ❤️");
  expect(await pressAll("Tab", "Tab")).toBe("Message general");
  await pressAll("Shift+Tab", "Shift+Tab", "!");
  expect(await box.inputValue()).toBe("Lemons!");
});

test("whose place closes or goes while they write types into nothing else, and has the words to copy", async () => {
  const org = `/v1/orgs/${community.orgId}`;
  const { users } = await ask(service, ben, "GET /v1/users/search?q=ada");
  const ada = `${org}/members/${users[0].id}`;
  const friends = await newRole(service, community, "Friends", []);
  const rules = { channelId: null, required: true, rules: [{ title: "Be kind", description: "" }] };
  const timeOut = (until: number | null) => ask(service, ben, `PUT ${ada}/timeout`, { until, reason: null });
  const lock = (duration: string | null) => ask(service, ben, `PUT ${org}/lock`, { duration });
  const roads: Record<string, [(place: string) => Promise<unknown>, (() => Promise<unknown>)?]> = {
    "a time-out": [() => timeOut(Date.now() + 3_600_000), () => timeOut(null)],
    "a lock": [() => lock("15m"), () => lock(null)],
    "new rules": [
      () => ask(service, ben, `PUT ${org}/rules`, rules),
      () => ask(service, ben, `PUT ${org}/rules`, { ...rules, required: false }),
    ],
    "the end of a role": [
      () => ask(service, ben, `DELETE /v1/roles/${friends.id}/members/${users[0].id}`),
      () => ask(service, ben, `PUT /v1/roles/${friends.id}/members/${users[0].id}`, {}),
    ],
    "the end of the channel": [
      (place) => ask(service, ben, `DELETE ${place}`, { confirmName: "the-end-of-the-channel" }),
    ],
    "the end of a membership": [() => ask(service, ben, `DELETE ${ada}`)],
  };
  await ask(service, ben, `PUT /v1/roles/${friends.id}/members/${users[0].id}`, {});
  for (const [road, [happen, undo]] of Object.entries(roads)) {
    const name = road.replaceAll(" ", "-");
    const { channel } = await ask(service, ben, `POST ${org}/channels`, { name, kind: "PRIVATE" });
    const place = `/v1/conversations/${channel.id}`;
    const rule = { subject: friends.id, allow: ["channels.view"], deny: [] };
    await ask(service, ben, `PUT ${place}/overwrites`, rule);
    await page.getByRole("link", { name: `Channel ${name}` }).click();
    const field = page.getByRole("textbox", { name: `Message ${name}` });
    // After what closed the last channel, the page may learn a little later that this one is open.
    await field.click();
    await page.keyboard.type("The party for ");
    await happen(place);
    await field.waitFor({ state: "detached" });
    await page.keyboard.type("Mona is a secret");
    await page.keyboard.press("Enter");
    const left = page.getByRole("textbox", { name: "What you were writing" });
    expect([road, await left.inputValue()]).toEqual([road, "The party for "]);
    expect([road, await dialog.count()]).toEqual([road, 0]);
    await undo?.();
  }
  // Whoever has written nothing is led to another channel, which takes no words before they ask for it either.
  await ask(service, ben, `POST ${org}/members`, { userIds: [users[0].id] });
  const { channel } = await ask(service, ben, `POST ${org}/channels`, { name: "brief", kind: "PUBLIC" });
  await page.locator(".rail").getByRole("button", { name: "Makers" }).click();
  await page.getByRole("link", { name: "Channel brief" }).click();
  await page.getByRole("textbox", { name: "Message brief" }).and(page.locator(":focus")).waitFor();
  await ask(service, ben, `DELETE /v1/conversations/${channel.id}`, { confirmName: "brief" });
  const next = page.getByRole("textbox", { name: /^Message (?!brief)/ });
  await next.waitFor();
  await page.keyboard.type("Mona");
  expect(await next.inputValue()).toBe("");
  await next.click();
  await page.keyboard.type("Hello");
  expect(await next.inputValue()).toBe("Hello");
  const { messages } = await ask(service, ben, "GET /v2/messages/search?q=Mona");
  expect(messages).toEqual([]);
});
