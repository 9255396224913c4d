/** Roles and members in one list, for what can be given to either. */
import { useMemo } from "react";
import { memberSubject } from "../../../contract/communities/rule-subjects";
import { textFinder } from "../../../contract/text/searching";
import { useEngine } from "../../application/state/engine-context";
import type { ChoiceGroup, ChosenKind } from "../../application/ui/lists/choice-kinds";
import { fetchCommunityMembers } from "../members/members-api";
import type { RoleChoice } from "../roles/roles-api";
import { PERSON, type Person } from "./person-choice";
import { RoleName } from "./role-choice";

/**
 * Below this many characters no members are asked for, and the list doesn't claim that nobody was
 * found.
 */
const SHORTEST_SEARCH = 2;

/**
 * Told apart by whether the key "role" is there, so a subject must never carry both.
 */
export type Subject = { role: RoleChoice } | { person: Person };

/** As the rules of channels and categories name it. */
export function subjectId(subject: Subject): string {
  // A role goes by its bare id and a member by memberSubject. The ids in `without` have to be
  // written the same way to match.
  return "role" in subject ? subject.role.id : memberSubject(subject.person.id);
}

/** `textOf` says what choosing a role means. */
export function subjectKind(textOf: (role: string) => string): ChosenKind<Subject> {
  // Takes the way to draw a person as an argument, since rows and chips differ only for people;
  // roles look the same in both.
  const draw = (subject: Subject, person: typeof PERSON.row) =>
    "role" in subject ? (
      <RoleName role={subject.role} text={textOf(subject.role.name)} />
    ) : (
      person(subject.person)
    );
  return {
    keyOf: subjectId,
    nameOf: (subject) => ("role" in subject ? textOf(subject.role.name) : PERSON.nameOf(subject.person)),
    look: "person-row",
    row: (subject) => draw(subject, PERSON.row),
    chip: (subject) => draw(subject, PERSON.chip),
    searchLabel: "Search roles and members",
    // After one character this is false and nothing is said, because members haven't been searched
    // yet.
    empty: (words) => words.length >= SHORTEST_SEARCH && "Nobody else found.",
  };
}

interface SubjectsWanted {
  orgId: string;
  roles: readonly RoleChoice[];
  /** The ids of those that aren't offered. */
  without: readonly string[];
  /**
   * Left out, it sets no limit: slice up to undefined keeps everybody.
   */
  mostMembers?: number;
}

/** The roles at once, and members as soon as enough of a name is typed. */
export function useSubjects({ orgId, roles, without, mostMembers }: SubjectsWanted) {
  const engine = useEngine();
  // Joined into one string so that a new array with the same ids doesn't count as a change: ["a",
  // "b"] is "a b" each time. Ids must not contain spaces, as the string is split there again.
  const skipped = without.join(" ");
  return useMemo(() => {
    const skippedIds = new Set(skipped.split(" "));
    const isOffered = (subject: Subject) => !skippedIds.has(subjectId(subject));
    const findRoles = (words: string): ChoiceGroup<Subject> => {
      const isFound = textFinder(words);
      const found = roles.filter(({ name }) => isFound(name));
      // Roles are matched here, by name and without a request, and those that aren't offered are
      // left out afterwards.
      return { key: "roles", title: "Roles", items: found.map((role) => ({ role })).filter(isOffered) };
    };
    const find = async (words: string): Promise<ChoiceGroup<Subject>[]> => {
      const members = words.length < SHORTEST_SEARCH ? [] : await fetchCommunityMembers(engine, orgId, words);
      // Left out before the cut, so that people who aren't offered don't use up places among the
      // first `mostMembers`.
      const people = members.map((person) => ({ person })).filter(isOffered);
      return [findRoles(words), { key: "members", title: "Members", items: people.slice(0, mostMembers) }];
    };
    // `start` holds the roles alone, ready before the first search; `from` answers each search
    // with both groups.
    return { from: find, start: [findRoles("")] };
  }, [engine, orgId, roles, skipped, mostMembers]);
}
