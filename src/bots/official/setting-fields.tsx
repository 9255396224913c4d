/** The controls that the settings of bots are made of. */
import { X } from "lucide-react";
import { type ReactNode, useId, useMemo } from "react";
import type { ChannelRow } from "../../community/channels/channel-tree";
import { CHANNEL, useChannels } from "../../community/pickers/channel-choice";
import { KeptChoice } from "../../community/pickers/kept-choice";
import { ROLE, RoleName, rolesGroup } from "../../community/pickers/role-choice";
import { useActiveRoleChoices, useGivableRoleChoices } from "../../community/roles/known-roles";
import type { RoleChoice } from "../../community/roles/roles-api";
import { typeInto } from "../../conversation/composer/type-into";
import "./setting-fields.css";

interface BotSettingFieldProps {
  label: string;
  hint?: string;
  children: ReactNode;
}

/**
 * The caption is a span and not a legend, so the fieldset gets its name through an id from useId,
 * which differs for each field on the page. Without a hint there is no paragraph to point at, and
 * aria-describedby stays unset. The fieldset is more than markup: PlaceholderChips searches the
 * nearest one for its textareas, so another element here would leave the chips with nowhere to
 * write.
 */
export function BotSettingField({ label, hint, children }: BotSettingFieldProps) {
  const id = useId();
  return (
    <fieldset className="field" aria-labelledby={id} aria-describedby={hint && `${id}-hint`}>
      <span id={id} className="field-label">
        {label}
      </span>
      {children}
      {hint && (
        <p id={`${id}-hint`} className="field-hint">
          {hint}
        </p>
      )}
    </fieldset>
  );
}

/**
 * Whatever is neither voice nor a forum counts as text, including a channel with some other
 * format. The pickers hand this function to useChannels, and as it stands at module level it is
 * the same one at every render.
 */
export function isTextChannel({ voice, format }: ChannelRow): boolean {
  return !voice && format !== "forum";
}

interface ChannelPickerProps {
  orgId: string;
  label: string;
  value: string | null;
  /** What it means to pick none. */
  none: string;
  onChange: (channelId: string | null) => void;
  /** It must stay the same function. */
  isOffered?: (channel: ChannelRow) => boolean;
}

/**
 * Leaving isOffered out falls back to isTextChannel, which never changes between renders. A caller
 * with a rule of its own should declare it outside the component, since an arrow written in the
 * JSX would be a new function each time.
 */
export function ChannelPicker(props: ChannelPickerProps) {
  const { orgId, label, value, none, onChange, isOffered = isTextChannel } = props;
  const channels = useChannels(orgId, isOffered);
  return (
    <KeptChoice
      label={label}
      kind={CHANNEL}
      from={channels}
      id={value}
      none={none}
      unseen="#deleted channel"
      onChoose={onChange}
    />
  );
}

interface ExcludedChannelsPickerProps {
  orgId: string;
  label: string;
  value: readonly string[];
  /**
   * Once value holds this many ids, the select is gone until a chip is removed.
   */
  most: number;
  onChange: (channelIds: string[]) => void;
}

/**
 * Keeps no state: every click hands the parent a new array, and the chips follow when it comes
 * back as value. With most at 3 and value [a, b], choosing c calls onChange with [a, b, c], and
 * the select disappears. The select's own value is fixed at "", so it falls back to its prompt
 * after each choice.
 */
export function ExcludedChannelsPicker({ orgId, label, value, most, onChange }: ExcludedChannelsPickerProps) {
  const channels = useChannels(orgId, isTextChannel).flatMap(({ items }) => items);
  // An id that isn't among the text channels still gets a chip, called "#deleted channel", so it
  // can be taken out and doesn't fill a place for good.
  const nameOf = (id: string) => channels.find((channel) => channel.id === id)?.name ?? "deleted channel";
  return (
    <>
      {value.length > 0 && (
        <ul className="setting-fields-chips">
          {value.map((id) => (
            <li key={id}>
              <button
                type="button"
                className="chip"
                aria-label={`Stop leaving out #${nameOf(id)}`}
                onClick={() => onChange(value.filter((other) => other !== id))}
              >
                <span dir="auto">#{nameOf(id)}</span>
                <X size={12} aria-hidden />
              </button>
            </li>
          ))}
        </ul>
      )}
      {value.length < most && (
        <select
          className="select"
          aria-label={label}
          value=""
          onChange={(event) => onChange([...value, event.target.value])}
        >
          <option value="">Leave out a channel…</option>
          {channels
            .filter(({ id }) => !value.includes(id))
            .map(({ id, name }) => (
              <option key={id} value={id}>
                #{name}
              </option>
            ))}
        </select>
      )}
      <p className="field-hint">
        {value.length} of {most}
      </p>
    </>
  );
}

/** Each writes itself where the cursor stands, in the text before them or in the one that has the focus. */
export function PlaceholderChips({ placeholders }: { placeholders: readonly string[] }) {
  // Finds the texts through the chip's own fieldset at the moment of the click, so the chips need
  // no ref to them and can't write into another setting.
  const write = (chip: HTMLElement, placeholder: string) => {
    const texts = [...(chip.closest("fieldset")?.querySelectorAll("textarea") ?? [])];
    // With several textareas, the focused one wins. If none has the focus, as when the chip was
    // reached by keyboard, the last one in the fieldset is taken.
    const text = texts.find((one) => one === document.activeElement) ?? texts.at(-1);
    // Read before typing, so it tells where the focus was at the click. A mouse press doesn't
    // bring it to the chip, because onMouseDown prevents that.
    const isByKeys = chip === document.activeElement;
    if (text) typeInto(text, placeholder);
    // Whoever came by keyboard stays on the chip and can press it again or go on to the next.
    if (isByKeys) chip.focus();
  };
  return (
    <div className="setting-fields-chips">
      {placeholders.map((placeholder) => (
        <button
          key={placeholder}
          type="button"
          className="chip setting-fields-placeholder"
          // The focus stays in the text.
          onMouseDown={(event) => event.preventDefault()}
          onClick={({ currentTarget }) => write(currentTarget, placeholder)}
        >
          {placeholder}
        </button>
      ))}
    </div>
  );
}

interface LineFieldProps {
  label: string;
  value: string;
  /**
   * Becomes maxLength, which counts UTF-16 units, so many emoji take two or more. It holds back
   * typing, but doesn't cut a value that is set from code.
   */
  longest: number;
  placeholder?: string;
  rows?: number;
  onChange: (text: string) => void;
}

/** Browsers begin before the first word. */
const goToEnd = (field: HTMLTextAreaElement | null) =>
  field?.setSelectionRange(field.value.length, field.value.length);

/** A text of a line or two, inside a field with a caption of its own. */
export function TextLines({ label, value, longest, placeholder, rows = 2, onChange }: LineFieldProps) {
  // goToEnd is declared outside the component, so React calls it when the textarea appears and,
  // with null, when it goes. A ref written inline would run at every render and throw the cursor
  // to the end while somebody types in the middle.
  return (
    <textarea
      ref={goToEnd}
      className="input"
      dir="auto"
      rows={rows}
      aria-label={label}
      placeholder={placeholder}
      maxLength={longest}
      value={value}
      onChange={(event) => onChange(event.target.value)}
    />
  );
}

interface RolePickerProps {
  orgId: string;
  label: string;
  value: string | null;
  none: string;
  /** How the field says what a role means in it. */
  describe?: (name: string) => string;
  /** People get the role by this setting, so its writer has to be able to give it. */
  gives?: boolean;
  onChange: (roleId: string | null) => void;
}

export function RolePicker({ orgId, label, value, none, describe, gives, onChange }: RolePickerProps) {
  const active = useActiveRoleChoices(orgId);
  // Both hooks run whatever gives says, because hooks can't be called conditionally; the next line
  // picks the list that counts.
  const givable = useGivableRoleChoices(orgId, value === null ? [] : [value]);
  const roles = gives ? givable : active;
  // Keeps the same kind for as long as describe is the same function. A describe written inline by
  // the caller makes a new kind at every render.
  const kind = useMemo(() => (describe ? describedRole(describe) : ROLE), [describe]);
  return (
    <KeptChoice
      label={label}
      kind={kind}
      from={rolesGroup(roles)}
      id={value}
      none={none}
      unseen="deleted role"
      onChoose={onChange}
    />
  );
}

/**
 * Copies ROLE and changes just how a role is worded. If describe turns "Painters" into "Painters
 * may win", that text is the name, the row in the list and the chip alike.
 */
function describedRole(describe: (name: string) => string): typeof ROLE {
  const face = (role: RoleChoice) => <RoleName role={role} text={describe(role.name)} />;
  return { ...ROLE, nameOf: ({ name }) => describe(name), row: face, chip: face };
}
