// @ts-check
import { setTimeout } from "node:timers/promises";
import { busyTimeOf, openEach, withAccounts } from "../long-past.mjs";
import { median } from "../measuring.mjs";
import { pageMemory } from "./memory.mjs";

const MANY = { conversations: 5000, messages: 100_000 };
const FEW = { conversations: 10, messages: 200 };
/** In a round of about six seconds: the service lets nobody send more than 120 in a minute. */
const ARRIVALS = 10;
const ROUNDS = 8;
/** Each is drawn by itself: how many would be drawn together changes with the machine. */
const APART = 100;

/** @type {import("../bench.mjs").Row[]} */
export const rows = [
  {
    name: "a message coming in, among 5,000 conversations / among 10",
    // Each message copies the map of all conversations: sound versions stand around 1.5.
    limit: 2,
    measure: () =>
      withAccounts([MANY, FEW], async (...accounts) => {
        const [many = 0, few = 0] = await Promise.all(accounts.map(arrivalWork));
        return many / few;
      }),
  },
  {
    name: "memory of the page after 500 conversations / after the start",
    limit: 1.5,
    measure: () =>
      withAccounts([{ conversations: 500, messages: 10_000 }], async ({ page, past }) => {
        const before = await pageMemory(page);
        await openEach(page, past.conversations);
        return (await pageMemory(page)) / before;
      }),
  },
];

/** @param {import("../long-past.mjs").Account} account */
async function arrivalWork({ page, past }) {
  const busyTime = await busyTimeOf(page);
  /** @type {number[]} */
  const times = [];
  for (let round = 0; round <= ROUNDS; round++) {
    const before = await busyTime();
    for (let number = 0; number < ARRIVALS; number++) {
      await past.receive(1);
      await setTimeout(APART);
    }
    // Until the snapshot is kept, too.
    await setTimeout(4500);
    times.push((await busyTime()) - before);
  }
  return median(times.slice(1));
}
