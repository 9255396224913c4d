import type { OnboardingPrompt } from "../../../contract/communities/onboarding-settings";

type Choice = Pick<OnboardingPrompt, "single"> & { options: readonly { id: string }[] };

/** A second answer takes the place of the first where there can be only one. */
export function toggleOnboardingOption(
  selected: ReadonlySet<string>,
  { single, options }: Choice,
  optionId: string,
): Set<string> {
  const next = new Set(selected);
  if (next.delete(optionId)) return next;
  if (single) for (const { id } of options) next.delete(id);
  return next.add(optionId);
}
