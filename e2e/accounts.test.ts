/** An account's life in the real app, whose host seals the session. */
import { rm } from "node:fs/promises";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it, onTestFinished } from "vitest";
import { mailedCode } from "../service/testing/people";
import { startTestService, type TestService } from "../service/testing/running";
import { startApp, temporaryFolder } from "./start-app";

let service: TestService;

beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.end());

const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();

async function signUp(page: Page, name: string, email: string) {
  await press(page, "Create an account");
  await page.getByLabel("Your name").fill(name);
  await page.getByLabel("Email", { exact: true }).fill(email);
  await page.getByLabel("Password").fill("long walks at night");
  await press(page, "Create account");
  await page.getByRole("heading", { name: "Check your email" }).waitFor();
  await page.getByLabel("Code", { exact: true }).fill(mailedCode(service, email));
  await press(page, "Confirm");
  await press(page, "Set up encryption");
  await page.getByRole("checkbox").check();
  await press(page, "Open Vantro");
}

it("signs up, is still there after a restart, moves aside for another one and is signed out", async () => {
  const profile = await temporaryFolder("accounts");
  onTestFinished(() => rm(profile, { recursive: true, maxRetries: 5 }));
  const open = async () => {
    const app = await startApp({ service, profile });
    onTestFinished(app.stop);
    return app;
  };
  const first = await open();
  await signUp(first.page, "Ada", "ada@example.test");
  await first.page.getByRole("heading", { name: /, Ada$/ }).waitFor();
  await first.stop();

  const { page } = await open();
  const panel = page.locator(".user-panel");
  await panel.filter({ hasText: "Ada" }).click();
  await page.getByRole("menuitem", { name: "Add account" }).click();
  await signUp(page, "Ben", "ben@example.test");
  await panel.filter({ hasText: "Ben" }).click();
  await page.getByRole("menuitem", { name: "Log out" }).click();
  await press(page, "Log out");
  await panel.filter({ hasText: "Ada" }).waitFor();
  const databases = await page.evaluate(async () => (await indexedDB.databases()).map(({ name }) => name));
  expect(databases.sort()).toEqual(["lyrax-web", "vantro-accounts"]);
});

it("the same person comes in on a second computer, with the password and a mailed code", async () => {
  const [home, work] = await Promise.all([startApp({ service }), startApp({ service })]);
  onTestFinished(home.stop);
  onTestFinished(work.stop);
  await signUp(home.page, "Cleo", "cleo@example.test");
  await home.page.locator(".user-panel").waitFor();

  const { page } = work;
  await press(page, "Continue with email");
  await page.getByLabel("Email", { exact: true }).fill("cleo@example.test");
  await page.getByLabel("Password").fill("long walks at night");
  await press(page, "Sign in");
  await page.getByText("Enter the 6-digit code we sent to cleo@example.test.").waitFor();
  await page.getByLabel("Code", { exact: false }).first().fill(mailedCode(service, "cleo@example.test"));
  await page.keyboard.press("Enter");
  await page.locator(".user-panel").filter({ hasText: "Cleo" }).waitFor();
});
