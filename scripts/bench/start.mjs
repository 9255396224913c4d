// @ts-check
import { spawn } from "node:child_process";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { keepService } from "../keep-service.mjs";
import {
  median,
  paintOf,
  removeFolder,
  startEmptyWindow,
  temporaryFolder,
  withProfile,
} from "../measuring.mjs";
import { DIST } from "../setup.mjs";

const STARTS = 15;
/** Whoever looks into a browser that is still starting slows it down. */
const UNDISTURBED = 1000;

/** @type {import("../bench.mjs").Row[]} */
export const rows = [
  // One version gives 1.26 on one machine and up to 1.49 on another.
  { name: "start to first painted page / empty window", limit: 1.7, measure: compareStarts },
];

async function compareStarts() {
  const data = temporaryFolder();
  const service = await keepService(data);
  /** @param {string} profile */
  const startApp = (profile) =>
    spawn(process.execPath, [join(DIST, "chromium/main.js"), "--inspect"], {
      stdio: "ignore",
      env: {
        ...process.env,
        // Node reads a network's own certificates before any program begins: that is this machine, not the app.
        NODE_EXTRA_CA_CERTS: "",
        VANTRO_TEST_USER_DATA: profile,
        VANTRO_TEST_API_ORIGIN: service.origin,
      },
    });
  /** @type {number[]} */
  const app = [];
  /** @type {number[]} */
  const empty = [];
  for (let round = 0; round < STARTS; round++) {
    app.push(await millisecondsToPaint(startApp));
    empty.push(await millisecondsToPaint(startEmptyWindow));
  }
  await service.stop();
  await removeFolder(data);
  return median(app) / median(empty);
}

/** @param {import("../measuring.mjs").Start} start */
function millisecondsToPaint(start) {
  const started = Date.now();
  return withProfile(start, async (_program, profile) => {
    await setTimeout(UNDISTURBED);
    return (await paintOf(profile)) - started;
  });
}
