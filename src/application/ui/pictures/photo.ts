/** Stored pictures as object URLs, loaded once per revision and kept within bounds. */
import { lettersAt } from "../../../../contract/pictures/letters";
import { type ApiClient, ApiError } from "../../api/api";
import { pictureUrl } from "./picture-url";

const PHOTO_CACHE_LIMIT = 300;

interface CachedPhoto {
  pending: Promise<string | null>;
  /** Null until the picture is there. */
  url: string | null;
}

const photoUrlCache = new Map<string, CachedPhoto>();

interface PhotoSource {
  api: Pick<ApiClient, "bytes">;
}

/** The picture if it is there already, so that a row that comes back shows it in its first frame. */
export function cachedPhotoUrl(key: string): string | null {
  return photoUrlCache.get(key)?.url ?? null;
}

export function loadPhotoUrl(
  engine: PhotoSource,
  path: string,
  key: string,
  type?: string,
): Promise<string | null> {
  const known = photoUrlCache.get(key);
  if (known) return known.pending;
  const photo: CachedPhoto = {
    url: null,
    pending: fetchPhoto(engine, path, type)
      .then((url) => {
        photo.url = url;
        return url;
      })
      .catch((failure: unknown) => {
        // A picture that is gone stays gone; after a moment without network the next screen asks again.
        const mayReturn = failure instanceof ApiError && failure.isTransient;
        if (mayReturn && photoUrlCache.get(key) === photo) photoUrlCache.delete(key);
        return null;
      }),
  };
  photoUrlCache.set(key, photo);
  evictOldest();
  return photo.pending;
}

async function fetchPhoto({ api }: PhotoSource, path: string, type?: string): Promise<string | null> {
  const bytes = await api.bytes(path);
  return pictureUrl(bytes, type ?? sniffPhotoMime(bytes));
}

function evictOldest(): void {
  if (photoUrlCache.size <= PHOTO_CACHE_LIMIT) return;
  const [key, photo] = photoUrlCache.entries().next().value ?? [];
  if (key === undefined || !photo) return;
  photoUrlCache.delete(key);
  void photo.pending.then((url) => url && URL.revokeObjectURL(url));
}

/** Pictures are stored without their type; whatever has no mark of its own is a JPEG. */
export function sniffPhotoMime(bytes: Uint8Array): string {
  const text = lettersAt(bytes, 0, 12);
  if (bytes.length >= 6 && text.startsWith("GIF8")) return "image/gif";
  if (bytes.length >= 12 && text.startsWith("RIFF") && text.endsWith("WEBP")) return "image/webp";
  if (bytes.length >= 8 && bytes[0] === 137 && text.startsWith("PNG", 1)) return "image/png";
  return "image/jpeg";
}
