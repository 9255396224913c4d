import { expect, test } from "vitest";
import { sniffImageType } from "../media/pictures/image-type";
import { photoFileName } from "../media/pictures/prepare-photo";
import { withoutBoxes } from "./emoji/drawn-emoji";
import type { EmojiGroup } from "./emoji/emoji-catalog";
import { inColumns } from "./gifs/gif-panel";
import type { GifResult } from "./gifs/gifs";
import {
  type GridPlace,
  type GridStep,
  placeBeside,
  placeSections,
  rowsWithin,
  tileBeside,
} from "./grid-layout";
import { cleanExpressionName, isExpressionName } from "./library/expression-dialogs";
import { expressionNameFromFile } from "./library/prepare-expression-image";
import { placePicker } from "./place-picker";

const bytes = (...parts: (string | number[])[]) =>
  Uint8Array.from(
    parts.flatMap((part) => (typeof part === "string" ? [...Buffer.from(part, "latin1")] : part)),
  );
const png = (chunk: string) =>
  bytes([137], "PNG\r\n\x1a\n", [0, 0, 0, 1], "IHDR", [0, 0, 0, 0, 0], [0, 0, 0, 0], chunk);
const webp = (chunk: string, flags = 0) =>
  bytes("RIFF", [0, 0, 0, 0], "WEBP", "ICCP", [1, 0, 0, 0], [0, 0], chunk, [1, 0, 0, 0], [flags]);

test.each([
  ["a GIF", bytes("GIF89a", [0]), { mime: "image/gif", animated: true }],
  ["a still PNG", png("IDAT"), { mime: "image/png", animated: false }],
  ["a moving PNG", png("acTL"), { mime: "image/png", animated: true }],
  ["a still WebP", webp("VP8X", 16), { mime: "image/webp", animated: false }],
  ["a WebP that says it moves", webp("VP8X", 2), { mime: "image/webp", animated: true }],
  ["a WebP with frames, behind a chunk of odd length", webp("ANMF"), { mime: "image/webp", animated: true }],
  ["a JPEG", bytes([255, 216, 255]), null],
  [
    "a WebP that ends early",
    bytes("RIFF", [0, 0, 0, 0], "WEBP", "VP"),
    { mime: "image/webp", animated: false },
  ],
])("a picture's bytes tell what it is: %s", (_, picture, type) => {
  expect(sniffImageType(picture)).toEqual(type);
});

test("names come from files, and are read as people type them", () => {
  expect(expressionNameFromFile("My Happy-Cat (2).final.PNG")).toBe("my_happy_cat_2final");
  expect(expressionNameFromFile("猫.png")).toBe("");
  expect(cleanExpressionName(" :Party_Time: ")).toBe("party_time");
  expect(["party_time", "a", "né", "a".repeat(33)].map(isExpressionName)).toEqual([
    true,
    false,
    false,
    false,
  ]);
  expect(photoFileName("beach.day.HEIC", "image/webp")).toBe("beach.day.webp");
  expect(photoFileName(".png", "image/jpeg")).toBe("photo.jpg");
  expect(photoFileName("clip.mov", "video/quicktime")).toBe("clip.mov");
});

const cell = { width: 30, height: 40 };
/** Three to a row: one full row and a short one, nothing, and a single cell. */
const sections = placeSections(
  [
    { title: "Five", count: 5, cell },
    { title: "None", count: 0, cell },
    { title: null, count: 1, cell },
  ],
  100,
);

test("only the rows in sight exist, each below the titles above it", () => {
  expect(sections.map(({ top, rows, height }) => [top, rows, height])).toEqual([
    [0, 2, 108],
    [108, 0, 28],
    [136, 1, 40],
  ]);
  const within = (from: number, to: number) => sections.map((section) => rowsWithin(section, from, to));
  expect(within(0, 60)).toEqual([[0], [], []]);
  expect(within(70, 137)).toEqual([[1], [], [0]]);
});

test.each<[step: GridStep, from: GridPlace, to: GridPlace | null]>([
  ["next", { section: 0, index: 4 }, { section: 2, index: 0 }],
  ["next", { section: 2, index: 0 }, null],
  ["previous", { section: 2, index: 0 }, { section: 0, index: 4 }],
  ["down", { section: 0, index: 2 }, { section: 0, index: 4 }],
  ["down", { section: 0, index: 4 }, { section: 2, index: 0 }],
  ["up", { section: 2, index: 0 }, { section: 0, index: 3 }],
  ["up", { section: 0, index: 1 }, null],
])("the arrow keys go from cell to cell across sections: %s", (step, from, to) => {
  expect(placeBeside(sections, from, step)).toEqual(to);
});

test.each<[step: GridStep, from: GridPlace, to: GridPlace | null]>([
  ["next", { section: 0, index: 1 }, { section: 1, index: 0 }],
  ["previous", { section: 1, index: 0 }, { section: 0, index: 1 }],
  ["next", { section: 0, index: 2 }, { section: 1, index: 1 }],
  ["next", { section: 1, index: 1 }, { section: 1, index: 1 }],
  ["down", { section: 0, index: 1 }, { section: 0, index: 2 }],
  ["up", { section: 1, index: 0 }, null],
])("among cells of any height, they go to what stands beside: %s", (step, from, to) => {
  expect(
    tileBeside(
      [
        [1, 1, 1],
        [2.4, 0.2],
      ],
      from,
      step,
    ),
  ).toEqual(to);
});

test("the picker stands over its button and inside the window, and on a phone at its lower edge", () => {
  const area = { top: 0, left: 0, right: 1000, bottom: 800, width: 1000, height: 800 };
  const button = { top: 700, left: 900, right: 932 };
  expect(placePicker(button, area, false)).toEqual({ top: 232, left: 552, width: 380, height: 460 });
  expect(placePicker({ ...button, left: 60 }, area, false, true)).toMatchObject({ left: 60 });
  expect(placePicker({ top: 300, left: 0, right: 32 }, area, false)).toMatchObject({
    top: 8,
    left: 8,
    height: 284,
  });
  const phone = { ...area, right: 400, width: 400 };
  expect(placePicker(button, phone, true)).toEqual({ top: 332, left: 8, width: 384, height: 460 });
});

test("emoji that the system's font doesn't know yet are left out", () => {
  const item = (emoji: string, version: number) => ({ emoji, version, name: emoji, keywords: "" });
  const groups: EmojiGroup[] = [
    { id: "smileys", items: [item("a", 1), item("b", 15), item("c", 17), item("dd", 17)] },
  ];
  const shown = (known: string) =>
    withoutBoxes(groups, (emoji) => known.includes(emoji)).flatMap(({ items }) =>
      items.map(({ emoji }) => emoji),
    );
  expect(shown("ab")).toEqual(["a", "b"]);
  expect(shown("abc")).toEqual(["a", "b", "c", "dd"]);
  // A font without colours knows none by this measure.
  expect(shown("")).toHaveLength(4);
});

test("GIFs fill the shorter column, and keep their places when more come", () => {
  const gif = (id: string, height: number) => {
    const picture = { url: id, width: 100, height };
    return { id, title: "", preview: picture, gif: picture } satisfies GifResult;
  };
  const first = [gif("tall", 300), gif("low", 100), gif("next", 100)];
  const idsOf = (gifs: readonly GifResult[]) => inColumns(gifs).map((column) => column.map(({ id }) => id));
  expect(idsOf(first)).toEqual([["tall"], ["low", "next"]]);
  expect(idsOf([...first, gif("last", 100), gif("more", 10)])).toEqual([
    ["tall", "more"],
    ["low", "next", "last"],
  ]);
});
