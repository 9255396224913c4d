/** An account's life in the real app, whose host seals the session. */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it, onTestFinished } from "vitest";
import { mailedCode } from "../service/testing/people";
import { startTestService, type TestService } from "../service/testing/running";
import { PASSWORD, press, signUp } from "./sign-up";
import { type RunningApp, startApp } from "./start-app";

let service: TestService;
/** Where Ada has signed up. */
let home: RunningApp;

beforeAll(async () => {
  service = await startTestService();
  home = await startApp({ service });
  await signUp(home.page, service, "Ada", "ada@example.test");
  await panelOf(home.page, "Ada").waitFor();
});
afterAll(async () => {
  await home.stop();
  await service.end();
});

/** At the foot of the sidebar stands who is signed in. */
const panelOf = (page: Page, name: string) => page.locator(".user-panel").filter({ hasText: name });

it("the same person comes in on a second computer, with the password and a mailed code", async () => {
  const { page, stop } = await startApp({ service });
  onTestFinished(stop);
  await press(page, "Continue with email");
  await page.getByLabel("Email", { exact: true }).fill("ada@example.test");
  await page.getByLabel("Password").fill(PASSWORD);
  await press(page, "Sign in");
  await page.getByText("Enter the 6-digit code we sent to ada@example.test.").waitFor();
  await page.getByLabel("Code", { exact: false }).first().fill(mailedCode(service, "ada@example.test"));
  await page.keyboard.press("Enter");
  await panelOf(page, "Ada").waitFor();
});

it("an account is still there after a restart, moves aside for another one and is signed out", async () => {
  await home.restart();
  const { page } = home;
  await panelOf(page, "Ada").waitFor();
  await press(page, "Account options");
  await page.getByRole("menuitem", { name: "Add account" }).click();
  await signUp(page, service, "Ben", "ben@example.test");
  await panelOf(page, "Ben").waitFor();
  await press(page, "Account options");
  await page.getByRole("menuitem", { name: "Log out" }).click();
  await press(page, "Log out");
  await panelOf(page, "Ada").waitFor();
  const databases = await page.evaluate(async () => (await indexedDB.databases()).map(({ name }) => name));
  expect(databases.sort()).toEqual(["lyrax-web", "vantro-accounts"]);
});
