/*
 * Loads, saves and agrees to a community's rules, and reads what the user's own record says of
 * them. The rules and that record are held apart, so both writing calls refresh the communities
 * before they return.
 */
import type { RulesChannelSummary } from "../../../contract/communities/community-records";
import { CommunityRules } from "../../../contract/communities/community-rule-records";
import type { ApiOwner } from "../../application/api/api";
import { path } from "../../application/api/path";
import { refreshCommunities } from "../../application/engine/connection/places";
import type { Engine } from "../../application/engine/engine";
import { useAppState } from "../../application/state/engine-context";
import { serviceCache } from "../../application/state/service-cache";
import { type RulesDraft, titledRules } from "./rules-draft";

export function fetchCommunityRules({ api }: ApiOwner, orgId: string): Promise<CommunityRules> {
  return api.json("GET", path`/v1/orgs/${orgId}/rules`, CommunityRules);
}

export const communityRules = serviceCache({ load: fetchCommunityRules, follows: "communitiesRev" });

export async function saveCommunityRules(
  engine: Engine,
  orgId: string,
  { channelId, required, rows }: RulesDraft,
  baseRev: string | undefined,
): Promise<CommunityRules> {
  // Sifted before the request is built, because whether agreement can be required depends on what
  // is left.
  const rules = titledRules(rows);
  // An empty list can't require agreement: with the switch on but no rules left, required goes out
  // as false.
  const body = { channelId, required: required && rules.length > 0, rules, baseRev };
  const saved = await engine.api.json("PUT", path`/v1/orgs/${orgId}/rules`, CommunityRules, { body });
  await refreshCommunities(engine);
  return saved;
}

export async function agreeToCommunityRules(engine: Engine, orgId: string): Promise<CommunityRules> {
  const agreed = await engine.api.json("POST", path`/v1/orgs/${orgId}/rules/agree`, CommunityRules);
  // The record read by useRulesChannel tells whether the user still has to agree, so it is fetched
  // anew before the caller goes on.
  await refreshCommunities(engine);
  return agreed;
}

/** What a member's own record of a community tells of its rules. */
export function useRulesChannel(orgId: string | null): RulesChannelSummary | null {
  // Null stands for no id, an unknown community and one without a rules channel alike.
  return useAppState(({ orgs }) => orgs.find(({ id }) => id === orgId)?.rulesChannel ?? null);
}
