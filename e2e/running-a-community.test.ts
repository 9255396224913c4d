/** Running a community: what its owner sets up, and what a member sees of it without loading anything anew. */
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { newPerson } from "../service/testing/people";
import { serviceForFile } from "../service/testing/running";
import { newCommunity } from "../service/testing/talk";
import { press, signUpIn } from "./sign-up";
import { appForFile } from "./start-app";

const service = await serviceForFile();
const community = await newCommunity(service, await newPerson(service, "Host"));
const [{ page: ada }, { page: ben }] = await Promise.all([appForFile({ service }), appForFile({ service })]);
await Promise.all([
  signUpIn(ada, service, community, "Ada", "OWNER"),
  signUpIn(ben, service, community, "Ben"),
]);

async function openEvents(page: Page): Promise<void> {
  await page.getByRole("button", { name: "Makers", expanded: false }).click();
  await page.getByRole("menuitem", { name: "Community settings" }).click();
  await openSettings(page, "Events");
}

async function openSettings(page: Page, name: string): Promise<void> {
  await page.getByRole("navigation", { name: "Community settings" }).getByText(name, { exact: true }).click();
}

async function planWeekly(page: Page, title: string, guest: string): Promise<void> {
  await press(page, "Schedule");
  await press(page, "Next");
  await page.getByLabel("Title").fill(title);
  await page.getByLabel("Repeats").selectOption("weekly");
  const search = page.getByRole("combobox", { name: "Find someone to invite" });
  await search.fill(guest);
  await page.getByRole("listbox", { name: "Members" }).getByRole("option", { name: guest }).click();
  await press(page, "Next");
  await press(page, "Create event");
}

const linesOf = (row: Locator) => row.locator("p").allInnerTexts();

test("a weekly event is planned, answered, moved and called off, and the community gets another name", async () => {
  for (const page of [ada, ben]) await openEvents(page);

  await planWeekly(ada, "Repotting hour", "Ben");
  await ben.getByRole("radio", { name: "Going", exact: true }).click();
  await ada.getByText("Ben (going)").waitFor();
  await press(ada, "Edit Repotting hour");
  const dialog = ada.getByRole("dialog", { name: "Edit event" });
  await dialog.getByLabel("Date").fill("2099-01-01");
  await press(ada, "Save");
  // Far beyond what the list shows.
  await ben.getByText("No events in the next 30 days.").waitFor();

  await planWeekly(ada, "Seed swap", "Ben");
  const row = ben.getByRole("listitem").filter({ hasText: "Seed swap" });
  await row.waitFor();
  expect(await linesOf(row)).toEqual([
    expect.stringMatching(/ · Weekly on \w+day · #Lounge · organized by Ada$/),
    "Ben (no answer yet)",
  ]);
  const saved = ben.waitForEvent("download");
  await press(ben, "Add to my calendar");
  expect((await saved).suggestedFilename()).toBe("Seed swap.ics");
  await press(ada, "Cancel Seed swap");
  await press(ada, "Call off");
  await ben.getByText("1 cancelled meeting not shown.").waitFor();

  await openSettings(ada, "Profile");
  await ada.getByRole("textbox", { name: "Name", exact: true }).first().fill("Windowsill Club");
  await ada.getByRole("region", { name: "Community details" }).getByRole("button", { name: "Save" }).click();
  await ben.getByRole("region", { name: "Windowsill Club settings" }).waitFor();
});
