import { ReadableError } from "../../application/readable-error";
import { readPictureSize } from "../picture-size";

/** The largest cameras of phones take 200 million. Decoded, each takes four bytes. */
const MOST_PIXELS = 256_000_000;

/** Works with a chosen picture, decoded. One that would take the memory of the whole computer is refused before. */
export async function withPicture<Result>(
  file: Blob,
  work: (picture: ImageBitmap) => Result | Promise<Result>,
  unreadable = "That image couldn't be read.",
): Promise<Result> {
  const size = await readPictureSize(file);
  if (size && size.width * size.height > MOST_PIXELS) {
    throw new ReadableError("That picture has too many pixels to be opened here. Make it smaller first.");
  }
  const picture = await createImageBitmap(file).catch(() => {
    throw new ReadableError(unreadable);
  });
  try {
    return await work(picture);
  } finally {
    picture.close();
  }
}
