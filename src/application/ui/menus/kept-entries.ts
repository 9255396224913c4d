/** Whoever has seen an entry presses where it stood. So each keeps its place for as long as the menu is open. */
import { useState } from "react";
import type { MenuEntry } from "./menu";

export interface KeptEntry {
  id: string;
  entry: MenuEntry;
  /** It was offered, and isn't any more. */
  isPast: boolean;
}

export function useKeptEntries(entries: readonly MenuEntry[]): KeptEntry[] {
  const now = byId(entries);
  const [kept, setKept] = useState(now);
  // What is offered only now comes last, where it moves nothing.
  const fresh = [...now].filter(([id, entry]) => !kept.has(id) && entry !== "separator");
  if (fresh.length > 0) setKept(new Map([...kept, ...fresh]));
  return [...kept].map(([id, entry]) => ({ id, entry: now.get(id) ?? entry, isPast: !now.has(id) }));
}

/** Two entries may be called alike, such as the "Default" of each kind of device. */
function byId(entries: readonly MenuEntry[]): ReadonlyMap<string, MenuEntry> {
  const counts = new Map<string, number>();
  return new Map(
    entries.map((entry) => {
      const name = nameOf(entry);
      const count = counts.get(name) ?? 0;
      counts.set(name, count + 1);
      return [`${name} ${count}`, entry];
    }),
  );
}

function nameOf(entry: MenuEntry): string {
  if (entry === "separator") return "line";
  if ("heading" in entry) return `heading ${entry.heading}`;
  // A number in brackets only counts.
  return "label" in entry ? `entry ${entry.label.replace(/ \(\d+\)$/, "")}` : "custom";
}
