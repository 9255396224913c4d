/** A stage with three windows: who comes, who gets the word, and what the lists tell of it, also to who starts anew. */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { test } from "vitest";
import { newPerson } from "../service/testing/people";
import { serviceForFile } from "../service/testing/running";
import { ask, newCommunity } from "../service/testing/talk";
import { press, signUpIn } from "./sign-up";
import { appForFile } from "./start-app";

/** The app has asked before whether it may use the microphone. */
const prepare = (profile: string) =>
  writeFile(join(profile, "device-permissions.json"), JSON.stringify({ microphone: true }));

const service = await serviceForFile();
const community = await newCommunity(service, await newPerson(service, "Host"));
const hall = { name: "Hall", scope: "ORG", kind: "PUBLIC", autoJoin: true, voice: true, stage: true };
await ask(service, community.owner, `POST /v1/orgs/${community.orgId}/channels`, hall);
const options = { service, prepare };
const [{ page: ada }, { page: ben }, cleo] = await Promise.all([
  appForFile(options),
  appForFile(options),
  appForFile(options),
]);
await Promise.all([
  signUpIn(ada, service, community, "Ada", "ADMIN"),
  signUpIn(ben, service, community, "Ben"),
  signUpIn(cleo.page, service, community, "Cleo"),
]);

async function joinHall(page: Page): Promise<void> {
  await page.getByRole("link", { name: "Voice channel Hall" }).click();
  await press(page, "Join voice");
  await page.getByRole("region", { name: "Call with Hall" }).waitFor();
}

test("a listener asks for the word and gets it, and the rows follow who comes and goes", async () => {
  for (const page of [ada, ben, cleo.page]) await joinHall(page);
  await press(ben, "Raise your hand");
  await ada.getByRole("button", { name: "People in the room (3)" }).click();
  await ada.getByText("1 hand raised").waitFor();
  await press(ada, "Moderate Ben");
  // It is gone a moment later.
  const told = ben.getByText("You can speak now.").waitFor();
  await Promise.all([told, ada.getByRole("menuitem", { name: "Let them speak" }).click()]);

  const stage = ben.getByRole("region", { name: "Call with Hall" });
  await stage.getByRole("button", { name: "Unmute", exact: true }).click();
  // On a busy machine his connection may be weak, too.
  await cleo.page.getByRole("listitem", { name: /^Ben(, weak connection)?$/ }).waitFor();

  await press(ben, "Minimise the call");
  await ben.getByRole("list", { name: "3 in Hall" }).waitFor();
  await press(ada, "Minimise the call");
  await press(ada, "Disconnect");
  await ben.getByRole("list", { name: "2 in Hall" }).waitFor();
  await ada.getByRole("heading", { name: "In the room — 2" }).waitFor();

  await cleo.restart();
  await ben.getByRole("list", { name: "1 in Hall" }).waitFor();
  await cleo.page.getByRole("list", { name: "1 in Hall" }).waitFor();
});
