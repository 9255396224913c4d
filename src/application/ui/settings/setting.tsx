/** The lines that settings stand on: what each is about, and at its end the control that changes it. */
import { type ReactElement, type ReactNode, useId } from "react";
import { Switch } from "../forms/switch";
import { StillList } from "../lists/still-list";
import "./setting.css";

interface SettingProps {
  /** What it is about as a picture. */
  icon?: ReactNode;
  title: ReactNode;
  hint?: ReactNode;
  /** The controls, or what is set. */
  children?: ReactNode;
}

export function Setting({ icon, title, hint, children }: SettingProps) {
  const id = useId();
  return (
    <fieldset className="setting" aria-labelledby={id}>
      {icon}
      <SettingText id={id} title={title} hint={hint} />
      {children && <span className="setting-controls">{children}</span>}
    </fieldset>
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
      <Switch
        aria-label={label}
        aria-labelledby={label ? undefined : id}
        aria-describedby={hint && `${id}-hint`}
        disabled={disabled}
        on={on}
        onChange={onChange}
      />
    </label>
  );
}

interface SelectSettingProps<Value extends string> {
  title: string;
  hint?: string;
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
    <div className="setting">
      <SettingText id={id} title={title} hint={hint} controlId={`${id}-select`} />
      <select
        id={`${id}-select`}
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

interface ButtonSettingProps extends SettingProps {
  onClick: () => void;
}

/** The whole line opens what it is about. Its children show how that is set. */
export function ButtonSetting({ icon, title, hint, onClick, children }: ButtonSettingProps) {
  return (
    <button type="button" className="setting" onClick={onClick}>
      {icon}
      <SettingText title={title} hint={hint} />
      {children}
    </button>
  );
}

interface SettingTextProps extends Pick<SettingProps, "title" | "hint"> {
  id?: string;
  /** The title is its label. */
  controlId?: string;
}

function SettingText({ id, title, hint, controlId }: SettingTextProps) {
  return (
    <span className="setting-text">
      <strong id={id} dir="auto">
        {controlId ? <label htmlFor={controlId}>{title}</label> : title}
      </strong>
      {hint && (
        <small id={id && `${id}-hint`} dir="auto">
          {hint}
        </small>
      )}
    </span>
  );
}

/** Lines that stand for things of one kind, which assistive technology counts. */
export function SettingList({ children }: { children: readonly ReactElement[] }) {
  return <StillList className="setting-list">{children}</StillList>;
}
