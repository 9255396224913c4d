/** What is left to do for somebody who has just joined a community. */
import type { Org } from "../../../contract/communities/community-records";

export function asksQuestions({ onboarding, onboardingDone, myRole }: Org): boolean {
  return onboarding && !onboardingDone && myRole !== "GUEST";
}

export function hasFirstSteps(org: Org): boolean {
  return org.rulesChannel?.mustAgree === true || asksQuestions(org);
}
