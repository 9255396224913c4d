// @ts-check
export { rows } from "../../src/conversation/timeline/testing/timeline-bench.mjs";
