/**
 * Answers the app's own web origin from the package: its pages never come from the network. Requests to the
 * service's API go on to it, so that the page itself needs no other origin.
 */
import { access, readFile } from "node:fs/promises";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { net, type Session } from "electron";
import { ORIGIN, VIDEO_EMBED_ORIGIN } from "../../contract/deployment";
import { API_UNAVAILABLE, isAppPath } from "../shared/policy";
import { contentType } from "./content-types";
import type { DesktopNetworkConfig } from "./host";

const POLICY_PROBE_TIMEOUT = 4000;
const HTTPS_ORIGIN = /^https:\/\/[a-z0-9-]+(?:\.[a-z0-9-]+)+$/;
/** What an API answer must never become: a page of the app's origin, or a script that runs in one. */
const EXECUTABLE_DESTINATIONS = new Set<string>([
  "document",
  "iframe",
  "frame",
  "embed",
  "object",
  "script",
  "worker",
  "sharedworker",
  "serviceworker",
  "audioworklet",
  "paintworklet",
]);

const SCRIPT_TYPE = /^(?:text|application)\/(?:x-)?(?:java|ecma|live|j)script/i;

/** What the handler works with; fixed when it is installed. */
interface LocalOrigin {
  partition: Session;
  rendererFolder: string;
  files: ReadonlySet<string>;
  network: DesktopNetworkConfig;
  headers: ReturnType<typeof standardHeaders>;
}

export async function installProtocol(
  partition: Session,
  rendererFolder: string,
  network: DesktopNetworkConfig,
): Promise<void> {
  const [files, learned] = await Promise.all([
    readManifest(rendererFolder),
    learnConnectionOrigins(partition, network.apiOrigin),
  ]);
  const connectOrigins = [...new Set([...network.connectOrigins, ...learned])];
  const headers = standardHeaders(contentSecurityPolicy({ ...network, connectOrigins }));
  const local: LocalOrigin = { partition, rendererFolder, files, network, headers };
  partition.protocol.handle("https", (request) => answer(local, request));
}

function standardHeaders(policy: string) {
  return {
    "Content-Security-Policy": policy,
    "X-Content-Type-Options": "nosniff",
    "Referrer-Policy": "no-referrer",
    "Cache-Control": "no-store",
  };
}

/** Fails when a file of the package is missing: the window would stay blank, and nobody would say why. */
async function readManifest(rendererFolder: string): Promise<ReadonlySet<string>> {
  const files: unknown = JSON.parse(await readFile(join(rendererFolder, "asset-manifest.json"), "utf8"));
  if (!Array.isArray(files)) throw new Error("The asset manifest is not a list");
  await Promise.all(files.map((file) => access(join(rendererFolder, file))));
  return new Set(files);
}

/** The API's own policy names media servers that this build may not know yet. */
async function learnConnectionOrigins(partition: Session, apiOrigin: string): Promise<string[]> {
  try {
    const response = await partition.fetch(apiOrigin, {
      method: "HEAD",
      redirect: "error",
      credentials: "omit",
      cache: "no-store",
      signal: AbortSignal.timeout(POLICY_PROBE_TIMEOUT),
    });
    return response.ok ? webConnectionOrigins(response.headers.get("content-security-policy")) : [];
  } catch {
    return [];
  }
}

export function webConnectionOrigins(policy: string | null): string[] {
  const directives = (policy ?? "").split(";").map((directive) => directive.trim().split(/\s+/));
  const [, ...sources] = directives.find(([name]) => name === "connect-src") ?? [];
  return sources.filter((source) => HTTPS_ORIGIN.test(source));
}

export function contentSecurityPolicy(network: DesktopNetworkConfig): string {
  const { apiOrigin, websocketUrl, connectOrigins } = network;
  const connections = [ORIGIN, apiOrigin, new URL(websocketUrl).origin, ...connectOrigins];
  return [
    "default-src 'self'",
    "script-src 'self'",
    "worker-src 'self' blob:",
    "style-src 'self' 'unsafe-inline'",
    "img-src 'self' blob: data:",
    "media-src 'self' blob:",
    "font-src 'self'",
    `connect-src ${connections.join(" ")}`,
    `frame-src ${VIDEO_EMBED_ORIGIN}`,
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'none'",
    "frame-ancestors 'none'",
  ].join("; ");
}

async function answer(local: LocalOrigin, request: Request): Promise<Response> {
  const url = new URL(request.url);
  if (url.origin !== ORIGIN) return passOn(local, request);
  if (/^\/v[12]\//.test(url.pathname)) return forward(local, request, url);

  const { headers, rendererFolder, files } = local;
  if (request.method !== "GET" && request.method !== "HEAD") {
    return new Response(null, { status: 405, headers });
  }
  if (url.pathname === "/config.json") return Response.json(pageConfiguration(local.network), { headers });
  // The page looks for the web client's service worker; an app whose files are all here has none.
  if (url.pathname === "/sw.js") return new Response(null, { status: 404, headers });
  const path = localAsset(rendererFolder, url.pathname, files);
  if (!path) return new Response("Not found", { status: 404, headers });
  return serveFile(path, request.method, headers);
}

/** Electron keeps the address of the asking page apart from the headers, and the video player plays for nobody without it. */
function passOn({ partition }: LocalOrigin, request: Request): Promise<Response> {
  const headers = new Headers(request.headers);
  if (request.referrer.startsWith("https:")) headers.set("Referer", request.referrer);
  return partition.fetch(new Request(request, { headers }), { bypassCustomProtocolHandlers: true });
}

async function forward(local: LocalOrigin, request: Request, url: URL): Promise<Response> {
  const { headers, network, partition } = local;
  const refused = () => new Response("API documents are not application pages", { status: 403, headers });
  if (EXECUTABLE_DESTINATIONS.has(request.destination)) return refused();
  try {
    const forwarded = new Request(new URL(`${url.pathname}${url.search}`, network.apiOrigin), request);
    const remote = await partition.fetch(forwarded, {
      redirect: "error",
      bypassCustomProtocolHandlers: true,
    });
    if (mayRun(request, remote)) {
      await remote.body?.cancel();
      return refused();
    }
    const answered = new Headers(remote.headers);
    answered.set("Content-Security-Policy", headers["Content-Security-Policy"]);
    answered.set("X-Content-Type-Options", "nosniff");
    return new Response(remote.body, {
      status: remote.status,
      statusText: remote.statusText,
      headers: answered,
    });
  } catch {
    return new Response(API_UNAVAILABLE, { status: 502, headers });
  }
}

/**
 * Electron says of no request what it is for. No frame shows the API there, for the windows refuse to go to it, and with
 * "nosniff" only an answer that calls itself a script can become one.
 */
function mayRun(request: Request, { headers }: Response): boolean {
  return !request.headers.has("sec-fetch-dest") && SCRIPT_TYPE.test(headers.get("content-type") ?? "");
}

/** The page's runtime configuration: it reaches the API through its own origin. */
function pageConfiguration(network: DesktopNetworkConfig) {
  return {
    apiBase: "",
    wsUrl: network.websocketUrl,
    publicUrl: ORIGIN,
    environment: "production",
    firebase: null,
  };
}

/** The file that answers a path, or null. Only files of the manifest and the page document are ever served. */
export function localAsset(rendererFolder: string, path: string, files: ReadonlySet<string>): string | null {
  const decoded = decodePath(path);
  if (decoded === null || /[\\\0]/.test(decoded)) return null;
  if (decoded.split("/").some((segment) => segment === "." || segment === "..")) return null;
  const name = decoded.replace(/^\//, "");
  if (files.has(name)) return join(rendererFolder, name);
  return isAppPath(path) || path === "/capture-picker" ? join(rendererFolder, "index.html") : null;
}

function decodePath(path: string): string | null {
  try {
    return decodeURIComponent(path);
  } catch {
    return null;
  }
}

async function serveFile(path: string, method: string, headers: Record<string, string>): Promise<Response> {
  const file = await net.fetch(pathToFileURL(path).href);
  const answered = new Headers(file.headers);
  const own = { ...headers, "Content-Type": contentType(path) };
  for (const [name, value] of Object.entries(own)) answered.set(name, value);
  return new Response(method === "HEAD" ? null : file.body, { status: file.status, headers: answered });
}
