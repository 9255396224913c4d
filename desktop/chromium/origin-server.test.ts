/*
 * Calls the origin server directly, without Chromium: with raw HTTP/2 paths, and from programs of
 * two users. The handler echoes its URL, so an answer shows what address it was given. The tests
 * share one server.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { connect } from "node:http2";
import { text } from "node:stream/consumers";
import { beforeAll, expect, onTestFinished, test } from "vitest";
import { ORIGIN } from "../../contract/deployment";
import { startOriginServer } from "./origin-server";

let port: string;

beforeAll(async () => {
  const [rules = ""] = await startOriginServer(ORIGIN, ({ url }) => new Response(url));
  port = /127\.0\.0\.1:(\d+)/.exec(rules)?.[1] ?? "";
});

/** What the handler was asked for, or none when the request never came to it. */
async function askFor(path: string): Promise<string> {
  // The certificate is for the origin's host name, not for 127.0.0.1.
  const connection = connect(`https://127.0.0.1:${port}`, { rejectUnauthorized: false });
  onTestFinished(() => connection.close());
  return text(connection.request({ ":path": path })).catch(() => "");
}

// Joined to the origin, the last two would change its host: the dot lengthens the name, and the
// `@` turns it into a user name. Both are refused before the handler runs.
test.each([
  ["/home?from=here", `${ORIGIN}/home?from=here`],
  ["//elsewhere.example/script.js", `${ORIGIN}//elsewhere.example/script.js`],
  ["/\\elsewhere.example/script.js", `${ORIGIN}//elsewhere.example/script.js`],
  [".elsewhere.example/script.js", ""],
  ["@elsewhere.example/script.js", ""],
])("the path %s names nothing outside the app's origin", async (path, url) => {
  expect(await askFor(path)).toBe(url);
});

/** Ends with 0 when the server lets it in. */
const CALLER = `
  const socket = require("node:tls").connect({ port: process.argv[1], rejectUnauthorized: false });
  socket.on("secureConnect", () => process.exit(0));
  socket.on("error", () => {});
  socket.on("close", () => process.exit(1));
`;

// Only root can start a program as somebody else.
test.runIf(process.getuid?.() === 0)("lets in programs of the app's own user only", async () => {
  // The server runs in this process, as root, so user 0 is its own and 65534 is a stranger.
  const call = (uid: number) => once(spawn(process.execPath, ["-e", CALLER, port], { uid }), "exit");
  expect(await Promise.all([call(0), call(65_534)])).toEqual([
    [0, null],
    [1, null],
  ]);
});
