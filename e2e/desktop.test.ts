/** What a person sets on this computer: the look, the language, the desktop's own settings, and what they share. */
import { rm } from "node:fs/promises";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it, onTestFinished } from "vitest";
import { startTestService, type TestService } from "../service/testing/running";
import { type RunningApp, startApp, temporaryFolder } from "./start-app";

let service: TestService;

beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.end());

async function open(profile?: string): Promise<RunningApp> {
  const app = await startApp({ service, profile });
  onTestFinished(app.stop);
  await app.page.locator(".landing-card h2").waitFor();
  return app;
}

function looks(page: Page) {
  return page.evaluate(() => {
    const { lang, dir, dataset } = document.documentElement;
    const heading = document.querySelector(".landing-card h2")?.textContent;
    return { lang, dir, theme: dataset.theme, palette: dataset.palette, heading };
  });
}

it("theme, colours and language follow at once and survive a restart", async () => {
  const profile = await temporaryFolder("look");
  onTestFinished(() => rm(profile, { recursive: true, maxRetries: 5 }));
  const { page, stop } = await open(profile);
  const choose = async (name: string) => {
    await page.getByRole("button", { name: "Appearance" }).click();
    await page.getByRole("menuitemradio", { name }).click();
  };
  await choose("Light");
  await choose("Midnight");
  await page.getByLabel("Language", { exact: true }).selectOption("ar");
  const chosen = { lang: "ar", dir: "rtl", theme: "light", palette: "midnight" };
  await expect.poll(() => looks(page)).toMatchObject(chosen);
  const shown = await looks(page);
  expect(shown.heading).not.toBe("Sign in to Vantro");
  await stop();
  expect(await looks((await open(profile)).page)).toEqual(shown);
});

it("the desktop's settings are kept by the host, and its refusals are shown", async () => {
  const profile = await temporaryFolder("settings");
  onTestFinished(() => rm(profile, { recursive: true, maxRetries: 5 }));
  const first = await open(profile);
  await first.page.keyboard.press("Control+,");
  await first.page.getByLabel("Cache budget").selectOption("512");
  await first.page.getByText("This setting takes full effect after restarting Vantro.").waitFor();
  await first.page.getByRole("button", { name: "Clear temporary media cache" }).click();
  await first.page.getByText("Temporary media cleared. Your account data is preserved.").waitFor();
  await first.page.getByText("Development build: automatic updates are disabled.").waitFor();
  await first.stop();

  const { page } = await open(profile);
  await page.getByRole("button", { name: "Desktop settings" }).click();
  await expect.poll(() => page.getByLabel("Cache budget").inputValue()).toBe("512");
});

it("the page gets the screen that the person picks, and nothing when they cancel", async () => {
  const { page } = await open();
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
