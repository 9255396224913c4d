/** Whether a picture may be sent in as a decoration. */

export const DECORATION_UPLOAD_RULES = {
  types: ["image/png", "image/webp", "image/gif"],
  megabytes: 1.5,
  minSide: 128,
  maxSide: 1024,
} as const;

/** Answers what is wrong with it, or null. */
export async function checkDecorationFile(file: File): Promise<string | null> {
  const { types, megabytes, minSide, maxSide } = DECORATION_UPLOAD_RULES;
  if (!types.some((type) => type === file.type)) return "Decorations are PNG, WebP or GIF images.";
  // The limit is 1.5 × 1024 × 1024 = 1,572,864 bytes, and a file of exactly that size passes.
  if (file.size > megabytes * 1024 * 1024) return `Decorations can be up to ${megabytes} MB.`;
  // Decoding comes after the type and size tests, so files that fail those aren't decoded.
  const size = await pictureSize(file);
  if (!size) return "That image couldn't be read.";
  const { width, height } = size;
  if (width !== height) return `Decorations are square; that image is ${width} × ${height}.`;
  // Both ends count: 128 and 1024 pass, 127 and 1025 don't.
  if (width >= minSide && width <= maxSide) return null;
  return `Decorations are ${minSide} to ${maxSide} pixels square (512 × 512 works best).`;
}

export async function pictureSize(file: File): Promise<{ width: number; height: number } | null> {
  const image = new Image();
  image.src = URL.createObjectURL(file);
  try {
    // The natural size is known once this resolves; it rejects for a broken picture.
    await image.decode();
    return { width: image.naturalWidth, height: image.naturalHeight };
  } catch {
    return null;
  } finally {
    // Runs on success and failure alike, since an object URL holds on to the file until it is
    // revoked.
    URL.revokeObjectURL(image.src);
  }
}
