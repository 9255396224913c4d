/**
 * Sign-ins that the user completes in their own browser. The page's request stays open until a `vantro` link brings the
 * result back; a social sign-in can also be taken up by the next page, through the store of `social-flow`.
 */
import { basename } from "node:path";
import { app, shell } from "electron";
import * as v from "valibot";
import { ORIGIN } from "../../../contract/deployment";
import type {
  DiscordAuthorization,
  ResumableSocialFlow,
  SocialFlow,
  SocialReceipt,
} from "../../shared/bridge";
import { discordAuthorization } from "../../shared/browser-flows";
import { PUSHES } from "../../shared/channels";
import type { DeepLink } from "../../shared/links";
import { show } from "../foreground";
import { type Host, push } from "../host";
import { SIGN_IN_LIMIT, signInToken } from "./social-flow";

const DISCORD_LIFETIME = 10 * 60_000;

interface Waiter<Result> {
  resolve(result: Result): void;
  reject(reason: Error): void;
  timer: NodeJS.Timeout;
}

/** The page's open requests: one social sign-in and one Discord authorization at a time. */
export interface BrowserSignIns {
  social: (Waiter<SocialReceipt> & { id: string; persisted: boolean }) | null;
  discord: (Waiter<DiscordAuthorization> & { state: string }) | null;
}

export function emptyBrowserSignIns(): BrowserSignIns {
  return { social: null, discord: null };
}

export async function socialAuthorize(host: Host, request: unknown): Promise<SocialReceipt> {
  if (typeof request !== "object" || request === null) throw new Error("Invalid sign-in flow");
  const flow = checkFlow(host, request);
  if (!canReturn(host)) {
    throw new Error(
      "Your system could not register Vantro callbacks. Reinstall Vantro for your user account and try again.",
    );
  }
  if (flow.browserHandoff && !host.browserHandoff) {
    throw new Error("The browser handoff is not available. Start sign-in again.");
  }
  const { id, verifier, expiresAt } = flow;
  const persisted = flow.mode !== "link" && verifier !== undefined;
  if (persisted) host.socialFlows?.begin({ id, verifier, expiresAt });

  return new Promise((resolve, reject) => {
    const expire = () => failSocial(host, id, "Sign-in expired. Try again.");
    const timer = setTimeout(expire, expiresAt - Date.now());
    host.browserSignIns.social = { id, persisted, resolve, reject, timer };
    const address = flow.browserHandoff ? handoffPage({ kind: "social", id }) : askedBy(host, flow.url);
    shell.openExternal(address).catch(() => failSocial(host, id, "Unable to open your browser."));
  });
}

const SocialRequest = v.object({
  id: signInToken,
  url: v.string(),
  expiresAt: v.number(),
  verifier: v.optional(signInToken),
  mode: v.optional(v.picklist(["login", "link"])),
  browserHandoff: v.optional(v.boolean()),
});

/** The browser opens the flow's address without a question, so it must be exactly the service's own. */
function checkFlow(host: Host, request: object): SocialFlow {
  const { success, output } = v.safeParse(SocialRequest, request);
  const lifetime = success ? output.expiresAt - Date.now() : 0;
  const valid =
    success &&
    output.url === `${host.network.apiOrigin}/v2/auth/social/authorize/${output.id}` &&
    lifetime > 0 &&
    lifetime <= SIGN_IN_LIMIT;
  if (!valid || host.browserSignIns.social) throw new Error("Invalid sign-in authorization");
  return output;
}

/** An installed app whose links the system doesn't hand over would wait for an answer that never comes. */
function canReturn(host: Host): boolean {
  return host.protocolRegistered || !app.isPackaged;
}

function handoffPage(parameters: Record<string, string>): string {
  return `${ORIGIN}/desktop-bridge.html#${new URLSearchParams(parameters)}`;
}

export function settleSocial(host: Host, link: Extract<DeepLink, { kind: "social" }>): void {
  const { id, receipt } = link;
  const waiter = host.browserSignIns.social?.id === id ? host.browserSignIns.social : null;
  if (receipt === null) {
    failSocial(host, id, link.error === "cancelled" ? "Sign-in cancelled." : "Provider verification failed.");
    if (waiter) show(host);
    return;
  }
  const accepted = host.socialFlows?.accept(id, receipt) ?? false;
  if (!waiter) {
    if (!accepted) return;
    push(host, PUSHES.socialReturn);
  } else {
    if (waiter.persisted && !accepted) return;
    // The waiting request hands the receipt out, so the page must not find it a second time.
    if (waiter.persisted) host.socialFlows?.resume();
    takeSocial(host, id)?.resolve({ id, receipt });
  }
  show(host);
}

export function resumeSocial(host: Host): ResumableSocialFlow | null {
  return host.socialFlows?.resume() ?? null;
}

export function finishSocial(host: Host, id: unknown): void {
  if (typeof id === "string") host.socialFlows?.clear(id);
}

export function cancelSocial(host: Host, id: unknown): void {
  if (typeof id === "string") failSocial(host, id, "Sign-in cancelled.");
}

/** The page that waited is gone. What the store keeps stays, for the page that comes next. */
export function releaseSocialRenderer(host: Host): void {
  host.socialFlows?.releaseRenderer();
  const reason = "The sign-in screen restarted. Complete browser authorization to resume.";
  takeSocial(host, host.browserSignIns.social?.id)?.reject(new Error(reason));
}

function failSocial(host: Host, id: string, reason: string): void {
  host.socialFlows?.clear(id);
  takeSocial(host, id)?.reject(new Error(reason));
}

function takeSocial({ browserSignIns }: Host, id: string | undefined): BrowserSignIns["social"] {
  const waiter = browserSignIns.social;
  if (!waiter || waiter.id !== id) return null;
  clearTimeout(waiter.timer);
  browserSignIns.social = null;
  return waiter;
}

export async function discordAuthorize(host: Host, url: unknown): Promise<DiscordAuthorization> {
  const authorization = discordAuthorization(url);
  if (!authorization || host.browserSignIns.discord) {
    throw new Error("Invalid or already active Discord authorization.");
  }
  const standIn = standInFor(host, authorization.url);
  if (!host.browserHandoff && !standIn) {
    throw new Error(
      "Discord desktop return is not available on this web deployment yet. Update Vantro or try again after the browser handoff is deployed.",
    );
  }
  if (!canReturn(host)) throw new Error("Reinstall Vantro to restore the callback registration.");

  const { state } = authorization;
  return new Promise((resolve, reject) => {
    const fail = (reason: string) => takeDiscord(host, state)?.reject(new Error(reason));
    const timer = setTimeout(fail, DISCORD_LIFETIME, "Discord authorization expired. Try again.");
    host.browserSignIns.discord = { state, resolve, reject, timer };
    const address = standIn
      ? askedBy(host, standIn)
      : handoffPage({ kind: "discord", url: authorization.url });
    shell.openExternal(address).catch(() => fail("Unable to open your browser."));
  });
}

/** A service on this machine has several windows, and the system hands its links to none of them. */
function askedBy({ testApi, userData }: Host, address: string): string {
  if (!testApi) return address;
  const url = new URL(address);
  url.searchParams.set("as", basename(userData));
  return url.href;
}

/** A service on this machine also answers in the place of a provider, or of the web deployment, which don't know it. */
export function standInFor({ testApi, network }: Host, address: string): string | null {
  if (!testApi) return null;
  const { pathname, search } = new URL(address);
  return `${network.apiOrigin}${pathname}${search}`;
}

export function settleDiscord(host: Host, link: Extract<DeepLink, { kind: "discord" }>): void {
  const waiter = takeDiscord(host, link.state);
  if (!waiter) return;
  const { code, state, guildId } = link;
  if (code === null) waiter.reject(new Error("Discord authorization cancelled. You can try again."));
  else waiter.resolve({ code, state, guildId });
  show(host);
}

export function cancelDiscord(host: Host): void {
  takeDiscord(host, host.browserSignIns.discord?.state)?.reject(
    new Error("Discord authorization cancelled."),
  );
}

function takeDiscord({ browserSignIns }: Host, state: string | undefined): BrowserSignIns["discord"] {
  const waiter = browserSignIns.discord;
  if (!waiter || waiter.state !== state) return null;
  clearTimeout(waiter.timer);
  browserSignIns.discord = null;
  return waiter;
}
