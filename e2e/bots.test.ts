/** A community's bots at work, for two people who look at the same channels. */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { turnOnBot } from "../service/testing/bots";
import { newPerson } from "../service/testing/people";
import { serviceForFile } from "../service/testing/running";
import { newCommunity } from "../service/testing/talk";
import { press, signUpIn } from "./sign-up";
import { appForFile } from "./start-app";

const service = await serviceForFile();
const community = await newCommunity(service, await newPerson(service, "Host"));
// Before anybody has it open: pages ask rarely where the game is.
await turnOnBot(service, community, "wordy", { channelId: community.channels.general });
/**
 * Each has an app of their own, so what one does reaches the other only through the service.
 */
const [{ page: ada }, { page: ben }] = await Promise.all([appForFile({ service }), appForFile({ service })]);
await signUpIn(ada, service, community, "Ada", "ADMIN");
await signUpIn(ben, service, community, "Ben");

async function openChannel(page: Page, name: string): Promise<void> {
  await page.getByRole("link", { name: `Channel ${name}` }).click();
  // The placeholder names the channel, so once it is there `write` can't reach the previous
  // channel's field.
  await page.getByPlaceholder(`Message #${name}`).waitFor();
}

async function write(page: Page, text: string): Promise<void> {
  // Matches the field of whichever channel is open, so `openChannel` has to come first.
  await page.getByPlaceholder(/^Message #/).fill(text);
  await page.keyboard.press("Enter");
}

test("a ticket is opened from a panel, answered and closed, and both play the word of the day", async () => {
  // `expanded: false` picks the button whose menu is still closed, apart from others of the same
  // name.
  await ada.getByRole("button", { name: "Makers", expanded: false }).click();
  await ada.getByRole("menuitem", { name: "Bots" }).click();
  await ada.getByRole("switch", { name: "Tickets on" }).click();
  await press(ada, "Tickets: details");
  await press(ada, "Add a panel");
  await ada.getByLabel("Panel 1 name").fill("Support");
  await press(ada, "Post the panel in: Pick a channel");
  await ada.getByRole("option", { name: "general" }).click();
  await press(ada, "Save");
  await press(ada, "Post the panel");

  await openChannel(ben, "general");
  await press(ben, "Open a ticket");
  await ben.getByLabel("What is it about?").fill("My role is gone");
  await ben.getByRole("checkbox").check();
  await press(ben, "Open ticket");
  // The channel's name is made of the ticket's number and its subject: this is the first ticket,
  // and "My role is gone" becomes `my-role-is-gone`.
  const ticket = "ticket-1-my-role-is-gone";
  // Ben is brought to the new channel without opening it himself.
  await ben.getByPlaceholder(`Message #${ticket}`).waitFor();
  // The dialog and then the settings behind it have to close before Ada can reach the channel
  // links.
  await ada.getByRole("dialog", { name: "Tickets" }).getByRole("button", { name: "Close" }).click();
  await ada.keyboard.press("Escape");
  await openChannel(ada, ticket);
  await write(ada, "Here it is again.");
  await ben.getByText("Here it is again.").waitFor();
  await ada.getByTitle("Close this ticket").click();
  await ada.getByRole("dialog").getByRole("button", { name: "Close ticket" }).click();
  await ben.getByText("This channel is archived.").waitFor();

  await openChannel(ben, "general");
  await press(ben, "Play Wordy");
  await ben.getByText(/^Wordy #/).waitFor();
  // Ben guesses with the keys and Ada with a command, so both ways have to lead to the same board.
  await ben.keyboard.type("crane");
  await ben.keyboard.press("Enter");
  await openChannel(ada, "general");
  await write(ada, "/wordy crane");
  // The first five tiles are the first guess. Their labels hold the letter and its mark, so
  // comparing labels compares the marks too.
  const marks = (page: Page) =>
    page
      .getByRole("group", { name: "Your board" })
      .getByRole("img")
      .evaluateAll((tiles) => tiles.slice(0, 5).map((tile) => tile.getAttribute("aria-label")));
  // `evaluateAll` reads at once, so both boards must show the marked C of "crane" first.
  for (const page of [ada, ben]) await page.getByRole("img", { name: /^C, / }).waitFor();
  // The word changes daily, so the test compares the two boards instead of expecting particular
  // marks.
  expect(await marks(ada)).toEqual(await marks(ben));
});
