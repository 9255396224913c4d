/**
 * Signing in through an outside provider, or connecting one to the account. The service talks to the provider; this
 * page gets a receipt back, which is worth something only together with the verifier that it kept to itself.
 */
import * as v from "valibot";
import { SessionGrant } from "../../../../contract/accounts/account-records";
import { toBase64Url, utf8 } from "../../../../contract/crypto/bytes";
import { record } from "../../../../contract/reading/record";
import type { SocialFlow, VantroDesktop } from "../../../../desktop/shared/bridge";
import { TOKEN } from "../../../../desktop/shared/policy";
import type { DeviceProof } from "../../api/account-sign-in-api";
import type { ApiClient } from "../../api/api";
import { errorMessageOr, ReadableError } from "../../readable-error";
import { hostAnswer } from "../host-answer";

export const SocialProvider = v.picklist(["google", "apple", "discord"]);
export type SocialProvider = v.InferOutput<typeof SocialProvider>;

const PROVIDER_LABELS: Readonly<Record<SocialProvider, string>> = {
  google: "Google",
  apple: "Apple",
  discord: "Discord",
};

export function socialProviderLabel(provider: SocialProvider): string {
  return PROVIDER_LABELS[provider];
}

const token = v.pipe(v.string(), v.regex(TOKEN));
const SocialConfig = record({ providers: v.array(SocialProvider) });
const SocialStart = record({ id: token, authorizeUrl: v.pipe(v.string(), v.url()), expiresAt: v.number() });
type SocialStart = v.InferOutput<typeof SocialStart>;
const Completion = v.union([record({ linked: v.literal(true) }), record({ grant: SessionGrant })]);

/** What the provider's side has confirmed, ready to be exchanged at the service. */
export interface SocialReturn {
  id: string;
  verifier: string;
  receipt: string;
}

export interface SocialStartOptions {
  mode: "login" | "link";
  /** For connecting a provider, the service may want them once more. */
  password?: string;
  totpCode?: string;
}

export async function loadSocialProviders(api: ApiClient, signal: AbortSignal): Promise<SocialProvider[]> {
  const path = "/v2/auth/social/config";
  return (await api.json("GET", path, SocialConfig, { auth: false, signal })).providers;
}

/** A browser needs the pop-up window, which only the person's own click may open; the desktop app has its host. */
export async function startSocialSignIn(
  api: ApiClient,
  popup: Window | null,
  provider: SocialProvider,
  { mode, password, totpCode }: SocialStartOptions,
  signal: AbortSignal,
): Promise<SocialReturn> {
  const desktop = window.vantroDesktop;
  const browserHandoff = desktop ? (await desktop.state()).browserHandoff : false;
  const verifier = toBase64Url(crypto.getRandomValues(new Uint8Array(32)));
  const body = {
    provider,
    challenge: await pkceChallengeOf(verifier),
    // Decides how the service's last page leads back: by the app's own link, or through the web site.
    platform: desktop && !browserHandoff ? "android" : "web",
    mode,
    password: password || undefined,
    totpCode: totpCode || undefined,
  };
  const path = "/v2/auth/social/start";
  const start = await api.json("POST", path, SocialStart, { body, auth: mode === "link", signal });
  signal.throwIfAborted();
  const { id, authorizeUrl: url, expiresAt } = start;
  const receipt = desktop
    ? await receiptFromHost(desktop, { id, url, expiresAt, verifier, mode, browserHandoff }, signal)
    : await receiptFromPopup(popup, checkedStart(api, start), signal);
  return { id, verifier, receipt };
}

async function pkceChallengeOf(verifier: string): Promise<string> {
  return toBase64Url(new Uint8Array(await crypto.subtle.digest("SHA-256", utf8(verifier))));
}

/** The host checks the address itself, and it alone knows where the service really is. */
async function receiptFromHost(
  desktop: VantroDesktop,
  flow: SocialFlow,
  signal: AbortSignal,
): Promise<string> {
  // The pending request tells how the cancelling went.
  const cancel = () => void desktop.cancelSocial(flow.id).catch(() => {});
  signal.addEventListener("abort", cancel);
  try {
    const { receipt } = await hostAnswer(desktop.socialAuthorize(flow));
    signal.throwIfAborted();
    return receipt;
  } finally {
    signal.removeEventListener("abort", cancel);
  }
}

function checkedStart(api: ApiClient, start: SocialStart): SocialStart {
  const { origin, pathname } = new URL(start.authorizeUrl);
  const own = window.location.origin;
  const isKnown = origin === own || (api.base !== "" && origin === new URL(api.base).origin);
  if (isKnown && pathname === `/v2/auth/social/authorize/${start.id}`) return start;
  throw new ReadableError("The server returned an unexpected sign-in address.");
}

const EXPIRY_CHECK_MS = 500;

/** Sends the pop-up to the provider and waits for the page at the end of that road to report. */
async function receiptFromPopup(
  popup: Window | null,
  { id, authorizeUrl, expiresAt }: SocialStart,
  signal: AbortSignal,
): Promise<string> {
  if (!popup) throw new ReadableError("Allow sign-in pop-ups and try again.");
  const channel = openChannel(id);
  const waiting = new AbortController();
  const receipt = new Promise<string>((resolve, reject) => {
    const fail = (message: string) => {
      reject(new ReadableError(message));
      waiting.abort();
    };
    const take = (message: unknown) => {
      const answer = readReturnMessage(message, id);
      if (!answer || waiting.signal.aborted) return;
      channel?.postMessage({ type: "vantro-social-ack", id });
      if ("receipt" in answer) {
        resolve(answer.receipt);
        waiting.abort();
      } else {
        fail(
          answer.error === "cancelled" ? CANCELLED : "The provider couldn't verify this sign-in. Try again.",
        );
      }
    };
    const listening = { signal: waiting.signal };
    const takeFromWindow = ({ origin, source, data }: MessageEvent) => {
      if (origin === window.location.origin && source === popup) take(data);
    };
    window.addEventListener("message", takeFromWindow, listening);
    channel?.addEventListener("message", ({ data }) => take(data), listening);
    signal.addEventListener("abort", () => fail(CANCELLED), listening);
    const expiry = setInterval(() => {
      if (Date.now() >= expiresAt) fail("Sign-in expired. Please try again.");
    }, EXPIRY_CHECK_MS);
    waiting.signal.addEventListener("abort", () => {
      clearInterval(expiry);
      channel?.close();
      closePopup(popup);
    });
  });
  popup.location.replace(authorizeUrl);
  return receipt;
}

const CANCELLED = "Sign-in cancelled. You can try again.";

/** Reaches the page also when the provider's pages have cut the tie between the two windows. */
function openChannel(id: string): BroadcastChannel | null {
  try {
    return new BroadcastChannel(`vantro-social:${id}`);
  } catch {
    return null;
  }
}

export function closePopup(popup: Window | null): void {
  try {
    popup?.close();
  } catch {
    // It stays open, and the person can close it.
  }
}

const returnMessage = { type: v.literal("vantro-social"), id: v.string() };
const ReturnMessage = v.union([
  record({ ...returnMessage, error: v.string() }),
  record({ ...returnMessage, receipt: token }),
]);

/** Null for whatever isn't about this sign-in. */
function readReturnMessage(message: unknown, id: string) {
  const { success, output } = v.safeParse(ReturnMessage, message);
  return success && output.id === id ? output : null;
}

export interface SocialCompletionDetails {
  deviceName: string;
  inviteCode?: string;
  totpCode?: string;
  /** Shows that the person signs in from one of the account's devices. */
  device?: DeviceProof;
}

/** Exchanges the receipt: for a session, or for the word that the provider is connected now. */
export function completeSocialSignIn(
  api: ApiClient,
  { id, verifier, receipt }: SocialReturn,
  { deviceName, inviteCode, totpCode, device }: SocialCompletionDetails,
  auth = false,
): Promise<v.InferOutput<typeof Completion>> {
  const codes = { inviteCode: inviteCode || undefined, totpCode: totpCode || undefined };
  const body = { id, verifier, receipt, deviceName, ...codes, device };
  return api.json("POST", "/v2/auth/social/complete", Completion, { body, auth });
}

export function signInErrorText(error: unknown): string {
  return errorMessageOr(error, "Couldn't sign in. Please try again.");
}
