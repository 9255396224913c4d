/** What somebody else has changed about a role, or about what everyone may do, while it is open in an editor. */
import type { CapabilityEntry } from "../../../contract/communities/role-records";
import { entryOf } from "../../../contract/reading/entry-of";
import type { Draft } from "../../application/ui/settings/use-draft";
import "../../application/ui/settings/draft-question.css";

/**
 * Keyed by the draft's fields. Powers aren't here, as their labels come from the catalog, and a
 * field found in neither place is shown by its bare key.
 */
const NAMES: Readonly<Record<string, string>> = {
  name: "Role name",
  description: "Description",
  color: "Colour",
  color2: "Second colour",
  hoist: "Show members separately",
  mentionable: "Let anyone @mention this role",
  autoMode: "Give this role automatically",
  autoBefore: "Joined before",
};

type Fields = Readonly<Record<string, unknown>>;

interface RoleNewsProps<Value> {
  draft: Pick<Draft<Value>, "value" | "theirs" | "takeTheirs" | "keepMine">;
  /** As it was when the editor opened or last saved, and as it is now. */
  opened: Value;
  saved: Value;
  catalog: readonly CapabilityEntry[];
}

/**
 * Has two faces. While "theirs" holds fields, it is an alert that lists those and asks whose
 * values to keep. Otherwise it is a quiet note of what has come in from others without touching
 * one's own changes, and with nothing to tell it is null.
 */
export function RoleNews<Value extends Fields>(props: RoleNewsProps<Value>) {
  const { draft, opened, saved, catalog } = props;
  const { value, theirs, takeTheirs, keepMine } = draft;
  const isAsked = Object.keys(theirs).length > 0;
  // Opened as "Crew", saved as "Pirates" and with "Pirates" in the draft, the name is news. If the
  // draft says "Sailors", it isn't listed here, as that is a disagreement. The values are compared
  // by identity, so they have to be plain ones such as texts and booleans.
  const isNew = (field: string) => saved[field] !== opened[field] && saved[field] === value[field];
  const fields = Object.keys(isAsked ? theirs : saved).filter((field) => isAsked || isNew(field));
  if (fields.length === 0) return null;
  return (
    <div
      className={isAsked ? "banner warning draft-question" : "banner draft-question"}
      role={isAsked ? "alert" : "status"}
    >
      <p>
        {isAsked
          ? "Somebody else has changed this meanwhile. What you typed is kept."
          : "Changed by somebody else since you opened this. Your own changes are kept."}
      </p>
      <ul>
        {fields.map((field) => (
          <li key={field} dir="auto">
            {describeField(field, saved[field], catalog)}
          </li>
        ))}
      </ul>
      {isAsked && (
        <>
          <button type="button" className="button secondary small" onClick={takeTheirs}>
            Use what is saved
          </button>
          <button type="button" className="button secondary small" onClick={keepMine}>
            Keep mine
          </button>
        </>
      )}
    </div>
  );
}

/**
 * A power's field is a kind and a key with a space between: "grants messages.polls" is looked up
 * as "messages.polls" and reads "Make polls (Grant): on now". A field such as "color2" has no
 * second word and takes its name from NAMES.
 */
function describeField(field: string, value: unknown, catalog: readonly CapabilityEntry[]): string {
  const [kind, key] = field.split(" ");
  const power = key !== undefined && catalog.find((entry) => entry.key === key);
  const name = power
    ? `${power.label} (${kind === "grants" ? "Grant" : "Restrict"})`
    : (entryOf(NAMES, field) ?? field);
  if (typeof value === "boolean") return `${name}: ${value ? "on" : "off"} now`;
  // Null and an empty text mean the same to the reader, so both are told as "nothing" instead of
  // as empty quotation marks.
  return value === null || value === "" ? `${name}: nothing now` : `${name}: now “${value}”`;
}
