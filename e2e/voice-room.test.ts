/** A stage with three windows: who comes, who gets the word, and what the lists tell of it, also to who starts anew. */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, test } from "vitest";
import { newPerson } from "../service/testing/people";
import { startTestService, type TestService } from "../service/testing/running";
import { ask, newCommunity } from "../service/testing/talk";
import { press, signUp } from "./sign-up";
import { type RunningApp, startApp } from "./start-app";

const NAMES = ["Ada", "Ben", "Cleo"] as const;

let service: TestService;
let apps: RunningApp[] = [];

beforeAll(async () => {
  service = await startTestService();
  apps = await Promise.all(NAMES.map(() => startApp({ service, prepare })));
  await Promise.all(
    apps.map(({ page }, at) => signUp(page, service, `${NAMES[at]}`, `person${at}@example.test`)),
  );
  const host = await newPerson(service, "Host");
  const { orgId } = await newCommunity(service, host);
  const hall = { name: "Hall", scope: "ORG", kind: "PUBLIC", autoJoin: true, voice: true, stage: true };
  await ask(service, host, `POST /v1/orgs/${orgId}/channels`, hall);
  for (const name of NAMES) {
    const { users } = await ask(service, host, `GET /v1/users/search?q=${name}`);
    await ask(service, host, `POST /v1/orgs/${orgId}/members`, { userIds: [users[0].id] });
    if (name === "Ada") {
      await ask(service, host, `PATCH /v1/orgs/${orgId}/members/${users[0].id}`, { role: "ADMIN" });
    }
  }
});
afterAll(async () => {
  await Promise.all(apps.map((app) => app.stop()));
  await service.end();
});

/** The app has asked before whether it may use the microphone. */
const prepare = (profile: string) =>
  writeFile(join(profile, "device-permissions.json"), JSON.stringify({ microphone: true }));

async function joinHall(page: Page): Promise<void> {
  await page.getByRole("button", { name: "Makers" }).first().click();
  await page.getByRole("link", { name: "Voice channel Hall" }).click();
  await press(page, "Join voice");
  await page.getByRole("region", { name: "Call with Hall" }).waitFor();
}

test("a listener asks for the word and gets it, and the rows follow who comes and goes", async () => {
  const [ada, ben, cleo] = apps.map(({ page }) => page) as [Page, Page, Page];
  for (const page of [ada, ben, cleo]) await joinHall(page);
  await press(ben, "Raise your hand");
  await ada.getByRole("button", { name: "People in the room (3)" }).click();
  await ada.getByText("1 hand raised").waitFor();
  await press(ada, "Moderate Ben");
  await ada.getByRole("menuitem", { name: "Let them speak" }).click();

  const stage = ben.getByRole("region", { name: "Call with Hall" });
  await stage.getByRole("button", { name: "Unmute", exact: true }).click();
  // On a busy machine his connection may be weak, too.
  await cleo.getByRole("listitem", { name: /^Ben, hand raised(?!, muted)/ }).waitFor();

  await press(ben, "Minimise the call");
  await ben.getByRole("list", { name: "3 in Hall" }).waitFor();
  await press(ada, "Minimise the call");
  await press(ada, "Disconnect");
  await ben.getByRole("list", { name: "2 in Hall" }).waitFor();
  await ada.getByRole("heading", { name: "In the room — 2" }).waitFor();

  await apps[2]?.restart();
  await ben.getByRole("list", { name: "1 in Hall" }).waitFor();
  await apps[2]?.page.getByRole("list", { name: "1 in Hall" }).waitFor();
});
