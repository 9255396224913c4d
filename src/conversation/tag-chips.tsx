import type { ForumTag } from "../../contract/conversations/conversation-records";

interface TagChipsProps {
  tags: readonly ForumTag[];
  chosen: readonly string[];
  onChange: (chosen: string[]) => void;
  /** When so many are chosen, no other one can be. */
  most?: number;
}

export function TagChips({ tags, chosen, onChange, most = Number.POSITIVE_INFINITY }: TagChipsProps) {
  return tags.map(({ id, name }) => {
    const isChosen = chosen.includes(id);
    return (
      <button
        key={id}
        type="button"
        className="chip"
        aria-pressed={isChosen}
        disabled={!isChosen && chosen.length >= most}
        onClick={() => onChange(isChosen ? chosen.filter((tag) => tag !== id) : [...chosen, id])}
      >
        <span dir="auto">{name}</span>
      </button>
    );
  });
}
