/** Whoever works by keyboard is never sent back to the start: they go on from each press, or from its place. */
import { expect, test } from "vitest";
import { newPerson } from "../service/testing/people";
import { serviceForFile } from "../service/testing/running";
import { newCommunity, newRole, say } from "../service/testing/talk";
import { follow, signUpIn } from "./sign-up";
import { appForFile } from "./start-app";

const service = await serviceForFile();
const host = await newPerson(service, "Host");
const community = await newCommunity(service, host);
const general = community.channels.general ?? "";
const QUESTION = "Who waters the plants?";
const { page } = await appForFile({ service });
await signUpIn(page, service, community, "Ada", "ADMIN");

const open = (path: string) => follow(page, path);
const button = (name: string) => page.getByRole("button", { name, exact: true });
/** As soon as it can be pressed: some wait for what is being loaded. Whoever comes there by keys has pressed another one. */
const enterOn = async (name: string) => {
  await page.getByRole("button", { name, exact: true, disabled: false }).press("F9");
  await page.keyboard.press("Enter");
};
/** Without waiting for anything to be drawn anew: the keys go where the focus is. */
const enter = () => page.keyboard.press("Enter");
const isHeld = (name: string) =>
  expect.poll(() => button(name).evaluate((found) => found === document.activeElement)).toBe(true);

/** By keys, as far as the last message. */
const stepToQuestion = async () => {
  const place = page.getByRole("main");
  const message = place.getByRole("article").filter({ hasText: QUESTION });
  await message.waitFor();
  await place.getByRole("log", { name: "Messages" }).press("ArrowUp");
  await message.and(page.locator(":focus")).waitFor();
  return message;
};

test("through a list that is being written", async () => {
  const titles = () =>
    page
      .getByRole("textbox", { name: /^Rule \d$/ })
      .evaluateAll((fields) => fields.map((field) => "value" in field && field.value));
  await open("/workspace/rules");
  for (const title of ["One", "Two", "Three", "Four"]) {
    await enterOn("Add a rule");
    await page.keyboard.type(title);
  }
  await enterOn("Move rule 4 up");
  await enter();
  expect(await titles()).toEqual(["One", "Four", "Two", "Three"]);
  await enter();
  await enterOn("Remove rule 2");
  await expect.poll(titles).toEqual(["Four", "Two", "Three"]);
  await page.keyboard.press("Tab");
  expect(await page.locator(":focus").getAttribute("aria-label")).toMatch(/rule \d/i);
  await button("Remove rule 1").dblclick();
  expect(await titles()).toEqual(["Two", "Three"]);
  await button("Discard changes").click();
});

test("through what goes away with its work", async () => {
  await open("/settings/developer");
  await enterOn("New bot");
  await page.keyboard.type("Dice");
  await enter();
  await enterOn("I've saved it");
  await enterOn("Delete");
  await page.getByRole("dialog", { name: "Delete Dice?" }).waitFor();
  await isHeld("Cancel");
  await page.keyboard.press("Tab");
  await enter();
  await button("Delete").waitFor({ state: "detached" });
  await page.keyboard.press("Tab");
  await page.getByRole("dialog").locator(":focus").waitFor();
});

test("through a choice that is saved at once", async () => {
  await open("/settings/security");
  const choice = page.getByRole("combobox", { name: "Who can message you directly" });
  await choice.click();
  await page.getByRole("option").filter({ visible: true }).last().click();
  await expect.poll(() => choice.evaluate((found) => found === document.activeElement)).toBe(true);
});

test("back to the message that a dialog was about", async () => {
  await say(service, host, general, QUESTION);
  await open(`/home/c/${general}`);
  const message = await stepToQuestion();
  // Its tools are there only as long as it has the focus.
  await message.getByRole("button", { name: "More actions" }).press("Shift");
  await enter();
  await page.getByRole("menuitem", { name: "Forward…" }).press("Shift");
  await enter();
  await page.getByRole("dialog").waitFor();
  await page.keyboard.press("Escape");
  await message.and(page.locator(":focus")).waitFor();
});

test("back to the message whose thread was open, and to its tools", async () => {
  const roads = {
    "its tools": () => enterOn("Reply in thread"),
    "its menu": async () => {
      await page.keyboard.press("Shift+F10");
      await page.getByRole("menuitem", { name: "Reply in thread" }).press("Enter");
    },
  };
  for (const [road, goThere] of Object.entries(roads)) {
    const message = await stepToQuestion();
    await goThere();
    await page.getByRole("textbox", { name: "Reply in thread" }).and(page.locator(":focus")).waitFor();
    await enterOn("Close panel");
    await expect
      .poll(() => message.evaluate((found) => found === document.activeElement), { message: road })
      .toBe(true);
    await message.getByRole("toolbar").waitFor();
  }
});

test("past no message box, however long what was pressed there takes", async () => {
  const threadRoot = await say(service, host, general, "Who feeds the cat?");
  await open(`/home/c/${general}/thread/${threadRoot}`);
  const reply = page.getByRole("textbox", { name: "Reply in thread" });
  await reply.and(page.locator(":focus")).waitFor();
  await page.keyboard.press("Shift+Tab");
  const path = `/v2/conversations/${general}/message-collections`;
  for (const key of ["Enter", "Space"]) {
    service.trouble({ kind: "delay", ms: 700, path });
    await button("Refresh").press("Shift");
    await page.keyboard.press(key);
    // The next press comes while it loads.
    await page.waitForTimeout(550);
    await page.keyboard.press(key);
    await isHeld("Refresh");
  }
  expect(await reply.inputValue()).toBe("");
  await enterOn("Close panel");
});

test("to the button that shows again what was hidden", async () => {
  const list = page.getByRole("complementary", { name: "Members" });
  await list.getByRole("button", { name: "Hide the member list" }).press("Shift");
  await enter();
  await isHeld("Show the member list");
  await enterOn("Show the member list");
  await list.waitFor();
});

test("from the place of what was taken away, or with what was moved", async () => {
  for (const name of ["Gardener", "Cook", "Baker"]) await newRole(service, community, name, []);
  await open("/workspace/roles");
  for (const [name, next] of [
    ["Gardener", "Cook"],
    ["Cook", "Baker"],
  ]) {
    await enterOn(`Archive ${name}`);
    await page.getByRole("dialog", { name: `Archive ${name}?` }).waitFor();
    await page.getByRole("button", { name: "Archive", exact: true }).press("Enter");
    await button(`Restore ${name}`).waitFor();
    await page.keyboard.press("Tab");
    expect(await page.locator(":focus").textContent()).toContain(next);
  }
  await enterOn("Restore Cook");
  await enterOn("Move Baker down");
  await isHeld("Move Baker down");

  await open(`/home/c/${general}`);
  await enterOn("More for general");
  await page.getByRole("menuitem", { name: "Move down" }).press("Enter");
  await isHeld("More for general");
});
