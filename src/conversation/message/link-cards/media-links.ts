/** Recognises links to videos and music in a text, by their form alone. */
import { VIDEO_EMBED_ORIGIN } from "../../../../contract/deployment";
import { entryOf } from "../../../../contract/reading/entry-of";
import { addressesIn } from "../../../../contract/text/addresses";

export type MediaKind =
  "video" | "short" | "track" | "album" | "playlist" | "artist" | "episode" | "show" | "live";

export interface MediaLink {
  provider: "YouTube" | "YouTube Music" | "Spotify" | "SoundCloud" | "Vimeo";
  kind: MediaKind;
  /** As it was written. */
  url: string;
  /** Of what can play inside a conversation. */
  videoId?: string;
}

type Recognised = Omit<MediaLink, "url"> | null;

const YOUTUBE_ID_PATTERN = /^[A-Za-z0-9_-]{11}$/;
const SPOTIFY_ID_PATTERN = /^[A-Za-z0-9]{22}$/;
const SPOTIFY_KINDS = ["track", "album", "playlist", "artist", "episode", "show"] as const;
const SOUNDCLOUD_RESERVED_PATHS = ["sets", "tracks", "likes", "followers", "following"];

const SITES: Readonly<Record<string, (path: readonly string[], query: URLSearchParams) => Recognised>> = {
  "youtube.com": (path, query) => youtubeLinkKind(path, query, "YouTube"),
  "music.youtube.com": (path, query) => youtubeLinkKind(path, query, "YouTube Music"),
  "youtu.be": ([videoId = ""]) =>
    YOUTUBE_ID_PATTERN.test(videoId) ? { provider: "YouTube", kind: "video", videoId } : null,
  "open.spotify.com": (path) => {
    // The language may stand in front.
    const [name, id = ""] = path[0]?.startsWith("intl-") ? path.slice(1) : path;
    const kind = SPOTIFY_KINDS.find((known) => known === name);
    return kind && SPOTIFY_ID_PATTERN.test(id) ? { provider: "Spotify", kind } : null;
  },
  "soundcloud.com": ([, name = "", ...rest]) => {
    if (name === "sets" && rest.length === 1) return { provider: "SoundCloud", kind: "playlist" };
    const isTrack = name && rest.length === 0 && !SOUNDCLOUD_RESERVED_PATHS.includes(name);
    return isTrack ? { provider: "SoundCloud", kind: "track" } : null;
  },
  "vimeo.com": ([id = ""]) => (/^\d{4,12}$/.test(id) ? { provider: "Vimeo", kind: "video" } : null),
};

/** The first in reading order. */
export function findMediaLink(text: string): MediaLink | null {
  for (const { address } of addressesIn(text)) {
    const link = recognizeMediaLink(address);
    if (link) return link;
  }
  return null;
}

export function recognizeMediaLink(text: string): MediaLink | null {
  const url = text.startsWith("https://") ? URL.parse(text) : null;
  if (!url) return null;
  const host = url.hostname.replace(/^www\./, "").replace(/^m\./, "");
  const path = url.pathname.split("/").filter(Boolean);
  const recognised = entryOf(SITES, host)?.(path, url.searchParams);
  return recognised ? { ...recognised, url: text } : null;
}

function youtubeLinkKind(
  [place, id = ""]: readonly string[],
  query: URLSearchParams,
  provider: "YouTube" | "YouTube Music",
): Recognised {
  const found = (kind: MediaKind, videoId: string): Recognised => {
    if (!YOUTUBE_ID_PATTERN.test(videoId)) return null;
    return provider === "YouTube" ? { provider, kind, videoId } : { provider, kind };
  };
  if (place === "watch") return found(provider === "YouTube" ? "video" : "track", query.get("v") ?? "");
  if (place === "playlist") return query.get("list") ? { provider, kind: "playlist" } : null;
  if (place === "shorts") return found("short", id);
  return place === "live" ? found("live", id) : null;
}

/** The player that keeps no record of who watches. */
export function youtubeEmbedUrl(videoId: string): string | null {
  if (!YOUTUBE_ID_PATTERN.test(videoId)) return null;
  return `${VIDEO_EMBED_ORIGIN}/embed/${videoId}?autoplay=1&playsinline=1&rel=0`;
}
