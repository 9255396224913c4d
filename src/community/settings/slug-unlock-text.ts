import { pluralize } from "../../i18n/pluralize";

/** How far a community is from an invitation link of its own. */
export function slugUnlockText(members: number, needed: number): string {
  const missing = needed - members;
  const people = pluralize(missing, "more person", "more people");
  return `Unlocks at ${needed} members. ${people} to go.`;
}
