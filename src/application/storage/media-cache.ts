/** Earlier versions kept downloaded media in this bucket; nothing writes it any more. */
const MEDIA_CACHE = "vantro-media-v1";

export async function clearMediaCache(): Promise<void> {
  // What can't be deleted is only room on the disk.
  await globalThis.caches?.delete(MEDIA_CACHE).catch(() => {});
}
