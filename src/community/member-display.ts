/** How the members of a community are shown in it: by nickname, in the colours of their roles, with a mark for bots. */
import { useEffect, useSyncExternalStore } from "react";
import { type Engine, engineMemory } from "../application/engine/engine";
import { useEngine } from "../application/state/engine-context";
import { fetchCommunityMembers } from "./members-api";
import type { MemberRecord, MemberRole } from "./org-records";

/** However many messages and lists ask, the members are fetched once in this time. */
const FRESH_MS = 60_000;

export interface MemberDisplayInfo {
  /** By user, like the nicknames. */
  roles: ReadonlyMap<string, readonly MemberRole[]>;
  nicknames: ReadonlyMap<string, string>;
  bots: readonly MemberRecord[];
}

const NOTHING_KNOWN: MemberDisplayInfo = { roles: new Map(), nicknames: new Map(), bots: [] };

export function memberDisplayInfo(members: readonly MemberRecord[]): MemberDisplayInfo {
  const named = members.filter(({ nickname }) => nickname?.trim());
  return {
    roles: new Map(members.map(({ id, customRoles }) => [id, customRoles])),
    nicknames: new Map(named.map(({ id, nickname }) => [id, nickname ?? ""])),
    bots: members.filter(({ bot }) => bot),
  };
}

class MemberDisplays {
  private readonly known = new Map<string, { info: MemberDisplayInfo; at: number }>();
  private readonly loads = new Map<string, object>();
  private readonly listeners = new Set<() => void>();

  constructor(private readonly engine: Engine) {}

  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  get(orgId: string | null): MemberDisplayInfo {
    return (orgId !== null && this.known.get(orgId)?.info) || NOTHING_KNOWN;
  }

  want(orgId: string): void {
    const known = this.known.get(orgId);
    const isFresh = known !== undefined && Date.now() - known.at < FRESH_MS;
    if (!isFresh && !this.loads.has(orgId)) void this.load(orgId);
  }

  async load(orgId: string): Promise<void> {
    const load = {};
    this.loads.set(orgId, load);
    // Without an answer people go by their own names.
    const members = await fetchCommunityMembers(this.engine, orgId).catch(() => null);
    if (this.loads.get(orgId) !== load) return;
    this.loads.delete(orgId);
    if (!members) return;
    this.known.set(orgId, { info: memberDisplayInfo(members), at: Date.now() });
    for (const listener of [...this.listeners]) listener();
  }
}

const displays = engineMemory((engine) => new MemberDisplays(engine));

/** A new `refreshKey` asks again once the known answer is a minute old. */
export function useCommunityMemberDisplay(orgId: string | null, refreshKey = 0): MemberDisplayInfo {
  const known = displays(useEngine());
  const info = useSyncExternalStore(known.subscribe, () => known.get(orgId));
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key only says when to ask again
  useEffect(() => {
    if (orgId !== null) known.want(orgId);
  }, [known, orgId, refreshKey]);
  return info;
}

/** After a nickname or a role has changed. The lists that are open show it as soon as the answer is in. */
export function invalidateMemberDisplay(engine: Engine, orgId: string): void {
  void displays(engine).load(orgId);
}
