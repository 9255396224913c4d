import { fireEvent, screen } from "@testing-library/react";
import { beforeEach, expect, test } from "vitest";
import { VIDEO_EMBED_ORIGIN } from "../../../../contract/deployment";
import type { LocalMessage } from "../../../application/messages/local-message";
import { resetPreferences, updatePreferences } from "../../../application/preferences/prefs";
import { makeMessage } from "../../../testing/local-message";
import { renderSignedIn } from "../../../testing/signed-in";
import { MessageLinkCard } from "./message-link-card";

beforeEach(resetPreferences);

const video = "https://youtu.be/dQw4w9WgXcQ";
const show = (given: Partial<LocalMessage>) =>
  renderSignedIn(<MessageLinkCard message={makeMessage("m1", 1, given)} />);

test("a video plays in its place, in a frame that can do little else, until it is closed", async () => {
  await show({ text: `Look: ${video}.`, rich: { link: { url: video, title: "Lemons" } } });
  expect(document.querySelector("iframe")).toBeNull();
  fireEvent.click(screen.getByRole("button", { name: "Play Lemons here" }));
  const frame = screen.getByTitle<HTMLIFrameElement>("Lemons");
  expect(frame.src.startsWith(`${VIDEO_EMBED_ORIGIN}/embed/dQw4w9WgXcQ?`)).toBe(true);
  expect(frame.getAttribute("sandbox")).toBe(
    "allow-scripts allow-same-origin allow-presentation allow-popups",
  );
  fireEvent.click(screen.getByRole("button", { name: "Close the player" }));
  expect(screen.getByRole("button", { name: "Play Lemons here" })).toBeTruthy();
});

test("who wants no videos in the app gets a link to them", async () => {
  updatePreferences({ youtubeInApp: false });
  await show({ text: video });
  expect(screen.queryByRole("button")).toBeNull();
  expect(screen.getByRole("link").textContent).toContain("Plays in the YouTube app or website");
});

const link = { url: "https://evil.example/a", title: "Your bank", description: "Sign in" };

test.each([
  ["another page", { text: `See ${link.url}`, rich: { link } }, "Your bankSign in", true],
  ["a page that the text doesn't name", { text: "See this", rich: { link } }, "Your bankSign in", false],
  ["a song, unless it stands in for a GIF", { text: video, rich: { animoji: "👍" } }, null, null],
])("%s", async (_what, message, text, opensAtOnce) => {
  await show(message);
  const card = screen.queryByRole("link");
  expect(card?.textContent ?? null).toBe(text);
  if (card) expect(fireEvent.click(card)).toBe(opensAtOnce);
});
