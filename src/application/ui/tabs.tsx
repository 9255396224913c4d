/** A row of tabs, of which one is chosen; the arrow keys move along it. */
import { type KeyboardEvent, type ReactNode, useRef } from "react";
import { isRightToLeft } from "./viewport";
import "./tabs.css";

interface Tab<Id extends string> {
  id: Id;
  label: string;
  /** Stands before the label, where there is room for both. */
  icon?: ReactNode;
  /** Stands after the label, a count for example. */
  mark?: ReactNode;
}

interface TabsProps<Id extends string> {
  /** The accessible name of the row. */
  label: string;
  tabs: readonly Tab<Id>[];
  chosen: Id;
  onChoose: (id: Id) => void;
  /** The id of the element that shows what the chosen tab is about. */
  panelId?: string;
  /** A click on a tab leaves the focus where the user types. */
  keepsFocus?: boolean;
}

const STEPS: Readonly<Record<string, (index: number, last: number) => number>> = {
  next: (index, last) => (index === last ? 0 : index + 1),
  previous: (index, last) => (index === 0 ? last : index - 1),
  Home: () => 0,
  End: (_index, last) => last,
};

function stepOf(key: string): string {
  if (key === "ArrowRight") return isRightToLeft() ? "previous" : "next";
  if (key === "ArrowLeft") return isRightToLeft() ? "next" : "previous";
  return key;
}

export function Tabs<Id extends string>({
  label,
  tabs,
  chosen,
  onChoose,
  panelId,
  keepsFocus,
}: TabsProps<Id>) {
  const row = useRef<HTMLDivElement>(null);
  // Something beside the row may be shown in place of its tabs.
  const current = Math.max(
    0,
    tabs.findIndex(({ id }) => id === chosen),
  );
  const moveWithKey = (event: KeyboardEvent) => {
    const step = STEPS[stepOf(event.key)];
    if (!step) return;
    event.preventDefault();
    const index = step(current, tabs.length - 1);
    const next = tabs[index];
    if (!next) return;
    onChoose(next.id);
    row.current?.querySelectorAll<HTMLElement>('[role="tab"]')[index]?.focus();
  };
  return (
    <div ref={row} className="tabs" role="tablist" aria-label={label} onKeyDown={moveWithKey}>
      {tabs.map(({ id, label, icon, mark }, index) => (
        <button
          key={id}
          type="button"
          role="tab"
          aria-selected={id === chosen}
          aria-controls={panelId}
          onMouseDown={(event) => keepsFocus && event.preventDefault()}
          // The row is one stop for the Tab key.
          tabIndex={index === current ? 0 : -1}
          onClick={({ currentTarget }) => {
            // Half of it may have been out of sight.
            currentTarget.scrollIntoView({ block: "nearest", inline: "nearest" });
            onChoose(id);
          }}
        >
          {icon && <span className="tabs-icon">{icon}</span>}
          {label}
          {mark}
        </button>
      ))}
    </div>
  );
}
