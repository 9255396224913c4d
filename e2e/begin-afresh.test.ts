/** Somebody has lost the password and the recovery key, and goes on under the same account. */
import { expect, it } from "vitest";
import { mailedCode, newPerson } from "../service/testing/people";
import { serviceForFile } from "../service/testing/running";
import { ask, newCommunity, openDirect, say } from "../service/testing/talk";
import { follow, press, signUpIn } from "./sign-up";
import { appForFile } from "./start-app";

/**
 * Ben and his community come first, because Ada's sign-up is given the community to join.
 */
const service = await serviceForFile();
const ben = await newPerson(service, "Ben");
const community = await newCommunity(service, ben);
const { page } = await appForFile({ service });

it("the account and its communities are there again, and an old direct message isn't", async () => {
  const email = "ada@example.test";
  await signUpIn(page, service, community, "Ada");
  const { users } = await ask(service, ben, "GET /v1/users/search?q=ada");
  // The first hit is Ada, as nobody else on this service is called that.
  const direct = await openDirect(service, ben, { userId: users[0].id });
  // Both messages are sent before the password is reset. At the end the direct one must be gone
  // and the one in the channel still readable.
  await say(service, ben, direct, "The old quince");
  await say(service, ben, community.channels.welcome ?? "", "Welcome, all of you");
  await page.getByText("Welcome, all of you").first().waitFor();

  await press(page, "Account options");
  await page.getByRole("menuitem", { name: "Log out" }).click();
  await press(page, "Log out");
  await press(page, "Continue with email");
  await press(page, "Having trouble signing in?");
  await page.getByRole("button", { name: "I forgot my password" }).click();
  // Without `exact`, the label would also match longer ones that contain the word.
  await page.getByLabel("Email", { exact: true }).fill(email);
  await page.getByText(/older private messages stay closed/).waitFor();
  await page.keyboard.press("Enter");
  // `mailedCode` is evaluated before `fill` does any waiting of its own, so the field has to be
  // there first: it shows that the code was asked for.
  await page.getByLabel("Reset code").waitFor();
  await page.getByLabel("Reset code").fill(mailedCode(service, email));
  await page.getByLabel("New password").fill("a walk in the morning");
  await press(page, "Set password");

  await page.getByRole("heading", { name: "Sign in with email" }).waitFor();
  // Signing in with the new password shows that the reset took effect, though it doesn't open the
  // old messages.
  await page.getByLabel("Password").fill("a walk in the morning");
  await press(page, "Sign in");
  await press(page, "I have neither");
  await press(page, "Email me a code");
  // Waits for the same reason as with the reset code; otherwise the earlier mail could be read
  // instead of the new one.
  await page.getByLabel("Verification code").waitFor();
  await page.getByLabel("Verification code").fill(mailedCode(service, email));
  await press(page, "Begin afresh");
  await press(page, "Set up encryption");
  await page.getByRole("checkbox").check();
  await press(page, "Open Vantro");

  await page.locator(".rail").getByRole("button", { name: "Makers" }).click();
  await page.getByText("Welcome, all of you").first().waitFor();
  // Goes to the same direct conversation as the old message, so both would stand in one log.
  await say(service, ben, direct, "Are you back?");
  await follow(page, `/dms/c/${direct}`);
  await page.getByRole("log").getByText("Are you back?").waitFor();
  // `count` doesn't wait. It means something only because the newer message is already on the
  // screen.
  expect(await page.getByText("The old quince").count()).toBe(0);
});
