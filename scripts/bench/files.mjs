// @ts-check
/** Sealing runs beside the hash, which is the limit. */
import { importBuilt } from "../measuring.mjs";

export const rows = [
  // How far the cipher runs beside the hash depends on the processor: 1.18 to 1.27. Reading or hashing twice is far more.
  { name: "sealing 256 MB in chunks / its hash alone", limit: 1.4, measure: sealing },
];

async function sealing() {
  return (await importBuilt("src/media/testing/sealing-bench.ts")).sealingRatio();
}
