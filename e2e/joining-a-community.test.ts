/** Joining a community: what its owner asks of newcomers, and how one of them gets from the first rule to the first word. */
import { randomUUID } from "node:crypto";
import { once } from "node:events";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { newPerson } from "../service/testing/people";
import { serviceForFile } from "../service/testing/running";
import { ask, newCommunity, newRole } from "../service/testing/talk";
import { press, signUp, signUpIn } from "./sign-up";
import { appForFile, spawnApp } from "./start-app";

const service = await serviceForFile();
const host = await newPerson(service, "Host");
const community = await newCommunity(service, host);
const [ada, ben, cleo] = await Promise.all([
  appForFile({ service }),
  appForFile({ service }),
  appForFile({ service }),
]);
await Promise.all([signUpIn(ada.page, service, community, "Ada", "OWNER"), signUp(ben.page, service, "Ben")]);

const write = (page: Page, field: string, text: string) =>
  page.getByRole("textbox", { name: field, exact: true }).fill(text);

async function choose(page: Page, field: string, option: string): Promise<void> {
  await page.getByRole("button", { name: field }).click();
  await page.getByRole("option", { name: option, exact: true }).click();
}

async function openSettings(page: Page, name: string): Promise<void> {
  await page.getByRole("navigation", { name: "Community settings" }).getByText(name, { exact: true }).click();
}

/** What tells only for a moment that it is saved is looked for from before the press. */
async function setUp(page: Page): Promise<void> {
  await page.getByRole("button", { name: "Makers", expanded: false }).click();
  await page.getByRole("menuitem", { name: "Community settings" }).click();
  await openSettings(page, "Rules");
  await press(page, "Add a rule");
  await write(page, "Rule 1", "Be kind");
  await page.getByLabel("Members agree before they post or react").check();
  await Promise.all([page.getByText("Rules saved.").waitFor(), press(page, "Save")]);

  await openSettings(page, "Onboarding");
  await page.getByLabel("Ask new members").check();
  await press(page, "Add a question");
  await write(page, "Question 1", "What do you make?");
  await page.getByLabel("Required").check();
  await write(page, "Answer 1", "Soup");
  await choose(page, "Gives the role", "@Cooks");
  await choose(page, "Opens the channel", "kitchen");
  const saveButtons = page.getByRole("button", { name: "Save", exact: true });
  await saveButtons.first().click();
  await page.getByText("You haven't answered yet.").waitFor();
  await page.getByLabel("Must finish before chatting").check();
  await choose(page, "Starting channel", "introductions");
  const afterwards = page.getByRole("region", { name: "After the questions" });
  await Promise.all([
    afterwards.getByRole("button", { name: "Saved" }).waitFor(),
    saveButtons.last().click(),
  ]);

  await openSettings(page, "Community guide");
  await press(page, "Add a task");
  await write(page, "Task 1", "Say hello");
  await choose(page, "Task 1 channel", "introductions");
  await Promise.all([
    page.getByRole("button", { name: "Saved", exact: true }).waitFor(),
    press(page, "Save"),
  ]);
}

async function join(page: Page, code: string, name = "Makers"): Promise<void> {
  await page.getByRole("button", { name: "Join with a code" }).first().click();
  await page.getByLabel("Invitation code").fill(code);
  await press(page, "Continue");
  await press(page, `Join ${name}`);
}

test("a newcomer is asked, leaves in the middle, comes back, and says hello in the right place", async () => {
  const place = `/v1/orgs/${community.orgId}`;
  await newRole(service, community, "Cooks", []);
  await ask(service, host, `POST ${place}/channels`, { name: "kitchen", kind: "PUBLIC" });
  await setUp(ada.page);

  const { rev } = await ask(service, host, `GET ${place}/lobby/settings`);
  await ask(service, host, `PUT ${place}/lobby/settings`, { rev, enabled: true });
  const { invite } = await ask(service, host, `POST ${place}/invites/standard`, {});
  await join(ben.page, invite.code);
  await ben.page.getByRole("link", { name: "Channel general" }).click();
  await press(ben.page, "Read the rules");
  await ben.page.getByRole("dialog", { name: "Rules" }).getByText("Be kind").waitFor();
  await press(ben.page, "I agree");
  await press(ben.page, "Finish onboarding");
  await ben.page.getByRole("dialog", { name: "A few questions" }).waitFor();
  await press(ben.page, "Later");
  await ben.restart();

  const { page } = ben;
  await page.getByRole("link", { name: "Channel general" }).click();
  await press(page, "Finish onboarding");
  await press(page, "Done");
  await page.getByText('Answer "What do you make?"').waitFor();
  await page.getByRole("radio", { name: "Soup" }).click();
  await press(page, "Done");
  const field = page.getByPlaceholder("Message #introductions");
  await field.fill("Hello, I'm Ben");
  await field.press("Enter");
  await ada.page.keyboard.press("Escape");
  await ada.page.getByRole("link", { name: "introductions" }).click();
  await ada.page.getByText("Hello, I'm Ben").waitFor();
  await page.getByRole("link", { name: "Channel kitchen", exact: true }).waitFor();
  await page.getByText("Lobby", { exact: true }).click();
  const guide = page.getByRole("region", { name: "Community guide" });
  await guide.getByRole("button", { name: "Done Say hello" }).waitFor();
  const { users: found } = await ask(service, host, "GET /v1/users/search?q=ben");
  const { members } = await ask(service, host, `GET ${place}/members`);
  const own = members.find(({ id }: { id: string }) => id === found[0].id);
  expect(own.customRoles).toMatchObject([{ name: "Cooks" }]);
});

test("the next community shows its lobby first, and asks for its rules where they would write", async () => {
  const host = await newPerson(service, "Baker");
  const form = { name: "Bakers", kind: "community", requestId: randomUUID() };
  const { org } = await ask(service, host, "POST /v1/orgs", form);
  const place = `/v1/orgs/${org.id}`;
  const rules = [{ title: "Share the bread", description: null }];
  await ask(service, host, `PUT ${place}/rules`, { rules, required: true, channelId: null });
  const { rev } = await ask(service, host, `GET ${place}/lobby/settings`);
  await ask(service, host, `PUT ${place}/lobby/settings`, { rev, enabled: true });
  const { invite } = await ask(service, host, `POST ${place}/invites/standard`, {});
  const { page } = ben;
  await page.getByRole("link", { name: "Discover communities" }).click();
  await join(page, invite.code, "Bakers");
  await page.waitForURL("**/lobby");
  await page.getByRole("heading", { name: "Bakers" }).waitFor();
  expect(await page.getByRole("dialog").count()).toBe(0);
  await page.getByRole("link", { name: "Channel general" }).click();
  await press(page, "Read the rules");
  await page.getByRole("dialog", { name: "Rules" }).getByText("Share the bread").waitFor();
});

test("an invitation waits for somebody whose window closes in the middle of signing up", async () => {
  const host = await newPerson(service, "Reader");
  const form = { name: "Readers", kind: "community", requestId: randomUUID() };
  const { org } = await ask(service, host, "POST /v1/orgs", form);
  const { invite } = await ask(service, host, `POST /v1/orgs/${org.id}/invites/standard`, {});
  await cleo.page.getByRole("heading", { name: "Sign in to Vantro" }).waitFor();
  await once(spawnApp(service, cleo.profile, [`vantro://invite/${invite.code}`]), "exit");
  await press(cleo.page, "Create an account");
  await cleo.page.getByLabel("Your name").fill("Cleo");
  await cleo.restart();

  await signUp(cleo.page, service, "Cleo");
  await cleo.page.getByRole("dialog", { name: "Join Readers" }).waitFor();
  // Nor is it answered by whoever closes the app in front of the question.
  await cleo.restart();
  await press(cleo.page, "Join Readers");
  await cleo.page.locator(".rail").getByRole("button", { name: "Readers" }).waitFor();
  // The community may be there before the answer.
  await cleo.page.getByRole("dialog").waitFor({ state: "detached" });
  await cleo.restart();
  await cleo.page.locator(".rail").getByRole("button", { name: "Readers" }).waitFor();
  expect(await cleo.page.getByRole("dialog").count()).toBe(0);
});
