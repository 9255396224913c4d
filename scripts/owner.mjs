// @ts-check
/** Whose folder this is. Root leaves the files in it to its owner, and nobody works on where they can't write. */
import { spawnSync } from "node:child_process";
import {
  accessSync,
  constants,
  existsSync,
  lchownSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { userInfo } from "node:os";
import { dirname, join, relative } from "node:path";
import { DIST, ROOT, SetupError } from "./setup.mjs";

/** @typedef {NodeJS.Process & { initgroups: (user: string, group: number) => void }} WithGroups not in the types */

export const PACKAGES = join(ROOT, "node_modules");
export const PROFILES = join(ROOT, ".profiles");
/** The icons that a build draws. */
export const RESOURCES = join(ROOT, "desktop/resources");

/** Whether this is root in somebody else's folder. */
export function isGuest() {
  return process.getuid?.() === 0 && statSync(ROOT).uid !== 0;
}

/**
 * Root does what only root can do, and then goes on as the folder's owner. An owner who can't come here, as after
 * unpacking somebody's archive, is nobody on this computer: then the folder is root's.
 */
export function workAsOwner() {
  if (!isGuest()) return;
  const owner = describeOwner();
  const { uid, gid } = owner;
  const script = join(ROOT, "scripts/check-node.cjs");
  if (spawnSync(process.execPath, [script], { uid, gid, stdio: "ignore" }).status !== 0) return;

  for (const folder of [PACKAGES, DIST, PROFILES, RESOURCES]) {
    for (const path of filesOfOthers(folder, uid)) lchownSync(path, uid, gid);
  }
  const display = readDisplayKey();
  if (owner.name) /** @type {WithGroups} */ (process).initgroups(owner.name, gid);
  else process.setgroups?.([gid]);
  process.setgid?.(gid);
  process.setuid?.(uid);
  checkWritable(PROFILES, 0o700);

  const { env } = process;
  env.HOME = owner.home;
  if (owner.name) env.USER = env.LOGNAME = owner.name;
  // They lead to what is root's.
  for (const name of ["npm_config_cache", "npm_config_userconfig", "DBUS_SESSION_BUS_ADDRESS"])
    delete env[name];
  if (existsSync(ownersRuntime())) env.XDG_RUNTIME_DIR = ownersRuntime();
  if (display && !readDisplayKey()) {
    env.XAUTHORITY = join(PROFILES, ".Xauthority");
    writeFileSync(env.XAUTHORITY, display, { mode: 0o600 });
  }
}

/** Where the owner's desktop listens, if there is one. `sudo` doesn't say it. */
export function ownersRuntime() {
  return `/run/user/${statSync(ROOT).uid}`;
}

function describeOwner() {
  const { uid, gid } = statSync(ROOT);
  // The system tells only who works at the moment.
  process.seteuid?.(uid);
  try {
    const user = userInfo();
    return {
      uid,
      gid: user.gid,
      name: user.username,
      home: existsSync(user.homedir) ? user.homedir : PROFILES,
    };
  } catch {
    return { uid, gid, name: "", home: PROFILES }; // a container may hold files of a user that it doesn't know
  } finally {
    process.seteuid?.(0);
  }
}

/** What opens the display that this was started on, if a file holds it that can be read. */
function readDisplayKey() {
  try {
    return readFileSync(process.env.XAUTHORITY ?? "");
  } catch {
    return null;
  }
}

/**
 * Makes the folder where it's missing, and says what to do where it, or something in it, can't be written.
 *
 * @param {string} folder
 * @param {number} [mode]
 */
export function checkWritable(folder, mode) {
  const locked = findLocked(folder, mode);
  if (!locked) return;
  throw new SetupError(`Vantro can't write to ${locked}. ${adviceFor(folder, locked)}`);
}

/**
 * @param {string} folder
 * @param {string} locked
 */
function adviceFor(folder, locked) {
  if (relative(ROOT, folder).startsWith("..")) return "Make that folder yours, or name another one.";
  if (!isOwn(ROOT) || isOwn(locked)) return "Copy Vantro to a folder of yours and start it there.";
  return `It belongs to somebody else. Take it back with: sudo chown -R "$(id -un)" "${ROOT}"`;
}

/**
 * @param {string} folder
 * @param {number} [mode]
 */
function findLocked(folder, mode) {
  try {
    mkdirSync(folder, { recursive: true, mode });
    accessSync(folder, constants.W_OK);
  } catch {
    while (!existsSync(folder)) folder = dirname(folder);
    return folder;
  }
  for (const path of filesOfOthers(folder, ownId())) {
    try {
      accessSync(path, constants.W_OK);
    } catch (error) {
      // Others may be at work here, and take files away.
      if (/** @type {NodeJS.ErrnoException} */ (error).code !== "ENOENT") return path;
    }
  }
  return null;
}

/**
 * @param {string} path
 * @param {number} uid
 * @returns {Generator<string>}
 */
function* filesOfOthers(path, uid) {
  const file = lstatSync(path, { throwIfNoEntry: false });
  if (!file) return;
  if (file.uid !== uid) yield path;
  if (!file.isDirectory()) return;
  for (const name of namesIn(path)) yield* filesOfOthers(join(path, name), uid);
}

/** @param {string} folder */
function namesIn(folder) {
  try {
    return readdirSync(folder);
  } catch {
    return []; // gone, or closed to this user
  }
}

/** @param {string} path */
function isOwn(path) {
  return statSync(path).uid === ownId();
}

/** Windows knows no such numbers, and names 0 as the owner of each file. */
function ownId() {
  return process.getuid?.() ?? 0;
}
