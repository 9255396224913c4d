/** How the members of a community are shown in it: by nickname, in the colours of their roles, with a mark for bots. */
import { useEffect, useSyncExternalStore } from "react";
import { type Engine, engineMemory } from "../../application/engine/engine";
import type { Org } from "../../application/records/conversations";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { keepUnchanged } from "../../application/state/unchanged";
import type { MemberRecord, MemberRole } from "../org-records";
import { fetchCommunityMembers } from "./members-api";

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

/** Maps can't be compared, their entries can. */
function contentsOf({ roles, nicknames, bots }: MemberDisplayInfo) {
  return [[...roles], [...nicknames], bots];
}

class MemberDisplays {
  private readonly known = new Map<string, { info: MemberDisplayInfo; at: number }>();
  /** The communities' records that were asked about last. With a new one, somebody's roles may have changed too. */
  private readonly asked = new Map<string, Org | undefined>();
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

  want(orgId: string, org: Org | undefined): void {
    const known = this.known.get(orgId);
    const isFresh = known !== undefined && Date.now() - known.at < FRESH_MS;
    const isNew = this.asked.get(orgId) !== org;
    this.asked.set(orgId, org);
    if (isNew || (!isFresh && !this.loads.has(orgId))) void this.load(orgId);
  }

  async load(orgId: string): Promise<void> {
    const load = {};
    this.loads.set(orgId, load);
    // Without an answer people go by their own names.
    const members = await fetchCommunityMembers(this.engine, orgId).catch(() => null);
    if (this.loads.get(orgId) !== load) return;
    this.loads.delete(orgId);
    if (!members) return;
    const before = this.get(orgId);
    const info = memberDisplayInfo(members);
    const contents = contentsOf(before);
    const isSame = keepUnchanged(contents, contentsOf(info)) === contents;
    this.known.set(orgId, { info: isSame ? before : info, at: Date.now() });
    for (const listener of [...this.listeners]) listener();
  }
}

const displays = engineMemory((engine) => new MemberDisplays(engine));

/** Asks again with each new record of the community, and with a new `refreshKey` once the answer is a minute old. */
export function useCommunityMemberDisplay(orgId: string | null, refreshKey = 0): MemberDisplayInfo {
  const known = displays(useEngine());
  const info = useSyncExternalStore(known.subscribe, () => known.get(orgId));
  const org = useAppState(({ orgs }) => orgs.find(({ id }) => id === orgId));
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key only says when to ask again
  useEffect(() => {
    if (orgId !== null) known.want(orgId, org);
  }, [known, orgId, org, refreshKey]);
  return info;
}

/** After a nickname or a role has changed. The lists that are open show it as soon as the answer is in. */
export function invalidateMemberDisplay(engine: Engine, orgId: string): void {
  void displays(engine).load(orgId);
}
