// @ts-check
import { setTimeout } from "node:timers/promises";
import { busyTimeOf, goTo, withAccounts } from "../long-past.mjs";
import { median } from "../measuring.mjs";

const PAST = { conversations: 10, messages: 100, communities: 1 };
const ROUNDS = 7;
/** Whatever is loaded a little later, such as how the members of the open channel are called. */
const SETTLED = 3000;
const DRAWN = 500;

/** @type {import("../bench.mjs").Row[]} */
export const rows = [
  {
    name: "opening the people page with 10,000 members / with 100",
    limit: 2,
    measure: () =>
      withAccounts(
        [
          { ...PAST, members: 10_000 },
          { ...PAST, members: 100 },
        ],
        async (many, few) => median(await openingsOf(many)) / median(await openingsOf(few)),
      ),
  },
];

/**
 * The work of each, out of a channel of the community, as somebody would come there who has read a name.
 *
 * @param {import("../long-past.mjs").Account} account
 */
async function openingsOf({ page }) {
  await page.getByRole("button", { name: "Community 0" }).first().click();
  await page.locator(".channel-panel").getByText("room-0", { exact: true }).click();
  await page.locator('[role="log"][aria-busy="false"]').waitFor();
  await setTimeout(SETTLED);
  const channel = new URL(page.url()).pathname;
  const busyTime = await busyTimeOf(page);
  /** @type {number[]} */
  const times = [];
  for (let round = 0; round < ROUNDS; round++) {
    const before = await busyTime();
    await goTo(page, "/workspace/people");
    await page.locator(".people-row").first().waitFor();
    await setTimeout(DRAWN);
    times.push((await busyTime()) - before);
    await goTo(page, channel);
    await setTimeout(DRAWN);
  }
  return times;
}
