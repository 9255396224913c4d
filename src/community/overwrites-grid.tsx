/** Every capability for every subject of a category or a channel: denied, left to the roles, or allowed. */
import { Check, Minus, X } from "lucide-react";
import { useState } from "react";
import { SearchField } from "../application/ui/search-field";
import { Setting, SettingsCard } from "../application/ui/setting";
import { groupCapabilities, searchCapabilities } from "./capabilities";
import {
  EVERYONE,
  type OverrideState,
  overriddenSubjects,
  overrideStateOf,
  overwriteFor,
  setOverrideState,
  sortOverrideSubjects,
  TRI_STATE_CHOICES,
} from "./overwrites";
import type { Override, OverwritesAnswer } from "./overwrites-api";
import { toneStyle } from "./posting-options";

interface OverwritesGridProps {
  answer: OverwritesAnswer;
  busy: boolean;
  write: (override: Override) => void;
}

/**
 * A choice in a row goes to write as a whole override for the chosen subject, and comes back as a
 * new answer from which the rows are drawn again. Only the chosen subject, the added roles and the
 * search text are kept here.
 */
export function OverwritesGrid({ answer, busy, write }: OverwritesGridProps) {
  const { overwrites, roles, canManage } = answer;
  const [chosen, setChosen] = useState(EVERYONE);
  // Roles picked from the select that may have no rule yet. Picking one saves nothing; it is
  // listed until this grid unmounts, and the first state chosen for it writes its rule.
  const [added, setAdded] = useState<readonly string[]>([]);
  const [query, setQuery] = useState("");
  const subjects = listSubjects(answer, added);
  const subject = subjects.find(({ id }) => id === chosen) ?? subjects[0];
  const withRules = overriddenSubjects(overwrites);
  // Only roles not yet listed are offered, so none can be added twice.
  const others = roles.filter(({ id }) => !subjects.some((listed) => listed.id === id));
  // Searching comes before grouping because groupCapabilities drops empty groups: when nothing
  // matches, the list itself is empty and the message below can go by its length.
  const groups = groupCapabilities(searchCapabilities(answer.capabilities, query));
  // A subject without rules, such as a role just added, may have no overwrite here. The rows read
  // their state from this value and build the next override from it.
  const overwrite = overwriteFor(overwrites, subject?.id ?? EVERYONE);

  const addRole = (roleId: string) => {
    // The empty value belongs to the "+ Add a role" entry and isn't a role. The select is held at
    // that value, so it returns to the prompt after each pick.
    if (!roleId) return;
    setAdded([...added, roleId]);
    setChosen(roleId);
  };
  return (
    <div className="overwrites-grid">
      <section className="overwrites-grid-subjects" aria-label="Roles and members">
        <h3>Roles</h3>
        {subjects.map(({ id, label, color }) => (
          <button
            key={id}
            type="button"
            className="list-row"
            style={toneStyle(color)}
            aria-current={id === subject?.id || undefined}
            onClick={() => setChosen(id)}
          >
            <span className="list-row-name overwrites-editor-name" dir="auto">
              {label}
            </span>
            {withRules.includes(id) && (
              <span className="overwrites-grid-dot" role="img" aria-label="has rules" />
            )}
          </button>
        ))}
        {canManage && others.length > 0 && (
          <select
            className="select overwrites-grid-add"
            aria-label="Add a role"
            value=""
            onChange={(event) => addRole(event.target.value)}
          >
            <option value="">+ Add a role</option>
            {others.map(({ id, name }) => (
              <option key={id} value={id}>
                @{name}
              </option>
            ))}
          </select>
        )}
      </section>
      <section className="overwrites-grid-capabilities" aria-label={subject?.label}>
        <h3 dir="auto">{subject?.label}</h3>
        <SearchField label="Search permissions" value={query} onValue={setQuery} small />
        {groups.length === 0 && <p className="faint">No permission matches “{query}”.</p>}
        {groups.map(({ key, label, items }) => (
          <section key={key} aria-label={label}>
            <h4 className="group-heading">{label}</h4>
            <SettingsCard>
              {items.map((capability) => (
                <PermissionTriStateRow
                  key={capability.key}
                  capability={capability}
                  state={overrideStateOf(overwrite, capability.key)}
                  disabled={busy || !canManage}
                  onState={(state) =>
                    write({
                      subject: subject?.id ?? EVERYONE,
                      ...setOverrideState(overwrite, capability.key, state),
                    })
                  }
                />
              ))}
            </SettingsCard>
          </section>
        ))}
      </section>
    </div>
  );
}

interface Subject {
  id: string;
  label: string;
  color: string | null;
}

/** Everyone, the roles that have rules here or are about to, then the members that have some. */
function listSubjects({ overwrites, roles }: OverwritesAnswer, added: readonly string[]): Subject[] {
  const listed = roles.filter(({ id }) => overwriteFor(overwrites, id) || added.includes(id));
  // Members are known only from their overwrites, as the answer carries no list of them; without
  // one a member doesn't appear and can't be chosen in this grid.
  const members = sortOverrideSubjects(overwrites.filter(({ kind }) => kind === "member"));
  return [
    { id: EVERYONE, label: "@everyone", color: null },
    ...listed.map(({ id, name, color }) => ({ id, label: `@${name}`, color })),
    ...members.map(({ subject, label, color }) => ({ id: subject, label, color })),
  ];
}

/**
 * Keyed by the states in TRI_STATE_CHOICES; a further state there needs an icon here as well.
 */
const STATE_ICONS = { deny: X, inherit: Minus, allow: Check };

interface PermissionTriStateRowProps {
  capability: OverwritesAnswer["capabilities"][number];
  state: OverrideState;
  disabled: boolean;
  onState: (state: OverrideState) => void;
}

/**
 * Holds no state of its own: the checked radio follows the state passed in, so in the grid a click
 * shows as chosen only once the saved answer is back. Disabling the fieldset blocks all three
 * radios at once. They share the capability's key as their name, which makes them one group, so
 * two rows with the same key on a page would disturb each other.
 */
export function PermissionTriStateRow({ capability, state, disabled, onState }: PermissionTriStateRowProps) {
  const { key, label, description } = capability;
  return (
    <Setting title={label} hint={description ?? undefined}>
      <fieldset className="overwrites-grid-states" disabled={disabled} aria-label={label}>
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
