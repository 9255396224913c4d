/** What a person sets on this computer: the look, the language, the desktop's own settings, and what they share. */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { serviceForFile } from "../service/testing/running";
import { signUp } from "./sign-up";
import { appForFile } from "./start-app";

const service = await serviceForFile();
const app = await appForFile({ service });

function looks(page: Page) {
  return page.evaluate(() => {
    const { lang, dir, dataset } = document.documentElement;
    const { theme, palette, textSize } = dataset;
    return { lang, dir, theme, palette, textSize };
  });
}

it("the page gets the screen that the person picks, and nothing when they cancel", async () => {
  const { page } = app;
  // Once it has started, the page reports that nothing is under way, which ends an open choice.
  await page.getByRole("button", { name: "Create an account" }).waitFor();
  const share = async (answer: (picker: Page) => Promise<void>) => {
    const opened = page.context().waitForEvent("page", (other) => other.url().endsWith("/capture-picker"));
    const shared = page.evaluate(async () => {
      try {
        const stream = await navigator.mediaDevices.getDisplayMedia({ video: true });
        const [track] = stream.getVideoTracks();
        const { width = 0 } = track?.getSettings() ?? {};
        track?.stop();
        return width > 0;
      } catch (error) {
        return error instanceof DOMException && error.name;
      }
    });
    await answer(await opened);
    return shared;
  };
  const picked = await share(async (picker) => {
    await picker.getByRole("button", { name: /Entire screen/ }).click();
    await picker.getByRole("button", { name: "Share selected" }).click();
  });
  expect(picked).toBe(true);
  expect(await share((picker) => picker.getByRole("button", { name: "Cancel" }).click())).not.toBe(true);
});

it("the look, the language and the desktop's settings follow at once and survive a restart", async () => {
  const { page } = app;
  await page.getByRole("button", { name: "Desktop settings" }).click();
  await page.keyboard.press("Escape");
  await page.keyboard.press("Control+,");
  await page.getByLabel("Cache budget").selectOption("512");
  await page.getByText("This setting takes full effect after restarting Vantro.").waitFor();
  await page.getByRole("button", { name: "Clear temporary media cache" }).click();
  await page.getByText("Temporary media cleared. Your account data is preserved.").waitFor();
  await page.getByText("Development build: automatic updates are disabled.").waitFor();
  await page.keyboard.press("Escape");

  await page.getByLabel("Language", { exact: true }).selectOption("ar");
  await expect.poll(() => looks(page)).toMatchObject({ lang: "ar", dir: "rtl" });
  await page.getByLabel("اللغة", { exact: true }).selectOption("en");

  await signUp(page, service, "Ada");
  await page
    .getByRole("region", { name: "You" })
    .getByRole("button", { name: "Settings", exact: true })
    .click();
  const settings = page.getByRole("dialog", { name: "Settings" });
  await settings.getByRole("searchbox").fill("dark colour");
  await settings.getByRole("button", { name: /^Appearance/ }).click();
  for (const name of ["Light", "Midnight", "Large"]) await settings.getByRole("radio", { name }).check();
  const chosen = { lang: "en", dir: "ltr", theme: "light", palette: "midnight", textSize: "large" };
  await expect.poll(() => looks(page)).toEqual(chosen);

  await app.restart();
  await expect.poll(() => looks(app.page)).toEqual(chosen);
  const state = await app.page.evaluate(() => window.vantroDesktop?.state());
  expect(state?.preferences.cacheMB).toBe(512);
});
