/**
 * One running app for each user-data folder: the first start holds a socket there, and a later one hands it its
 * arguments. A socket that nobody answers is left over from a crash and is taken over.
 */
import { spawnSync } from "node:child_process";
import { existsSync, mkdirSync, openSync, rmSync, statSync } from "node:fs";
import { createServer, type Socket } from "node:net";
import { join } from "node:path";

type SecondStart = (startArguments: string[], workingDirectory: string) => void;

const SOCKET = "instance.sock";
const ANSWER_LIMIT = 5_000;
const NOBODY = 1;

/** The lock is had or not when the call returns, so a program of its own waits for the first instance's answer. */
const MESSENGER = `
  const socket = require("node:net").connect(process.argv[1]);
  socket.on("error", () => process.exit(${NOBODY}));
  socket.on("data", () => process.exit(0));
  process.stdin.pipe(socket);
`;

export function requestSingleInstanceLock(
  folder: string,
  startArguments: readonly string[],
  onSecondStart: SecondStart,
): boolean {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  if (listen(folder, onSecondStart)) return true;

  const path = join(folder, SOCKET);
  const found = statSync(path, { throwIfNoEntry: false })?.ino;
  const message = JSON.stringify([startArguments, process.cwd()]);
  // Run in the folder, for the address of a socket may have no more than 107 bytes.
  const { status } = spawnSync(process.execPath, ["-e", MESSENGER, SOCKET], {
    cwd: folder,
    input: message,
    timeout: ANSWER_LIMIT,
  });
  if (status !== NOBODY) return false;

  // A third start may have taken the place meanwhile.
  const isSame = found !== undefined && statSync(path, { throwIfNoEntry: false })?.ino === found;
  if (isSame) rmSync(path);
  if (listen(folder, onSecondStart)) return true;
  if (!existsSync(path)) throw new Error(`No socket can be made in ${folder}`);
  return false;
}

/** Whether the place was free. */
function listen(folder: string, onSecondStart: SecondStart): boolean {
  const server = createServer({ allowHalfOpen: true }, (socket) => receive(socket, onSecondStart));
  server.on("error", () => {}); // comes later; `listening` tells at once
  const mask = process.umask(0o177);
  // The folder by its number is short enough for an address.
  server.listen(`/proc/self/fd/${openSync(folder, "r")}/${SOCKET}`).unref();
  process.umask(mask);
  if (server.listening) process.once("exit", () => rmSync(join(folder, SOCKET), { force: true }));
  return server.listening;
}

function receive(socket: Socket, onSecondStart: SecondStart): void {
  let message = "";
  socket.setEncoding("utf8");
  socket.on("data", (text) => {
    message += text;
  });
  socket.on("error", () => {}); // the second start has gone before it was answered
  socket.on("end", () => {
    socket.end("taken");
    const second = readMessage(message);
    if (second) onSecondStart(...second);
  });
}

/** None when the second start was ended while it spoke. */
function readMessage(message: string): [string[], string] | null {
  try {
    return JSON.parse(message);
  } catch {
    return null;
  }
}
