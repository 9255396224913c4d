/** The stickers and moving emoji that everybody has. */
import type { ReactNode } from "react";
import { BUILT_IN_STICKER_PACKS } from "../../media/sticker-catalogue";
import { ANIMOJI_MOTIONS, AnimojiView } from "../emoji/animoji";
import { BuiltInSticker } from "./sticker";
import "./sticker-panel.css";

const STICKER_SIZE = 60;
const ANIMOJI_SIZE = 52;

interface StickerPanelProps {
  onSticker: (packId: string, stickerId: string) => void;
  onAnimoji: (emoji: string) => void;
}

export function StickerPanel({ onSticker, onAnimoji }: StickerPanelProps) {
  return (
    <div className="sticker-panel">
      {BUILT_IN_STICKER_PACKS.map((pack) => (
        <Pack key={pack.id} name={pack.name}>
          {pack.stickers.map((sticker) => (
            <button
              key={sticker.id}
              type="button"
              aria-label={`Send sticker: ${sticker.caption}`}
              title={sticker.caption}
              onClick={() => onSticker(pack.id, sticker.id)}
            >
              <BuiltInSticker spec={sticker} size={STICKER_SIZE} still />
            </button>
          ))}
        </Pack>
      ))}
      <Pack name="Animated emoji">
        {Object.keys(ANIMOJI_MOTIONS).map((emoji) => (
          <button
            key={emoji}
            type="button"
            aria-label={`Send animated ${emoji}`}
            onClick={() => onAnimoji(emoji)}
          >
            <AnimojiView emoji={emoji} size={ANIMOJI_SIZE} />
          </button>
        ))}
      </Pack>
    </div>
  );
}

function Pack({ name, children }: { name: string; children: ReactNode }) {
  return (
    <section aria-label={name}>
      <h3>{name}</h3>
      <div>{children}</div>
    </section>
  );
}
