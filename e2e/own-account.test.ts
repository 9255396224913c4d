/** How an account ends: everywhere, also where nobody had the app open when it did. */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { filesWith } from "../service/testing/files-with";
import { mailedCode } from "../service/testing/people";
import { serviceForFile } from "../service/testing/running";
import { PASSWORD, press, signIn, signUp } from "./sign-up";
import { appForFile } from "./start-app";

const EMAIL = "quincella@example.test";
/** Without their first letters: Chromium's databases leave out what a text has in common with the one before it. */
const TRACES = ["uincella", "armelade", PASSWORD.slice(2), "even grey geese", "ven greyer geese"];

const service = await serviceForFile();
const [home, elsewhere] = await Promise.all([appForFile({ service }), appForFile({ service })]);

const cardOf = (page: Page, name: string | RegExp) => page.getByRole("region", { name });

it("whoever signs in shows at once, and another password sends them back, where it can be replaced", async () => {
  const { page } = home;
  await signUp(page, service, "Quincella Marmelade");
  await page.locator(".user-panel").getByRole("button", { name: "Settings", exact: true }).click();
  const others = cardOf(page, "Where you're signed in").getByRole("button", { name: "Sign out" });
  await page.getByText("This computer", { exact: true }).waitFor();
  expect(await others.count()).toBe(0);
  await signIn(elsewhere.page, service, EMAIL);
  await elsewhere.page.locator(".user-panel").waitFor();
  await others.waitFor();
  const password = cardOf(page, "Password");
  await password.getByLabel("Current password").fill(PASSWORD);
  await password.getByLabel("New password").fill("seven grey geese");
  await password.getByRole("button", { name: "Change password" }).click();
  await press(elsewhere.page, "I forgot my password");
  await press(elsewhere.page, "Send code");
  await elsewhere.page.getByLabel("Reset code").waitFor();
  await elsewhere.page.getByLabel("Reset code").fill(mailedCode(service, EMAIL));
  await elsewhere.page.getByLabel("New password").fill("even greyer geese");
  await press(elsewhere.page, "Set password");
  // It signs everybody out, and opens both with all that they have.
  for (const { page } of [elsewhere, home]) {
    await page.getByLabel("Password", { exact: true }).fill("even greyer geese");
    await page.keyboard.press("Enter");
    await page.locator(".user-panel").waitFor();
  }
});

it("what is typed into the settings stays when the window becomes as narrow as a phone", async () => {
  const { page } = home;
  const password = cardOf(page, "Password").getByLabel("New password");
  await password.fill("half a thought");
  for (const width of [500, 1280]) {
    await page.setViewportSize({ width, height: 800 });
    await page
      .getByRole("dialog", { name: "Settings" })
      .waitFor({ state: width === 500 ? "detached" : "visible" });
    expect(await password.inputValue()).toBe("half a thought");
    expect(await password.evaluate((field) => field === document.activeElement)).toBe(true);
  }
  await password.clear();
});

it("nothing of the person stays at the service or on a computer of theirs", async () => {
  const { page } = home;
  const folders = [service.data, home.profile, elsewhere.profile];
  for (const folder of folders) expect(await filesWith(folder, TRACES)).not.toEqual([]);
  await elsewhere.restart(async () => {
    await press(page, "Delete my account…");
    const end = cardOf(page, "Delete account");
    await end.getByLabel("Type your email to confirm").fill(EMAIL);
    await end.getByLabel("Current password").fill("even greyer geese");
    await press(page, "Delete my account");
    await page
      .getByText(`The account of ${EMAIL} was deleted, and this computer has erased its copy.`)
      .waitFor();
    await page.getByRole("button", { name: "Create an account" }).waitFor();
  });
  await elsewhere.page.getByText(/Your account is disabled on this server/).waitFor();
  for (const folder of folders) {
    // Chromium tidies its files in its own time.
    await expect.poll(() => filesWith(folder, TRACES)).toEqual([]);
  }
});
