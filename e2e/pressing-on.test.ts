/** Whoever presses a key once more than was needed does nothing else by it. */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { newPerson } from "../service/testing/people";
import { serviceForFile } from "../service/testing/running";
import { ask, newCommunity, openDirect, say } from "../service/testing/talk";
import { follow, signUpIn } from "./sign-up";
import { appForFile } from "./start-app";

const service = await serviceForFile();
const ben = await newPerson(service, "Ben");
const community = await newCommunity(service, ben);
const { page } = await appForFile({
  service,
  prepare: (profile) =>
    writeFile(join(profile, "device-permissions.json"), JSON.stringify({ microphone: true })),
});
await signUpIn(page, service, community, "Ada", "ADMIN");

const button = (name: string) => page.getByRole("button", { name, exact: true });
/** Whoever comes there by keys has pressed another one. */
const enterOn = async (name: string) => {
  await button(name).first().press("F9");
  await page.keyboard.press("Enter");
};

const { users } = await ask(service, ben, "GET /v1/users/search?q=ada");
const direct = await openDirect(service, ben, { userId: users[0].id });
await say(service, ben, direct, "Are you there?");
await page.getByRole("link", { name: "Home and messages, 1 unread" }).waitFor();
/** Sooner, the next one would be the second of a double one. */
const pressOn = async (key: string) => {
  await page.waitForTimeout(600);
  await page.keyboard.press(key);
};

test("what ends a call begins no other one", async () => {
  const ring = [direct, "Start a voice call"] as const;
  const inCorner = () => enterOn("Minimise the call").then(() => enterOn("Hang up"));
  const ways = [
    [...ring, "over the whole window", () => enterOn("Hang up")],
    [...ring, "in its corner", inCorner],
    [
      ...ring,
      "beside the conversations",
      () => enterOn("Minimise the call").then(() => enterOn("Disconnect")),
    ],
    [community.channels.Lounge, "Join voice", "in its corner", inCorner],
  ] as const;
  const call = page.getByRole("region", { name: /^Call with/ });
  for (const [place, begin, where, end] of ways) {
    await follow(page, `/home/c/${place}`);
    await enterOn(begin);
    await call.waitFor();
    await end();
    await call.waitFor({ state: "detached" });
    await pressOn("Enter");
    await pressOn("Space");
    expect([begin, where, await call.or(page.getByRole("menu")).count()]).toEqual([begin, where, 0]);
  }
});

test("what a click has opened sends no draft once it is closed otherwise", async () => {
  const box = page.getByRole("textbox", { name: "Message Ben" });
  const call = page.getByRole("region", { name: "Call with Ben" });
  const line = page.getByRole("article").filter({ hasText: "Never mind" });
  await follow(page, `/home/c/${direct}`);
  await box.fill("Never mind");
  await box.press("Enter");
  const ring = async () => {
    const begun = page.waitForResponse("**/v1/calls");
    await button("Start a voice call").click();
    await begun;
    await call.waitFor();
  };
  const ends = {
    "Hang up": () => ring().then(() => enterOn("Hang up")),
    "their hanging up": async () => {
      await ring();
      const { calls } = await ask(service, ben, "GET /v1/calls/active");
      await ask(service, ben, `POST /v1/calls/${calls[0].id}/decline`, { reason: "declined" });
    },
    "a deletion": async () => {
      await line.click({ button: "right" });
      await page.getByRole("menuitem", { name: "Delete" }).click();
      await enterOn("Delete");
      await line.waitFor({ state: "detached" });
    },
  };
  for (const [name, end] of Object.entries(ends)) {
    await box.fill("Half a");
    await end();
    await pressOn("Enter");
    await call.waitFor({ state: "detached" });
    await page.keyboard.type(" sentence");
    expect([name, await box.inputValue()]).toEqual([name, "Half a sentence"]);
  }

  // What has ended nothing keeps no message back.
  await page.keyboard.press("Control+/");
  await page.getByRole("dialog").getByRole("button", { name: "Close" }).last().press("Enter");
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await pressOn("Enter");
  await expect.poll(() => box.inputValue()).toBe("");
});

test("with the last request declined, nothing is written into the search beside it", async () => {
  await ask(service, ben, "POST /v1/connections", { userId: users[0].id });
  await follow(page, "/friends");
  await page.getByRole("tab", { name: /^Pending/ }).click();
  await enterOn("Decline Ben");
  await button("Decline Ben").waitFor({ state: "detached" });
  await pressOn("Space");
  expect(await page.getByRole("searchbox", { name: "Search friends" }).inputValue()).toBe("");
});

test("what is done or taken away leads to nothing that opens or deletes another", async () => {
  const general = community.channels.general ?? "";
  const main = page.getByRole("main");
  await follow(page, `/home/c/${general}`);
  for (const text of ["Lemons", "Limes"]) {
    await say(service, ben, general, text);
    await main.getByRole("article").filter({ hasText: text }).click({ button: "right" });
    await page.getByRole("menuitem", { name: "Save for later" }).click();
  }
  await follow(page, "/later");
  await enterOn("Remove from Later");
  await expect.poll(() => button("Remove from Later").count()).toBe(1);
  await pressOn("Enter");
  expect(await button("Remove from Later").count()).toBe(1);

  await page.getByRole("tab", { name: "Reminders" }).click();
  for (const title of ["Water", "Prune"]) {
    await enterOn("New reminder");
    await page.getByLabel("Title").and(page.locator(":focus")).waitFor();
    await page.keyboard.type(title);
    await page.keyboard.press("Enter");
    await page.getByRole("dialog").waitFor({ state: "detached" });
  }
  for (const left of [1, 0]) {
    await enterOn("Done");
    await expect.poll(() => button("Done").count()).toBe(left);
  }
  await pressOn("Enter");
  expect(await button("Delete").count()).toBe(2);
});

test("the settings begin at their search from the first time on", async () => {
  await page.reload();
  await button("Settings").first().waitFor();
  await enterOn("Settings");
  const search = page.getByRole("searchbox", { name: "Search settings" });
  await search.and(page.locator(":focus")).waitFor();
});
