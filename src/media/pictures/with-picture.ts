/*
 * Decodes a blob, lends the bitmap to a callback and closes it when that settles, so the
 * callback's result mustn't hold the bitmap.
 */
import { ReadableError } from "../../application/readable-error";

/** Works with a chosen picture, decoded. */
export async function withPicture<Result>(
  file: Blob,
  work: (picture: ImageBitmap) => Result | Promise<Result>,
  unreadable = "That image couldn't be read.",
): Promise<Result> {
  const picture = await createImageBitmap(file).catch(() => {
    throw new ReadableError(unreadable);
  });
  try {
    // Without await, the bitmap would close while asynchronous work still uses it.
    return await work(picture);
  } finally {
    picture.close();
  }
}
