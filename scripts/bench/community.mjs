// @ts-check
import { setTimeout } from "node:timers/promises";
import { busyTimeOf, goTo, withAccounts } from "../long-past.mjs";
import { median } from "../measuring.mjs";

const MANY = 200;
const FEW = 10;
const OPENINGS = 8;

/** @type {import("../bench.mjs").Row[]} */
export const rows = [
  {
    name: "opening the role editor with 200 roles / with 10",
    limit: 2,
    measure: () =>
      withAccounts([{ conversations: 10, messages: 20, communities: 2 }], async ({ page, past }) => {
        const token = await tokenOf(page);
        // The position picks the community: `communities[0]` gets 200 roles, `communities[1]` gets
        // 10.
        for (const [at, count] of [MANY, FEW].entries()) {
          for (let number = 0; number < count; number++) {
            await makeRole(`${past.origin}/v1/orgs/${past.communities[at]}/roles`, token, `Role ${number}`);
          }
        }
        return (await openingWork(page, "Community 0")) / (await openingWork(page, "Community 1"));
      }),
  },
];

/**
 * The page's own, as it stands in its next request.
 *
 * @param {import("playwright-core").Page} page
 */
async function tokenOf(page) {
  // Listening starts before the reload, or the request could go by unseen.
  const asked = page.waitForRequest((request) => request.headers().authorization !== undefined);
  await page.reload();
  return (await asked).headers().authorization ?? "";
}

/**
 * @param {string} address
 * @param {string} authorization
 * @param {string} name
 */
async function makeRole(address, authorization, name) {
  const headers = { authorization, "content-type": "application/json" };
  const answer = await fetch(address, { method: "POST", headers, body: JSON.stringify({ name }) });
  // `fetch` doesn't reject on an error status; unchecked, the ratio would come from fewer roles
  // than its name says.
  if (!answer.ok) throw new Error(`No role could be made: ${await answer.text()}`);
}

/**
 * @param {import("playwright-core").Page} page
 * @param {string} community
 */
async function openingWork(page, community) {
  await goTo(page, "/home");
  await page.getByRole("button", { name: community }).first().click();
  await goTo(page, "/workspace/roles");
  // Even the smaller community has it, with Role 0 to Role 9. Without `exact`, Role 30 to Role 39
  // would match too, and `waitFor` refuses several matches.
  const role = page.getByText("Role 3", { exact: true });
  await role.waitFor();
  const busyTime = await busyTimeOf(page);
  /** @type {number[]} */
  const times = [];
  for (let opening = 0; opening < OPENINGS; opening++) {
    // What closing the last editor still sets off falls before the first reading.
    await setTimeout(1000);
    const before = await busyTime();
    await role.click();
    await page.getByRole("textbox", { name: "Role name" }).waitFor();
    // Inside the measured span, so work that follows the field's appearance counts too.
    await setTimeout(300);
    times.push((await busyTime()) - before);
    // After the second reading, so closing isn't counted.
    await page.keyboard.press("Escape");
  }
  // The first opening is dropped as a warm-up, which leaves seven of the eight.
  return median(times.slice(1));
}
