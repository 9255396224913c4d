import { X } from "lucide-react";
import type { ChosenKind } from "./choice-kinds";
import "./chosen-chips.css";

interface ChosenChipsProps<Item> {
  label: string;
  kind: ChosenKind<Item>;
  chosen: readonly Item[];
  onRemove: (item: Item) => void;
}

/** What was chosen, to be taken out again. */
export function ChosenChips<Item>({ label, kind, chosen, onRemove }: ChosenChipsProps<Item>) {
  if (chosen.length === 0) return null;
  return (
    <ul className="chosen-chips" aria-label={label}>
      {chosen.map((item) => (
        <li key={kind.keyOf(item)}>
          <button
            type="button"
            className="chip"
            aria-label={`Remove ${kind.nameOf(item)}`}
            onClick={() => onRemove(item)}
          >
            {kind.chip(item)}
            <X size={12} aria-hidden />
          </button>
        </li>
      ))}
    </ul>
  );
}
