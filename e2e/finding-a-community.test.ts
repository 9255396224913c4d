/** Finding company: looking for a community and coming in, and bringing one along from elsewhere. */
import { randomUUID } from "node:crypto";
import { expect, test } from "vitest";
import { visitDiscord } from "../service/testing/discord";
import { newPerson, type Person } from "../service/testing/people";
import { serviceForFile } from "../service/testing/running";
import { ask } from "../service/testing/talk";
import { press, signUp, tokenOf } from "./sign-up";
import { appForFile } from "./start-app";

const service = await serviceForFile();
const { page } = await appForFile({ service });
await signUp(page, service, "Mira");

async function listCommunities(owner: Person, tagsByName: Record<string, string[]>): Promise<void> {
  const people = await Promise.all(["Ben", "Cem", "Dora", "Emil"].map((name) => newPerson(service, name)));
  const userIds = people.map(({ userId }) => userId);
  for (const [name, tags] of Object.entries(tagsByName)) {
    const open = { kind: "community", visibility: "public", joinPolicy: "open" };
    const { org } = await ask(service, owner, "POST /v1/orgs", { ...open, name, requestId: randomUUID() });
    await ask(service, owner, `POST /v1/orgs/${org.id}/members`, { userIds });
    await ask(service, owner, `PUT /v1/orgs/${org.id}/discovery`, { tags });
  }
}

const shownNames = () => page.getByRole("main").getByRole("strong").allInnerTexts();

test("a community is found by a word and by a tag, looked into, joined and left", async () => {
  await listCommunities(await newPerson(service, "Ada"), {
    "Ring Road": ["outdoors", "cycling"],
    "Slow Trains": ["outdoors"],
    "Second Shelf": ["books"],
  });
  await page.getByRole("link", { name: "Discover communities" }).click();
  await page.getByRole("button", { name: "Show communities tagged outdoors" }).first().click();
  await expect.poll(shownNames).toEqual(["Ring Road", "Slow Trains"]);
  await page.getByRole("searchbox", { name: "Search communities" }).fill("cycling");
  await expect.poll(shownNames).toEqual(["Ring Road"]);
  await page.getByRole("button", { name: /^Ring Road/ }).click();
  await page.getByRole("dialog", { name: "Ring Road" }).getByText("introductions").waitFor();
  await press(page, "Join community");
  await page.getByRole("heading", { name: "welcome" }).first().waitFor();

  await page.getByRole("button", { name: "Ring Road", expanded: false }).click();
  await page.getByRole("menuitem", { name: "Leave community" }).click();
  await press(page, "Leave community");
  await page.getByRole("link", { name: "Discover communities" }).click();
  await page.getByRole("button", { name: "Join Ring Road", exact: true }).waitFor();
});

test("a Discord server comes over as a community with its categories, channels and roles", async () => {
  const mira = { token: await tokenOf(page) };
  const { url } = await ask(service, mira, "POST /v1/discord/connect");
  const result = await visitDiscord(service, url, "Pixel Potters");
  // As the page finds it that comes back from Discord.
  await page.evaluate((back) => {
    sessionStorage.setItem("vantro.discordReturn", JSON.stringify({ kind: "connected", ...back }));
    window.dispatchEvent(new Event("vantro:desktop-pending-link"));
  }, result || {});
  await press(page, "Import 15 items");
  await page.getByText("Import finished").waitFor();
  await press(page, "Open the community");
  for (const name of ["Studio", "glazes", "Night shift"]) {
    await page
      .getByRole("main")
      .or(page.locator(".sidebar"))
      .getByText(name, { exact: true })
      .first()
      .waitFor();
  }
  const { orgs } = await ask(service, mira, "GET /v1/orgs");
  const { roles } = await ask(service, mira, `GET /v1/orgs/${orgs[0].id}/roles`);
  expect(roles.map(({ name }: { name: string }) => name)).toEqual(["Kiln keeper", "Moderator", "Regular"]);
});
