/** What settings pages are made of: cards of lines, each with what it is about and the control that changes it. */
import { type ReactNode, useId } from "react";
import "./setting.css";

export function SettingsCard({ children }: { children: ReactNode }) {
  return <div className="settings-card">{children}</div>;
}

interface SettingProps {
  title: string;
  hint?: string;
  /** The control. */
  children?: ReactNode;
}

export function Setting({ title, hint, children }: SettingProps) {
  return (
    <div className="setting">
      <SettingText title={title} hint={hint} />
      {children}
    </div>
  );
}

interface SwitchSettingProps {
  title: string;
  /** What it is called by those who don't see the list around it. */
  label?: string;
  hint?: string;
  on: boolean;
  disabled?: boolean;
  onChange: (on: boolean) => void;
}

/** The whole line switches. */
export function SwitchSetting({ title, label, hint, on, disabled, onChange }: SwitchSettingProps) {
  const id = useId();
  return (
    <label className="setting">
      <SettingText id={id} title={title} hint={hint} />
      <input
        type="checkbox"
        role="switch"
        className="switch"
        aria-label={label}
        aria-labelledby={label ? undefined : id}
        aria-describedby={hint && `${id}-hint`}
        aria-checked={on}
        checked={on}
        disabled={disabled}
        onChange={(event) => onChange(event.target.checked)}
      />
    </label>
  );
}

function SettingText({ id, title, hint }: { id?: string; title: string; hint?: string }) {
  return (
    <span className="setting-text">
      <strong id={id}>{title}</strong>
      {hint && <small id={id && `${id}-hint`}>{hint}</small>}
    </span>
  );
}

interface SelectSettingProps<Value extends string> extends Omit<SettingProps, "children"> {
  value: Value | "unknown";
  options: readonly { value: Value; label: string }[];
  disabled?: boolean;
  onChange: (value: Value) => void;
}

/** "unknown" stands for a choice that only a newer version of the app offers: it shows, but can't be chosen. */
export function SelectSetting<Value extends string>(props: SelectSettingProps<Value>) {
  const { title, hint, value, options, disabled, onChange } = props;
  const id = useId();
  const choose = (text: string) => {
    const chosen = options.find((option) => option.value === text);
    if (chosen) onChange(chosen.value);
  };
  return (
    <div className="setting setting-choice">
      <SettingText id={id} title={title} hint={hint} />
      <select
        className="select"
        aria-labelledby={id}
        aria-describedby={hint && `${id}-hint`}
        value={value}
        disabled={disabled}
        onChange={(event) => choose(event.target.value)}
      >
        {value === "unknown" && (
          <option value="unknown" disabled>
            Set in a newer version of Vantro
          </option>
        )}
        {options.map((option) => (
          <option key={option.value} value={option.value}>
            {option.label}
          </option>
        ))}
      </select>
    </div>
  );
}
