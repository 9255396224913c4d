/** The way of every picture that the service keeps onto the screen: it is measured first, whoever let it in. */
import { isShownSize } from "../../../../contract/pictures/picture-rules";
import { measurePicture } from "../../../../contract/pictures/picture-size";

/** An object URL, or null for a picture that would fill the memory of whoever sees it. */
export function pictureUrl(bytes: Uint8Array<ArrayBuffer>, type?: string): string | null {
  const size = measurePicture(bytes);
  return size && !isShownSize(size) ? null : URL.createObjectURL(new Blob([bytes], { type }));
}
