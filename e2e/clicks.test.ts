/** Whoever clicks twice, or presses one button after the other, meets nothing that has moved under the pointer. */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { newPerson } from "../service/testing/people";
import { serviceForFile } from "../service/testing/running";
import { newCommunity } from "../service/testing/talk";
import { press, signUpIn } from "./sign-up";
import { appForFile } from "./start-app";

const service = await serviceForFile();
const community = await newCommunity(service, await newPerson(service, "Host"));
const { page } = await appForFile({
  service,
  prepare: (profile) =>
    writeFile(join(profile, "device-permissions.json"), JSON.stringify({ microphone: true })),
});
await signUpIn(page, service, community, "Ada");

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
