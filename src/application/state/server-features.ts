import type { AppState } from "./app-state";

/** Whether the service has one of its optional parts. */
export function hasServerFeature({ server }: Pick<AppState, "server">, feature: string): boolean {
  return server?.features.includes(feature) ?? false;
}

export function hasCommunityChannels(state: Pick<AppState, "server">): boolean {
  return hasServerFeature(state, "community-channels");
}
