/*
 * Draws one choice in the picker: the user's own face wearing the decoration, its label, its maker
 * where given, and a star. The tile keeps no state; whether it is pressed or starred follows from
 * the shared context, and presses are passed back through it. The star is a sibling of the main
 * button, because buttons can't be nested and starring must not also pick the decoration.
 */
import { Star } from "lucide-react";
import { StyledAvatar } from "../../../people/look/user-avatar";
import type { Wearer } from "./look-samples";
import type { DecorationFavorites } from "./use-decoration-favorites";

/** What all tiles of a picker share. */
export interface TileContext {
  who: Wearer;
  chosen: string | null;
  onPick: (id: string | null) => void;
  favorites: DecorationFavorites;
}

/**
 * With a null id the tile counts as pressed while nothing is worn, and it has no star, since there
 * is no id to keep.
 */
interface DecorationTileProps {
  /** Null takes off what is worn. */
  id: string | null;
  label: string;
  maker?: string | null;
  context: TileContext;
}

export function DecorationTile({ id, label, maker, context }: DecorationTileProps) {
  const { who, chosen, onPick, favorites } = context;
  return (
    <div className="decoration-tile">
      <button type="button" title={label} aria-pressed={id === chosen} onClick={() => onPick(id)}>
        <StyledAvatar {...who.face} decoration={id} size={48} />
        <span dir="auto">{label}</span>
        {maker && <small>by @{maker}</small>}
      </button>
      {id !== null && favorites.ids && (
        <FavoriteStar label={label} on={favorites.ids.has(id)} onToggle={() => favorites.toggle(id)} />
      )}
    </div>
  );
}

/**
 * The label carries the decoration's name, as a grid full of stars would otherwise all sound alike
 * to a screen reader.
 */
function FavoriteStar({ label, on, onToggle }: { label: string; on: boolean; onToggle: () => void }) {
  return (
    <button
      type="button"
      className="icon-button decoration-star"
      aria-pressed={on}
      aria-label={on ? `Remove ${label} from favourites` : `Add ${label} to favourites`}
      title={on ? "Remove from favourites" : "Add to favourites"}
      onClick={onToggle}
    >
      <Star size={14} fill={on ? "currentColor" : "none"} aria-hidden />
    </button>
  );
}
