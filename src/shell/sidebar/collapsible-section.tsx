/** A named part of a list that can be folded away. */
import { ChevronDown } from "lucide-react";
import type { HTMLAttributes, ReactNode } from "react";
import { getPreferences, updatePreferences, usePreferences } from "../../application/preferences/prefs";
import { changePreferences } from "../../application/preferences/workspace-prefs-sync";
import { useEngine } from "../../application/state/engine-context";
import "./collapsible-section.css";

interface CollapsibleSectionProps {
  id: string;
  title: string;
  /** How much is new inside, told while it is folded. */
  count?: number;
  /** Beside the head. */
  menu?: ReactNode;
  /** For sections that are folded on all of the user's devices alike. */
  synced?: { workspaceId: string; collapsed: boolean; sectionId?: string };
  /** What is to be seen also while it is folded. */
  peeks?: boolean;
  /** For heads that can be moved or have a menu. */
  head?: HTMLAttributes<HTMLDivElement> & { [data: `data-${string}`]: string | undefined };
  children: ReactNode;
}

export function CollapsibleSection(props: CollapsibleSectionProps) {
  const { id, title, count = 0, menu, synced, peeks = false, head, children } = props;
  const engine = useEngine();
  const { collapsed: here } = usePreferences();
  const collapsed = synced ? synced.collapsed : here.includes(id);
  const toggle = () => {
    if (!synced) {
      toggleCollapsedHere(id);
      return;
    }
    const { workspaceId, sectionId } = synced;
    const next = !collapsed;
    void changePreferences(
      engine,
      workspaceId,
      sectionId
        ? { op: "collapseSection", id: sectionId, collapsed: next }
        : { op: "collapse", key: id, collapsed: next },
    );
  };
  return (
    <section className="collapsible-section">
      <div className="group-heading" {...head}>
        <button
          type="button"
          className="collapsible-section-fold"
          aria-expanded={!collapsed}
          onClick={toggle}
        >
          <ChevronDown size={14} aria-hidden />
          <span dir="auto">{title}</span>
          {collapsed && count > 0 && <span className="mark">{count}</span>}
        </button>
        {menu}
      </div>
      {(!collapsed || peeks) && children}
    </section>
  );
}

/** What is folded or filtered on this device only. */
export function toggleCollapsedHere(key: string): void {
  const { collapsed } = getPreferences();
  const next = collapsed.includes(key) ? collapsed.filter((known) => known !== key) : [...collapsed, key];
  updatePreferences({ collapsed: next });
}
