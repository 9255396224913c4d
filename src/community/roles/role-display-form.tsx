/** How a role is called and looks, and who gets it by themselves. */
import { roleNameProblem } from "../../../contract/accounts/name-rules";
import type { RolesAnswer } from "../../../contract/communities/role-records";
import { useAppState } from "../../application/state/engine-context";
import { TextField } from "../../application/ui/forms/forms";
import { NameField } from "../../application/ui/forms/name-field";
import { SelectField } from "../../application/ui/forms/select-field";
import { TextArea } from "../../application/ui/forms/text-area";
import { SwitchSetting } from "../../application/ui/settings/setting";
import { StyledName } from "../../people/look/user-name";
import { OwnAvatar } from "../../people/me/profile-menu";
import { RoleColorSwatches } from "./role-colors";
import { autoAssignConflictText, powersIn, type RoleDraft, type RoleParts } from "./role-draft";
import "./role-display-form.css";

/**
 * These two apply only when the service's limits leave the length out.
 */
const LONGEST_NAME = 40;
const LONGEST_DESCRIPTION = 200;

const AUTO_MODES: readonly { value: RoleDraft["autoMode"]; label: string }[] = [
  { value: "none", label: "Nobody" },
  { value: "everyone", label: "Everyone in the community" },
  { value: "joined_before", label: "Everyone who joined before a date" },
];

/**
 * The rule behind this hint is checked by conflictOf, which warns as soon as the draft breaks it.
 */
const AUTO_HINT = "Roles given automatically are for looks: they can't carry permissions.";

interface RoleDisplayFormProps {
  draft: RoleDraft;
  limits: RolesAnswer["limits"];
  /**
   * What is switched off here isn't drawn: withHoist governs the separate listing, withExtras the
   * second colour, mentions and automatic giving. saveRole takes the same parts and leaves those
   * values out of its requests.
   */
  parts: RoleParts;
  /**
   * Disables the surrounding fieldset, and with it all the form controls inside, so the single
   * fields needn't know about it.
   */
  isLocked: boolean;
  /** Whether this person may let people have the role by themselves. */
  mayHandOn: boolean;
  /**
   * Takes only the fields that change; the caller merges them into the draft.
   */
  change: (changes: Partial<RoleDraft>) => void;
}

/**
 * Keeps no state of its own: each field shows the draft and reports its change, so the preview
 * follows every keystroke. Taking the first colour away clears the second in the same change,
 * because the second's swatches are drawn only while there is a first, and a leftover value
 * couldn't be removed there. The preview trims the name and shows "New role" when nothing remains.
 */
export function RoleDisplayForm({ draft, limits, parts, isLocked, mayHandOn, change }: RoleDisplayFormProps) {
  // The defaults replace only undefined, so a limit that the service does send always wins.
  const { nameMax = LONGEST_NAME, descriptionMax = LONGEST_DESCRIPTION } = limits;
  const { name, description, color, color2 } = draft;
  const me = useAppState((state) => state.me);
  return (
    <fieldset className="role-display-form" disabled={isLocked}>
      <NameField
        label="Role name"
        rule={roleNameProblem}
        dir="auto"
        autoComplete="off"
        maxLength={nameMax}
        data-autofocus
        value={name}
        onValue={(text) => change({ name: text })}
      />
      <RoleColorSwatches
        label="Colour"
        clearLabel="Remove colour"
        value={color}
        onChange={(next) => change(next === null ? { color: null, color2: null } : { color: next })}
      />
      {parts.withExtras && color !== null && (
        <RoleColorSwatches
          label="Fade into a second colour (optional)"
          clearLabel="One colour"
          value={color2}
          onChange={(next) => change({ color2: next })}
        />
      )}
      <p className="role-display-form-preview">
        {me && <OwnAvatar me={me} size={36} />}
        <StyledName name={name.trim() || "New role"} roleColor={color} roleColor2={color2} hideBadge />
      </p>
      <TextArea
        label="Description"
        rows={2}
        maxLength={descriptionMax}
        placeholder="What this role is for"
        value={description}
        onValue={(text) => change({ description: text })}
      />
      {parts.withHoist && (
        <SwitchSetting
          title="Show members separately"
          hint="Lists people under this role's name. An active owner's group always appears first; otherwise, roles follow their order."
          on={draft.hoist}
          onChange={(hoist) => change({ hoist })}
        />
      )}
      {parts.withExtras && <Giving draft={draft} mayHandOn={mayHandOn} change={change} />}
    </fieldset>
  );
}

/**
 * Without mayHandOn the list offers Nobody and the mode chosen at present, which has to stay so
 * that the field can show it. With "everyone" chosen, those are two options; after a change to
 * Nobody, "everyone" disappears from the list. The date field comes and goes with its mode, but
 * its text stays in the draft, and changedRoleExtras sends a date only for "joined_before".
 */
function Giving({ draft, mayHandOn, change }: Pick<RoleDisplayFormProps, "draft" | "mayHandOn" | "change">) {
  const { mentionable, autoMode, autoBefore } = draft;
  // Worked out from the draft at each drawing, so the warning also reacts to permissions ticked
  // elsewhere in the same draft. It only informs and doesn't block the choice.
  const conflict = conflictOf(draft);
  return (
    <>
      <SwitchSetting
        title="Let anyone @mention this role"
        hint="People who may mention @everyone can always mention it."
        on={mentionable}
        onChange={(on) => change({ mentionable: on })}
      />
      <SelectField
        label="Give this role automatically"
        hint={
          mayHandOn
            ? AUTO_HINT
            : "In some channels it changes more than you may do there, so you can't give it to everyone."
        }
        value={autoMode}
        options={AUTO_MODES.filter(({ value }) => mayHandOn || value === "none" || value === autoMode)}
        onValue={(mode) => change({ autoMode: mode })}
      />
      {autoMode === "joined_before" && (
        <TextField
          label="Joined before"
          type="date"
          value={autoBefore}
          onValue={(day) => change({ autoBefore: day })}
        />
      )}
      {conflict && (
        <p className="banner warning" role="status">
          {conflict}
        </p>
      )}
    </>
  );
}

/**
 * The draft holds looks and powers side by side, and powersIn picks the powers by the prefix of
 * their fields. With "everyone" and two grants this gives the warning; with "none", or without any
 * grant or restriction, it gives null.
 */
export function conflictOf(draft: RoleDraft): string | null {
  return autoAssignConflictText(
    draft.autoMode,
    powersIn(draft, "grants").length,
    powersIn(draft, "denies").length,
  );
}
