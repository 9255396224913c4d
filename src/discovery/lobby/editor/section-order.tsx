/** The cards as a list: their order, their columns, and which of them show. */
import { Eye, EyeOff, GripVertical, Lock } from "lucide-react";
import { type KeyboardEvent, useRef } from "react";
import type { LobbySection } from "../../../../contract/communities/lobby-records";
import { announcePlace } from "../../../application/ui/announce";
import { useDragReorder } from "../../../application/ui/lists/drag-reorder";
import { moveListItem } from "../../../application/ui/lists/moving";
import { STATUS_LABELS } from "../cards/lobby-card";
import { LOBBY_SECTIONS } from "../cards/lobby-sections";
import { useLobby } from "../lobby-context";
import { updateLobbySection } from "../lobby-draft";
import { lobbySectionStatus } from "../lobby-view";
import { FeedUrlPanel } from "./feed-url-panel";
import type { LobbyEditorState } from "./use-lobby-editor";

/**
 * The button in a row shows the column the card is in now; only its aria-label names the one it
 * would move to.
 */
const COLUMNS = { main: "Main", side: "Side" } as const;
/**
 * Up is minus one because the list begins with index 0 at the top. A key that is not listed gives
 * undefined, which moveWithKey takes as nothing to do.
 */
const STEPS: Readonly<Record<string, number>> = { ArrowUp: -1, ArrowDown: 1 };

/**
 * Cards can be moved by dragging, which ends in editor.reorder, or by the arrow keys in
 * SectionRow. Both end in a change of the draft's sections. The top of the page is no section: its
 * row stands outside the list, so it can be opened but not moved.
 */
export function LobbySectionOrder({ editor }: { editor: LobbyEditorState }) {
  const list = useRef<HTMLUListElement>(null);
  const { settings, show } = editor;
  const { sections, look } = settings;
  // Each row carries its section key in data-drag, and reorder looks cards up by that key. A drop
  // "into" a card is ignored there; only before and after count.
  useDragReorder(list, editor.reorder);
  return (
    <>
      <button type="button" className="lobby-editor-row" onClick={() => show({ selected: "top" })}>
        <Lock size={14} aria-hidden />
        <span>Top of the page</span>
        <small>always first</small>
      </button>
      <ul ref={list} className="lobby-editor-list">
        {sections.map((section) => (
          <SectionRow key={section.key} editor={editor} section={section} />
        ))}
      </ul>
      {look.layout !== "classic" && (
        <p className="faint">
          Main and Side apply to the Classic layout; the others stack every card in one column.
        </p>
      )}
      <FeedUrlPanel editor={editor} />
    </>
  );
}

/**
 * The order, the column and the switch come from the draft, while the status tag is worked out
 * from the lobby's view. The column button is there only in the Classic layout, the one in which
 * columns apply.
 */
function SectionRow({ editor, section }: { editor: LobbyEditorState; section: LobbySection }) {
  const { view } = useLobby();
  const { key, shown, column } = section;
  const { draft, settings, show } = editor;
  const { title } = LOBBY_SECTIONS[key];
  const status = STATUS_LABELS[lobbySectionStatus(key, view)];
  const other = column === "main" ? "side" : "main";
  // Changes this one section by its key: change({ shown: false }) hides the card and names no
  // other field.
  const change = (changes: Partial<LobbySection>) => draft.change(updateLobbySection(settings, key, changes));
  const moveWithKey = (event: KeyboardEvent) => {
    const step = STEPS[event.key];
    // Leaving before preventDefault lets all other keys, such as Tab and Enter, keep their usual
    // effect on the button.
    if (!step) return;
    // Without this, the arrow keys would scroll as well as move the card.
    event.preventDefault();
    const { sections } = settings;
    // The search is by object identity. It works because the row was given its section out of this
    // same settings.sections in the same render.
    const place = sections.indexOf(section);
    // For the third row, place is 2, and ArrowUp asks for a move to 1.
    const moved = moveListItem(sections, place, place + step);
    draft.change({ sections: moved });
    // The place is looked up in moved, since settings keeps the old order until the next render.
    announcePlace(moved.indexOf(section), moved.length, title);
  };
  return (
    <li className={shown ? "lobby-editor-row" : "lobby-editor-row hidden"} data-drag={key}>
      <button
        type="button"
        className="icon-button lobby-editor-grip"
        aria-label={`Move ${title}: drag, or use the arrow keys`}
        aria-keyshortcuts="ArrowUp ArrowDown"
        onKeyDown={moveWithKey}
      >
        <GripVertical size={14} aria-hidden />
      </button>
      <button type="button" className="lobby-editor-open" onClick={() => show({ selected: key })}>
        {title}
      </button>
      {status && <span className="tag">{status}</span>}
      {settings.look.layout === "classic" && (
        <button
          type="button"
          className="lobby-editor-column"
          data-no-drag
          aria-label={`${title}: in the ${column} column. Move to the ${other} column`}
          onClick={() => change({ column: other })}
        >
          {COLUMNS[column]}
        </button>
      )}
      <button
        type="button"
        role="switch"
        className="icon-button"
        data-no-drag
        aria-label={`Show ${title}`}
        aria-checked={shown}
        onClick={() => change({ shown: !shown })}
      >
        {shown ? <Eye size={18} aria-hidden /> : <EyeOff size={18} aria-hidden />}
      </button>
    </li>
  );
}
