/*
 * Drives receiveCiphertext against a scripted list of answers and compares the bytes, the final
 * error and the requests made. Together the cases cover resuming after a break, failures that end
 * the download, and the choice among addresses.
 */
import { expect, test, vi } from "vitest";
import { ApiError } from "../../application/api/api";
import { makeEngine } from "../../testing/engine";
import { receiveCiphertext } from "./ciphertext-download";

// Only the waiting between attempts is replaced; the rules for what is retried stay real.
vi.mock("./transfer-rules", async (original) => ({ ...(await original<object>()), backOff: async () => {} }));

/**
 * Each byte equals its position, so a gap, a repeat or a wrong order shows in the comparison.
 */
const FILE = Uint8Array.from({ length: 100 }, (_, index) => index);
const UNREACHABLE = new ApiError(502, "server", "Down", { isUnreachable: true });

/** Gives these bytes and then breaks, or ends too early. */
function body(start: number, end: number, isBroken = false): ReadableStream<Uint8Array> {
  return new ReadableStream({
    start(controller) {
      controller.enqueue(FILE.slice(start, end));
      if (!isBroken) controller.close();
    },
    // Runs only once the queued bytes have been read, so they arrive before the error. A closed
    // stream is never pulled.
    pull: (controller) => controller.error(new TypeError("network error")),
  });
}

/**
 * The range header can be set apart from the bytes, to imitate a server that answers with the
 * wrong part.
 */
function rest(start: number, range = `bytes ${start}-99/100`, end = 100): Response {
  return new Response(body(start, end), { status: 206, headers: { "content-range": range } });
}

/** What each request answers, one after another. */
async function download(answers: (Response | ApiError)[], features: string[] = []) {
  const engine = await makeEngine({ state: { server: { features } as never } });
  const requests: string[] = [];
  vi.spyOn(engine.api, "response").mockImplementation(async (path, { headers } = {}) => {
    // Notes the path, followed by the range if one was asked for.
    requests.push([path, headers?.range].filter(Boolean).join(" "));
    const answer = answers.shift();
    if (answer instanceof Response) return answer;
    throw answer ?? new Error("One request too many");
  });
  const received: number[] = [];
  // Undefined when the download completes, otherwise the error's message; the bytes received until
  // then are kept either way.
  const end = await (async () => {
    for await (const bytes of receiveCiphertext(engine, "a/../b", 100)) received.push(...bytes);
  })().catch(({ message }) => message);
  return { end, received, requests };
}

/**
 * The id's slashes must be encoded, or the dots would lead to another path.
 */
const OWN = "/v1/attachments/a%2F..%2Fb";
const whole = Array.from(FILE);

test("a download goes on from where it broke, whether or not the service knows ranges", async () => {
  // After 40 bytes the second request asks for the rest from byte 40.
  const known = await download([new Response(body(0, 40, true)), rest(40)]);
  expect([known.end, known.received, known.requests]).toEqual([undefined, whole, [OWN, `${OWN} bytes=40-`]]);
  // The second answer has status 200 and starts anew, so its first 40 bytes must be skipped.
  const unknown = await download([new Response(body(0, 40)), new Response(body(0, 100))]);
  expect([unknown.end, unknown.received]).toEqual([undefined, whole]);
  // All was there when it broke.
  expect(await download([new Response(body(0, 100, true))])).toMatchObject({
    end: undefined,
    received: whole,
  });
});

test.each<[string, (Response | ApiError)[]]>([
  [
    "The server returned an invalid download range. Try again.",
    [new Response(body(0, 40)), rest(40, "bytes 0-99/100")],
  ],
  ["The downloaded file is larger than its verified reference.", [new Response(new Uint8Array(101))]],
  [
    "The download stopped early.",
    [0, 10, 20, 30].map((start) => (start ? rest(start, undefined, start + 10) : new Response(body(0, 10)))),
  ],
  [
    "This file has expired on the server (files are kept 7 days unless saved with history).",
    [new ApiError(404, "not_found", "Gone")],
  ],
])("it ends with: %s", async (message, answers) => {
  // The early stop gets four answers of 10 bytes each; a fifth request would end with a different
  // message, so this also holds the attempts to four at most.
  expect((await download(answers)).end).toBe(message);
});

test("another way is tried when the usual one fails, and nothing there doesn't mean that the file is gone", async () => {
  const nothing = new ApiError(404, "http", "Not found");
  // The 404 from the media address is passed over, so the unreachable API counts as the failure
  // and the next attempt begins there again.
  const back = await download([UNREACHABLE, nothing, new Response(body(0, 100))]);
  expect([back.received, back.requests]).toEqual([whole, [OWN, "/media/attachments/a%2F..%2Fb", OWN]]);
  // The proxy that helped is remembered: the request for the remaining bytes goes straight to it,
  // without trying the usual address first.
  const proxied = await download([UNREACHABLE, new Response(body(0, 40)), rest(40)], ["attachment-proxy"]);
  const viaProxy = `${OWN}?proxy=1`;
  expect([proxied.received, proxied.requests]).toEqual([whole, [OWN, viaProxy, `${viaProxy} bytes=40-`]]);
});
