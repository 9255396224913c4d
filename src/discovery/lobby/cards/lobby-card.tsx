/** The frame of every card. While the page is edited, the whole of it is one handle: it can be dragged and chosen. */
import { GripVertical } from "lucide-react";
import type { ReactNode } from "react";
import type { LobbySection } from "../../../application/records/lobby";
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

interface LobbyCardProps {
  id: EditedCard;
  status: LobbySectionStatus;
  /** The first card has none, and stays where it is. */
  column?: LobbySection["column"];
  children: ReactNode;
}

export function LobbyCard({ id, status, column, children }: LobbyCardProps) {
  const { editor, editing } = useLobby();
  const title = cardTitle(id);
  const isSelected = editing && editor?.selected === id;
  const drag = editing && column && { "data-drag": id, "data-drag-kind": "lobby-card", "data-drag-group": column };
  return (
    <section
      className={isSelected ? "card lobby-card selected" : "card lobby-card"}
      aria-label={title}
      data-card={id}
      {...drag}
    >
      {(editing || column) && (
        <header>
          {drag && <GripVertical size={14} aria-hidden />}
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
