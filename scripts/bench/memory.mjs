// @ts-check
import { spawn } from "node:child_process";
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { paintOf, startEmptyWindow, withProfile } from "../measuring.mjs";
import { ROOT } from "../setup.mjs";

/** @type {import("../bench.mjs").Row[]} */
export const rows = [
  {
    name: "memory of app, launcher and service / empty window",
    limit: 1.4,
    measure: async () => (await memoryAfterPaint(startAll)) / (await memoryAfterPaint(startEmptyWindow)),
  },
];

/** @param {string} profile */
function startAll(profile) {
  return spawn(process.execPath, [join(ROOT, "scripts/start.mjs"), "--inspect"], {
    stdio: "ignore",
    env: { ...process.env, NODE_EXTRA_CA_CERTS: "", VANTRO_TEST_USER_DATA: profile },
  });
}

/** @param {import("../measuring.mjs").Start} start */
function memoryAfterPaint(start) {
  return withProfile(start, async ({ pid = 0 }, profile) => {
    await paintOf(profile);
    for (let before = 0, now = memoryOf(pid); ; before = now, now = memoryOf(pid)) {
      if (Math.abs(now - before) < now / 100) return now;
      await setTimeout(2000);
    }
  });
}

/**
 * What a program and all that it started keep in memory, in kB. What several of them have mapped counts once, and
 * wholly: the share that the system names depends on who else has the same files loaded.
 *
 * @param {number} root
 */
export function memoryOf(root) {
  let own = 0;
  /** @type {Map<string, number>} */
  const files = new Map();
  for (const id of familyOf(root)) {
    own += kilobytes(readProcess(id, "smaps_rollup"), "Pss_Anon");
    for (const mapping of readProcess(id, "smaps").split(/\n(?=[0-9a-f]+-[0-9a-f]+ )/)) {
      const [, offset, , inode] = /^\S+ \S+ (\S+) (\S+) (\d+)/.exec(mapping) ?? [];
      if (!inode || inode === "0") continue;
      const loaded = kilobytes(mapping, "Rss") - kilobytes(mapping, "Anonymous");
      const place = `${inode} ${offset}`;
      files.set(place, Math.max(files.get(place) ?? 0, loaded));
    }
  }
  return [...files.values()].reduce((sum, size) => sum + size, own);
}

/** @param {number} root */
function familyOf(root) {
  const parents = new Map(
    readdirSync("/proc")
      .filter((name) => /^\d+$/.test(name))
      .map((name) => [Number(name), Number(/.*\) \S (\d+)/.exec(readProcess(Number(name), "stat"))?.[1])]),
  );
  const family = new Set([root]);
  // The set grows while it is gone through.
  for (const member of family) {
    for (const [id, parent] of parents) if (parent === member) family.add(id);
  }
  return family;
}

/**
 * @param {number} id
 * @param {string} file
 */
function readProcess(id, file) {
  try {
    return readFileSync(`/proc/${id}/${file}`, "utf8");
  } catch {
    return ""; // it has ended meanwhile
  }
}

/**
 * @param {string} text
 * @param {string} name
 */
function kilobytes(text, name) {
  return Number(new RegExp(`^${name}: +(\\d+) kB`, "m").exec(text)?.[1] ?? 0);
}

/**
 * What the process that draws the page keeps, without what is only waiting to be thrown away.
 *
 * @param {import("playwright-core").Page} page
 */
export async function pageMemory(page) {
  const session = await page.context().newCDPSession(page);
  await session.send("HeapProfiler.collectGarbage");
  await setTimeout(2000);
  const browser = await page.context().browser()?.newBrowserCDPSession();
  const { processInfo = [] } = (await browser?.send("SystemInfo.getProcessInfo")) ?? {};
  const drawing = processInfo.filter(({ type }) => type === "renderer");
  return drawing.reduce((sum, { id }) => sum + memoryOf(id), 0);
}
