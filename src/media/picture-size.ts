/** How large a received or chosen picture is, before anybody draws it. */
import { measurePicture, type PictureSize } from "../../contract/pictures/picture-size";
import { readBytes } from "./metadata/patches";

/** A JPEG may begin with a lot of other things. */
const READ_BYTES = 10_485_760;

/** Null for what is no picture that a browser draws. */
export async function readPictureSize(picture: Blob): Promise<PictureSize | null> {
  return measurePicture(await readBytes(picture, 0, READ_BYTES));
}
