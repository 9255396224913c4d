/** The stickers and moving emoji that everybody has. */
import { BUILT_IN_STICKER_PACKS } from "../../media/sticker-catalogue";
import { ANIMOJI_MOTIONS, AnimojiView } from "../emoji/animoji";
import { gridSection, SectionGrid } from "../section-grid";
import { BuiltInSticker } from "./sticker";
import "./sticker-panel.css";

const CELL = { width: 68, height: 68 };
const STICKER_SIZE = 60;
const ANIMOJI_SIZE = 52;

interface StickerPanelProps {
  onSticker: (packId: string, stickerId: string) => void;
  onAnimoji: (emoji: string) => void;
}

export function StickerPanel({ onSticker, onAnimoji }: StickerPanelProps) {
  const packs = BUILT_IN_STICKER_PACKS.map(({ id, name, stickers }) =>
    gridSection({ id, title: name, cell: CELL }, stickers, (sticker) => ({
      key: sticker.id,
      label: `Send sticker: ${sticker.caption}`,
      face: <BuiltInSticker spec={sticker} size={STICKER_SIZE} still />,
      pick: () => onSticker(id, sticker.id),
    })),
  );
  const animoji = gridSection(
    { id: "animoji", title: "Animated emoji", cell: CELL },
    Object.keys(ANIMOJI_MOTIONS),
    (emoji) => ({
      key: emoji,
      label: `Send animated ${emoji}`,
      face: <AnimojiView emoji={emoji} size={ANIMOJI_SIZE} />,
      pick: () => onAnimoji(emoji),
    }),
  );
  return (
    <div className="sticker-panel">
      <SectionGrid sections={[...packs, animoji]} />
    </div>
  );
}
