// @ts-check
import { setTimeout } from "node:timers/promises";
import { withAccounts } from "../long-past.mjs";

const LETTERS = "calmpages";

/** @type {import("../bench.mjs").Row[]} */
export const rows = [
  {
    // One careless `:has()` in a stylesheet, and every letter styles the whole page anew.
    name: "elements styled anew for a letter / all of the page",
    limit: 0.05,
    measure: () =>
      withAccounts([{ conversations: 50, messages: 1000 }], async ({ page }) => {
        await page.locator(".composer-field").click();
        // Typed before tracing starts, so what only the first letter changes isn't counted.
        await page.keyboard.type("a");
        await setTimeout(1000);
        const browser = page.context().browser();
        // `-*` turns every other category off.
        await browser?.startTracing(page, { categories: ["-*", "devtools.timeline"] });
        await page.keyboard.type(LETTERS, { delay: 50 });
        const trace = JSON.parse(String(await browser?.stopTracing()));
        /** @type {{ name: string; args: { elementCount?: number } }[]} */
        const events = trace.traceEvents;
        // An element styled anew for several letters counts each time, hence the division by their
        // number: 450 among nine letters on a page of 1,000 elements gives 450 / 9 / 1,000 = 0.05,
        // which just passes.
        const styled = events
          .filter(({ name }) => name === "UpdateLayoutTree")
          .reduce((sum, { args }) => sum + (args.elementCount ?? 0), 0);
        const all = await page.evaluate(() => document.querySelectorAll("*").length);
        return styled / LETTERS.length / all;
      }),
  },
];
