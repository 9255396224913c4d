/** What a card shows of a person, as far as it has arrived. Whatever is missing only leaves its part of the card out. */
import { type DependencyList, useCallback, useEffect, useState } from "react";
import type { UserProfile } from "../../../contract/people/people-records";
import { ApiError } from "../../application/api/api";
import { fetchUserProfile } from "../../application/api/people-api";
import type { Engine } from "../../application/engine/engine";
import { ReadableError } from "../../application/readable-error";
import { useAppState, useEngine, useServerFeature } from "../../application/state/engine-context";
import { useOnlineData } from "../../application/ui/data/online-data";
import { fetchCommunityMembers } from "../../community/members/members-api";
import type { MemberRecord } from "../../community/org-records";
import { fetchCommunityMemberProfile, withCommunityProfile } from "../community-profile";
import { fetchBlockedUsers } from "../privacy";

interface ShownProfile {
  profile: UserProfile | null;
  /** Why there is none. */
  error: string | null;
}

export function useShownProfile(userId: string, orgId: string | null): ShownProfile {
  const engine = useEngine();
  const revision = useAppState((state) => state.profilesRev);
  const hasOwnThere = useServerFeature("community-profiles");
  const { data, error } = useOnlineData(
    () => loadProfile(engine, userId, hasOwnThere ? orgId : null),
    [engine, userId, orgId, hasOwnThere, revision],
  );
  // Whether somebody is there changes while the card is open; the rest comes with a new revision.
  const online = useAppState(({ users }) => users[userId]?.online) ?? data?.online ?? null;
  const presence = useAppState(({ users }) => users[userId]?.presence) ?? data?.presence ?? null;
  return { profile: data && { ...data, online, presence }, error };
}

async function loadProfile(engine: Engine, userId: string, orgId: string | null): Promise<UserProfile> {
  try {
    const profile = await fetchUserProfile(engine, userId);
    if (orgId === null) return profile;
    const there = await fetchCommunityMemberProfile(engine, orgId, userId).catch(() => null);
    return there ? withCommunityProfile(profile, there.profile) : profile;
  } catch (error) {
    if (error instanceof ApiError && (error.status === 404 || error.status === 403)) {
      throw new ReadableError("This profile isn't available to you.");
    }
    throw error instanceof ReadableError ? error : new ReadableError("Couldn't load this profile.");
  }
}

/** Null until it is known. What the user does on the card shows at once, and what another device does soon after. */
export function useBlocked(userId: string) {
  const engine = useEngine();
  const revision = useAppState((state) => state.connectionsRev);
  return useLoaded<boolean>(
    async () => (await fetchBlockedUsers(engine)).includes(userId),
    [engine, userId, revision],
  );
}

export function useRoles(profile: UserProfile | null, orgId: string | null): MemberRecord["customRoles"] {
  const engine = useEngine();
  const { id, username } = profile ?? {};
  const [roles] = useLoaded<MemberRecord["customRoles"]>(async () => {
    if (!orgId || !username) return null;
    const members = await fetchCommunityMembers(engine, orgId, username);
    return members.find((member) => member.id === id)?.customRoles ?? [];
  }, [engine, orgId, id, username]);
  return roles ?? [];
}

function useLoaded<Value>(loader: () => Promise<Value | null>, dependencies: DependencyList) {
  const [value, setValue] = useState<Value | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the caller says what the load depends on
  const load = useCallback(loader, dependencies);
  useEffect(() => {
    let isWanted = true;
    load().then(
      (loaded) => isWanted && setValue(loaded),
      // The card does without.
      () => {},
    );
    return () => {
      isWanted = false;
    };
  }, [load]);
  return [value, setValue] as const;
}
