/** A service that offers these optional parts. */
import type { ServerInfo } from "../../../contract/server-info";

export function serverWith(...features: string[]): ServerInfo {
  return {
    version: "1",
    api: 2,
    minClientApi: 1,
    instanceName: null,
    registration: "open",
    calling: false,
    attachmentMaxBytes: 1,
    features,
  };
}
