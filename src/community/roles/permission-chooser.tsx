/** All that can be allowed in a community, to be ticked for a role or for everyone. */
import { useState } from "react";
import type { CapabilityEntry } from "../../../contract/communities/role-records";
import { SearchField } from "../../application/ui/forms/search-field";
import { groupCapabilities, searchCapabilities } from "../permissions/capabilities";
import type { Powers } from "./role-draft";
import "./permission-chooser.css";

interface PermissionChooserProps {
  entries: readonly CapabilityEntry[];
  powers: Powers;
  /**
   * Decides whether the tick can be changed at all, so a false answer prevents taking the
   * permission away as well as giving it.
   */
  mayGrant: (entry: CapabilityEntry) => boolean;
  /** Without it nothing can be taken away, only given. */
  mayRestrict?: (entry: CapabilityEntry) => boolean;
  hint?: string;
  onClear?: () => void;
  /**
   * Gets just the field that was ticked, such as "grants channels.view" set to true, and the owner
   * of the powers has to merge it into the rest.
   */
  onChange: (changes: Powers) => void;
}

/**
 * Only the search text is kept here; the ticks live in the powers of the caller. A permission that
 * the search hides therefore keeps its value, and shows it again once the text is cleared. The
 * groups are worked out anew from the matching entries at each drawing.
 */
export function PermissionChooser(props: PermissionChooserProps) {
  const { entries, hint, onClear } = props;
  const [query, setQuery] = useState("");
  const groups = groupCapabilities(searchCapabilities(entries, query));
  return (
    <div className={props.mayRestrict ? "permission-chooser both" : "permission-chooser"}>
      <div className="permission-chooser-bar">
        <SearchField label="Search permissions" value={query} onValue={setQuery} />
        {onClear && (
          <button type="button" className="link-button" onClick={onClear}>
            Clear permissions
          </button>
        )}
      </div>
      {hint && <p className="faint">{hint}</p>}
      {groups.length === 0 && <p className="faint">No permission matches “{query}”.</p>}
      {groups.map(({ key, label, items }) => (
        <section key={key} aria-label={label}>
          {/* The ticks carry these words themselves. */}
          <div className="permission-chooser-head" aria-hidden>
            <span>{label}</span>
            <span>Grant</span>
            {props.mayRestrict && <span>Restrict</span>}
          </div>
          {items.map((entry) => (
            <PermissionRow key={entry.key} {...props} entry={entry} />
          ))}
        </section>
      ))}
    </div>
  );
}

/**
 * The second tick needs two things to appear, a mayRestrict from the caller and an entry that is
 * restrictable. What mayRestrict then answers for the entry only enables or disables it.
 */
function PermissionRow(props: PermissionChooserProps & { entry: CapabilityEntry }) {
  const { entry, powers, mayGrant, mayRestrict, onChange } = props;
  const { key, label, description, admin, restrictable } = entry;
  // Both ticks are made here and each writes its own field, so ticking Grant leaves Restrict as it
  // was. A power without a field counts as off, which keeps the checkbox controlled by React from
  // the start.
  const tick = (name: string, power: keyof Powers, isAllowed: boolean) => (
    <input
      type="checkbox"
      className={name === "Restrict" ? "restrict" : undefined}
      aria-label={`${name}: ${label}`}
      checked={powers[power] ?? false}
      disabled={!isAllowed}
      onChange={(event) => onChange({ [power]: event.target.checked })}
    />
  );
  return (
    <div className="permission-chooser-row">
      <span className="setting-text">
        <strong>
          {label}
          {admin && <span className="tag">Admin</span>}
        </strong>
        <small>{description}</small>
      </span>
      {tick("Grant", `grants ${key}`, mayGrant(entry))}
      {mayRestrict && restrictable && tick("Restrict", `denies ${key}`, mayRestrict(entry))}
    </div>
  );
}
