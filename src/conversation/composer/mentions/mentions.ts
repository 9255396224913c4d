/** Whom a message can name with an "@": what is suggested while it is typed, and which roles it names in the end. */
import type { UserSummary } from "../../../../contract/people/people-records";
import { foldText, textFinder } from "../../../../contract/text/searching";
import type { DraftRole } from "../../../application/messages/draft-details";
import type { RoleChoice } from "../../../community/roles/roles-api";

const MOST_SUGGESTIONS = 8;
const MOST_SUGGESTED_ROLES = 3;
/** The service refuses a message with more. */
const MOST_ROLE_MENTIONS = 20;

export type MentionableRole = RoleChoice;

export interface MentionCandidate {
  /** A person's own; that of a role begins with "role:". */
  id: string;
  username: string;
  displayName: string;
  person?: UserSummary;
  role?: MentionableRole;
}

const EVERYONE: MentionCandidate = {
  id: "everyone",
  username: "everyone",
  displayName: "Everyone in this conversation",
};

export interface Mentionable {
  /** "@everyone" calls all of them. */
  all: boolean;
  roles: readonly MentionableRole[];
  members: readonly UserSummary[];
  /** What the community calls them, by their ids. */
  nicknames?: ReadonlyMap<string, string>;
  selfId: string;
}

/** `query` is in lower case. */
export function mentionCandidates(query: string, mentionable: Mentionable): MentionCandidate[] {
  const { all, roles, members, nicknames, selfId } = mentionable;
  const found = all && EVERYONE.username.startsWith(query) ? [EVERYONE] : [];
  found.push(...matchRolesByQuery(roles, query).slice(0, MOST_SUGGESTED_ROLES).map(roleCandidate));
  const isInName = textFinder(query);
  const isMeant = ({ id, username, displayName }: UserSummary) =>
    username.toLowerCase().startsWith(query) || isInName(displayName, nicknames?.get(id));
  // A community can have many thousand members: the search ends with the last one that there is room for.
  for (const member of members) {
    if (found.length >= MOST_SUGGESTIONS) break;
    if (member.id !== selfId && isMeant(member))
      found.push(personCandidate(member, nicknames?.get(member.id)));
  }
  return found;
}

function personCandidate(person: UserSummary, nickname?: string): MentionCandidate {
  const { id, username, displayName } = person;
  return { id, username, displayName: nickname || displayName, person };
}

function roleCandidate(role: MentionableRole): MentionCandidate {
  const { id, name } = role;
  return { id: `role:${id}`, username: name, displayName: roleMentionText(name), role };
}

/** Those of which any word begins like this. */
function matchRolesByQuery(roles: readonly MentionableRole[], query: string): MentionableRole[] {
  const sought = foldText(query);
  return roles.filter(({ name }) => {
    const folded = foldText(name);
    return [folded, ...folded.split(/\s+/)].some((words) => words.startsWith(sought));
  });
}

/** What a picked suggestion writes. */
export function mentionText({ username, role }: MentionCandidate): string {
  return role ? roleMentionText(role.name) : `@${username}`;
}

function roleMentionText(name: string): string {
  return `@${name}`;
}

/** Of the roles that were picked, the ids of those that the text still names. */
export function collectRoleMentions(text: string, picked: Iterable<DraftRole>): string[] {
  // The longest first: a text that names "Head gardeners" doesn't name "Head" as well.
  const byLength = [...picked].sort((one, other) => other.name.length - one.name.length);
  let rest = text;
  const named = byLength.filter(({ name }) => {
    const [before = "", ...after] = rest.split(roleMentionText(name));
    const ends = after.map((next) => !/^[\p{L}\p{N}_]/u.test(next));
    if (!ends.includes(true)) return false;
    rest = [before, ...after].join("\n");
    return true;
  });
  return named.slice(0, MOST_ROLE_MENTIONS).map(({ id }) => id);
}
