/** The questions that lead new members to their roles and channels. */
import * as v from "valibot";
import { lenientAbsent, orNull, record, shownName } from "../reading/record";

export const ONBOARDING_LIMITS = { prompts: 5, options: 10, title: 100, emoji: 16 } as const;

const OnboardingOption = record({
  id: v.string(),
  title: shownName,
  emoji: orNull(v.string()),
  roleIds: v.optional(v.array(v.string()), []),
  channelIds: v.optional(v.array(v.string()), []),
});

const OnboardingPrompt = record({
  id: v.string(),
  title: shownName,
  /** It takes one answer only. */
  single: v.optional(v.boolean(), false),
  required: v.optional(v.boolean(), false),
  options: v.array(OnboardingOption),
});
export type OnboardingPrompt = v.InferOutput<typeof OnboardingPrompt>;

export const OnboardingSettings = record({
  enabled: v.boolean(),
  prompts: v.optional(v.array(OnboardingPrompt), []),
  /** Sent back when they are saved: the service refuses those that were made from earlier ones. */
  rev: lenientAbsent(v.string()),
  /** The options that the user has chosen; null before the first answer. */
  answered: orNull(v.array(v.string())),
  answeredAt: orNull(v.number()),
});
export type OnboardingSettings = v.InferOutput<typeof OnboardingSettings>;

interface AskedPrompt {
  required: boolean;
  options: readonly { id: string }[];
}

export function firstMissingRequiredPrompt<Prompt extends AskedPrompt>(
  prompts: readonly Prompt[],
  selected: ReadonlySet<string>,
): Prompt | null {
  return (
    prompts.find(({ required, options }) => required && !options.some(({ id }) => selected.has(id))) ?? null
  );
}
