/** What somebody leaves on a computer that they have logged out of, also when it loses its power a moment later. */
import { expect, it } from "vitest";
import { filesWith } from "../service/testing/files-with";
import { serviceForFile } from "../service/testing/running";
import { ask } from "../service/testing/talk";
import { press, signUp, tokenOf } from "./sign-up";
import { appForFile, programsUsing } from "./start-app";

const service = await serviceForFile();
const app = await appForFile({ service });

it("keeps neither the words that were searched for nor the places that were open", async () => {
  const { page, profile } = app;
  await signUp(page, service, "Ada");
  await page.getByRole("button", { name: "Create a community" }).first().click();
  await page.getByLabel("Name", { exact: true }).fill("Windowsill Club");
  await press(page, "Create community");
  await page.getByRole("link", { name: "Channel introductions" }).click();
  await page.getByPlaceholder("Message #introductions").fill("zebrafinch");
  await page.keyboard.press("Enter");
  const [, place = ""] = /\/c\/(\w+)/.exec(page.url()) ?? [];
  await page.keyboard.press("Control+k");
  await page.getByRole("dialog").getByRole("combobox").fill("zebrafinch");
  await page.getByRole("option").first().click();
  await page.keyboard.press("Control+k");
  await page.getByRole("button", { name: "zebrafinch" }).waitFor();
  await page.keyboard.press("Escape");

  await page.locator(".user-panel").getByRole("button", { name: /^Ada/ }).click();
  await page.getByRole("menuitem", { name: "Log out" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "Log out" }).click();
  await page.getByRole("button", { name: "Create an account" }).waitFor();
  for (const { id } of await programsUsing(profile)) process.kill(id, "SIGKILL");
  await app.restart();
  await app.page.getByRole("button", { name: "Create an account" }).waitFor();
  await expect.poll(() => filesWith(profile, ["ebrafinch", place, "indowsill"])).toEqual([]);
});

it("is told when it was removed from the account, and keeps nothing of that either", async () => {
  const { page, profile } = app;
  await signUp(page, service, "Quincella");
  await page.locator(".user-panel").waitFor();
  const quincella = { token: await tokenOf(page) };
  const { devices } = await ask(service, quincella, "GET /v1/devices");
  await ask(service, quincella, `DELETE /v1/devices/${devices[0].id}`);
  await page.getByText(/^This computer was removed from your account/).waitFor();
  // Chromium tidies its files in its own time.
  await expect.poll(() => filesWith(profile, ["uincella"])).toEqual([]);
  await press(page, "Link this computer again");
  await page.getByRole("button", { name: "Create an account" }).waitFor();
});
