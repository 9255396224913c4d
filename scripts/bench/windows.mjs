// @ts-check
import { setTimeout } from "node:timers/promises";
import { busyTimeOf, goTo, withAccounts } from "../long-past.mjs";
import { median } from "../measuring.mjs";

const PAST = { conversations: 10, messages: 600 };
const BUSY_HOUR = 1500;
const QUIET_HOUR = 20;
const PAGE = 60;
const LETTERS = 25;
const ROUNDS = 3;
/** Makes so many friends that nobody writes more than the service allows. */
const CROWD = 2250;
/** Whatever is loaded a little later. */
const SETTLED = 2000;

/** @typedef {import("../long-past.mjs").Account} Account */
/** @typedef {import("playwright-core").Page} Page */

/** @type {import("../bench.mjs").Row[]} */
export const rows = [
  {
    name: "opening a group after 1,500 new messages / after 20",
    limit: 1.3,
    measure: () =>
      withAccounts([{ ...PAST, arriving: CROWD }], async (account) => {
        const [busy = "", quiet = ""] = await gather(account, "Busy", "Quiet");
        const work = await openingWork(account, busy, BUSY_HOUR);
        return work / (await openingWork(account, quiet, QUIET_HOUR));
      }),
  },
  {
    name: "a typed letter beside 60 messages / in an empty group",
    limit: 1.5,
    measure: () =>
      withAccounts([PAST], async (account) => {
        const { page, past } = account;
        const [full = "", empty = ""] = await gather(account, "Full", "Empty");
        await past.receive(PAGE, full);
        return (await typingWork(page, full)) / (await typingWork(page, empty));
      }),
  },
];

/**
 * The ids of new groups, once they are there.
 *
 * @param {Account} account
 * @param {...string} names
 */
async function gather({ page, past }, ...names) {
  const groups = await past.gather(...names);
  for (const name of names) await page.getByRole("link", { name }).waitFor();
  return groups;
}

/**
 * Of a group that was open before, and received so many messages while another one was.
 *
 * @param {Account} account
 * @param {string} group
 * @param {number} received
 */
async function openingWork({ page, past }, group, received) {
  const other = past.conversations.at(-1) ?? "";
  await past.receive(PAGE, group);
  await open(page, group);
  const busyTime = await busyTimeOf(page);
  /** @type {number[]} */
  const times = [];
  for (let round = 0; round < ROUNDS; round++) {
    await open(page, other);
    await past.receive(received, group);
    await setTimeout(SETTLED);
    const before = await busyTime();
    await open(page, group);
    times.push((await busyTime()) - before);
  }
  return median(times);
}

/**
 * @param {Page} page
 * @param {string} id
 */
async function open(page, id) {
  await goTo(page, `/dms/c/${id}`);
  await page.locator('[role="log"][aria-busy="false"]').waitFor();
  await setTimeout(SETTLED);
}

/**
 * From the key to the frame that shows the letter.
 *
 * @param {Page} page
 * @param {string} group
 */
async function typingWork(page, group) {
  await open(page, group);
  await page.locator("textarea").first().click();
  const busyTime = await busyTimeOf(page);
  /** @type {number[]} */
  const times = [];
  for (let letter = 0; letter < LETTERS; letter++) {
    await setTimeout(120);
    const before = await busyTime();
    await page.keyboard.press("a");
    await page.evaluate(nextFrame);
    times.push((await busyTime()) - before);
  }
  return median(times);
}

/** In the page: ends when the next frame is drawn. */
function nextFrame() {
  return new Promise((drawn) => {
    requestAnimationFrame(() => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = drawn;
      port2.postMessage(0);
    });
  });
}
