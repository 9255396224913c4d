/*
 * Plays browser sign-in from the request to its end, for social providers and for Discord. A
 * request opens an address through the mocked `shell` and stays pending until `deepLink` delivers
 * a matching return link, or until it is cancelled or expires. The host holds one waiting request
 * of each kind in `browserSignIns`; a social flow may also be kept in a sealed file, from which a
 * restarted page can resume. Requests are therefore started without `await`, and the test then
 * acts as the browser or the clock.
 */
import { existsSync } from "node:fs";
import { basename, join } from "node:path";
import { app, shell } from "electron";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { DISCORD_ORIGIN, ORIGIN } from "../../../contract/deployment";
import type { SocialFlow } from "../../shared/bridge";
import { PUSHES } from "../../shared/channels";
import { testHost } from "../../testing/host";
import type { Host } from "../host";
import { openText, sealText } from "../session-seal";
import {
  cancelDiscord,
  cancelSocial,
  discordAuthorize,
  finishSocial,
  releaseSocialRenderer,
  resumeSocial,
  socialAuthorize,
} from "./browser-sign-in";
import { deepLink } from "./links";
import { SocialFlowStore } from "./social-flow";

/**
 * Each value repeats a letter of its own, so a mix-up of id, verifier and receipt fails a
 * comparison.
 */
const ID = "i".repeat(43);
const OTHER = "o".repeat(43);
const VERIFIER = "v".repeat(43);
const RECEIPT = "r".repeat(43);
const RETURN = `vantro://auth/callback#id=${ID}&receipt=${RECEIPT}`;

let host: Host;
let file: string;

beforeEach(() => {
  // This stops `Date` as well, so two calls of `flow()` in one test give the same expiry, and
  // advancing by 600,000 ms reaches it exactly.
  vi.useFakeTimers();
  vi.clearAllMocks();
  host = testHost({ browserHandoff: true });
  file = join(host.userData, "pending-browser-login.sealed");
  // The store writes to a real file in the host's folder, so its existence tells whether a sign-in
  // is kept.
  host.socialFlows = new SocialFlowStore(file, sealText, openText);
});
afterEach(() => {
  vi.useRealTimers();
  // The mocked `app` is shared by all tests here, and one of them sets it to packaged.
  Object.assign(app, { isPackaged: false });
});

/**
 * The address is derived from the id, so changing the id alone keeps the two in agreement. The
 * changes are spread last: a `url` can contradict the id, and an explicit `verifier: undefined`
 * removes the default.
 */
function flow(changes: Partial<SocialFlow> = {}): SocialFlow {
  const id = changes.id ?? ID;
  const url = `https://api.vantro.example/v2/auth/social/authorize/${id}`;
  return { id, url, expiresAt: Date.now() + 600_000, verifier: VERIFIER, ...changes };
}

describe("social sign-in", () => {
  it("opens the browser and gives the receipt to the request alone", async () => {
    const result = socialAuthorize(host, flow());
    expect(shell.openExternal).toHaveBeenCalledWith(flow().url);
    // A link with a foreign id must leave the request waiting, neither settled nor failed.
    deepLink(host, `vantro://auth/callback#id=${OTHER}&receipt=${RECEIPT}`);
    deepLink(host, RETURN);
    expect(await result).toEqual({ id: ID, receipt: RECEIPT });
    expect(host.main?.focus).toHaveBeenCalledOnce();
    // The waiting request has had the receipt, so a page that resumes must not get it a second
    // time.
    expect(resumeSocial(host)).toBeNull();
    finishSocial(host, ID);
    expect(existsSync(file)).toBe(false);
  });

  it("a page that restarts meanwhile finds the receipt", async () => {
    const result = socialAuthorize(host, flow());
    // This rejects the waiting promise but leaves the kept flow, so the return link still finds
    // something to complete.
    releaseSocialRenderer(host);
    await expect(result).rejects.toThrow("The sign-in screen restarted.");
    deepLink(host, RETURN);
    expect(host.main?.webContents.send).toHaveBeenCalledWith(PUSHES.socialReturn, undefined);
    // The same link again has no effect: the window is focused only once.
    deepLink(host, RETURN);
    expect(host.main?.focus).toHaveBeenCalledOnce();
    // The link carries only id and receipt; the verifier comes from the kept flow.
    expect(resumeSocial(host)).toEqual({ id: ID, verifier: VERIFIER, receipt: RECEIPT });
  });

  // Flows in link mode or without a verifier live only as long as the page that waits for them.
  // The first request completes as usual; the second loses its page, so its receipt has nowhere to
  // go.
  it.each([{ mode: "link" as const }, { verifier: undefined }])("keeps nothing for %j", async (changes) => {
    const first = socialAuthorize(host, flow(changes));
    expect(existsSync(file)).toBe(false);
    deepLink(host, RETURN);
    expect(await first).toEqual({ id: ID, receipt: RECEIPT });

    const second = socialAuthorize(host, flow(changes));
    releaseSocialRenderer(host);
    await expect(second).rejects.toThrow();
    deepLink(host, RETURN);
    expect(resumeSocial(host)).toBeNull();
  });

  it.each([
    ["Sign-in cancelled.", () => cancelSocial(host, ID)],
    ["Sign-in cancelled.", () => deepLink(host, `vantro://auth/callback#id=${ID}&error=cancelled`)],
    [
      "Provider verification failed.",
      () => deepLink(host, `vantro://auth/callback#id=${ID}&error=verification_failed`),
    ],
    ["Sign-in expired. Try again.", () => vi.advanceTimersByTime(600_000)],
  ])("ends with %j and makes room for the next one", async (reason, end) => {
    // `end` runs in the same turn, before a handler is attached to the rejection, which is still
    // early enough not to count as unhandled.
    const result = socialAuthorize(host, flow());
    end();
    await expect(result).rejects.toThrow(reason);
    expect(existsSync(file)).toBe(false);
    // An expiry timer left running could later end the next request.
    expect(vi.getTimerCount()).toBe(0);
    void socialAuthorize(host, flow({ id: OTHER }));
    expect(host.browserSignIns.social?.id).toBe(OTHER);
  });

  it("fails when no browser opens", async () => {
    vi.mocked(shell.openExternal).mockRejectedValueOnce(new Error("no handler"));
    await expect(socialAuthorize(host, flow())).rejects.toThrow("Unable to open your browser.");
    expect(existsSync(file)).toBe(false);
  });

  it("an error link without a request drops the kept sign-in", async () => {
    // Only the store knows this flow and no request is waiting, so the error link has to be
    // matched against the kept id.
    host.socialFlows?.begin({ id: ID, verifier: VERIFIER, expiresAt: Date.now() + 1000 });
    deepLink(host, `vantro://auth/callback#id=${OTHER}&error=cancelled`);
    expect(existsSync(file)).toBe(true);
    deepLink(host, `vantro://auth/callback#id=${ID}&error=cancelled`);
    expect(existsSync(file)).toBe(false);
  });

  // The requests are functions because the table is built before the clock is faked; the expiry
  // times must be counted from the test's own `Date.now()`. An expiry equal to the present already
  // counts as past, and one 900,001 ms ahead is too far.
  it.each([
    ["no flow", () => "flow", "Invalid sign-in flow"],
    ["a foreign address", () => flow({ url: "https://evil.example/" }), "Invalid sign-in authorization"],
    [
      "another sign-in's address",
      () => flow({ url: flow({ id: OTHER }).url }),
      "Invalid sign-in authorization",
    ],
    ["an expired flow", () => flow({ expiresAt: Date.now() }), "Invalid sign-in authorization"],
    ["a distant expiry", () => flow({ expiresAt: Date.now() + 900_001 }), "Invalid sign-in authorization"],
    ["an unknown mode", () => ({ ...flow(), mode: "other" }), "Invalid sign-in authorization"],
  ])("refuses %s", async (_, request, reason) => {
    await expect(socialAuthorize(host, request())).rejects.toThrow(reason);
    expect(shell.openExternal).not.toHaveBeenCalled();
  });

  // The refusal must not disturb the first request, which still receives its receipt afterwards.
  it("allows one at a time, even with another id", async () => {
    const first = socialAuthorize(host, flow());
    await expect(socialAuthorize(host, flow({ id: OTHER }))).rejects.toThrow("Invalid sign-in authorization");
    deepLink(host, RETURN);
    expect((await first).receipt).toBe(RECEIPT);
  });

  it("goes through the hand-off page only where there is one", async () => {
    void socialAuthorize(host, flow({ browserHandoff: true }));
    // The flow's own address isn't opened here; the page gets kind and id in the fragment, which
    // browsers don't send to the server.
    expect(shell.openExternal).toHaveBeenCalledWith(`${ORIGIN}/desktop-bridge.html#kind=social&id=${ID}`);
    await expect(socialAuthorize(testHost(), flow({ browserHandoff: true }))).rejects.toThrow(
      "The browser handoff is not available. Start sign-in again.",
    );
  });

  it("doesn't start where the return link would not arrive", async () => {
    // Unpackaged, the same host starts both kinds of sign-in in the other tests, so this switch
    // alone brings the refusals.
    Object.assign(app, { isPackaged: true });
    await expect(socialAuthorize(host, flow())).rejects.toThrow(
      "Your system could not register Vantro callbacks.",
    );
    await expect(discordAuthorize(host, DISCORD_URL)).rejects.toThrow("Reinstall Vantro to restore");
  });
});

const STATE = "s".repeat(43);
/**
 * A return link has to repeat the `state` given here.
 */
const DISCORD_URL = `${DISCORD_ORIGIN}/oauth2/authorize?${new URLSearchParams({
  client_id: "123456789",
  response_type: "code",
  redirect_uri: `${ORIGIN}/discord/callback`,
  scope: "bot",
  state: STATE,
})}`;

describe("Discord authorization", () => {
  it("waits for the return with its own state", async () => {
    const result = discordAuthorize(host, DISCORD_URL);
    const [address = ""] = vi.mocked(shell.openExternal).mock.lastCall ?? [];
    // Parsing the fragment undoes its encoding, so the whole inner address can be compared as it
    // was passed in.
    const parameters = new URLSearchParams(new URL(address).hash.slice(1));
    expect(Object.fromEntries(parameters)).toEqual({ kind: "discord", url: DISCORD_URL });
    await expect(discordAuthorize(host, DISCORD_URL)).rejects.toThrow("Invalid or already active");

    // A foreign state is ignored, even with a code; the next link still completes the request.
    deepLink(host, `vantro://discord/callback#state=${OTHER}&code=c`);
    deepLink(host, `vantro://discord/callback#state=${STATE}&code=c&guild_id=12345`);
    expect(await result).toEqual({ code: "c", state: STATE, guildId: "12345" });
    expect(host.main?.focus).toHaveBeenCalledOnce();
  });

  it("asks a service on this machine in the provider's place", () => {
    // This host has no hand-off page. The request keeps the path and query of the provider's
    // address, takes the local origin and adds the name of the user-data folder as `as`.
    const local = testHost({ testApi: true, network: { ...host.network, apiOrigin: "http://127.0.0.1:9" } });
    void discordAuthorize(local, DISCORD_URL);
    const { pathname, search } = new URL(DISCORD_URL);
    const as = basename(local.userData);
    expect(shell.openExternal).toHaveBeenLastCalledWith(`http://127.0.0.1:9${pathname}${search}&as=${as}`);
  });

  it.each([
    [
      "Discord authorization cancelled. You can try again.",
      () => deepLink(host, `vantro://discord/callback#state=${STATE}&error=access_denied`),
    ],
    ["Discord authorization cancelled.", () => cancelDiscord(host)],
    ["Discord authorization expired. Try again.", () => vi.advanceTimersByTime(600_000)],
  ])("ends with %j", async (reason, end) => {
    const result = discordAuthorize(host, DISCORD_URL);
    end();
    // An `Error` compares the whole message, where a string would accept any message containing
    // it: "Discord authorization cancelled." is also the beginning of the longer text in the first
    // case.
    await expect(result).rejects.toThrow(new Error(reason));
    expect(host.browserSignIns.discord).toBeNull();
    expect(vi.getTimerCount()).toBe(0);
  });

  it("fails without a browser or a hand-off page", async () => {
    vi.mocked(shell.openExternal).mockRejectedValueOnce(new Error("no handler"));
    await expect(discordAuthorize(host, DISCORD_URL)).rejects.toThrow("Unable to open your browser.");
    await expect(discordAuthorize(testHost(), DISCORD_URL)).rejects.toThrow("is not available on this web");
  });
});
