/** Whoever clicks twice, or presses one button after the other, meets nothing that has moved under the pointer. */
import { randomUUID } from "node:crypto";
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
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
  // No hand is quite still.
  for (const beside of [0, 3]) await page.mouse.click(x + width / 2 + beside, y + height / 2);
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
  let last = [host, cleo];
  // Windows of other tests may come to the front, and take the pointer with them.
  await vi.waitFor(async () => {
    const before = await names();
    await rows.first().hover();
    last = last.toReversed();
    const text = `Are you there? ${randomUUID()}`;
    await write(last[0] ?? host, text);
    await rows.filter({ hasText: text }).waitFor();
    const pointedAt = await names();
    await page.mouse.move(0, 0);
    await expect.poll(names).toEqual(before.toReversed());
    expect(pointedAt).toEqual(before);
  });
});

test("a click beside a menu closes it as soon as it is open", async () => {
  await page.locator(".rail").getByRole("button", { name: "Makers" }).click();
  const menu = page.getByRole("menu");
  // Windows of other tests may come to the front, and take the pointer with them.
  await vi.waitFor(async () => {
    await page.getByRole("link", { name: "Channel general" }).hover();
    // Whoever points at something for a while has seen it.
    await page.waitForTimeout(1000);
    await page.mouse.down({ button: "right" });
    await page.mouse.up({ button: "right" });
    await menu.waitFor({ timeout: 1000 });
  });
  // By now the browser has told what lies under the pointer.
  await page.waitForTimeout(100);
  await page.mouse.click(800, 300);
  await menu.waitFor({ state: "detached", timeout: 5000 });
});

test("a dialog that grows by what others do leaves in place what somebody points at", async () => {
  const role = await newRole(service, community, "Friends", []);
  await follow(page, "/workspace/roles");
  await press(page, "People with Friends");
  const dialog = page.getByRole("dialog", { name: "People with Friends" });
  const row = dialog.getByRole("option").filter({ hasText: "Ada" });
  await row.waitFor();
  // What has just opened may still grow.
  await page.waitForTimeout(1000);
  await row.hover();
  const place = async () => (await row.boundingBox())?.y;
  const before = await place();
  const { height: low = 0 } = (await dialog.boundingBox()) ?? {};
  const { users } = await ask(service, host, "GET /v1/users/search?q=cleo");
  await ask(service, host, `PUT /v1/roles/${role.id}/members/${users[0].id}`, {});
  await expect.poll(async () => ((await dialog.boundingBox())?.height ?? 0) > low).toBe(true);
  expect(await place()).toBe(before);
});
