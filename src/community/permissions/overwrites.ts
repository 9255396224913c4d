/** What a category or a channel changes for everyone, for a role or for a member, capability by capability. */
import { compareStrings } from "../../application/lists/conversation-lists";
import type { Override, PermissionOverwrite } from "./overwrites-api";

export const EVERYONE = "everyone";
const VIEW = "channels.view";

export type OverrideState = "deny" | "inherit" | "allow";

export const TRI_STATE_CHOICES: readonly { state: OverrideState; label: string }[] = [
  { state: "deny", label: "Deny" },
  { state: "inherit", label: "Inherit" },
  { state: "allow", label: "Allow" },
];

type Lists = Pick<Override, "allow" | "deny">;
type Overwrites = readonly PermissionOverwrite[];

/**
 * One change to the rules as they are when it is saved. The service takes a subject's rules as a whole, so whoever sent
 * those that a dialog was opened with would undo what others have changed since. Null when there is nothing to change.
 */
export type OverwriteChange = (overwrites: Overwrites) => Override | null;

export function overrideStateOf(overwrite: Lists | undefined, key: string): OverrideState {
  if (overwrite?.allow.includes(key)) return "allow";
  return overwrite?.deny.includes(key) ? "deny" : "inherit";
}

export function setOverrideState(overwrite: Lists | undefined, key: string, state: OverrideState): Lists {
  const without = (keys: readonly string[] = []) => keys.filter((other) => other !== key);
  return {
    allow: [...without(overwrite?.allow), ...(state === "allow" ? [key] : [])],
    deny: [...without(overwrite?.deny), ...(state === "deny" ? [key] : [])],
  };
}

const KINDS = ["everyone", "role", "member"];

export function sortOverrideSubjects(overwrites: Overwrites): PermissionOverwrite[] {
  return overwrites.toSorted(
    (one, other) =>
      KINDS.indexOf(one.kind) - KINDS.indexOf(other.kind) ||
      compareStrings(one.label.toLowerCase(), other.label.toLowerCase()),
  );
}

function changesAnything({ allow, deny }: Lists): boolean {
  return allow.length > 0 || deny.length > 0;
}

export function overriddenSubjects(overwrites: Overwrites): string[] {
  return overwrites.filter(changesAnything).map(({ subject }) => subject);
}

export function isChannelPrivate(overwrites: Overwrites): boolean {
  return overrideStateOf(overwriteFor(overwrites, EVERYONE), VIEW) === "deny";
}

/** Without the rules, more people would see it. */
export function keepsAnybodyOut(overwrites: Overwrites): boolean {
  return overwrites.some(({ deny }) => deny.includes(VIEW));
}

/** Whether a change lets people in who were kept out. Whoever only gives a role or a member more has named them. */
export function opensPlace(overwrites: Overwrites, changed: Override | null, isClosed: boolean): boolean {
  if (!changed) return false;
  const before = overrideStateOf(overwriteFor(overwrites, changed.subject), VIEW);
  const after = overrideStateOf(changed, VIEW);
  if (before === "deny") return after !== "deny";
  return isClosed && changed.subject === EVERYONE && before !== "allow" && after === "allow";
}

/** Who sees a private channel, beside owners and admins. */
export function channelViewGrantees(overwrites: Overwrites): PermissionOverwrite[] {
  return sortOverrideSubjects(
    overwrites.filter(({ subject, allow }) => subject !== EVERYONE && allow.includes(VIEW)),
  );
}

export function overwriteFor(overwrites: Overwrites, subject: string): PermissionOverwrite | undefined {
  return overwrites.find((overwrite) => overwrite.subject === subject);
}

/** Whether somebody has less of their own after a change. What roles give them may still make up for it. */
export function takesFrom(overwrites: Overwrites, subject: string, changed: Override | null): boolean {
  if (changed?.subject !== subject) return false;
  const { allow = [], deny = [] } = overwriteFor(overwrites, subject) ?? {};
  return allow.some((key) => !changed.allow.includes(key)) || changed.deny.some((key) => !deny.includes(key));
}

/** Takes back what the user has seen of a subject's rules. A channel that somebody has closed since stays closed. */
export function withoutRules(overwrites: Overwrites, { subject, allow, deny }: Override): Override {
  const now = overwriteFor(overwrites, subject);
  return {
    subject,
    allow: now?.allow.filter((key) => !allow.includes(key)) ?? [],
    deny: now?.deny.filter((key) => !deny.includes(key)) ?? [],
  };
}

export function everyoneViewOverride(overwrites: Overwrites, isPrivate: boolean): Override {
  const lists = setOverrideState(overwriteFor(overwrites, EVERYONE), VIEW, isPrivate ? "deny" : "inherit");
  return { subject: EVERYONE, ...lists };
}

export function channelViewOverrideFor(overwrites: Overwrites, subject: string, grant: boolean): Override {
  const lists = setOverrideState(overwriteFor(overwrites, subject), VIEW, grant ? "allow" : "inherit");
  return { subject, ...lists };
}
