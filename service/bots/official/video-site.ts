/** What the video site tells of its channels and their uploads. Its address and key are settings of the service. */
import * as v from "valibot";
import type { VideoSource } from "../../../contract/bots/official/video-source";

export interface VideoSite {
  /** Null for a channel that the site doesn't know. */
  findChannel(source: VideoSource): Promise<VideoChannel | null>;
  /** The oldest first. */
  latestUploads(playlistId: string, signal: AbortSignal): Promise<Upload[]>;
}

interface VideoSiteAccess {
  /** Where its programming interface answers. */
  address: string;
  key: string;
}

/** Unless a setting names another place. */
export const VIDEO_API = "https://www.googleapis.com/youtube/v3";

/**
 * Holds for each request by itself and covers reading the body too, since the signal stays with
 * the response.
 */
const PATIENCE_MS = 10_000;
/**
 * No further page is asked for, so one call gives at most this many uploads.
 */
const MOST_UPLOADS = 10;

/**
 * Turns the kind of source into the name of the query parameter that the site expects for it: a
 * handle is asked for with forHandle.
 */
const BY = { handle: "forHandle", id: "id", user: "forUsername" } as const;

/**
 * An answer may lack items when nothing matches. The empty list in its place lets findVideoChannel
 * end in null rather than in a parse error.
 */
const channelAnswer = v.object({
  items: v.optional(
    v.array(
      v.object({
        id: v.string(),
        snippet: v.object({ title: v.string() }),
        contentDetails: v.object({ relatedPlaylists: v.object({ uploads: v.string() }) }),
      }),
    ),
    [],
  ),
});
/**
 * Date.parse gives NaN for a text it can't read, and finite refuses that, so the sorting by time
 * never meets one.
 */
const moment = v.pipe(
  v.string(),
  v.transform((text) => Date.parse(text)),
  v.finite(),
);
/**
 * One entry that doesn't fit refuses the whole answer, as ask parses it in one piece.
 */
const uploadsAnswer = v.object({
  items: v.optional(
    v.array(
      v.object({
        snippet: v.object({ title: v.string() }),
        contentDetails: v.object({
          videoId: v.pipe(v.string(), v.regex(/^[\w-]{1,64}$/)),
          videoPublishedAt: moment,
        }),
      }),
    ),
    [],
  ),
});

/**
 * What findChannel gives back. Its uploads is the playlistId that latestUploads takes.
 */
interface VideoChannel {
  id: string;
  name: string;
  /** The list in which its videos appear. */
  uploads: string;
}

export interface Upload {
  id: string;
  title: string;
  publishedAt: number;
}

/**
 * Binds the access once, so that callers hold neither the address nor the key.
 */
export function videoSite(access: VideoSiteAccess): VideoSite {
  return {
    findChannel: (source) => findVideoChannel(access, source),
    latestUploads: (playlistId, signal) => latestUploads(access, playlistId, signal),
  };
}

async function findVideoChannel(
  access: VideoSiteAccess,
  { by, name }: VideoSource,
): Promise<VideoChannel | null> {
  const query = { part: "snippet,contentDetails", [BY[by]]: name };
  // Takes the first match; with none, found is undefined.
  const [found] = (await ask(access, "channels", query, channelAnswer)).items;
  if (!found) return null;
  return { id: found.id, name: found.snippet.title, uploads: found.contentDetails.relatedPlaylists.uploads };
}

async function latestUploads(
  access: VideoSiteAccess,
  playlistId: string,
  signal: AbortSignal,
): Promise<Upload[]> {
  const query = { part: "snippet,contentDetails", playlistId, maxResults: String(MOST_UPLOADS) };
  const { items } = await ask(access, "playlistItems", query, uploadsAnswer, signal);
  // Sorted by the time of publishing, whatever order the site used. The map has made a new array,
  // so sorting in place leaves the parsed answer alone.
  return items
    .map(({ snippet, contentDetails: { videoId, videoPublishedAt } }) => {
      return { id: videoId, title: snippet.title, publishedAt: videoPublishedAt };
    })
    .sort((one, other) => one.publishedAt - other.publishedAt);
}

async function ask<Schema extends v.GenericSchema>(
  { address, key }: VideoSiteAccess,
  what: string,
  query: Record<string, string>,
  schema: Schema,
  stopped?: AbortSignal,
): Promise<v.InferOutput<Schema>> {
  // Addresses end up in logs, the key doesn't.
  const headers = { "x-goog-api-key": key };
  const timeout = AbortSignal.timeout(PATIENCE_MS);
  // Whichever comes first ends the request: the caller's signal or the time limit.
  // findVideoChannel passes no signal, so only the limit holds there.
  const signal = stopped ? AbortSignal.any([stopped, timeout]) : timeout;
  const response = await fetch(`${address}/${what}?${new URLSearchParams(query)}`, { headers, signal });
  // A fetch rejects only when no answer comes, so an answer such as 403 or 500 has to be turned
  // into an error here. The message names the resource but not the query.
  if (!response.ok) throw new Error(`The video site answered ${response.status} for ${what}`);
  return v.parse(schema, await response.json());
}
