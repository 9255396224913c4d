// @ts-check
export { rows } from "../../src/expressions/testing/picker-bench.mjs";
