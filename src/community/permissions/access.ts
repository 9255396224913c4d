/**
 * What the user may do in a community. The service decides it again with every request; here it only decides what is
 * offered. While a newer answer is on its way the last one holds, so that no button comes and goes.
 */
import { useCallback, useMemo } from "react";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import type { Engine } from "../../application/engine/engine";
import { useAppState, useEngine, useServerFeature } from "../../application/state/engine-context";
import { serviceCache } from "../../application/state/service-cache";
import { useServed } from "../../application/state/use-served";
import { fetchOrgDetail } from "../org-api";
import type { OrgDetail, OrgPermissions } from "../org-records";

const details = serviceCache({ load: fetchOrgDetail, follows: "communitiesRev" });

interface OrgDetailView {
  detail: OrgDetail | null;
  /** Why there is no newer one. */
  error: string | null;
  perms: OrgPermissionSummary;
  reload: () => void;
}

export function useOrgDetail(orgId: string | null): OrgDetailView {
  const known = details(useEngine());
  const id = useAppState(({ orgs }) => orgs.find((org) => org.id === orgId)?.id ?? null);
  const { value: detail, error } = useServed(details, id);
  const reload = useCallback(() => {
    if (id !== null) void known.refresh(id);
  }, [known, id]);
  const perms = useMemo(() => orgPermissionSummary(detail), [detail]);
  return { detail, perms, error, reload };
}

/** Those into which the user may invite others. Where that can't be found out now, it isn't offered. */
export async function invitableAmong(
  engine: Engine,
  orgIds: readonly string[],
): Promise<ReadonlySet<string>> {
  const known = details(engine);
  const answers = await Promise.allSettled(orgIds.map((id) => known.fetch(id)));
  const isOpen = (_: string, index: number) => {
    const answer = answers[index];
    return answer?.status === "fulfilled" && answer.value.permissions.canInvite;
  };
  return new Set(orgIds.filter(isOpen));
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

interface CommunityAccess extends Pick<OrgPermissions, "isOwner" | "effective"> {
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

/** Owners and admins have their powers without any role, and no channel takes them away. */
export function useIsLeader(orgId: string): boolean {
  const role = useAppState(({ orgs }) => orgs.find(({ id }) => id === orgId)?.myRole);
  return role === "OWNER" || role === "ADMIN";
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
