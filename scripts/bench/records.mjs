// @ts-check
import { importBuilt } from "../measuring.mjs";

/** @type {import("../bench.mjs").Row[]} */
export const rows = [
  {
    name: "reading 2,000 message records / JSON.parse",
    limit: 2,
    // The built module times both sides itself and hands back the finished ratio.
    measure: async () => (await importBuilt("src/testing/reading-bench.ts")).readingRatio(),
  },
];
