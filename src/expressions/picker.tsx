/**
 * The pickers for other screens. They are no part of what a conversation loads first; they come in the first quiet moment
 * after it, so that they open at once.
 */
import { type ComponentType, useEffect, useState } from "react";
import { Coming } from "../application/ui/keys/coming";
import { type LazyPieceOptions, lazyPiece } from "../application/ui/lazy-piece";
import { loadEmojiCatalog } from "./emoji/emoji-catalog";

const emoji = earlyPiece(() => import("./emoji/emoji-picker"));
const expressions = earlyPiece(
  () => import("./expression-picker"),
  ({ onClose }) => <Coming onClose={onClose} />,
);

export const EmojiPicker = emoji.Piece;
export const ExpressionPicker = expressions.Piece;

/** For screens from which a picker opens. */
export function usePreparedPickers(): void {
  useEffect(() => {
    // Where there are no quiet moments, they come when they are asked for.
    const request = window.requestIdleCallback?.(() => {
      void emoji.prepare();
      void expressions.prepare();
      loadEmojiCatalog().catch(() => {}); // the picker says so itself
    });
    return () => window.cancelIdleCallback?.(request);
  }, []);
}

/** One that isn't there yet when it is asked for comes as any lazy piece does, and tells when it can't. */
function earlyPiece<Props extends object>(
  load: () => Promise<{ default: ComponentType<Props> }>,
  loading?: LazyPieceOptions<Props>["loading"],
) {
  const Late = lazyPiece(load, { loading });
  let Early: ComponentType<Props> | null = null;
  return {
    prepare: () =>
      load().then(
        (module) => {
          Early = module.default;
        },
        () => {},
      ),
    Piece(props: Props) {
      const [Piece] = useState(() => Early ?? Late);
      return <Piece {...props} />;
    },
  };
}
