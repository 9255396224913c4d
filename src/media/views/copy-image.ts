/** Puts pictures on the clipboard. */
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import { fillsMemory } from "../../../contract/pictures/picture-size";
import type { Engine } from "../../application/engine/engine";
import { readPictureSize } from "../picture-size";
import { downloadAttachment } from "../transfers/download";

/** As PNG, the only kind of picture that every clipboard takes. False when this browser can't. */
export async function copyImageToClipboard(address: string): Promise<boolean> {
  try {
    const picture = new Image();
    picture.src = address;
    // Waits until the picture can be drawn, since its natural size is unknown before that. Data
    // that is no picture makes this reject, and the caller gets false.
    await picture.decode();
    const canvas = document.createElement("canvas");
    canvas.width = picture.naturalWidth;
    canvas.height = picture.naturalHeight;
    canvas.getContext("2d")?.drawImage(picture, 0, 0);
    // The clipboard takes the promise itself. When the canvas yields no blob the promise rejects,
    // the write fails with it, and the answer is false.
    const png = new Promise<Blob>((resolve, reject) => {
      canvas.toBlob(
        (blob) => (blob ? resolve(blob) : reject(new Error("The picture is too large"))),
        "image/png",
      );
    });
    await navigator.clipboard.write([new ClipboardItem({ "image/png": png })]);
    return true;
  } catch {
    return false;
  }
}

/** The picture itself, where the page shows its preview. */
export async function copyAttachedImage(engine: Engine, file: AttachmentRef): Promise<boolean> {
  const blob = await downloadAttachment(engine, file).catch(() => null);
  const size = blob && (await readPictureSize(blob));
  // A failed download ends here. A picture whose size can't be read still gets its try; one frame
  // is counted because the canvas holds a single still.
  if (!blob || (size && fillsMemory({ ...size, frames: 1 }))) return false;
  const address = URL.createObjectURL(blob);
  const isCopied = await copyImageToClipboard(address);
  // The address must live until the copy is over. This line is reached after a failure too, as the
  // copying answers false instead of throwing.
  URL.revokeObjectURL(address);
  return isCopied;
}
