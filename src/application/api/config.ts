/**
 * Where the page finds the service. The page keeps one configuration for its whole life: the copy of the last
 * start when there is one, else the document that its own origin serves. A newer document is stored for the
 * next start, so no address changes under a running socket.
 */
import * as v from "valibot";
import { orNull, record, text } from "../../../contract/reading/record";

const CACHE_KEY = "vantro.config.v1";

function isLoopbackHost({ hostname }: URL): boolean {
  return hostname === "localhost" || hostname === "127.0.0.1" || hostname.endsWith(".localhost");
}

/** The URL, when it is encrypted with this scheme or stays on this machine. */
function secureUrl(address: string, scheme: "https:" | "wss:"): URL | null {
  if (!URL.canParse(address)) return null;
  const url = new URL(address);
  const plainScheme = scheme === "https:" ? "http:" : "ws:";
  return url.protocol === scheme || (url.protocol === plainScheme && isLoopbackHost(url)) ? url : null;
}

function isServiceOrigin(address: string): boolean {
  if (address === "") return true;
  const url = secureUrl(address, "https:");
  return url !== null && url.href === `${url.origin}/`;
}

/** The public identifiers of the project that sends push messages. */
const PushConfig = record({
  apiKey: v.pipe(v.string(), v.minLength(10), v.maxLength(100)),
  projectId: v.pipe(v.string(), v.regex(/^[a-z][a-z0-9-]{4,61}[a-z0-9]$/)),
  messagingSenderId: v.pipe(v.string(), v.regex(/^[0-9]{3,20}$/)),
  appId: v.pipe(
    v.string(),
    v.regex(/^[0-9]+:[0-9]+:web:[0-9a-f]+$/, "firebase.appId must be a web app's id (1:…:web:…)"),
  ),
  vapidKey: v.pipe(
    v.string(),
    v.regex(/^[A-Za-z0-9_-]{80,100}$/, "firebase.vapidKey must be the Web Push key pair's public key"),
  ),
});
export type PushConfig = v.InferOutput<typeof PushConfig>;

const RuntimeConfig = record({
  /** The service's origin without a slash at its end; empty for the page's own. */
  apiBase: v.optional(
    v.pipe(
      text(200),
      v.check(isServiceOrigin, "apiBase must be empty or an https origin"),
      v.transform((address) => address && new URL(address).origin),
    ),
    "",
  ),
  wsUrl: orNull(
    v.pipe(
      text(300),
      v.check((address) => secureUrl(address, "wss:") !== null, "wsUrl must be a wss:// URL"),
    ),
  ),
  publicUrl: orNull(text(200)),
  environment: v.optional(v.picklist(["development", "staging", "production"]), "production"),
  firebase: orNull(PushConfig),
});
export type RuntimeConfig = v.InferOutput<typeof RuntimeConfig>;

let current: RuntimeConfig = v.parse(RuntimeConfig, {});

export function getRuntimeConfig(): RuntimeConfig {
  return current;
}

/** Empty for the page's own origin. */
export function getApiBase(): string {
  return current.apiBase;
}

export function socketUrl(): string {
  if (current.wsUrl) return current.wsUrl;
  if (current.apiBase) return `${current.apiBase.replace(/^http/, "ws")}/v1/ws`;
  return `${location.protocol === "https:" ? "wss:" : "ws:"}//${location.host}/v1/ws`;
}

/** Where other programs reach the service. The page may do so by its own origin, which answers nobody else. */
export function serviceOrigin(): string {
  return getApiBase() || new URL(socketUrl()).origin.replace(/^ws/, "http");
}

/** Called once, before the app renders. Its failure is for the user to see. */
export async function initRuntimeConfig(request = fetch): Promise<RuntimeConfig> {
  // The desktop host lets the page reach only what the newest configuration names.
  const cached = window.vantroDesktop ? null : readCachedRuntimeConfig();
  if (!cached) {
    const config = await refreshRuntimeConfig(request);
    writeCachedRuntimeConfig(config);
    return config;
  }
  current = cached;
  // Without a valid document the next start has to fail visibly, not to go on with the old copy.
  loadRuntimeConfig(request).then(writeCachedRuntimeConfig, () => writeCachedRuntimeConfig(null));
  return cached;
}

export async function refreshRuntimeConfig(request = fetch): Promise<RuntimeConfig> {
  current = await loadRuntimeConfig(request);
  return current;
}

export async function loadRuntimeConfig(request = fetch): Promise<RuntimeConfig> {
  const read = v.safeParse(RuntimeConfig, await fetchDocument(request));
  if (read.success) return read.output;
  throw new Error(`config.json is invalid: ${read.issues[0].message || "unreadable"}`);
}

/** A service without the document lives at the page's own origin, which is what an empty document says. */
async function fetchDocument(request: typeof fetch): Promise<unknown> {
  try {
    const answer = await request("/config.json", { cache: "no-store", credentials: "omit" });
    const isJson = answer.headers.get("content-type")?.includes("json");
    return answer.ok && isJson ? await answer.json() : {};
  } catch {
    return {};
  }
}

export function readCachedRuntimeConfig(): RuntimeConfig | null {
  try {
    return v.parse(RuntimeConfig, JSON.parse(localStorage.getItem(CACHE_KEY) ?? ""));
  } catch {
    return null;
  }
}

function writeCachedRuntimeConfig(config: RuntimeConfig | null): void {
  try {
    if (config) localStorage.setItem(CACHE_KEY, JSON.stringify(config));
    else localStorage.removeItem(CACHE_KEY);
  } catch {
    // Without storage the page waits for the document at every start.
  }
}
