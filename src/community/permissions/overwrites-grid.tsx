/** Every capability for every subject of a category or a channel: denied, left to the roles, or allowed. */
import { Check, Minus, X } from "lucide-react";
import { useState } from "react";
import { SearchField } from "../../application/ui/forms/search-field";
import { ChoiceButton } from "../../application/ui/lists/choice-field";
import { ChoiceList } from "../../application/ui/lists/choice-list";
import { Setting } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { ROLE, rolesGroup, toneStyle } from "../pickers/role-choice";
import { groupCapabilities, searchCapabilities } from "./capabilities";
import {
  EVERYONE,
  type OverrideState,
  type OverwriteChange,
  overriddenSubjects,
  overrideStateOf,
  overwriteFor,
  setOverrideState,
  sortOverrideSubjects,
  TRI_STATE_CHOICES,
} from "./overwrites";
import type { OverwritesAnswer } from "./overwrites-api";

interface Subject {
  /**
   * A role's id, a member's subject such as "user:cleo", or "everyone". It is compared with the
   * subject of an overwrite, so it has to be written the same way.
   */
  id: string;
  label: string;
  color: string | null;
}

/**
 * The first row of the grid, the editor's first choice and the fallback when nobody is chosen. It
 * needs no overwrite to be there.
 */
export const EVERYBODY: Subject = { id: EVERYONE, label: "@everyone", color: null };

interface OverwritesGridProps {
  answer: OverwritesAnswer;
  /** Whoever was chosen so far, the present one last. They stay listed when their last rule goes. */
  chosen: readonly Subject[];
  /**
   * Gets the whole new list, not just the subject that was picked.
   */
  onChosen: (chosen: Subject[]) => void;
  busy: boolean;
  /**
   * Takes a function of the current rules. The rows build their change from what it is given, not
   * from the answer they were drawn with.
   */
  write: (change: OverwriteChange) => void;
}

/**
 * Subjects on the left, the capabilities of the chosen one on the right. The grid keeps nothing
 * but the search text: the choice belongs to its parent, and states are read from the answer on
 * each render.
 */
export function OverwritesGrid({ answer, chosen, onChosen, busy, write }: OverwritesGridProps) {
  const { overwrites, roles, canManage } = answer;
  const [query, setQuery] = useState("");
  const subjects = listSubjects(answer, chosen);
  // The newest choice is at the end; an empty list means everyone.
  const subject = chosen.at(-1) ?? EVERYBODY;
  // Marks rows with a dot. A subject that is listed only because it was chosen gets none until it
  // has a rule.
  const withRules = overriddenSubjects(overwrites);
  // Only roles that have no row yet can be added, so a role never appears both in the list and in
  // the picker.
  const others = roles.filter(({ id }) => !subjects.some((listed) => listed.id === id));
  // The search comes before the grouping. When no group is left, a line tells that nothing
  // matches.
  const groups = groupCapabilities(searchCapabilities(answer.capabilities, query));
  // Undefined for a subject without rules, which overrideStateOf reads as "inherit" for every
  // capability.
  const overwrite = overwriteFor(overwrites, subject.id);

  // Moves the subject to the end instead of adding it twice: choosing everyone from [everyone, r1]
  // gives [r1, everyone]. The earlier ones stay in the list because listSubjects still shows them.
  const choose = (next: Subject) => onChosen([...chosen.filter(({ id }) => id !== next.id), next]);
  return (
    <div className="overwrites-grid">
      <section className="overwrites-grid-subjects" aria-label="Roles and members">
        <h3>Roles</h3>
        {subjects.map((listed) => (
          <button
            key={listed.id}
            type="button"
            className="list-row"
            style={toneStyle(listed.color)}
            aria-current={listed.id === subject.id || undefined}
            onClick={() => choose(listed)}
          >
            <span className="list-row-name overwrites-editor-name" dir="auto">
              {listed.label}
            </span>
            {withRules.includes(listed.id) && (
              <span className="overwrites-grid-dot" role="img" aria-label="has rules" />
            )}
          </button>
        ))}
        {canManage && others.length > 0 && (
          <ChoiceButton label="Add a role" face="+ Add a role">
            {(close) => (
              <ChoiceList
                {...ROLE}
                label="Roles"
                from={rolesGroup(others)}
                onPick={(role) => {
                  choose(roleSubject(role));
                  close();
                }}
              />
            )}
          </ChoiceButton>
        )}
      </section>
      <section className="overwrites-grid-capabilities" aria-label={subject.label}>
        <h3 dir="auto">{subject.label}</h3>
        <SearchField label="Search permissions" value={query} onValue={setQuery} small />
        {groups.length === 0 && <p className="faint">No permission matches “{query}”.</p>}
        {groups.map(({ key, label, items }) => (
          <section key={key} aria-label={label}>
            <h4 className="group-heading">{label}</h4>
            <Card>
              {items.map((capability) => (
                <PermissionTriStateRow
                  key={capability.key}
                  capability={capability}
                  state={overrideStateOf(overwrite, capability.key)}
                  disabled={busy || !canManage}
                  onState={(state) =>
                    write((current) => ({
                      subject: subject.id,
                      ...setOverrideState(overwriteFor(current, subject.id), capability.key, state),
                    }))
                  }
                />
              ))}
            </Card>
          </section>
        ))}
      </section>
    </div>
  );
}

/**
 * Uses the role's id as it is and puts "@" before its name, so a role added from the picker looks
 * the same as one that has rules.
 */
function roleSubject({ id, name, color }: OverwritesAnswer["roles"][number]): Subject {
  return { id, label: `@${name}`, color };
}

/** Everyone, the roles that have rules here or are about to, then the members that have some or had. */
function listSubjects({ overwrites, roles }: OverwritesAnswer, chosen: readonly Subject[]): Subject[] {
  const isChosen = (subject: string) => chosen.some(({ id }) => id === subject);
  // All are of one kind here, so the sorting comes down to their labels, regardless of case. Roles
  // below keep the order of the answer.
  const members = sortOverrideSubjects(overwrites.filter(({ kind }) => kind === "member"));
  const listed = [
    EVERYBODY,
    ...roles.filter(({ id }) => overwriteFor(overwrites, id) || isChosen(id)).map(roleSubject),
    ...members.map(({ subject, label, color }) => ({ id: subject, label, color })),
  ];
  // Adds the chosen ones that the answer no longer yields. When user:cleo loses their last rule,
  // no overwrite names them any more, so their label and color come from what was remembered at
  // the choice.
  return [...listed, ...chosen.filter(({ id }) => !listed.some((subject) => subject.id === id))];
}

/**
 * Keyed by the values of OverrideState, as each choice looks up its icon by its state. A new state
 * needs an entry here.
 */
const STATE_ICONS = { deny: X, inherit: Minus, allow: Check };

interface PermissionTriStateRowProps {
  capability: OverwritesAnswer["capabilities"][number];
  state: OverrideState;
  disabled: boolean;
  onState: (state: OverrideState) => void;
}

/**
 * The radio that is on follows from the state passed in, so a click shows only once the parent
 * passes another one. The fieldset disables all three at once, and their shared name, the
 * capability's key, makes them one group for the keyboard.
 */
function PermissionTriStateRow({ capability, state, disabled, onState }: PermissionTriStateRowProps) {
  // This is the capability's own key, not the one React uses for the list.
  const { key, label, description } = capability;
  return (
    <Setting title={label} hint={description ?? undefined}>
      <fieldset className="overwrites-grid-states" disabled={disabled}>
        {TRI_STATE_CHOICES.map((choice) => {
          const Icon = STATE_ICONS[choice.state];
          return (
            <label key={choice.state} className={choice.state} title={choice.label}>
              <input
                type="radio"
                name={key}
                aria-label={choice.label}
                checked={choice.state === state}
                onChange={() => onState(choice.state)}
              />
              <Icon size={14} aria-hidden />
            </label>
          );
        })}
      </fieldset>
    </Setting>
  );
}
