/**
 * What the user may do in a community. The service decides it again with every request; here it only decides what is
 * offered. While a newer answer is on its way the last one holds, so that no button comes and goes.
 */
import { useCallback, useEffect, useMemo, useSyncExternalStore } from "react";
import { type Engine, engineMemory } from "../../application/engine/engine";
import { errorMessageOr } from "../../application/readable-error";
import type { Conversation, Org } from "../../application/records/conversations";
import { useAppState, useEngine, useServerFeature } from "../../application/state/engine-context";
import { fetchOrgDetail } from "../org-api";
import type { OrgDetail, OrgPermissions } from "../org-records";

interface Known {
  detail: OrgDetail | null;
  /** Why there is no newer one. */
  error: string | null;
}

const UNKNOWN: Known = { detail: null, error: null };

class OrgDetails {
  private readonly known = new Map<string, Known>();
  /** The records that were asked about last. With a new record of a community, rights may have changed too. */
  private readonly asked = new Map<string, Org>();
  private readonly listeners = new Set<() => void>();

  constructor(private readonly engine: Engine) {}

  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  get(orgId: string | undefined): Known {
    return (orgId !== undefined && this.known.get(orgId)) || UNKNOWN;
  }

  /** However many screens ask, each record is asked about once. */
  want(org: Org): void {
    if (this.asked.get(org.id) !== org) void this.load(org);
  }

  async load(org: Org): Promise<void> {
    this.asked.set(org.id, org);
    const answer = await fetchOrgDetail(this.engine, org.id).then(
      (detail) => ({ detail, error: null }),
      (failure) => ({ error: errorMessageOr(failure, "Couldn't load this. Try again.") }),
    );
    if (this.asked.get(org.id) !== org) return;
    this.known.set(org.id, { ...this.get(org.id), ...answer });
    for (const listener of [...this.listeners]) listener();
  }
}

const details = engineMemory((engine) => new OrgDetails(engine));

export interface OrgDetailView extends Known {
  perms: OrgPermissionSummary;
  reload: () => void;
}

export function useOrgDetail(orgId: string | null): OrgDetailView {
  const known = details(useEngine());
  const org = useAppState((state) => state.orgs.find(({ id }) => id === orgId) ?? null);
  const { detail, error } = useSyncExternalStore(known.subscribe, () => known.get(org?.id));
  useEffect(() => {
    if (org) known.want(org);
  }, [known, org]);
  const reload = useCallback(() => {
    if (org) void known.load(org);
  }, [known, org]);
  const perms = useMemo(() => orgPermissionSummary(detail), [detail]);
  return { detail, perms, error, reload };
}

export interface OrgPermissionSummary
  extends Pick<
    OrgPermissions,
    | "canCreateChannels"
    | "canManageChannels"
    | "canInvite"
    | "canManageOrg"
    | "canBan"
    | "isOwner"
    | "effective"
  > {
  /** Also channels that stand in no category. */
  canCreateTop: boolean;
}

const NOTHING_ALLOWED: OrgPermissionSummary = {
  canCreateChannels: false,
  canCreateTop: false,
  canManageChannels: false,
  canInvite: false,
  canManageOrg: false,
  canBan: false,
  isOwner: false,
  effective: [],
};

export function orgPermissionSummary(detail: OrgDetail | null): OrgPermissionSummary {
  if (!detail) return NOTHING_ALLOWED;
  const { permissions } = detail;
  const { canCreateChannels, canManageChannels, canInvite, canManageOrg, canBan } = permissions;
  const { isOwner, effective } = permissions;
  return {
    canCreateChannels,
    canCreateTop: holdsPermission(permissions, "channels.create"),
    canManageChannels: isOwner || canManageChannels,
    canInvite,
    canManageOrg,
    canBan,
    isOwner,
    effective,
  };
}

export interface CommunityAccess extends Pick<OrgPermissions, "isOwner" | "effective"> {
  myRoleIds: readonly string[];
}

/** Null stands for no rights: nothing is known yet, or the user isn't in the community. */
export function useCommunityAccess(orgId: string | null): CommunityAccess | null {
  const { detail } = useOrgDetail(orgId);
  return useMemo(() => {
    if (!detail) return null;
    const { isOwner, effective } = detail.permissions;
    return { isOwner, effective, myRoleIds: detail.myRoles.map(({ id }) => id) };
  }, [detail]);
}

export function holdsPermission(
  { isOwner, effective }: Pick<OrgPermissions, "isOwner"> & { effective: readonly string[] },
  key: string,
): boolean {
  return isOwner || effective.includes(key);
}

/** False also until it is known. */
export function useCanManageWebhooks(channel: Pick<Conversation, "type" | "voice" | "orgId">): boolean {
  const isOffered = useServerFeature("channel-webhooks") && channel.type === "CHANNEL" && !channel.voice;
  const { perms } = useOrgDetail(isOffered ? channel.orgId : null);
  return perms.canManageOrg || holdsPermission(perms, "webhooks.manage");
}
