/** What was changed, for people who read about it. */
import { USAGE_METRIC_LABELS } from "../../contract/communities/usage-labels";

/** Where the name that it has in requests isn't one of theirs. */
const NAMES: Readonly<Record<string, string>> = {
  ...USAGE_METRIC_LABELS,
  accent: "accent colour",
  background: "background tint",
  discoverable: "whether it's in Discover",
  enabled: "who sees it",
  faq: "FAQ",
  inviteSlug: "custom invitation link",
  joinPolicy: "who can join",
  leaderboards: "leaderboard",
  mainChannelIds: "main channels",
  onboardingRequired: "onboarding before chatting",
  sections: "order of the cards",
  showWhoRunsIt: "who runs it",
  startChannelId: "starting channel",
  visibility: "who can find it",
};

export function nameChanges(changes: object): string {
  return Object.keys(changes)
    .map((key) => NAMES[key] ?? key)
    .join(", ");
}
