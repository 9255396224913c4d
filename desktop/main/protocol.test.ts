/*
 * Checks what the app's origin answers by calling the https handler that installProtocol
 * registers, with a real HTTP server on this machine playing the API. Most cases go through
 * localOrigin, which starts the server, installs the protocol over a temporary copy of PACKAGE and
 * hands back the captured handler. Requests made with ask are resolved against ORIGIN; those given
 * straight to the handler can name another origin or carry properties that ask can't set. The
 * cases that expect installation to fail, or the API to be unreachable, call installProtocol
 * themselves.
 */
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { session } from "electron";
import { expect, onTestFinished, test, vi } from "vitest";
import { ORIGIN, VIDEO_EMBED_ORIGIN } from "../../contract/deployment";
import { temporaryFolder } from "../testing/files";
import { testHost } from "../testing/host";
import { installProtocol, localAsset, webConnectionOrigins } from "./protocol";

/**
 * The file secret.json lies in the folder but not in the manifest, so a 404 for it shows that the
 * manifest decides what is served, not the disk.
 */
const PACKAGE = {
  "index.html": "<title>Vantro</title>",
  "boot.js": "boot()",
  "assets/ü 1.js": "chunk()",
  "secret.json": "{}",
  "asset-manifest.json": JSON.stringify(["index.html", "boot.js", "assets/ü 1.js"]),
};

/** The app's origin, served from a packaged page, in front of an API on this machine. */
async function localOrigin(api?: (request: IncomingMessage, response: ServerResponse) => void) {
  // HEAD is the policy probe that installProtocol sends, so it is answered here and never reaches
  // the callback. Without a callback any other request stays unanswered, so such tests must ask
  // only for paths that the package answers.
  const server = createServer((request, response) => {
    if (request.method !== "HEAD") api?.(request, response);
    else response.writeHead(200, { "content-security-policy": API_POLICY }).end();
  });
  // Port 0 lets the system pick a free one, and address() knows it only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const apiOrigin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  // Closing alone would wait for connections that are still open. One test calls this early and it
  // then runs again at the end, which is harmless because close() without a callback doesn't throw
  // on a stopped server.
  const stop = () => {
    server.closeAllConnections();
    server.close();
  };
  onTestFinished(stop);
  const partition = session.fromPartition(apiOrigin);
  await installProtocol(partition, temporaryFolder(PACKAGE), { ...testHost().network, apiOrigin });
  // The handler exists only as the argument of the mocked handle call, so it must be read after
  // installProtocol has resolved.
  const handler = vi.mocked(partition.protocol.handle).mock.lastCall?.[1];
  if (!handler) throw new Error("No handler was installed");
  const ask = async (path: string, init?: RequestInit & { duplex?: "half" }) =>
    handler(new Request(new URL(path, ORIGIN), init));
  return { ask, handler, apiOrigin, stop };
}

/**
 * Of these sources only the two plain https hosts pass HTTPS_ORIGIN: 'self', the wildcard, the
 * port 8443 and the wss address all fail it.
 */
const API_POLICY =
  "default-src 'none'; connect-src 'self' https://media.vantro.example https://eu.media.vantro.example https://*.cdn.example https://a.example:8443 wss://b.example";

test("the policy names the API's media servers, each once", async () => {
  const { ask, apiOrigin } = await localOrigin();
  const policy = (await ask("/")).headers.get("content-security-policy") ?? "";
  expect(policy.split("; ")).toContain(
    `connect-src ${ORIGIN} ${apiOrigin} wss://api.vantro.example https://media.vantro.example wss://media.vantro.example https://eu.media.vantro.example`,
  );
  expect(policy.split("; ")).toContain(`frame-src ${VIDEO_EMBED_ORIGIN}`);
  expect(policy).toMatch(/^default-src 'self'; script-src 'self'; /);
});

// The manifest still lists boot.js, so the access check in readManifest rejects and no handler is
// registered.
test("a package that has lost a file can't be served", async () => {
  const { "boot.js": _lost, ...rest } = PACKAGE;
  const installed = installProtocol(session.fromPartition("torn"), temporaryFolder(rest), testHost().network);
  await expect(installed).rejects.toThrow("ENOENT");
});

test("an API that can't be reached leaves the packaged connections", async () => {
  const partition = session.fromPartition("offline");
  // The probe is the first fetch on this partition, so it takes the one rejection;
  // learnConnectionOrigins turns that into an empty list instead of failing the installation.
  vi.mocked(partition.fetch).mockRejectedValueOnce(new TypeError("fetch failed"));
  await installProtocol(partition, temporaryFolder(PACKAGE), testHost().network);
  expect(partition.protocol.handle).toHaveBeenCalled();
});

// The empty text and "[[" fail in JSON.parse, while "{}" parses and is then refused for not being
// a list.
test.each(["", "{}", "[["])("a package whose manifest holds %j can't be served", async (manifest) => {
  const folder = temporaryFolder({ "asset-manifest.json": manifest });
  await expect(installProtocol(session.fromPartition("x"), folder, testHost().network)).rejects.toThrow();
});

// Application paths get the page document, but the picker's path must match exactly, so a trailing
// slash makes it a 404. The encoded "../" survives URL parsing because %2f doesn't end a segment;
// localAsset decodes it to "assets/../secret.json" and refuses the ".." segment. A malformed
// escape makes decodeURIComponent throw, which also ends as 404. The empty body of /sw.js shows
// that it is answered before any file lookup.
test.each([
  ["/", 200, PACKAGE["index.html"]],
  ["/home/c/abc?panel=1", 200, PACKAGE["index.html"]],
  ["/capture-picker", 200, PACKAGE["index.html"]],
  ["/boot.js", 200, "boot()"],
  ["/assets/%C3%BC%201.js", 200, "chunk()"],
  ["/capture-picker/", 404, "Not found"],
  ["/secret.json", 404, "Not found"],
  ["/assets/%2e%2e%2fsecret.json", 404, "Not found"],
  ["/assets/%E0%A4%A.js", 404, "Not found"],
  ["/sw.js", 404, ""],
])("GET %s answers %d", async (path, status, body) => {
  const { ask } = await localOrigin();
  const response = await ask(path);
  expect([response.status, await response.text()]).toEqual([status, body]);
  expect(response.headers.get("x-content-type-options")).toBe("nosniff");
  expect(response.headers.get("cache-control")).toBe("no-store");
  expect(response.headers.get("content-security-policy")).toContain("frame-ancestors 'none'");
});

test("the host writes the page's configuration", async () => {
  const { ask } = await localOrigin();
  expect(await (await ask("/config.json")).json()).toEqual({
    apiBase: "",
    wsUrl: "wss://api.vantro.example/v1/ws",
    publicUrl: ORIGIN,
    environment: "production",
    firebase: null,
  });
});

// The method is checked before the path, so even the generated /config.json answers 405 to a POST.
test("files are only read: HEAD has no body, everything else is refused", async () => {
  const { ask } = await localOrigin();
  const head = await ask("/boot.js", { method: "HEAD" });
  expect([head.status, head.headers.get("content-type"), head.body]).toEqual([200, "text/javascript", null]);
  expect((await ask("/config.json", { method: "POST" })).status).toBe(405);
  expect((await ask("/home", { method: "DELETE" })).status).toBe(405);
});

// The API's cache-control survives, while its own policy is replaced by the page's: "default-src
// *" must not loosen what the app allows. A streamed body needs duplex "half", or the Request
// constructor throws.
test("a request to the API goes on with its method, headers and streamed body", async () => {
  const seen: unknown[] = [];
  const { ask } = await localOrigin(async (request, response) => {
    let body = "";
    for await (const part of request) body += part;
    seen.push(request.method, request.url, request.headers.authorization, body);
    response.writeHead(201, { "cache-control": "max-age=5", "content-security-policy": "default-src *" });
    response.end("made");
  });
  const body = new Blob(["first,", "second"]).stream();
  const headers = { authorization: "Bearer abc" };
  const response = await ask("/v2/items?page=2", { method: "POST", headers, body, duplex: "half" });
  expect(seen).toEqual(["POST", "/v2/items?page=2", "Bearer abc", "first,second"]);
  expect([response.status, await response.text()]).toEqual([201, "made"]);
  expect(response.headers.get("cache-control")).toBe("max-age=5");
  expect(response.headers.get("content-security-policy")).toContain("default-src 'self'");
  expect(response.headers.get("x-content-type-options")).toBe("nosniff");
});

// The server holds back "two" until finish is called, so a forward that collected the whole body
// first would never deliver "one" and the test would hang.
test("an answer of the API reaches the page while it is still being sent", async () => {
  let finish = () => {};
  const { ask } = await localOrigin((_request, response) => {
    response.write("one");
    finish = () => response.end("two");
  });
  const reader = (await ask("/v1/export")).body?.getReader();
  expect(new TextDecoder().decode((await reader?.read())?.value)).toBe("one");
  finish();
  expect(new TextDecoder().decode((await reader?.read())?.value)).toBe("two");
});

// With redirect set to "error" the 301 rejects the fetch, just as a refused connection does after
// stop, and both end in the same catch.
test("an API that redirects or is gone answers 502", async () => {
  const { ask, stop } = await localOrigin((_request, response) => {
    response.writeHead(301, { location: "/v1/elsewhere" }).end();
  });
  const redirected = await ask("/v1/me");
  expect([redirected.status, await redirected.text()]).toEqual([502, "API unavailable"]);
  stop();
  expect((await ask("/v1/me")).status).toBe(502);
});

test.each(["document", "iframe", "script", "worker"])(
  "the API is never loaded as a %s",
  async (destination) => {
    const api = vi.fn();
    const { handler } = await localOrigin(api);
    const request = new Request(`${ORIGIN}/v1/attachments/5`);
    // The constructor offers no way to set destination, so an own property hides the getter. This
    // is also why the handler is called directly: ask would build a fresh Request without it.
    Object.defineProperty(request, "destination", { value: destination });
    const response = await handler(request);
    expect([response.status, await response.text()]).toEqual([
      403,
      "API documents are not application pages",
    ]);
    expect(api).not.toHaveBeenCalled();
  },
);

// Here the destination is unknown, so forward must fetch first and judge the answer by its content
// type. The header sec-fetch-dest marks a request for data and lets the script text through;
// without it mayRun refuses.
test("a script of the API is data to a request for data, and nothing to one that may want to run it", async () => {
  const { ask } = await localOrigin((_request, response) => {
    response.writeHead(200, { "content-type": "text/javascript; charset=utf-8" }).end("run()");
  });
  const data = await ask("/v1/attachments/5", { headers: { "sec-fetch-dest": "empty" } });
  expect([data.status, await data.text()]).toEqual([200, "run()"]);
  const unknown = await ask("/v1/attachments/5");
  expect([unknown.status, await unknown.text()]).toEqual([403, "API documents are not application pages"]);
});

test("other origins are passed through untouched", async () => {
  const { handler, apiOrigin } = await localOrigin((_request, response) => response.end("media"));
  const response = await handler(new Request(`${apiOrigin}/v1/room`));
  expect(await response.text()).toBe("media");
  expect(response.headers.get("content-security-policy")).toBeNull();
});

// The server echoes the Referer header it receives, so the answer shows that passOn copied the
// request's referrer into it.
test("a frame of another site hears which page asks for it", async () => {
  const { handler, apiOrigin } = await localOrigin(({ headers }, response) => response.end(headers.referer));
  const asked = await handler(new Request(`${apiOrigin}/embed`, { referrer: `${ORIGIN}/` }));
  expect(await asked.text()).toBe(`${ORIGIN}/`);
});

// These go straight to localAsset because the URL parser would already have turned "/./boot.js"
// into "/boot.js" and the backslash into a slash. The set holds the odd names on purpose: they are
// refused for their characters, not for being absent.
test.each(["/a\\b.js", "/a%00.js", "/./boot.js", "/home/%2e%2e"])("no file for %s", (path) => {
  expect(localAsset("/app", path, new Set(["a\\b.js", "a\0.js", "boot.js"]))).toBeNull();
});

test("only the first connect-src counts, and no policy names nothing", () => {
  expect(webConnectionOrigins("connect-src https://a.example; connect-src https://b.example")).toEqual([
    "https://a.example",
  ]);
  expect(webConnectionOrigins(null)).toEqual([]);
});
