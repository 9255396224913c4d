/** A community's channels where the service has no categories: those of the whole, of each branch and of each team. */
import type { Conversation } from "../../../contract/conversations/conversation-records";
import type { AppState } from "../../application/state/app-state";

interface ScopeGroup {
  key: string;
  title: string;
  channels: Conversation[];
}

const CHANNEL_SCOPE_ORDER = ["ORG", "BRANCH", "TEAM"];

function placeOf(scope: string): number {
  const place = CHANNEL_SCOPE_ORDER.indexOf(scope);
  return place < 0 ? CHANNEL_SCOPE_ORDER.length : place;
}

function titleOf(scope: string, name: string | null): string {
  if (scope === "ORG") return "Channels";
  return name || (scope === "TEAM" ? "Team" : "Branch");
}

export function groupChannelsByScope({ conversations }: AppState, orgId: string | null): ScopeGroup[] {
  const groups = new Map<string, ScopeGroup & { scope: string }>();
  for (const channel of Object.values(conversations)) {
    if (orgId === null || channel.type !== "CHANNEL" || channel.orgId !== orgId || channel.voice) continue;
    const scope = channel.scope || "ORG";
    const key = `${scope}:${channel.scopeId || orgId}`;
    const group = groups.get(key) ?? { key, scope, title: titleOf(scope, channel.scopeName), channels: [] };
    group.channels.push(channel);
    groups.set(key, group);
  }
  return [...groups.values()]
    .sort((one, other) => placeOf(one.scope) - placeOf(other.scope) || one.title.localeCompare(other.title))
    .map(({ key, title, channels }) => ({
      key,
      title,
      channels: channels.sort((one, other) => (one.name ?? "").localeCompare(other.name ?? "")),
    }));
}
