/** People to choose from: those of a community, or everybody. */
import { useCallback } from "react";
import type { UserSummary } from "../../../contract/people/people-records";
import { searchUsers } from "../../application/api/people-api";
import { failWith } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import type { ChoiceGroup, ChosenKind } from "../../application/ui/lists/choice-kinds";
import { PersonAvatar, PersonSummary } from "../../people/person-summary";
import { fetchCommunityMembers } from "../members/members-api";
import type { MemberRecord } from "../org-records";

/**
 * Just the fields that the pickers draw. The optional ones may be missing, which lets records from
 * different sources be listed the same way.
 */
export type Person = Pick<UserSummary, "id" | "displayName" | "username" | "avatarColor"> &
  Partial<Pick<UserSummary, "photoRev" | "online" | "presence" | "homeServer">>;

export const PERSON: ChosenKind<Person> = {
  keyOf: ({ id }) => id,
  nameOf: ({ displayName }) => displayName,
  look: "person-row",
  row: (person) => <PersonSummary person={person} withPresence />,
  chip: (person) => (
    <>
      <PersonAvatar person={person} size={20} />
      <span dir="auto">{person.displayName}</span>
    </>
  ),
  searchLabel: "Search by name or @username",
  // Without words the list itself is empty; with words it is only the search that found nothing.
  empty: (words) => (words ? "No one matches." : "There is nobody to choose."),
};

/** Among everybody, strangers are found by their whole username alone. */
export const NO_STRANGER_FOUND = "No one found. Try their exact @username.";

/**
 * Wraps a flat list as the single group without a heading that the choice lists expect. It is
 * generic so that members keep their fuller type.
 */
export function peopleGroup<Item extends Person>(items: readonly Item[]): ChoiceGroup<Item>[] {
  return [{ key: "people", title: null, items }];
}

/**
 * Handles the failures of both searches below, so that they are told in the same sentence.
 */
const noSearch = failWith("Couldn't search right now.");

/**
 * The function handed back stays the same until the engine or the community changes, so drawing
 * the parent again doesn't give the list a new search. The words go to the service, which does the
 * matching.
 */
export function useMembers(orgId: string): (words: string) => Promise<ChoiceGroup<MemberRecord>[]> {
  const engine = useEngine();
  return useCallback(
    async (words) => peopleGroup(await fetchCommunityMembers(engine, orgId, words).catch(noSearch)),
    [engine, orgId],
  );
}

/**
 * Works like useMembers but isn't bound to a community, so only the engine can replace the
 * function.
 */
export function useEverybody(): (words: string) => Promise<ChoiceGroup<Person>[]> {
  const engine = useEngine();
  return useCallback(
    async (words) => peopleGroup(await searchUsers(engine, words).catch(noSearch)),
    [engine],
  );
}
