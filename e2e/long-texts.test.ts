/** A text that would keep a window busy for minutes is drawn by its beginning, wherever others meet it. */
import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import { newPerson } from "../service/testing/people";
import { serviceForFile } from "../service/testing/running";
import { ask, newCommunity, openDirect, say } from "../service/testing/talk";
import { press, signUpIn } from "./sign-up";
import { appForFile } from "./start-app";

/** The browser shapes it as a whole sentence, each time anew for all that follows. */
const LETTER = "﷽";
const LONG = `@ada Lemons ${`${LETTER} `.repeat(49_000)}`;
/** A few beginnings together. */
const MOST_DRAWN = 1500;

const service = await serviceForFile();
const ben = await newPerson(service, "Ben");
const community = await newCommunity(service, ben);
const { orgId, channels } = community;
const { page } = await appForFile({ service });
await signUpIn(page, service, community, "Ada");

const { general = "", introductions = "", welcome = "", announcements = "" } = channels;
const { users } = await ask(service, ben, "GET /v1/users/search?q=ada");
const direct = await openDirect(service, ben, { ...ben, userId: users[0].id });
const root = await say(service, ben, general, { type: "text", text: LONG, mentions: [users[0].id] });
await say(service, ben, general, { type: "text", text: LONG, threadRoot: root });
await say(service, ben, general, { type: "pin", target: root, pinned: true });
for (const place of [direct, announcements]) await say(service, ben, place, LONG);
await ask(service, ben, `PATCH /v1/conversations/${welcome}`, { format: "forum" });
await say(service, ben, welcome, { type: "text", text: LONG, title: "Fruit" });
const hooks = `/v1/orgs/${orgId}/channels/${introductions}/webhooks`;
const { webhook, token } = await ask(service, ben, `POST ${hooks}`, { name: "News" });
const box = { description: `Lemons ${`${LETTER} `.repeat(2000)}` };
await fetch(`${service.origin}/v1/webhooks/${webhook.id}/${token}`, {
  method: "POST",
  headers: { "content-type": "application/json" },
  body: JSON.stringify({ embeds: [box] }),
});

const open = (channel: string) => page.getByRole("link", { name: `Channel ${channel}` }).click();
const article = page.getByRole("article").filter({ hasText: "Lemons" });
const choose = async (entry: RegExp) => {
  await article.first().click({ button: "right", position: { x: 90, y: 10 } });
  await page.getByRole("menuitem", { name: entry }).click();
};

/** Each opens a place, and tells where the text begins there. */
const ROADS: Readonly<Record<string, () => Promise<Locator>>> = {
  "the timeline": async () => {
    await open("general");
    return article;
  },
  "the pinned messages": async () => {
    await press(page, "Pinned messages");
    return page.getByRole("complementary", { name: "Pinned messages" }).getByText("Lemons");
  },
  "a thread": async () => {
    await page.getByRole("button", { name: /1 reply/ }).click();
    return page.getByRole("complementary", { name: "Thread" }).getByRole("article");
  },
  "the message that is answered": async () => {
    await choose(/^Reply$/);
    return page.locator(".composer").getByText("Lemons");
  },
  "what is forwarded": async () => {
    await choose(/^Forward/);
    return page.getByRole("dialog").getByText("Lemons");
  },
  "what is searched": async () => {
    await page.keyboard.press("Escape");
    await page.keyboard.press("Control+k");
    await page.keyboard.type("Lemons");
    return page.getByRole("dialog").getByText("Lemons");
  },
  "the posts of a forum": async () => {
    await page.keyboard.press("Escape");
    await open("welcome");
    return page.getByText("Lemons");
  },
  "a webhook's box": async () => {
    await open("introductions");
    return page.getByRole("group", { name: "Box" }).getByText("Lemons");
  },
  "what has happened": async () => {
    // Its name counts what nobody has stayed long enough to read.
    await page.getByRole("button", { name: /^Activity/ }).click();
    await page.getByRole("tab", { name: "Unreads" }).click();
    return page.getByRole("main", { name: "Activity" }).getByText("Lemons");
  },
  "the direct messages": async () => {
    await page.locator(".rail").getByLabel("Ben, 1 unread").click();
    return article;
  },
};

/** Also those that a field holds. */
const drawnLetters = () =>
  page.evaluate((letter) => {
    const fields = Array.from(document.querySelectorAll("textarea"), ({ value }) => value);
    return [document.body.textContent, ...fields].join("").split(letter).length - 1;
  }, LETTER);

test.each(Object.entries(ROADS))("only its beginning stands in %s", async (_, show) => {
  await (await show()).first().waitFor();
  const count = await drawnLetters();
  expect(count).toBeGreaterThan(0);
  expect(count).toBeLessThan(MOST_DRAWN);
});
