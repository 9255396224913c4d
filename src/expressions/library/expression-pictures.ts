/** The pictures of the communities' emoji and stickers, each loaded once and checked against its hash. */
import { useEffect, useState } from "react";
import { toHex } from "../../../contract/crypto/bytes";
import { path } from "../../application/api/path";
import { type Engine, engineMemory } from "../../application/engine/engine";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { pictureUrl } from "../../application/ui/pictures/picture-url";

interface ExpressionPicture {
  pending: Promise<string | null>;
  /** Null until the picture is there, and when it isn't the one that was meant. */
  url: string | null;
}

const pictures = engineMemory(() => new Map<string, ExpressionPicture>());

const keyOf = (id: string, sha256: string) => `${id}:${sha256}`;

/** An object URL, or null. An empty hash takes any picture. */
export function loadExpressionImage(engine: Engine, id: string, sha256: string): Promise<string | null> {
  const cache = pictures(engine);
  const key = keyOf(id, sha256);
  const known = cache.get(key);
  if (known) return known.pending;
  const picture: ExpressionPicture = { url: null, pending: load() };
  cache.set(key, picture);
  return picture.pending;

  async function load(): Promise<string | null> {
    try {
      const bytes = await engine.api.bytes(path`/v1/expressions/${id}/image`);
      if (sha256 && (await sha256Hex(bytes)) !== sha256) return null;
      // Whoever cleared the pictures meanwhile would never give this one back.
      if (cache.get(key) !== picture) return null;
      picture.url = pictureUrl(bytes);
      return picture.url;
    } catch {
      if (cache.get(key) === picture) cache.delete(key);
      return null;
    }
  }
}

export async function sha256Hex(bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  const digest = new Uint8Array(await crypto.subtle.digest("SHA-256", bytes));
  return toHex(digest);
}

export function clearExpressionPictures(engine: Engine): void {
  const cache = pictures(engine);
  for (const { url } of cache.values()) if (url) URL.revokeObjectURL(url);
  cache.clear();
}

/** Null while it loads, and when it can't be shown. */
export function useExpressionPicture(id: string, sha256: string): string | null {
  const engine = useEngine();
  const key = keyOf(id, sha256);
  const [loaded, setLoaded] = useState({ key, url: pictures(engine).get(key)?.url ?? null });
  const orgs = useAppState((state) => state.orgs);
  // biome-ignore lint/correctness/useExhaustiveDependencies: with a community the pictures go, and come back
  useEffect(() => {
    let isWanted = true;
    void loadExpressionImage(engine, id, sha256).then((url) => {
      if (isWanted) setLoaded((last) => (last.key === key && last.url === url ? last : { key, url }));
    });
    return () => {
      isWanted = false;
    };
  }, [engine, id, sha256, key, orgs]);
  return loaded.key === key ? loaded.url : null;
}
