// @ts-check
import { setTimeout } from "node:timers/promises";
import { busyTimeOf, goTo, withAccounts } from "../long-past.mjs";
import { median } from "../measuring.mjs";

const MANY = { conversations: 5000, messages: 100_000 };
const FEW = { conversations: 10, messages: 200 };
const STARTS = 5;
const CROWD = 500;
/** The drawing of the last messages, and the snapshot that follows. */
const SETTLED = 5000;

/** @type {import("../bench.mjs").Row[]} */
export const rows = [
  {
    name: "start to the open conversation, among 5,000 / among 10",
    limit: 1.2,
    measure: () =>
      withAccounts([MANY, FEW], async (many, few) => {
        /** @type {number[]} */
        const long = [];
        /** @type {number[]} */
        const short = [];
        // Whoever comes back has used the app for more than a moment.
        await setTimeout(SETTLED);
        for (let round = 0; round < STARTS; round++) {
          long.push(await many.restart());
          short.push(await few.restart());
        }
        return median(long) / median(short);
      }),
  },
  {
    name: "500 messages coming in beside the list / without it",
    limit: 1.5,
    measure: () =>
      withAccounts([{ conversations: 500, messages: 10_000, arriving: CROWD }], async ({ page, past }) => {
        const busyTime = await busyTimeOf(page);
        /** @param {string} address */
        const workAt = async (address) => {
          await goTo(page, address);
          await past.receive(20);
          await setTimeout(SETTLED);
          const before = await busyTime();
          await past.receive(CROWD);
          await setTimeout(SETTLED);
          return (await busyTime()) - before;
        };
        const without = await workAt("/home");
        return (await workAt("/dms")) / without;
      }),
  },
];
