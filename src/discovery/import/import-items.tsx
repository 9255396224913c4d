/** Everything that an import is about, by its kind. */
import { Folder, Hash, Image, type LucideIcon, Shield, Smile } from "lucide-react";
import {
  DISCORD_ITEM_KINDS,
  type DiscordImportItem,
  type DiscordItemKind,
  type DiscordPreview,
} from "../../../contract/communities/import-records";
import { entryOf } from "../../../contract/reading/entry-of";
import "./import-items.css";

/**
 * Typed over every kind, so a new kind in the contract doesn't compile until it has a label and an
 * icon here.
 */
const KINDS: Readonly<Record<DiscordItemKind, [label: string, Icon: LucideIcon]>> = {
  icon: ["Icon", Image],
  role: ["Roles", Shield],
  category: ["Categories", Folder],
  channel: ["Channels", Hash],
  emoji: ["Emoji", Smile],
};

/**
 * Holds the actions of a preview and the states of a running import together, as their words don't
 * clash. The keys are plain strings because a state may arrive that isn't listed.
 */
const STATES: Readonly<Record<string, string>> = {
  create: "Will be made",
  skip: "Left out",
  pending: "Waiting",
  done: "Made",
  failed: "Failed",
  skipped: "Left out",
};

type ImportItem = DiscordImportItem | DiscordPreview["items"][number];

/**
 * An item of a started import has a `status`, one of a preview only an `action`.
 */
const stateOf = (item: ImportItem) => ("status" in item ? item.status : item.action);

/**
 * A state without a text is shown as it came: "queued" reads "queued".
 */
const stateText = (item: ImportItem) => entryOf(STATES, stateOf(item)) ?? stateOf(item);

export function DiscordImportItems({ items }: { items: readonly ImportItem[] }) {
  if (items.length === 0) return <p className="muted">Nothing to import with these choices.</p>;
  return (
    <div className="import-items">
      {DISCORD_ITEM_KINDS.map((kind) => {
        const [label, Icon] = KINDS[kind];
        // Sections follow the order of DISCORD_ITEM_KINDS, and items keep their own order within
        // one. The number in the heading counts those left out, too.
        const ofKind = items.filter((item) => item.kind === kind);
        if (ofKind.length === 0) return null;
        return (
          <section key={kind} aria-label={label}>
            <h4>
              <Icon size={14} aria-hidden /> {label} ({ofKind.length})
            </h4>
            <ul>
              {ofKind.map((item) => (
                <li key={item.key} data-state={stateOf(item)}>
                  <span dir="auto">{item.name}</span>
                  <small>{[stateText(item), item.note].filter(Boolean).join(" · ")}</small>
                </li>
              ))}
            </ul>
          </section>
        );
      })}
    </div>
  );
}
