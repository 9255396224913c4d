/** Whoever clicks twice, or presses one button after the other, meets nothing that has moved under the pointer. */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { newPerson, type Person } from "../service/testing/people";
import { serviceForFile } from "../service/testing/running";
import { ask, newCommunity, newRole, openDirect, say } from "../service/testing/talk";
import { follow, press, signUpIn } from "./sign-up";
import { appForFile } from "./start-app";

const service = await serviceForFile();
const host = await newPerson(service, "Host");
const community = await newCommunity(service, host, "Cleo");
const [cleo] = community.members as [Person];
const { page } = await appForFile({
  service,
  prepare: (profile) =>
    writeFile(join(profile, "device-permissions.json"), JSON.stringify({ microphone: true })),
});
await signUpIn(page, service, community, "Ada", "ADMIN");

const button = (name: string) => page.getByRole("button", { name, exact: true });

test("the buttons in a conversation's head stay where they are whichever panel opens or closes", async () => {
  await page.getByRole("link", { name: "Channel general" }).click();
  const panel = (name: string) => page.getByRole("complementary", { name, exact: true });
  const place = async () => (await button("Pinned messages").boundingBox())?.x;
  await panel("Members").waitFor();
  const before = await place();
  await press(page, "Pinned messages");
  await panel("Pinned messages").waitFor();
  expect(await place()).toBe(before);
  await press(page, "Pinned messages");
  await button("Hide the member list").first().click();
  await panel("Members").waitFor({ state: "detached" });
  expect(await place()).toBe(before);
});

test("who joins a voice room by two clicks is in it, and waits for the others", async () => {
  await page.getByRole("link", { name: "Voice channel Lounge" }).click();
  const { x = 0, y = 0, width = 0, height = 0 } = (await button("Join voice").boundingBox()) ?? {};
  await page.mouse.dblclick(x + width / 2, y + height / 2);
  await button("Waiting for encrypted media. Show the call's verification code").waitFor();
  // Nor has the second opened a dialog over it.
  await press(page, "Hang up");
});

test("conversations keep their order while somebody points at them, and go on once the pointer has left", async () => {
  const { users } = await ask(service, host, "GET /v1/users/search?q=ada");
  const write = async (person: Person, text: string) =>
    say(service, person, await openDirect(service, person, { userId: users[0].id }), text);
  for (const person of [cleo, host]) await write(person, "Hello");
  await follow(page, "/dms");
  const rows = page.locator(".sidebar .drawn-rows > li");
  const names = async () => (await rows.allInnerTexts()).map((text) => /Cleo|Host/.exec(text)?.[0]);
  await expect.poll(names).toEqual(["Host", "Cleo"]);
  await rows.first().hover();
  await write(cleo, "Are you there?");
  await rows.filter({ hasText: "Are you there?" }).waitFor();
  expect(await names()).toEqual(["Host", "Cleo"]);
  await page.mouse.move(0, 0);
  await expect.poll(names).toEqual(["Cleo", "Host"]);
});

test("a click beside a menu closes it as soon as it is open", async () => {
  await page.locator(".rail").getByRole("button", { name: "Makers" }).click();
  const menu = page.getByRole("menu");
  await page.getByRole("link", { name: "Channel general" }).hover();
  // Whoever points at something for a while has seen it.
  await page.waitForTimeout(1000);
  await page.mouse.down({ button: "right" });
  await page.mouse.up({ button: "right" });
  await menu.waitFor();
  // By now the browser has told what lies under the pointer.
  await page.waitForTimeout(100);
  await page.mouse.click(800, 300);
  await menu.waitFor({ state: "detached", timeout: 5000 });
});

test("a pen presses where it touches down, though it hasn't been near before", async () => {
  const { x = 0, y = 0, width = 0, height = 0 } = (await button("Mute").boundingBox()) ?? {};
  const point = {
    x: x + width / 2,
    y: y + height / 2,
    button: "left",
    clickCount: 1,
    pointerType: "pen",
  } as const;
  const pen = await page.context().newCDPSession(page);
  // Longer ago, what they did before explains nothing any more.
  await page.waitForTimeout(1000);
  await pen.send("Input.dispatchMouseEvent", { type: "mousePressed", ...point });
  await pen.send("Input.dispatchMouseEvent", { type: "mouseReleased", ...point });
  await press(page, "Unmute");
});

test("a dialog keeps its upper edge, whoever lets it grow or shrink, and what somebody points at its place", async () => {
  const role = await newRole(service, community, "Friends", []);
  await follow(page, "/workspace/roles");
  await press(page, "People with Friends");
  const dialog = page.getByRole("dialog", { name: "People with Friends" });
  await dialog.getByText("Nobody has this role yet.").waitFor();
  const row = dialog.getByRole("option").filter({ hasText: "Ada" });
  await row.hover();
  const edge = () => dialog.evaluate((box: HTMLElement) => box.offsetTop);
  const height = () => dialog.evaluate((box: HTMLElement) => box.offsetHeight);
  const place = async () => (await row.boundingBox())?.y;
  const [top, before] = await Promise.all([edge(), place()]);
  const { users } = await ask(service, host, "GET /v1/users/search?q=cleo");
  await ask(service, host, `PUT /v1/roles/${role.id}/members/${users[0].id}`, {});
  await dialog.getByRole("listitem").filter({ hasText: "Cleo" }).waitFor();
  expect(await place()).toBe(before);
  await page.mouse.move(0, 0);
  const high = await height();
  await dialog.getByRole("combobox").fill("nobody of this name");
  await expect.poll(height).toBeLessThan(high);
  expect(await edge()).toBe(top);
});

test("after an edit, a message's tools go with the pointer", async () => {
  await follow(page, `/home/c/${community.channels.general}`);
  const box = page.getByRole("textbox", { name: "Message general" });
  await box.fill("Water the beens");
  await box.press("Enter");
  const message = page.getByRole("article").filter({ hasText: "Water the" });
  await message.hover();
  await message.getByRole("button", { name: "Edit" }).click();
  await page.keyboard.type("!");
  await page.keyboard.press("Enter");
  await page.getByText("Water the beens!").waitFor();
  await box.hover();
  await expect.poll(() => page.locator(".message-tools").count()).toBe(0);
});
