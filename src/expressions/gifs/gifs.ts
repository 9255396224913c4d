/** GIFs come through the service, so that their provider never learns who looks for them, or at them. */
import * as v from "valibot";
import { lenient, orNull, record } from "../../../contract/reading/record";
import { ApiError, type ApiOwner, bytesOf } from "../../application/api/api";
import { path, withQuery } from "../../application/api/path";
import { pictureUrl } from "../../application/ui/pictures/picture-url";

const GifStatus = record({
  /** Without a provider there are no GIFs. */
  configured: v.boolean(),
  provider: lenient(v.nullable(v.picklist(["tenor", "giphy"])), null),
  /** What the provider wants to stand below its pictures. */
  attribution: orNull(v.string()),
});
export type GifStatus = v.InferOutput<typeof GifStatus>;
export type GifProvider = NonNullable<GifStatus["provider"]>;

const GifPicture = record({ url: v.string(), width: v.number(), height: v.number() });

const GifResult = record({
  id: v.string(),
  title: v.optional(v.string(), ""),
  preview: GifPicture,
  gif: GifPicture,
});
export type GifResult = v.InferOutput<typeof GifResult>;

const GifPage = record({ results: v.array(GifResult), next: orNull(v.string()) });
export type GifPage = v.InferOutput<typeof GifPage>;

export function fetchGifStatus({ api }: ApiOwner): Promise<GifStatus> {
  return api.json("GET", "/v1/gifs/status", GifStatus);
}

/** Without a query, what is popular. `next` is the last page's. */
export function fetchGifs({ api }: ApiOwner, query: string, next: string | null = null): Promise<GifPage> {
  const body = { ...(query && { q: query }), ...(next !== null && { pos: next }) };
  return api.json("POST", query ? "/v1/gifs/search" : "/v1/gifs/trending", GifPage, { body });
}

const MOST_PICTURES = 200;

/** The object URLs by the pictures' addresses, the oldest first. Null for one that can't be had. */
const media = new Map<string, Promise<string | null>>();

export function loadGifMedia(owner: ApiOwner, source: string): Promise<string | null> {
  const known = media.get(source);
  if (known) return known;
  const loading = fetchMedia(owner, source).catch((error: unknown) => {
    // After a moment without network the next view asks again.
    const mayReturn = error instanceof ApiError && error.isTransient;
    if (mayReturn && media.get(source) === loading) media.delete(source);
    return null;
  });
  media.set(source, loading);
  evictOldest();
  return loading;
}

async function fetchMedia({ api }: ApiOwner, source: string): Promise<string | null> {
  const response = await api.response(withQuery(path`/v1/gifs/media`, { src: source }));
  const told = response.headers.get("content-type") ?? "";
  // Whatever its provider calls it, opened by itself it must be nothing but a picture.
  const type = /^image\/(?!svg)/.test(told) ? told : "image/gif";
  return pictureUrl(await bytesOf(response), type);
}

function evictOldest(): void {
  if (media.size <= MOST_PICTURES) return;
  const [source, oldest] = media.entries().next().value ?? [];
  if (source === undefined) return;
  media.delete(source);
  void oldest?.then((url) => url && URL.revokeObjectURL(url));
}
