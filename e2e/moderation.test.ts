/** Keeping the peace in a community: what its owner does, and what the member sees of it while they write. */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { newPerson, type Person } from "../service/testing/people";
import { startTestService, type TestService } from "../service/testing/running";
import { ask, newCommunity, say } from "../service/testing/talk";
import { press, signUp } from "./sign-up";
import { type RunningApp, startApp } from "./start-app";

let service: TestService;
let apps: RunningApp[] = [];

beforeAll(async () => {
  service = await startTestService();
  apps = await Promise.all([startApp({ service }), startApp({ service })]);
});
afterAll(async () => {
  await Promise.all(apps.map((app) => app.stop()));
  await service.end();
});

async function joinAs(page: Page, name: string, host: Person, orgId: string): Promise<string> {
  await signUp(page, service, name, `${name.toLowerCase()}@example.test`);
  const { users } = await ask(service, host, `GET /v1/users/search?q=${name.toLowerCase()}`);
  await ask(service, host, `POST /v1/orgs/${orgId}/members`, { userIds: [users[0].id] });
  await page.getByRole("button", { name: "Makers" }).first().click();
  return users[0].id;
}

async function openSettings(page: Page, name: string): Promise<void> {
  await page.getByRole("navigation", { name: "Community settings" }).getByText(name, { exact: true }).click();
}

async function manage(page: Page, name: string, entry: string): Promise<void> {
  await press(page, `Manage ${name}`);
  await page.getByRole("menuitem", { name: entry, exact: true }).click();
}

test("a member is timed out, reports somebody, and is banned, all while the app is open", async () => {
  const [ada, ben] = apps.map(({ page }) => page) as [Page, Page];
  const host = await newPerson(service, "Host");
  const { orgId, channels, members } = await newCommunity(service, host, "Dilan");
  const [dilan] = members as [Person];
  const adaId = await joinAs(ada, "Ada", host, orgId);
  await joinAs(ben, "Ben", host, orgId);
  await ask(service, host, `PATCH /v1/orgs/${orgId}/members/${adaId}`, { role: "OWNER" });
  await say(service, dilan, channels.general ?? "", "Buy my lamps");

  await ben.locator(".channel-panel").getByText("general", { exact: true }).click();
  const field = ben.getByPlaceholder("Message #general");
  await field.fill("I was just writing");
  await ada.getByRole("button", { name: "Makers", expanded: false }).click();
  await ada.getByRole("menuitem", { name: "Community settings" }).click();
  await openSettings(ada, "Members");
  await manage(ada, "Ben", "Time out…");
  await press(ada, "5 minutes");
  await ben.getByText("You're timed out in this community").waitFor();
  await manage(ada, "Ben", "End timeout");
  await expect.poll(() => field.inputValue()).toBe("I was just writing");

  await openSettings(ada, "Reports");
  await ben.getByText("Buy my lamps").click({ button: "right" });
  await ben.getByRole("menuitem", { name: "Report…" }).click();
  await press(ben, "Spam");
  await press(ben, "Send report");
  await press(ben, "Done");
  await ada.getByText("Dilan (@dilan)").waitFor();
  await press(ada, "Mark as handled");
  await ada.getByText("No open reports.").waitFor();

  await openSettings(ada, "Members");
  await manage(ada, "Ben", "Ban…");
  await press(ada, "Ban");
  await field.waitFor({ state: "detached" });
  await openSettings(ada, "Bans");
  await press(ada, "Lift ban: Ben");
  await ada.getByText("Nobody is banned. Peaceful.").waitFor();
});
