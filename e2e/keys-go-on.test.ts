/** Whoever works by keyboard is never sent back to the start: the focus goes on to what follows from each press. */
import { expect, test } from "vitest";
import { newPerson } from "../service/testing/people";
import { serviceForFile } from "../service/testing/running";
import { newCommunity, say } from "../service/testing/talk";
import { follow, signUpIn } from "./sign-up";
import { appForFile } from "./start-app";

const service = await serviceForFile();
const host = await newPerson(service, "Host");
const community = await newCommunity(service, host);
const { page } = await appForFile({ service });
await signUpIn(page, service, community, "Ada", "ADMIN");

const open = (path: string) => follow(page, path);
const button = (name: string) => page.getByRole("button", { name, exact: true });
/** As soon as it can be pressed: some wait for what is being loaded. Whoever comes there by keys has pressed another one. */
const enterOn = async (name: string) => {
  await page.getByRole("button", { name, exact: true, disabled: false }).press("Shift");
  await page.keyboard.press("Enter");
};
/** Without waiting for anything to be drawn anew: the keys go where the focus is. */
const enter = () => page.keyboard.press("Enter");
const isHeld = (name: string) =>
  expect.poll(() => button(name).evaluate((found) => found === document.activeElement)).toBe(true);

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
  await button("Move rule 4 up").focus();
  await enter();
  await enter();
  expect(await titles()).toEqual(["One", "Four", "Two", "Three"]);
  await enter();
  await isHeld("Move rule 1 down");
  await enterOn("Remove rule 2");
  await isHeld("Remove rule 2");
  await enter();
  await expect.poll(titles).toEqual(["Four", "Three"]);
  await button("Remove rule 1").dblclick();
  expect(await titles()).toEqual(["Three"]);
  await button("Discard changes").click();
});

test("through what goes away with its work", async () => {
  await open("/settings/developer");
  await enterOn("New bot");
  await page.keyboard.type("Dice");
  await enter();
  await isHeld("Copy dice's token");
  await enterOn("I've saved it");
  await enterOn("Delete");
  await page.getByRole("dialog", { name: "Delete Dice?" }).waitFor();
  await isHeld("Cancel");
  await page.keyboard.press("Tab");
  await enter();
  await isHeld("New bot");
});

test("through a choice that is saved at once", async () => {
  await open("/settings/security");
  const choice = page.getByRole("combobox", { name: "Who can message you directly" });
  await choice.click();
  await page.getByRole("option").filter({ visible: true }).last().click();
  await expect.poll(() => choice.evaluate((found) => found === document.activeElement)).toBe(true);
});

test("back to the message that a dialog was about", async () => {
  const general = community.channels.general ?? "";
  await say(service, host, general, "Who waters the plants?");
  await open(`/home/c/${general}`);
  const message = page.getByRole("article").filter({ hasText: "Who waters the plants?" });
  await message.waitFor();
  await page.getByRole("log", { name: "Messages" }).press("ArrowUp");
  await message.and(page.locator(":focus")).waitFor();
  // Its tools are there only as long as it has the focus.
  await message.getByRole("button", { name: "More actions" }).press("Shift");
  await enter();
  await page.getByRole("menuitem", { name: "Forward…" }).press("Shift");
  await enter();
  await page.getByRole("dialog").waitFor();
  await page.keyboard.press("Escape");
  await message.and(page.locator(":focus")).waitFor();
});
