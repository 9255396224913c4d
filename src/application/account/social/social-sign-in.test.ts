/*
 * Checks the browser's way through `startSocialSignIn`, with a mocked API client and a plain
 * object as the pop-up. The answer to the start request sends the window to the provider, whose
 * result comes back as a window message or over a broadcast channel named after the sign-in's id.
 * A test begins a sign-in, which leaves its promise in `waiting`, then plays the provider's side
 * and looks at the outcome.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { fromBase64Url, toBase64Url, utf8 } from "../../../../contract/crypto/bytes";
import type { ApiClient } from "../../api/api";
import { startSocialSignIn } from "./social-sign-in";

/**
 * 32 bytes make 43 characters in base64url without padding, at six bits a character. A receipt
 * that is one shorter is ignored below.
 */
const ID = "i".repeat(43);
const RECEIPT = "r".repeat(43);
const { origin } = window.location;
const authorizeUrl = `${origin}/v2/auth/social/authorize/${ID}`;

const popup = { location: { replace: vi.fn() }, close: vi.fn() };
let giveUp: AbortController;
let waiting: Promise<unknown>;
/** What the page said to the provider's window. */
let heard: unknown[];
let providerSide: BroadcastChannel;

function begin(answer: object) {
  // `answer` is spread last, so a test can replace the address or the expiry.
  const json = vi.fn(async () => ({ id: ID, authorizeUrl, expiresAt: Date.now() + 60_000, ...answer }));
  const api = { base: "", json } as unknown as ApiClient;
  const window = popup as unknown as Window;
  waiting = startSocialSignIn(api, window, "discord", { mode: "login", password: "" }, giveUp.signal);
  // Keeps a rejection that comes before the test awaits it from being reported as unhandled.
  // `waiting` itself still rejects.
  waiting.catch(() => {});
  return json;
}

/** Starts a sign-in in a browser, up to where it waits for the provider's window. */
async function start(answer: object = {}) {
  const json = begin(answer);
  await vi.waitFor(() => expect(popup.location.replace).toHaveBeenCalledWith(authorizeUrl));
  return json;
}

function sendFromWindow(data: unknown, source: unknown = popup, from = origin) {
  const event = new MessageEvent("message", { data, origin: from });
  // The pop-up is a plain object, which the constructor of `MessageEvent` wouldn't take as a
  // source, so it is defined afterwards.
  Object.defineProperty(event, "source", { value: source });
  window.dispatchEvent(event);
}

beforeEach(() => {
  vi.clearAllMocks();
  giveUp = new AbortController();
  heard = [];
  // Has to listen before the sign-in starts, because a broadcast channel keeps nothing for those
  // who join later.
  providerSide = new BroadcastChannel(`vantro-social:${ID}`);
  providerSide.onmessage = ({ data }) => heard.push(data);
});
afterEach(() => {
  providerSide.close();
  vi.useRealTimers();
});

const success = { type: "vantro-social", id: ID, receipt: RECEIPT };
const taken = [{ type: "vantro-social-ack", id: ID }];

test("only the provider's own window can bring the receipt, which goes with the verifier of the challenge", async () => {
  const json = await start();
  // Five messages, each wrong in one point: the source, the origin, the id, the type and the
  // length of the receipt.
  sendFromWindow(success, window);
  sendFromWindow(success, popup, "https://elsewhere.example");
  sendFromWindow({ ...success, id: RECEIPT });
  sendFromWindow({ ...success, type: "other" });
  sendFromWindow({ ...success, receipt: RECEIPT.slice(1) });
  // The first message that is right in every point settles the sign-in. The next one is valid as
  // well but comes too late, so the receipt of "s" is the one returned.
  sendFromWindow({ ...success, receipt: "s".repeat(43) });
  sendFromWindow(success);
  const { verifier, ...returned } = (await waiting) as Record<string, string>;
  expect(returned).toEqual({ id: ID, receipt: "s".repeat(43) });
  await vi.waitFor(() => expect(heard).toEqual(taken));
  expect(popup.close).toHaveBeenCalledOnce();

  // The verifier is new each time, so the challenge is worked out from it here and compared with
  // the one sent at the start.
  const digest = await crypto.subtle.digest("SHA-256", utf8(verifier ?? ""));
  const challenge = toBase64Url(new Uint8Array(digest));
  const body = { provider: "discord", challenge, platform: "web", mode: "login" };
  expect(json).toHaveBeenCalledWith("POST", "/v2/auth/social/start", expect.anything(), {
    body,
    auth: false,
    signal: giveUp.signal,
  });
  expect(fromBase64Url(verifier ?? "")).toHaveLength(32);
});

test.each([
  ["cancelled", "Sign-in cancelled. You can try again."],
  ["verification_failed", "The provider couldn't verify this sign-in. Try again."],
])("the provider's answer %s arrives over the shared channel too", async (error, message) => {
  await start();
  // No window message is sent here: the channel alone has to carry the error code, which is turned
  // into a readable message.
  providerSide.postMessage({ type: "vantro-social", id: ID, error });
  await expect(waiting).rejects.toThrow(message);
  await vi.waitFor(() => expect(heard).toEqual(taken));
  expect(popup.close).toHaveBeenCalledOnce();
});

test("waiting ends when the sign-in runs out or is given up, and then nothing is heard any more", async () => {
  // `Date` is faked along with the interval, so that the expiry is reached when the timers are
  // advanced.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval", "Date"] });
  await start({ expiresAt: Date.now() + 1200 });
  vi.advanceTimersByTime(1500);
  await expect(waiting).rejects.toThrow("Sign-in expired. Please try again.");
  // `start` waits until the window has been sent off. The call left from the first round would let
  // it return too early.
  popup.location.replace.mockClear();
  await start();
  giveUp.abort();
  // A valid receipt after giving up must not turn the cancelled sign-in into a success.
  sendFromWindow(success);
  await expect(waiting).rejects.toThrow("Sign-in cancelled. You can try again.");
  expect(popup.close).toHaveBeenCalledTimes(2);
  // Neither ending leaves its interval running.
  expect(vi.getTimerCount()).toBe(0);
});

// The addresses differ from the expected one in the origin, in the id, and by an extra piece of
// path.
test.each([
  `https://elsewhere.example/v2/auth/social/authorize/${ID}`,
  `${origin}/v2/auth/social/authorize/${RECEIPT}`,
  `${origin}/v2/auth/social/authorize/${ID}/more`,
])("a browser isn't sent to the unexpected address %s", async (url) => {
  // `start` would wait in vain for the window to be sent off, so the sign-in is only begun.
  begin({ authorizeUrl: url });
  await expect(waiting).rejects.toThrow("The server returned an unexpected sign-in address.");
  expect(popup.location.replace).not.toHaveBeenCalled();
});
