// @ts-check
import { setTimeout } from "node:timers/promises";
import { goTo, withAccounts } from "../long-past.mjs";
import { median } from "../measuring.mjs";

const PAST = { conversations: 10, messages: 100, communities: 1 };
const ROUNDS = 7;
/** Whatever is loaded a little later, such as how the members of the open channel are called. */
const SETTLED = 3000;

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
        async (many, few) => {
          const [large, small] = [await openingsOf(many), await openingsOf(few)];
          return median(large) / median(small);
        },
      ),
  },
];

/**
 * Out of a channel of the community, as somebody would who has seen a name there.
 *
 * @param {import("../long-past.mjs").Account} account
 */
async function openingsOf({ page }) {
  await page.getByRole("button", { name: "Community 0" }).first().click();
  await page.locator(".channel-panel").getByText("room-0", { exact: true }).click();
  await page.locator('[role="log"][aria-busy="false"]').waitFor();
  await setTimeout(SETTLED);
  const channel = new URL(page.url()).pathname;
  /** @type {number[]} */
  const times = [];
  for (let round = 0; round < ROUNDS; round++) {
    times.push(await openPeople(page));
    await goTo(page, channel);
    await setTimeout(SETTLED / ROUNDS);
  }
  return times;
}

/**
 * Until the first members are on the screen, in the page's own time.
 *
 * @param {import("playwright-core").Page} page
 */
function openPeople(page) {
  return page.evaluate(async () => {
    const start = performance.now();
    history.pushState({}, "", "/workspace/people");
    dispatchEvent(new PopStateEvent("popstate"));
    while (!document.querySelector(".people-row")) await new Promise(requestAnimationFrame);
    return performance.now() - start;
  });
}
