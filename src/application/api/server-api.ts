import { ServerInfo } from "../../../contract/server-info";
import type { ApiClient } from "./api";

/** What the service says about itself to everybody. */
export function fetchServerInfo(api: ApiClient, signal?: AbortSignal): Promise<ServerInfo> {
  return api.json("GET", "/v1/server-info", ServerInfo, { auth: false, signal });
}
