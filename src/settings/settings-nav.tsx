/** The list of pages beside the open one. */
import { ChevronRight, type LucideIcon } from "lucide-react";
import { type ReactNode, useEffect, useRef } from "react";
import { CountMark } from "../application/ui/count-mark";

/** Whether the service has what a page is about. */
export function isOffered({ needs }: { needs?: readonly string[] }, features: readonly string[]): boolean {
  return !needs || needs.some((feature) => features.includes(feature));
}

export interface ListedPage<Key> {
  key: Key;
  label: string;
  /** What it is about, in a smaller line. */
  hint?: string;
  group?: string;
  /** How much waits there for an answer. */
  waiting?: number;
  Icon: LucideIcon;
}

export interface PageGroup<Key> {
  /** Pages without one come first, under the heading of the whole list. */
  name: string | undefined;
  pages: readonly ListedPage<Key>[];
}

export function groupPages<Key>(pages: readonly ListedPage<Key>[]): PageGroup<Key>[] {
  const names = [...new Set(pages.map(({ group }) => group))];
  return names.map((name) => ({ name, pages: pages.filter(({ group }) => group === name) }));
}

interface NavGroupsProps<Key> {
  groups: readonly PageGroup<Key>[];
  current: Key | undefined;
  onOpen: (key: Key) => void;
}

export function NavGroups<Key extends string>({ groups, current, onOpen }: NavGroupsProps<Key>) {
  return groups.map(({ name, pages }) => (
    // biome-ignore lint/a11y/useSemanticElements: these are no form fields
    <div key={name ?? ""} role="group" aria-label={name}>
      {name && <h3 className="group-heading">{name}</h3>}
      {pages.map(({ key, label, hint, waiting, Icon }) => (
        <NavRow
          key={key}
          icon={<Icon size={18} aria-hidden />}
          label={label}
          hint={hint}
          waiting={waiting}
          isCurrent={key === current}
          onClick={() => onOpen(key)}
        />
      ))}
    </div>
  ));
}

interface NavRowProps {
  icon: ReactNode;
  label: string;
  hint?: string;
  waiting?: number;
  isCurrent?: boolean;
  onClick: () => void;
}

export function NavRow({ icon, label, hint, waiting = 0, isCurrent = false, onClick }: NavRowProps) {
  const row = useRef<HTMLButtonElement>(null);
  // Links and searches open pages far down the list.
  useEffect(() => {
    if (isCurrent) row.current?.scrollIntoView({ block: "nearest" });
  }, [isCurrent]);
  return (
    <button
      ref={row}
      type="button"
      className="list-row"
      aria-current={isCurrent ? "page" : undefined}
      onClick={onClick}
    >
      {icon}
      {hint ? (
        <span className="two-lines">
          <span>{label}</span>
          <small>{hint}</small>
        </span>
      ) : (
        <span className="list-row-name">{label}</span>
      )}
      <CountMark count={waiting} />
      {waiting > 0 && <span className="visually-hidden"> waiting</span>}
      <ChevronRight className="settings-chevron turns" size={16} aria-hidden />
    </button>
  );
}
