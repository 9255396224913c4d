/*
 * Reads and writes a community's onboarding on the server, and brings what is held locally up to
 * date after a write. Both writes wait for the server first, so a refused one throws before
 * anything is refreshed.
 */
import { OnboardingSettings } from "../../../contract/communities/onboarding-settings";
import type { ApiOwner } from "../../application/api/api";
import { path } from "../../application/api/path";
import { refreshCommunities } from "../../application/engine/connection/places";
import type { Engine } from "../../application/engine/engine";
import { serviceCache } from "../../application/state/service-cache";
import { reloadCommunityChannels } from "../../community/channels/channel-lists";
import type { WrittenPrompt } from "./question-rows";

export function fetchOnboarding({ api }: ApiOwner, orgId: string): Promise<OnboardingSettings> {
  return api.json("GET", path`/v1/orgs/${orgId}/onboarding`, OnboardingSettings);
}

export const communityOnboarding = serviceCache({ load: fetchOnboarding, follows: "communitiesRev" });

export async function saveOnboarding(
  engine: Engine,
  orgId: string,
  enabled: boolean,
  prompts: readonly WrittenPrompt[],
  baseRev?: string,
): Promise<void> {
  const body = { enabled, prompts, baseRev };
  await engine.api.call("PUT", path`/v1/orgs/${orgId}/onboarding`, { body });
  await refreshCommunities(engine);
}

/** The whole new choice. It may give roles and open channels. */
export async function submitOnboardingAnswers(
  engine: Engine,
  orgId: string,
  optionIds: readonly string[],
): Promise<void> {
  await engine.api.call("POST", path`/v1/orgs/${orgId}/onboarding/answers`, { body: { optionIds } });
  // Both reloads are awaited, so the caller goes on only when they are done. A failure in either
  // rejects as well, although the answers have already been sent and accepted by then.
  await refreshCommunities(engine);
  await reloadCommunityChannels(engine, orgId);
}
