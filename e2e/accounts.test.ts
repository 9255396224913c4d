/** An account's life in the real app, whose host seals the session. */
import type { Page } from "playwright-core";
import { expect, it, onTestFinished } from "vitest";
import { serviceForFile } from "../service/testing/running";
import { press, signIn, signUp } from "./sign-up";
import { appForFile, startApp } from "./start-app";

/** At the foot of the sidebar stands who is signed in. */
const panelOf = (page: Page, name: string) => page.locator(".user-panel").filter({ hasText: name });

const service = await serviceForFile();
/** Where Ada has signed up. */
const home = await appForFile({ service });
// Runs before both tests: the first signs in to this account elsewhere, the second expects to find
// it kept in `home`.
await signUp(home.page, service, "Ada");
await panelOf(home.page, "Ada").waitFor();

it("the same person comes in on a second computer, with the password and a mailed code", async () => {
  const { page, stop } = await startApp({ service });
  // Registered before signing in, so that the second app is closed even if a later step fails.
  onTestFinished(stop);
  await signIn(page, service, "ada@example.test");
  await panelOf(page, "Ada").waitFor();
});

it("an account is still there after a restart, moves aside for another one and is signed out", async () => {
  await home.restart();
  const { page } = home;
  await panelOf(page, "Ada").waitFor();
  await press(page, "Account options");
  await page.getByRole("menuitem", { name: "Add account" }).click();
  await signUp(page, service, "Ben");
  await panelOf(page, "Ben").waitFor();
  await press(page, "Account options");
  await page.getByRole("menuitem", { name: "Log out" }).click();
  // The menu item alone doesn't sign out; this second press confirms it.
  await press(page, "Log out");
  // Ada comes back without signing in again, so her session was kept while Ben's was in use.
  await panelOf(page, "Ada").waitFor();
  // Sorted, since the browser promises no order. The comparison is exact: a database left over
  // from Ben would fail it.
  const databases = await page.evaluate(async () => (await indexedDB.databases()).map(({ name }) => name));
  expect(databases.sort()).toEqual(["lyrax-web", "vantro-accounts"]);
});
