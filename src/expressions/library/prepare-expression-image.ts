/** Cuts a chosen picture down to what a community's emoji or sticker may be. What already fits keeps its motion. */
import type { ExpressionKind } from "../../../contract/communities/expression-records";
import { pictureFault } from "../../../contract/pictures/picture-rules";
import { measurePicture } from "../../../contract/pictures/picture-size";
import { ReadableError } from "../../application/readable-error";
import { drawScaled } from "../../media/pictures/draw-scaled";
import { sniffImageType } from "../../media/pictures/image-type";
import { withPicture } from "../../media/pictures/with-picture";
import { fitWithin } from "../../media/transfers/preview-thumbnail";

const EXPRESSION_MAX_BYTES = 262_144;
const EXPRESSION_EDGE: Readonly<Record<ExpressionKind, number>> = { emoji: 128, sticker: 320 };

const UNREADABLE = "That picture couldn't be read. Choose a PNG, GIF, WebP or JPEG image.";

export interface PreparedExpression {
  bytes: Uint8Array<ArrayBuffer>;
  mime: string;
  converted: boolean;
}

export async function prepareExpressionImage(file: File, kind: ExpressionKind): Promise<PreparedExpression> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  const known = sniffImageType(bytes);
  const size = measurePicture(bytes);
  const fault = size && pictureFault(size, "emoji");
  if (known && bytes.length <= EXPRESSION_MAX_BYTES && !fault) {
    return { bytes, mime: known.mime, converted: false };
  }
  if (fault && size.frames > 1) throw new ReadableError(fault);
  if (known?.animated && !fault) {
    throw new ReadableError(
      "This animated image is over 256 KB. Optimize it to 256 KB or less to keep its animation, then choose it again.",
    );
  }
  const mime = "image/png";
  const draw = (picture: ImageBitmap) =>
    drawScaled(picture, fitWithin(picture.width, picture.height, EXPRESSION_EDGE[kind]), { type: mime });
  const drawn = await withPicture(file, draw, UNREADABLE);
  if (!drawn) throw new ReadableError("This computer can't resize pictures.");
  if (drawn.size > EXPRESSION_MAX_BYTES) {
    throw new ReadableError("That picture is still over 256 KB after resizing. Choose a smaller image.");
  }
  return { bytes: new Uint8Array(await drawn.arrayBuffer()), mime, converted: true };
}

/** What a picture is called unless somebody names it. */
export function expressionNameFromFile(fileName: string): string {
  return fileName
    .replace(/\.[^.]*$/, "")
    .toLowerCase()
    .replace(/[\s-]+/g, "_")
    .replace(/[^a-z0-9_]/g, "")
    .slice(0, 32);
}
