import type { Page } from "playwright-core";
import type { RunningService } from "../service/server";
import { mailedCode } from "../service/testing/people";

export const PASSWORD = "long walks at night";

export const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();

/** From the first screen to the open app. */
export async function signUp(
  page: Page,
  service: RunningService,
  name: string,
  email: string,
): Promise<void> {
  await press(page, "Create an account");
  await page.getByLabel("Your name").fill(name);
  await page.getByLabel("Email", { exact: true }).fill(email);
  await page.getByLabel("Password").fill(PASSWORD);
  await press(page, "Create account");
  await page.getByRole("heading", { name: "Check your email" }).waitFor();
  await page.getByLabel("Code", { exact: true }).fill(mailedCode(service, email));
  await press(page, "Confirm");
  await press(page, "Set up encryption");
  await page.getByRole("checkbox").check();
  await press(page, "Open Vantro");
}
