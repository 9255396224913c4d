// @ts-check
/** What a change costs the service, in requests of one page: for who makes it, and for who only has the app open. */
import { setTimeout } from "node:timers/promises";
import { withAccounts } from "../long-past.mjs";

const AMONG = { conversations: 300, messages: 3000, communities: 30 };
/** Long enough for whatever is loaded a little later. */
const SETTLED = 8000;

/** @type {import("../bench.mjs").Row[]} */
export const rows = [
  {
    name: "requests after a new status text, among 30 communities",
    limit: 2,
    measure: () =>
      withOpenCommunity(async ({ page }) => {
        const panel = page.getByRole("region", { name: "You", exact: true });
        await panel.getByRole("button", { name: /Your profile and settings$/ }).click();
        await page.getByRole("menuitem", { name: /status/i }).click();
        await page.getByLabel("What's your status?").fill("Repotting");
        return requestsAfter(page, () => page.getByRole("button", { name: "Save status" }).click());
      }),
  },
  {
    name: "requests after somebody joined the open community",
    limit: 7,
    measure: () =>
      withOpenCommunity(({ page, past }) =>
        requestsAfter(page, () => past.welcome(past.communities[0] ?? "", "Newcomer")),
      ),
  },
];

/**
 * @param {(account: import("../long-past.mjs").Account) => Promise<number>} look
 * @returns {Promise<number>}
 */
function withOpenCommunity(look) {
  return withAccounts([AMONG], async (account) => {
    const { page } = account;
    await page.getByRole("button", { name: "Community 0" }).first().click();
    await page.locator(".channel-panel").getByText("room-0", { exact: true }).click();
    await page.locator('[role="log"][aria-busy="false"]').waitFor();
    await setTimeout(SETTLED);
    return look(account);
  });
}

/**
 * @param {import("playwright-core").Page} page
 * @param {() => Promise<unknown>} happen
 */
async function requestsAfter(page, happen) {
  let count = 0;
  page.on("request", (request) => {
    if (/^\/v\d\//.test(new URL(request.url()).pathname)) count += 1;
  });
  await happen();
  await setTimeout(SETTLED);
  return count;
}
