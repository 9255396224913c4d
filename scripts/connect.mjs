// @ts-check
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { chromium } from "playwright-core";

/**
 * Playwright's hold on the windows of a profile that was started with `--inspect`.
 *
 * @param {string} profile
 * @param {() => void} check called while no window is open yet; throws when none will come
 */
export async function connectTo(profile, check = () => {}) {
  for (let port = portOf(profile); ; port = portOf(profile)) {
    if (port) return chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    check();
    await setTimeout(20);
  }
}

/**
 * Chromium makes the file a moment before it writes into it.
 *
 * @param {string} profile
 */
function portOf(profile) {
  try {
    return /^(\d+)\n/.exec(readFileSync(join(profile, "DevToolsActivePort"), "utf8"))?.[1];
  } catch {
    return undefined;
  }
}
