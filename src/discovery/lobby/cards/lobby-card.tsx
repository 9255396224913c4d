/** The frame of every card. While the page is edited, the whole of it is one handle: it can be dragged and chosen. */
import { GripVertical } from "lucide-react";
import type { ReactNode } from "react";
import type { EditedCard } from "../editor/use-lobby-editor";
import { useLobby } from "../lobby-context";
import type { LobbySectionStatus } from "../lobby-view";
import { cardTitle } from "./lobby-sections";
import "./lobby-card.css";

export const STATUS_LABELS: Readonly<Record<LobbySectionStatus, string | null>> = {
  ok: null,
  empty: "Empty",
  quiet: "Nothing yet",
};

/** The editor's list names cards that may be far down the page. */
function bringIntoView(card: HTMLElement | null): void {
  card?.scrollIntoView({ block: "nearest" });
}

interface LobbyCardProps {
  id: EditedCard;
  status: LobbySectionStatus;
  children: ReactNode;
}

export function LobbyCard({ id, status, children }: LobbyCardProps) {
  const { editor, editing } = useLobby();
  const title = cardTitle(id);
  const isSelected = editing && editor?.selected === id;
  // The first card stays where it is, and says all by itself.
  const isFirst = id === "top";
  return (
    <section
      ref={isSelected ? bringIntoView : undefined}
      className={isSelected ? "card lobby-card selected" : "card lobby-card"}
      aria-label={title}
      data-card={id}
      data-drag={editing && !isFirst ? id : undefined}
    >
      {(editing || !isFirst) && (
        <header>
          {editing && !isFirst && <GripVertical size={14} aria-hidden />}
          <h2>
            {editing ? (
              <button
                type="button"
                className="lobby-card-choose"
                aria-pressed={isSelected}
                onClick={() => editor?.show({ selected: id })}
              >
                {title}
              </button>
            ) : (
              title
            )}
          </h2>
          {editing && STATUS_LABELS[status] && <span className="tag">{STATUS_LABELS[status]}</span>}
        </header>
      )}
      {/* What is shown can't be used while it is edited. What is missing has a button that helps. */}
      <div className="lobby-card-content" inert={editing && status === "ok"}>
        {children}
      </div>
    </section>
  );
}
