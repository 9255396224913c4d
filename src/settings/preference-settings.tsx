/** Lines of settings that change one preference each, at once. */
import { type AppPreferences, updatePreferences, usePreferences } from "../application/preferences/prefs";
import { OptionStrip } from "../application/ui/forms/option-strip";
import { SelectSetting, Setting, SwitchSetting } from "../application/ui/settings/setting";

/**
 * Each preference is mapped to its own name if its value fits, and otherwise to never. Reading
 * that type by all keys joins the names into a union, where never vanishes; FieldOf<boolean> is
 * thus the names of the on-off preferences.
 */
type FieldOf<Value> = {
  [Key in keyof AppPreferences]: AppPreferences[Key] extends Value ? Key : never;
}[keyof AppPreferences];

interface PreferenceSwitchProps {
  field: FieldOf<boolean>;
  title: string;
  hint?: string;
}

export function PreferenceSwitch({ field, title, hint }: PreferenceSwitchProps) {
  // Nothing is kept here: the value is read from the preferences, and a change is written straight
  // back to that one field.
  const on = usePreferences()[field];
  return (
    <SwitchSetting
      title={title}
      hint={hint}
      on={on}
      onChange={(next) => updatePreferences({ [field]: next })}
    />
  );
}

/**
 * The field is a type parameter so that the options are tied to it. With a plain union, the values
 * of one preference could be offered for another.
 */
interface PreferenceChoiceProps<Field extends FieldOf<string>> {
  field: Field;
  title: string;
  hint?: string;
  options: readonly { value: AppPreferences[Field]; label: string }[];
}

/** For two or three words, all in sight. */
export function PreferenceStrip<Field extends FieldOf<string>>(props: PreferenceChoiceProps<Field>) {
  const { field, title, hint, options } = props;
  const value = usePreferences()[field];
  return (
    <Setting title={title} hint={hint}>
      <OptionStrip
        label={title}
        options={options}
        value={value}
        onChange={(next) => updatePreferences({ [field]: next })}
      />
    </Setting>
  );
}

/**
 * Takes the same props as PreferenceStrip, so a line can change from one to the other without
 * changing its options.
 */
export function PreferenceSelect<Field extends FieldOf<string>>(props: PreferenceChoiceProps<Field>) {
  const { field, title, hint, options } = props;
  const value = usePreferences()[field];
  return (
    <SelectSetting
      title={title}
      hint={hint}
      value={value}
      options={options}
      onChange={(next) => updatePreferences({ [field]: next })}
    />
  );
}
