// @vitest-environment node
import type { ServerResponse } from "node:http";
import * as v from "valibot";
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { record } from "../../../contract/reading/record";
import { type LoopbackServer, startLoopbackServer } from "../../testing/loopback-server";
import { ApiClient, type ApiCredentials, ApiError, type SendableBytes } from "./api";

/**
 * An answer without a count reads as 1, which shows whether callers get the schema's output or the
 * raw JSON.
 */
const Answer = record({ name: v.string(), count: v.optional(v.number(), 1) });

/**
 * Set by clientFor, so its requests can be read only after a client has been made.
 */
let server: LoopbackServer;

/** A client of a server that gives these answers, one a request; the last one again and again. */
async function clientFor(answers: ((response: ServerResponse) => void)[], credentials?: ApiCredentials) {
  let next = 0;
  server = await startLoopbackServer((_request, response) => {
    // The index stops at the last answer: with two answers, four requests get 0, 1, 1 and 1.
    answers[Math.min(next++, answers.length - 1)]?.(response);
  });
  return new ApiClient(server.base, credentials);
}

const respond =
  (status: number, body = "", headers: Record<string, string> = {}) =>
  (response: ServerResponse) =>
    response.writeHead(status, headers).end(body);

/**
 * Turns a rejection into a value to compare. Both handlers go into one then, so the error thrown
 * for an unexpected success isn't caught by the second and fails the test.
 */
const failure = (request: Promise<unknown>) =>
  request.then(
    () => expect.unreachable("the request should fail"),
    (error: unknown) => error,
  );

/** Credentials whose renewal gives the next of these tokens, or is refused when there is none. */
function credentialsWith(first: string | null, ...renewed: string[]) {
  // Shared by all three functions below, so the client finds a renewed token the next time it asks
  // for one.
  let current = first;
  return {
    token: () => current,
    reauthenticate: vi.fn(async () => {
      // With the list used up, the token stays as it is and the renewal is refused.
      const next = renewed.shift();
      if (next) current = next;
      return next !== undefined;
    }),
    // Changes the token without a call to reauthenticate, as when another request has renewed it.
    replace: (token: string) => {
      current = token;
    },
  };
}

describe("requests", () => {
  it("sends JSON and reads the answer in the schema's form", async () => {
    const client = await clientFor([respond(200, '{"name":"Ada","extra":true}')], credentialsWith("t1"));
    // The first two are headers that the client sets itself, and its values must win. The range is
    // the caller's own and must get through.
    const headers = { accept: "text/html", authorization: "mine", range: "bytes=0-9" };
    const answer = await client.json("POST", "/v1/a?b=%2F", Answer, { body: { c: [1] }, headers });
    // toStrictEqual shows that the unknown member is dropped and the missing count filled in.
    expect(answer).toStrictEqual({ name: "Ada", count: 1 });
    expect(server.requests).toMatchObject([
      {
        method: "POST",
        path: "/v1/a?b=%2F",
        body: '{"c":[1]}',
        headers: {
          accept: "application/json",
          authorization: "Bearer t1",
          "content-type": "application/json",
          range: "bytes=0-9",
        },
      },
    ]);
  });

  it("sends raw bytes in place of a body, and reads bytes", async () => {
    const client = await clientFor([respond(200, "GIF8")]);
    const raw = new TextEncoder().encode("raw") as Uint8Array as SendableBytes;
    // Both are given to show that raw wins and the body is ignored.
    await client.call("PUT", "/v1/picture", { raw, body: { not: "sent" } });
    expect(server.requests[0]).toMatchObject({
      body: "raw",
      headers: { "content-type": "application/octet-stream" },
    });
    // The server has one answer and repeats it, so this request gets the same bytes as the PUT
    // before it.
    expect(new TextDecoder().decode(await client.bytes("/v1/picture"))).toBe("GIF8");
  });

  it("doesn't wait for a body that nobody reads", async () => {
    // The answer is begun but not ended. If call waited for the body, the test would run into its
    // time limit.
    const client = await clientFor([(response) => response.writeHead(200).write("and so on")]);
    await client.call("POST", "/v1/endless");
  });
});

describe("a refused token", () => {
  const unauthorised = respond(401, '{"error":{"code":"expired","message":"Sign in again."}}');
  // A function, because the server is a new one in each test and its requests come in later.
  const sentTokens = () => server.requests.map((request) => request.headers.authorization);

  it("is renewed, and the request sent again", async () => {
    const client = await clientFor([unauthorised, respond(200)], credentialsWith("old", "new"));
    await client.call("POST", "/v1/a", { body: 1 });
    expect(sentTokens()).toEqual(["Bearer old", "Bearer new"]);
    // The second try has to carry the same body, not an empty one.
    expect(server.requests.map((request) => request.body)).toEqual(["1", "1"]);
  });

  it("is renewed only once", async () => {
    // The server refuses every time and another token is left, so only the client's own limit
    // keeps it from a third request.
    const client = await clientFor([unauthorised], credentialsWith("old", "new", "newer"));
    expect(await failure(client.call("GET", "/v1/a"))).toMatchObject({ status: 401, code: "expired" });
    expect(sentTokens()).toEqual(["Bearer old", "Bearer new"]);
  });

  it("isn't renewed again when another request has done so meanwhile", async () => {
    const credentials = credentialsWith("old");
    const renewedMeanwhile = (response: ServerResponse) => {
      // The token changes while the request is under way. The client then sees that the refused
      // one is no longer current, and tries the new one without renewing.
      credentials.replace("new");
      unauthorised(response);
    };
    const client = await clientFor([renewedMeanwhile, respond(200)], credentials);
    await client.call("GET", "/v1/a");
    expect(sentTokens()).toEqual(["Bearer old", "Bearer new"]);
    expect(credentials.reauthenticate).not.toHaveBeenCalled();
  });

  it("isn't asked for twice when there was none from the start", async () => {
    const credentials = credentialsWith(null);
    const client = await clientFor([unauthorised], credentials);
    expect(await failure(client.call("GET", "/v1/a"))).toMatchObject({ status: 401 });
    // One request without the header: renewal was tried once and refused, so there was nothing to
    // send again with.
    expect(sentTokens()).toEqual([undefined]);
    expect(credentials.reauthenticate).toHaveBeenCalledOnce();
  });

  it("goes straight to callers who asked for no authorisation", async () => {
    const credentials = credentialsWith("old", "new");
    const client = await clientFor([unauthorised], credentials);
    expect(await failure(client.call("GET", "/v1/a", { auth: false }))).toMatchObject({ status: 401 });
    expect(sentTokens()).toEqual([undefined]);
    expect(credentials.reauthenticate).not.toHaveBeenCalled();
  });
});

describe("failed answers", () => {
  // Each row gives a name, an answer and the members the error must have. A retry-after of 120
  // seconds becomes 120,000 milliseconds, while a date gives undefined. The two 502 answers differ
  // only in their text, and that alone decides whether the service counts as unreachable.
  it.each([
    [
      "the service's own error",
      respond(409, '{"error":{"code":"stale","message":"It changed.","details":{"rev":2}}}'),
      { status: 409, code: "stale", message: "It changed.", details: { rev: 2 }, isTransient: false },
    ],
    [
      "an error of another form",
      respond(404, '{"error":"gone"}'),
      { status: 404, code: "http", message: "Request failed (404)" },
    ],
    [
      "a time to wait",
      respond(429, "", { "retry-after": "120" }),
      { status: 429, retryAfterMs: 120_000, isTransient: true },
    ],
    [
      "a wait until a date, which isn't understood",
      respond(503, "", { "retry-after": "Wed, 21 Oct 2026 07:28:00 GMT" }),
      { status: 503, code: "server", retryAfterMs: undefined, isTransient: true },
    ],
    [
      "the host without a network",
      respond(502, "API unavailable"),
      { status: 502, code: "server", isUnreachable: true, isNetwork: false, isTransient: true },
    ],
    [
      "the service's own gateway",
      respond(502, "<h1>Bad gateway</h1>"),
      { status: 502, code: "server", isUnreachable: false, isTransient: true },
    ],
  ])("tell of %s", async (_name, answer, expected) => {
    const client = await clientFor([answer]);
    const error = await failure(client.json("GET", "/v1/a", Answer));
    // toMatchObject would be content with any object of this form, so the class is checked apart.
    expect(error).toBeInstanceOf(ApiError);
    expect(error).toMatchObject(expected);
  });

  // All of these come with status 200 and are final, as asking again wouldn't help. The 10,001
  // items are valid JSON in a member that the schema would drop, so it is their number that is
  // refused.
  it.each([
    ["unparsable text", '{"name":', "The server's answer couldn't be read"],
    ["a missing member", '{"count":2}', "The server's answer wasn't what this app expects"],
    [
      "too many items",
      JSON.stringify({ name: "Ada", items: Array(10_001).fill(0) }),
      "The server's answer is too complex to read safely. Try a smaller page.",
    ],
  ])("refuse %s", async (_name, body, message) => {
    const client = await clientFor([respond(200, body)]);
    const error = await failure(client.json("GET", "/v1/a", Answer));
    expect(error).toMatchObject({ status: 200, code: "decode", message, isTransient: false });
  });
});

describe("a connection that ends early", () => {
  const cutOff = (response: ServerResponse) => {
    // A thousand bytes are promised and ten sent. The short delay lets them arrive before the
    // connection is cut.
    response.writeHead(200, { "content-length": 1000 }).write('{"name":"A');
    setTimeout(() => response.destroy(), 20);
  };

  it.each([
    ["before the answer", (response: ServerResponse) => response.destroy()],
    ["within the answer", cutOff],
  ])("is a lost network %s", async (_name, answer) => {
    const client = await clientFor([answer]);
    const lost = {
      status: 0,
      code: "network",
      message: "Can't reach the server. Check your connection.",
      isUnreachable: true,
      isTransient: true,
    };
    expect(await failure(client.json("GET", "/v1/a", Answer))).toMatchObject(lost);
    // The last answer is repeated, so reading bytes meets the same break as reading JSON.
    expect(await failure(client.bytes("/v1/a"))).toMatchObject(lost);
  });

  it.each([
    ["before the answer", () => {}],
    ["within the answer", (response: ServerResponse) => response.writeHead(200).write('{"name":"A')],
    ["within a failed answer", (response: ServerResponse) => response.writeHead(500).write("Sor")],
  ])("passes the caller's abort on %s", async (_name, answer) => {
    const controller = new AbortController();
    const client = await clientFor([
      (response) => {
        answer(response);
        // The abort starts from the server's side, so the request has surely arrived by then.
        setTimeout(() => controller.abort(), 20);
      },
    ]);
    const error = await failure(client.json("GET", "/v1/a", Answer, { signal: controller.signal }));
    // An abort keeps its own name, so callers can tell what they stopped themselves from a lost
    // network.
    expect(error).not.toBeInstanceOf(ApiError);
    expect(error).toMatchObject({ name: "AbortError" });
  });
});

describe("a service that falls silent", () => {
  /** The clock stands still, and this tells how often the page has begun to wait for something new. */
  function holdClock() {
    // Only these two are replaced; the sockets to the loopback server go on in real time.
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    // The spy comes after the fake timers, as it has to wrap the fake setTimeout that the client
    // will call.
    const waits = vi.spyOn(globalThis, "setTimeout");
    onTestFinished(() => {
      // Undone in reverse order. The other way round, restoring the spy would put the fake
      // setTimeout back over the real one.
      waits.mockRestore();
      vi.useRealTimers();
    });
    return () => waits.mock.calls.length;
  }
  // Sends the status and ten bytes, then nothing more, and leaves the answer open.
  const beginning = (status: number) => (response: ServerResponse) =>
    void response.writeHead(status).write('{"name":"A');
  const json = (client: ApiClient) => client.json("GET", "/v1/a", Answer);
  const pieces = async (client: ApiClient) => {
    // The pieces are thrown away; reading them is what makes the silence noticeable.
    for await (const _ of (await client.response("/v1/a")).body ?? []);
  };
  const away = { status: 0, code: "network", isUnreachable: true, isTransient: true };

  // The last column is how many waits have begun when the silence sets in: one for the answer, one
  // more after its headers and one after the first piece. A refusal that breaks off keeps its
  // status 500, as that much is known.
  it.each<
    [string, (response: ServerResponse) => void, (client: ApiClient) => Promise<unknown>, object, number]
  >([
    ["before its answer", () => {}, json, away, 1],
    ["within an answer", beginning(200), json, away, 3],
    ["within a file", beginning(200), (client) => client.bytes("/v1/a"), away, 3],
    ["within a file that is read as it comes", beginning(200), pieces, away, 3],
    ["within a refusal", beginning(500), json, { status: 500, code: "server" }, 3],
  ])("is away: %s", async (_name, answer, read, expected, waits) => {
    const begun = holdClock();
    const client = await clientFor([answer]);
    const outcome = failure(read(client));
    // The clock may move only once the last wait has begun. Moved earlier, it would end one of the
    // waits before it.
    await expect.poll(begun).toBe(waits);
    vi.advanceTimersByTime(30_000);
    expect(await outcome).toMatchObject(expected);
  });

  it("isn't one whose long answer keeps coming", async () => {
    const begun = holdClock();
    // Replaced when the request arrives. The loop below first polls for the wait that follows the
    // headers, so it doesn't call this empty one.
    let say = (_: string) => {};
    const client = await clientFor([
      (response) => {
        say = (piece) => void response.write(piece);
        // The length is that of {"name":"Ada"}, sent below as 7, 3 and 4 bytes. The headers go out
        // alone, so a wait begins before the first piece.
        response.writeHead(200, { "content-length": 14 }).flushHeaders();
      },
    ]);
    const answer = json(client);
    for (const [index, piece] of ['{"name"', ':"A', 'da"}'].entries()) {
      await expect.poll(begun).toBe(index + 2);
      // Three gaps of 29 seconds make 87 in all, well over the 30 that one silence may last. Each
      // piece has to start the wait afresh.
      vi.advanceTimersByTime(29_000);
      say(piece);
    }
    expect(await answer).toMatchObject({ name: "Ada" });
  });

  it("may still be taking in a large request", async () => {
    const begun = holdClock();
    const client = await clientFor([() => {}]);
    // 640 KiB, enough for the wait to be longer than the usual 30 seconds.
    const raw = new Uint8Array(655_360) as SendableBytes;
    const outcome = failure(client.call("PUT", "/v1/picture", { raw }));
    await expect.poll(() => server.requests.length).toBe(1);
    expect(begun()).toBe(1);
    vi.advanceTimersByTime(299_000);
    // After 299 seconds the one timer is still pending; the next second makes it 300 and ends the
    // request as a lost network.
    expect(vi.getTimerCount()).toBe(1);
    vi.advanceTimersByTime(1000);
    expect(await outcome).toMatchObject(away);
  });
});
