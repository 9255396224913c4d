import type { Session } from "electron";
import { ORIGIN } from "../../../contract/deployment";
import { BROWSER_BRIDGE_VERSION } from "../../shared/policy";
import type { Host } from "../host";
import { emitState } from "../state";

const TIMEOUT = 5000;
const SIZE_LIMIT = 1024;

/** Finds out whether the web deployment has the page that hands a browser sign-in back to this app. */
export async function probeBrowserHandoff(host: Host, partition: Session): Promise<void> {
  try {
    const response = await partition.fetch(`${ORIGIN}/desktop-bridge.json`, {
      redirect: "error",
      cache: "no-store",
      signal: AbortSignal.timeout(TIMEOUT),
      bypassCustomProtocolHandlers: true,
    });
    const isJson = response.headers.get("content-type")?.includes("application/json");
    const isSmall = Number(response.headers.get("content-length") ?? 0) < SIZE_LIMIT;
    if (!response.ok || !isJson || !isSmall) return;
    const document: unknown = await response.json();
    const version =
      typeof document === "object" && document !== null && "version" in document && document.version;
    host.browserHandoff = version === BROWSER_BRIDGE_VERSION;
  } catch {
    return; // Offline, or a deployment without the page: sign-in then goes straight to the provider.
  }
  emitState(host);
}
