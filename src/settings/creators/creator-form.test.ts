/*
 * Pins down the checks on what creators type and the query that is built from it. The cases sit on
 * the limits or break two rules at once, so they fix both where a limit lies and which problem is
 * told first.
 */
import { expect, it } from "vitest";
import {
  checkCreatorScreenshot,
  parseViewCount,
  postProblem,
  validateCreatorApplication,
} from "./creator-form";
import { creatorApplicationQuery } from "./creators-api";

const MIB = 1024 * 1024;
/**
 * Passes every check just barely: without blanks the name has the minimum of 2 characters and the
 * notes have 5, the limit used below. The link shows that HTTPS in capitals is accepted.
 */
const good = {
  platform: "youtube" as const,
  channelName: " Al ",
  link: "HTTPS://video.example/@al",
  notes: "12345 ",
  bioLineConfirmed: true,
};

it.each([
  [{}, null],
  [{ channelName: " A " }, "Give your channel's name."],
  [{ link: "http://video.example" }, "The link to your channel starts with https://."],
  [{ link: "https:///video" }, "The link to your channel starts with https://."],
  [{ link: "https://#video", notes: "too long" }, "The link to your channel starts with https://."],
  [{ notes: "123456" }, "Notes can be up to 5 characters."],
  [{ bioLineConfirmed: false }, "Put the code line in your channel's bio, then tick the box."],
])("checks an application with %o", (changes, problem) => {
  // Each row replaces only what it names. The row with both a bad link and notes of 8 characters
  // shows that the link is told first.
  expect(validateCreatorApplication({ ...good, ...changes }, 5)).toBe(problem);
});

it("sends what was typed without the blanks around it, and nothing that is empty", () => {
  expect(creatorApplicationQuery(good)).toBe(
    "platform=youtube&channelName=Al&link=HTTPS%3A%2F%2Fvideo.example%2F%40al&notes=12345&bioLineConfirmed=true",
  );
  // Notes of blanks alone and a box that isn't ticked leave no parameter behind, not even an empty
  // one.
  expect(creatorApplicationQuery({ ...good, notes: " ", bioLineConfirmed: false })).not.toMatch(/notes|bio/);
});

it.each([
  ["image/gif", 9 * MIB, "The screenshot must be a PNG, JPEG or WebP image."],
  ["image/png", 3 * MIB, "The screenshot can be up to 3 MB."],
  ["image/png", 0, "That file is empty."],
  ["image/png", 2.5 * MIB, null],
])("checks a screenshot of %s and %i bytes", (type, size, problem) => {
  // The limit of 2.5 MiB is itself accepted, and is told as 3 MB because it is rounded. The first
  // row is wrong in type and in size, and the type is told.
  const rules = { proofTypes: ["image/png"], proofMaxBytes: 2.5 * MIB };
  expect(checkCreatorScreenshot({ type, size }, rules)).toBe(problem);
});

it("reads views as people write them", () => {
  expect(["1,234", "1 234", "1_234", "99999999999", " "].map(parseViewCount)).toEqual([
    1234,
    1234,
    1234,
    99_999_999_999,
    undefined,
  ]);
  // The last of these has 12 digits, one more than is read.
  for (const text of ["12.5", "-5", "1k", "100000000000"]) expect(parseViewCount(text)).toBeNull();
  expect(postProblem("www.video.example", null)).toBe("The link starts with https://.");
  expect(postProblem("https://video.example", null)).toBe("Views are a whole number, or leave it empty.");
});
