/** What the sections of the desktop settings are made of. */
import { type ReactNode, useEffect, useId, useRef } from "react";
import type { DesktopPreferences, DesktopState, VantroDesktop } from "../../desktop/shared/bridge";
import type { useText } from "../i18n/text";

type Text = ReturnType<typeof useText>;
export type Run = (work: (desktop: VantroDesktop) => Promise<unknown>) => void;

export interface SectionProps {
  state: DesktopState;
  text: Text;
  run: Run;
  change: (patch: Partial<DesktopPreferences>) => void;
}

interface SectionFrameProps {
  title: string;
  /** The user is led to it. */
  isSought?: boolean;
  children: ReactNode;
}

export function Section({ title, isSought = false, children }: SectionFrameProps) {
  const id = useId();
  const section = useRef<HTMLElement>(null);
  useEffect(() => {
    if (isSought) section.current?.scrollIntoView();
  }, [isSought]);
  return (
    <section ref={section} aria-labelledby={id}>
      <h3 id={id}>{title}</h3>
      {children}
    </section>
  );
}

interface ChoiceProps<T extends string | number> {
  label: string;
  value: T;
  options: readonly (readonly [T, string])[];
  onChange: (value: T) => void;
}

export function Choice<T extends string | number>({ label, value, options, onChange }: ChoiceProps<T>) {
  const id = useId();
  const choose = (chosen: string) => {
    const option = options.find(([candidate]) => String(candidate) === chosen);
    if (option) onChange(option[0]);
  };
  return (
    <div className="setting-row">
      <label htmlFor={id}>{label}</label>
      <select id={id} className="select" value={value} onChange={(event) => choose(event.target.value)}>
        {options.map(([option, name]) => (
          <option key={option} value={option}>
            {name}
          </option>
        ))}
      </select>
    </div>
  );
}

export function Switch({
  label,
  on,
  onChange,
}: {
  label: string;
  on: boolean;
  onChange: (on: boolean) => void;
}) {
  return (
    <label className="check">
      <input type="checkbox" checked={on} onChange={(event) => onChange(event.target.checked)} />
      <span>{label}</span>
    </label>
  );
}
