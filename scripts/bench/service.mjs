// @ts-check
/** The service has one thread: whatever somebody asks of it, nobody else may have to wait for long. */
import { join } from "node:path";
import { importBuilt, removeFolder, temporaryFolder } from "../measuring.mjs";
import { DIST } from "../setup.mjs";

/** @type {import("../bench.mjs").Row[]} */
export const rows = [
  {
    name: "longest wait beside costly requests / without them",
    // A busy machine gives 11. On a quiet one there is next to no wait without them; one that lasts for seconds is far more.
    limit: 60,
    measure: async () => {
      const { measureWaits } = await importBuilt("e2e/costly-requests.ts");
      const data = temporaryFolder();
      try {
        /** @type {import("../../e2e/costly-requests").Waits} */
        const { beside, without } = await measureWaits(join(DIST, "service/main.js"), data);
        const [[name, longest] = ["", Number.NaN]] = [...beside].sort(([, one], [, other]) => other - one);
        console.log(
          `The longest: ${longest.toFixed(0)} ms, beside ${name}; ${without.toFixed(1)} ms without`,
        );
        return longest / without;
      } finally {
        await removeFolder(data);
      }
    },
  },
];
