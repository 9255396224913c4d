/*
 * Tests `fetchFromHost` against real HTTP servers on this machine, which `serve` starts for a test
 * and takes down when it finishes. Servers report what they received through their answers or
 * through promises, so both ends of an exchange can be compared. The cases cover unaltered
 * content, early answers, answers without a body, failures and requests given up halfway.
 */
import { once } from "node:events";
import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { gzipSync } from "node:zlib";
import { expect, onTestFinished, test } from "vitest";
import { fetchFromHost } from "./net";

async function serve(answer: RequestListener): Promise<string> {
  const server = createServer(answer).listen(0, "127.0.0.1");
  onTestFinished(() => {
    // `close` merely stops new connections; one with an unfinished answer would keep the server
    // open.
    server.closeAllConnections();
    server.close();
  });
  await once(server, "listening");
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}/path?query`;
}

test("a request arrives as it is, and so does its answer", async () => {
  const packed = gzipSync("answer");
  const url = await serve(async (request, response) => {
    const body = await text(request);
    const headers = { "content-encoding": "gzip", "set-cookie": ["a=1", "b=2"] };
    // Method, path, authorization and body go back in the status text, so one comparison covers
    // the request.
    response.writeHead(
      201,
      `${request.method} ${request.url} ${request.headers.authorization} ${body}`,
      headers,
    );
    response.end(packed);
  });
  const body = new Blob(["one, ", "two"]).stream();
  const headers = { authorization: "Bearer abc" };
  const response = await fetchFromHost(url, { method: "PUT", body, headers, duplex: "half" } as RequestInit);
  expect([response.status, response.statusText]).toEqual([201, "PUT /path?query Bearer abc one, two"]);
  expect([response.headers.get("content-encoding"), response.headers.getSetCookie()]).toEqual([
    "gzip",
    ["a=1", "b=2"],
  ]);
  // The bytes are still packed, in keeping with the `content-encoding` that was passed on. An
  // ordinary fetch would have unpacked them.
  expect(Buffer.from(await response.arrayBuffer())).toEqual(packed);
});

test("an answer comes before the whole request was read", async () => {
  const url = await serve((_request, response) => response.writeHead(413, { connection: "close" }).end("No"));
  const response = await fetchFromHost(url, { method: "POST", body: Buffer.alloc(5_000_000) });
  expect([response.status, await response.text()]).toEqual([413, "No"]);
});

test.each([204, 304])("an answer with status %i has no body", async (status) => {
  const url = await serve((_request, response) => response.writeHead(status).end());
  expect((await fetchFromHost(url)).body).toBeNull();
});

test("redirects and servers that are gone are failures", async () => {
  const url = await serve((request, response) => {
    // GET meets the redirect; DELETE meets a connection that breaks before any answer.
    if (request.method === "GET") response.writeHead(302, { location: "/elsewhere" }).end();
    else request.socket.destroy();
  });
  await expect(fetchFromHost(url)).rejects.toThrow("no redirect");
  await expect(fetchFromHost(url, { method: "DELETE" })).rejects.toThrow();
});

test("whoever stops waiting ends the request, also in the middle of its answer", async () => {
  const left = new AbortController();
  let ended: Promise<unknown> = Promise.resolve();
  const url = await serve((_request, response) => {
    ended = once(response, "close");
    response.write("one");
  });
  const response = await fetchFromHost(url, { signal: left.signal });
  const reader = response.body?.getReader();
  await reader?.read();
  left.abort();
  // This would wait until the test times out if the abort didn't reach the server's side of the
  // connection.
  await ended;
  await expect(reader?.read()).rejects.toThrow();
});
