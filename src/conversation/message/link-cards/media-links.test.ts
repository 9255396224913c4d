import { expect, test } from "vitest";
import { findMediaLink, recognizeMediaLink, youtubeEmbedUrl } from "./media-links";

const video = "dQw4w9WgXcQ";
const song = "4LH4d3cOWNNsVw41Gqt2kv";

test.each([
  [`https://www.youtube.com/watch?t=1&v=${video}`, `YouTube video ${video}`],
  [`https://m.youtube.com/watch?v=${video}`, `YouTube video ${video}`],
  [`https://youtu.be/${video}?si=x`, `YouTube video ${video}`],
  [`https://youtube.com/shorts/${video}`, `YouTube short ${video}`],
  [`https://youtube.com/live/${video}`, `YouTube live ${video}`],
  ["https://youtube.com/playlist?list=PL1", "YouTube playlist"],
  [`https://music.youtube.com/watch?v=${video}`, "YouTube Music track"],
  [`https://open.spotify.com/intl-de/episode/${song}`, "Spotify episode"],
  ["https://soundcloud.com/anna/a-song", "SoundCloud track"],
  ["https://soundcloud.com/anna/sets/songs", "SoundCloud playlist"],
  ["https://vimeo.com/1234", "Vimeo video"],
  [`http://youtube.com/watch?v=${video}`, null],
  ["https://youtube.com/watch?v=short", null],
  [`https://youtube.com.evil.example/watch?v=${video}`, null],
  [`https://open.spotify.com/track/${song.slice(1)}`, null],
  [`https://open.spotify.com/user/${song}`, null],
  ["https://soundcloud.com/anna/likes", null],
  ["https://vimeo.com/123", null],
  ["https://constructor/a", null],
])("%s is %s", (url, expected) => {
  const link = recognizeMediaLink(url);
  expect(link && [link.provider, link.kind, link.videoId].filter(Boolean).join(" ")).toBe(expected);
});

test("the first link to media in a text counts, without the sentence around it", () => {
  const text = `See https://example.com (and https://youtu.be/${video}). Or https://vimeo.com/1234`;
  expect(findMediaLink(text)?.url).toBe(`https://youtu.be/${video}`);
  expect(findMediaLink("Nothing here")).toBeNull();
});

test("only the id of a video gets into the address of its player", () => {
  expect(youtubeEmbedUrl(video)).toMatch(new RegExp(`^https://[^/]+/embed/${video}\\?autoplay=1`));
  expect(youtubeEmbedUrl("../../evil?")).toBeNull();
});
