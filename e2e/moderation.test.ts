/** Keeping the peace in a community: what its owner does, and what the member sees of it while they write. */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { newPerson, type Person } from "../service/testing/people";
import { serviceForFile } from "../service/testing/running";
import { newCommunity, say } from "../service/testing/talk";
import { press, signUpIn } from "./sign-up";
import { appForFile } from "./start-app";

const service = await serviceForFile();
const community = await newCommunity(service, await newPerson(service, "Host"), "Dilan");
const [{ page: ada }, { page: ben }] = await Promise.all([appForFile({ service }), appForFile({ service })]);
await Promise.all([
  signUpIn(ada, service, community, "Ada", "OWNER"),
  signUpIn(ben, service, community, "Ben"),
]);

async function openSettings(page: Page, name: string): Promise<void> {
  await page.getByRole("navigation", { name: "Community settings" }).getByText(name, { exact: true }).click();
}

async function manage(page: Page, name: string, entry: string): Promise<void> {
  await press(page, `Manage ${name}`);
  await page.getByRole("menuitem", { name: entry, exact: true }).click();
}

test("a member is timed out, reports somebody, and is banned, all while the app is open", async () => {
  const [dilan] = community.members as [Person];
  await say(service, dilan, community.channels.general ?? "", "Buy my lamps");

  await ben.locator(".channel-panel").getByText("general", { exact: true }).click();
  const field = ben.getByPlaceholder("Message #general");
  await field.fill("I was just writing");
  await ada.getByRole("button", { name: "Makers", expanded: false }).click();
  await ada.getByRole("menuitem", { name: "Community settings" }).click();
  await openSettings(ada, "Members");
  await manage(ada, "Ben", "Time out…");
  await press(ada, "5 minutes");
  await ben.getByText("You're timed out in this community").waitFor();
  await manage(ada, "Ben", "End timeout");
  await expect.poll(() => field.inputValue()).toBe("I was just writing");

  await openSettings(ada, "Reports");
  await ben.getByText("Buy my lamps").click({ button: "right" });
  await ben.getByRole("menuitem", { name: "Report…" }).click();
  await press(ben, "Spam");
  await press(ben, "Send report");
  await press(ben, "Done");
  await ada.getByText("Dilan (@dilan)").waitFor();
  await press(ada, "Mark as handled");
  await ada.getByText("No open reports.").waitFor();

  await openSettings(ada, "Members");
  await manage(ada, "Ben", "Ban…");
  await press(ada, "Ban");
  await field.waitFor({ state: "detached" });
  await openSettings(ada, "Bans");
  await press(ada, "Lift ban: Ben");
  await ada.getByText("Nobody is banned. Peaceful.").waitFor();
});
