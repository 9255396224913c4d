/** Draws a picture anew in another size or form. Null where the browser can't. */
export async function drawScaled(
  picture: ImageBitmap,
  { width, height }: { width: number; height: number },
  form: { type: string; quality?: number },
): Promise<Blob | null> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d");
  if (!context) return null;
  context.imageSmoothingQuality = "high";
  context.drawImage(picture, 0, 0, width, height);
  const drawn = await canvas.convertToBlob(form);
  return drawn.size > 0 ? drawn : null;
}
