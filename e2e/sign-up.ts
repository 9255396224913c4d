/** How people come into the app: each with a window of their own, on a service that they share. */
import type { Page } from "playwright-core";
import type { RunningService } from "../service/server";
import { mailedCode } from "../service/testing/people";
import { ask, type TestCommunity } from "../service/testing/talk";

export const PASSWORD = "long walks at night";

export const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();

/** As a link within the app does. */
export const follow = (page: Page, path: string) =>
  page.evaluate((address) => {
    const link = document.body.appendChild(document.createElement("a"));
    link.href = address;
    link.click();
    link.remove();
  }, path);

/** From the first screen to the open app. The address begins with the first name. */
export async function signUp(page: Page, service: RunningService, name: string): Promise<void> {
  const email = `${name.toLowerCase().replace(/ .*/, "")}@example.test`;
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

/** On a computer that the account doesn't know yet: with the password, and a code that is mailed. */
export async function signIn(page: Page, service: RunningService, email: string): Promise<void> {
  await press(page, "Continue with email");
  await page.getByLabel("Email", { exact: true }).fill(email);
  await page.getByLabel("Password").fill(PASSWORD);
  await press(page, "Sign in");
  await page.getByText(`Enter the 6-digit code we sent to ${email}.`).waitFor();
  await page.getByLabel("Code", { exact: false }).first().fill(mailedCode(service, email));
  await page.keyboard.press("Enter");
}

/** What the page signs its requests with. It asks for everything anew when the network is back. */
export async function tokenOf(page: Page): Promise<string> {
  const [asked] = await Promise.all([
    page.waitForRequest("**/v1/orgs"),
    page.evaluate(() => window.dispatchEvent(new Event("online"))),
  ]);
  return ((await asked.headerValue("authorization")) ?? "").replace("Bearer ", "");
}

/** Signs somebody up who belongs to the community from then on, and opens it. */
export async function signUpIn(
  page: Page,
  service: RunningService,
  { orgId, owner }: TestCommunity,
  name: string,
  role: "MEMBER" | "ADMIN" | "OWNER" = "MEMBER",
): Promise<void> {
  await signUp(page, service, name);
  const { users } = await ask(service, owner, `GET /v1/users/search?q=${name.toLowerCase()}`);
  const { id } = users[0];
  await ask(service, owner, `POST /v1/orgs/${orgId}/members`, { userIds: [id] });
  if (role !== "MEMBER") await ask(service, owner, `PATCH /v1/orgs/${orgId}/members/${id}`, { role });
  await page.locator(".rail").getByRole("button", { name: "Makers" }).click();
}
