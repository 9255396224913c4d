/** What may be posted in a channel, and by whom. */
import type { ReactNode } from "react";
import { SelectField } from "../../application/ui/forms/select-field";
import { SwitchSetting } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { RoleName } from "../pickers/role-choice";
import type { RoleChoice } from "../roles/roles-api";
import type { PostingOptions } from "./channels-api";
import { SLOWMODE_OPTIONS } from "./waits";
import "./posting-options.css";

interface RoleChipsProps {
  /** The accessible name. */
  label: string;
  roles: readonly RoleChoice[];
  picked: readonly string[];
  onChange: (picked: string[]) => void;
}

export function RoleChips({ label, roles, picked, onChange }: RoleChipsProps) {
  if (roles.length === 0) {
    return <p className="faint">No roles yet. Owners and community managers always can.</p>;
  }
  const toggle = (id: string) =>
    onChange(picked.includes(id) ? picked.filter((other) => other !== id) : [...picked, id]);
  return (
    <fieldset className="posting-options-roles" aria-label={label}>
      {roles.map((role) => (
        <button
          key={role.id}
          type="button"
          className="chip"
          aria-pressed={picked.includes(role.id)}
          onClick={() => toggle(role.id)}
        >
          <RoleName role={role} />
        </button>
      ))}
    </fieldset>
  );
}

/** The wait between messages of one member. */
export function SlowModeField({ value, onValue, hint }: SlowModeFieldProps) {
  const options = SLOWMODE_OPTIONS.map(({ seconds, label }) => ({ value: seconds, label }));
  return <SelectField label="Slowmode" hint={hint} {...{ value, options, onValue }} />;
}

interface SlowModeFieldProps {
  value: number;
  onValue: (seconds: number) => void;
  hint: string;
}

interface PostingOptionsFieldsProps {
  value: PostingOptions;
  onChange: (value: PostingOptions) => void;
  voice: boolean;
  roles: readonly RoleChoice[];
  /** Also what can only be kept out of a channel that exists. */
  full?: boolean;
  withSlowMode?: boolean;
}

export function PostingOptionsFields(props: PostingOptionsFieldsProps) {
  const { value, onChange, voice, roles, full = false, withSlowMode = false } = props;
  const change = (changes: Partial<PostingOptions>) => onChange({ ...value, ...changes });
  if (voice) {
    return (
      <Card>
        <SwitchSetting
          title="Stage"
          hint="Listeners can't talk until a moderator brings them up; they raise a hand to ask. People who can mute members can always talk."
          on={value.stage}
          onChange={(stage) => change({ stage })}
        />
      </Card>
    );
  }
  return (
    <>
      <Card>
        {full && (
          <SwitchSetting
            title="Text only"
            hint="No pictures, files, GIFs or stickers, except from moderators."
            on={value.textOnly}
            onChange={(textOnly) => change({ textOnly })}
          />
        )}
        {full && (
          <SwitchSetting
            title="No GIFs"
            hint="GIFs from the picker and GIF links are refused. Pictures are fine. Moderators are exempt."
            on={value.noGifs}
            onChange={(noGifs) => change({ noGifs })}
          />
        )}
        <SwitchSetting
          title="Read-only"
          hint="Everyone reads and reacts; only the roles below and moderators can post."
          on={value.readOnly}
          onChange={(readOnly) => change({ readOnly })}
        />
        {value.readOnly && (
          <RolesLine title="Who can post?">
            <RoleChips
              label="Who can post"
              roles={roles}
              picked={value.posterRoleIds}
              onChange={(posterRoleIds) => change({ posterRoleIds })}
            />
          </RolesLine>
        )}
      </Card>
      {withSlowMode && (
        <SlowModeField
          value={value.slowmodeSec}
          onValue={(slowmodeSec) => change({ slowmodeSec })}
          hint="How long each member waits between messages. Moderators aren't slowed down."
        />
      )}
    </>
  );
}

/** A line of a settings card that asks for roles. */
export function RolesLine({ title, children }: { title: string; children: ReactNode }) {
  return (
    <div className="posting-options-picker">
      <strong>{title}</strong>
      {children}
    </div>
  );
}
