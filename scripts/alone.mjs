// @ts-check
/** Keeps commands that were started at the same moment from doing the same thing twice. */
import { createHash } from "node:crypto";
import { createServer } from "node:net";
import { setTimeout } from "node:timers/promises";

const LOOK_AGAIN_AFTER = 100;

/**
 * Does the work while no other process does any under the same name. What holds the name is a socket that exists in no
 * folder, so a process that is killed leaves nothing behind.
 *
 * @template T
 * @param {string} name
 * @param {() => Promise<T>} work
 */
export async function alone(name, work) {
  // macOS has no such sockets.
  if (process.platform === "darwin") return work();
  const digest = createHash("sha256").update(name).digest("hex");
  const path = process.platform === "win32" ? `\\\\?\\pipe\\vantro-${digest}` : `\0vantro-${digest}`;
  let holder = await hold(path);
  while (!holder) {
    await setTimeout(LOOK_AGAIN_AFTER);
    holder = await hold(path);
  }
  try {
    return await work();
  } finally {
    holder.close();
  }
}

/**
 * @param {string} path
 * @returns {Promise<import("node:net").Server | null>}
 */
function hold(path) {
  return new Promise((done) => {
    const server = createServer();
    server.on("error", () => done(null));
    server.listen(path, () => done(server));
  });
}
