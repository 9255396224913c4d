/** The search for GIFs, which finds those of the project's own. */
import * as v from "valibot";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import { Answer } from "../http";
import type { Routes } from "../router";
import type { Service } from "../service";
import { findGifs, GIF_NAMES, gifTitle, readGif } from "./gif-set";

/** Apps take GIFs from a few places alone, so these have addresses there. Nobody but this service answers for them. */
const PROVIDER = "tenor";
const PLACE = "https://media.tenor.com/vantro/";
/**
 * Reported for each GIF alike, without measuring the picture.
 */
const SIZE = { width: 256, height: 192 };
const PAGE = 12;

/**
 * `"12"` becomes 12; signs and fractions are refused. Left out, it stays undefined and `pageOf`
 * begins at 0.
 */
const position = v.optional(v.pipe(v.string(), v.regex(/^\d{1,4}$/), v.transform(Number)));
const trendingBody = v.object({ pos: position });
/**
 * A query without any words is allowed, and `findGifs` then gives the whole list.
 */
const searchBody = v.object({ q: v.pipe(v.string(), v.maxLength(80)), pos: position });

export function gifRoutes(service: Service): Routes {
  return {
    "GET /v1/gifs/status": (call) => {
      signedInUser(service, call);
      return { configured: true, provider: PROVIDER, attribution: "Drawn by Vantro" };
    },
    "POST /v1/gifs/trending": async (call) => {
      const { pos } = await call.json(trendingBody);
      signedInUser(service, call);
      return pageOf(GIF_NAMES, pos);
    },
    "POST /v1/gifs/search": async (call) => {
      const { q, pos } = await call.json(searchBody);
      signedInUser(service, call);
      return pageOf(findGifs(q), pos);
    },
    "GET /v1/gifs/media": async (call) => {
      signedInUser(service, call);
      const source = call.url.searchParams.get("src") ?? "";
      // The address is compared with those of the known GIFs, so `readGif` gets names from the
      // list and nothing the caller wrote. A missing `src` becomes empty and fits none.
      const name = GIF_NAMES.find((known) => addressOf(known) === source);
      const bytes = name && (await readGif(name));
      if (!bytes) throw new ApiFailure(404, "not_found", "There is no such GIF.");
      return new Answer(200, { "content-type": "image/webp", "x-content-type-options": "nosniff" }, bytes);
    },
  };
}

const addressOf = (name: string) => `${PLACE}${name}.webp`;

/**
 * Of 17 names, the first page holds 12 and gives `"12"` as `next`; from there come the last 5,
 * with null. A start past the end gives an empty page and null.
 */
function pageOf(names: readonly string[], start = 0) {
  const end = start + PAGE;
  const results = names.slice(start, end).map((name) => {
    const picture = { url: addressOf(name), ...SIZE };
    return { id: name, title: gifTitle(name), preview: picture, gif: picture };
  });
  return { results, next: end < names.length ? String(end) : null };
}
