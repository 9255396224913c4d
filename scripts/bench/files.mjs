// @ts-check
/** Sealing runs beside the hash, which is the limit. */
import { importBuilt } from "../measuring.mjs";

export const rows = [{ name: "sealing 256 MB in chunks / its hash alone", limit: 1.2, measure: sealing }];

async function sealing() {
  return (await importBuilt("src/media/testing/sealing-bench.ts")).sealingRatio();
}
