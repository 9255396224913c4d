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
  hint?: string;
  on: boolean;
  disabled?: boolean;
  onChange: (on: boolean) => void;
}

/** The whole line switches. */
export function SwitchSetting({ title, hint, on, disabled, onChange }: SwitchSettingProps) {
  const id = useId();
  return (
    <label className="setting">
      <SettingText id={id} title={title} hint={hint} />
      <input
        type="checkbox"
        role="switch"
        className="switch"
        aria-labelledby={id}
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
