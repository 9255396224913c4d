// @vitest-environment node
import sharp, { type Sharp } from "sharp";
import { expect, test } from "vitest";
import { withoutMetadata } from "./without-metadata";

const PLACE = "Leipzig, Grassistrasse 8";

/** A turned photo in colours of its own, with its place in each way that a camera or a program writes it down. */
function photo() {
  const pixels = Buffer.from(Array.from({ length: 40 * 20 * 3 }, (_, at) => (at * 7) % 251));
  const GPS = { GPSLatitudeRef: "N", GPSLatitude: "51/1 20/1 0/1", GPSAreaInformation: PLACE };
  return sharp(pixels, { raw: { width: 40, height: 20, channels: 3 } })
    .withExif({ IFD0: { Orientation: "6", ImageDescription: PLACE }, IFD3: GPS })
    .withMetadata({ orientation: 6 })
    .withIccProfile("p3")
    .withXmp(`<x:xmpmeta xmlns:x="adobe:ns:meta/">${PLACE}</x:xmpmeta>`);
}

/** With the letters after which the pixels begin. */
const PHOTOS: readonly (readonly [type: string, made: Sharp, pixels: string])[] = [
  ["image/jpeg", photo().jpeg({ progressive: true }), "\xff\xda"],
  ["image/png", photo().png(), "IDAT"],
  ["image/webp", photo().webp(), "VP8 "],
  ["image/avif", photo().avif(), "mdat"],
];

async function cleaned(type: string, bytes: Uint8Array<ArrayBuffer>): Promise<Buffer> {
  const file = await withoutMetadata(new File([bytes], "a", { type, lastModified: 5 }));
  expect(file).toMatchObject({ name: "a", type, lastModified: 5 });
  return Buffer.from(await file.arrayBuffer());
}

async function look(bytes: Buffer) {
  const { autoOrient, icc, space } = await sharp(bytes).metadata();
  return { autoOrient, icc, space, pixels: await sharp(bytes).autoOrient().raw().toBuffer() };
}

test.each(PHOTOS)(
  "a photo loses its place, and keeps its pixels, its colours and its turn: %s",
  async (type, made) => {
    const before = await made.toBuffer();
    expect(before.includes(PLACE)).toBe(true);
    const after = await cleaned(type, new Uint8Array(before));
    expect(after.includes(PLACE)).toBe(false);
    const { exif } = await sharp(after).metadata();
    expect(exif?.findLastIndex((byte) => byte !== 0) ?? 0).toBeLessThan(40);
    expect(await look(after)).toEqual(await look(before));
  },
);

test.each(PHOTOS)(
  "a photo that breaks off keeps what it has of its pixels: %s",
  async (type, made, pixels) => {
    const whole = new Uint8Array(await made.toBuffer());
    const broken = whole.slice(0, Buffer.from(whole).indexOf(pixels, 0, "latin1") + 20);
    expect((await cleaned(type, broken)).subarray(-16)).toEqual(Buffer.from(broken.subarray(-16)));
    for (let length = 0; length < whole.length; length += 7) await cleaned(type, whole.slice(0, length));
  },
);

test("a moving picture loses its comments and notes, and still moves as often", async () => {
  const frames = ["#a39", "#39a"].map((background) =>
    sharp({ create: { width: 9, height: 9, channels: 3, background } })
      .png()
      .toBuffer(),
  );
  const plain = await sharp(await Promise.all(frames), { join: { animated: true } })
    .gif({ loop: 3 })
    .toBuffer();
  const first = plain.indexOf(Buffer.of(0x21, 0xf9));
  const notes = [`\x21\xfe\x18${PLACE}\0`, `\x21\xff\x0bXMP DataXMP\x18${PLACE}\0`].join("");
  const told = Buffer.concat([plain.subarray(0, first), Buffer.from(notes, "latin1"), plain.subarray(first)]);
  expect(await cleaned("image/gif", new Uint8Array(told))).toEqual(plain);
  for (let length = 0; length < told.length; length += 7) {
    await cleaned("image/gif", new Uint8Array(told.subarray(0, length)));
  }
});

test("a TIFF loses its place and keeps its pixels", async () => {
  const GPS = { GPSLatitudeRef: "N", GPSLatitude: "51/1 20/1 0/1", GPSAreaInformation: PLACE };
  const before = await photo()
    .withExif({ IFD0: { Make: "Camera" }, IFD3: GPS })
    .withXmp(PLACE)
    .tiff()
    .toBuffer();
  expect(before.includes(PLACE)).toBe(true);
  const after = await cleaned("", new Uint8Array(before));
  expect(after.includes(PLACE)).toBe(false);
  expect(after).toHaveLength(before.length);
  expect(await look(after)).toEqual(await look(before));
  for (let length = 0; length < before.length; length += 97) {
    expect(await cleaned("", new Uint8Array(before.subarray(0, length)))).toHaveLength(length);
  }
});

test("what hides behind a photo's end goes, and one that tells nothing stays the very file", async () => {
  const plain = sharp({ create: { width: 9, height: 9, channels: 3, background: "#a39" } });
  for (const type of ["jpeg", "png", "webp"] as const) {
    const bytes = new Uint8Array(await plain.toFormat(type).toBuffer());
    const file = new File([bytes], "a", { type: `image/${type}` });
    expect(await withoutMetadata(file)).toBe(file);
    expect(await cleaned(file.type, new Uint8Array([...bytes, ...bytes]))).toEqual(Buffer.from(bytes));
  }
});

function box(name: string, ...content: (string | Uint8Array)[]): Buffer {
  const inside = Buffer.concat(content.map((part) => Buffer.from(part as string, "latin1")));
  const head = Buffer.from(`\0\0\0\0${name}`, "latin1");
  head.writeUInt32BE(head.length + inside.length);
  return Buffer.concat([head, inside]);
}

/** An element of a WebM, with a size of two bytes. */
function element(id: string, ...content: (string | Uint8Array)[]): Buffer {
  const inside = Buffer.concat(content.map((part) => Buffer.from(part as string, "latin1")));
  return Buffer.concat([
    Buffer.from(id, "hex"),
    Buffer.of(0x40 | (inside.length >> 8), inside.length & 255),
    inside,
  ]);
}

const TRACK = box("trak", box("tkhd", "turned"), box("udta", box("name", PLACE)));
const KEYS = box("meta", box("keys", "com.apple.quicktime.location.ISO6709"), box("ilst", PLACE));
const MOVIE = box("moov", box("mvhd", "1 second"), TRACK, box("udta", box("\xa9xyz", PLACE)), KEYS);
const PROGRAM = Buffer.from("be7acfcb97a942e89c71999491e3afac", "hex");
const BESIDE = [box("uuid", PROGRAM, PLACE), box("meta", PLACE)];
const TAGS = element("1254c367", element("7373", element("67c8", PLACE.repeat(9))));

test.each([
  ["video/mp4", Buffer.concat([box("ftyp", "isom"), MOVIE, box("mdat", "pictures"), ...BESIDE])],
  ["video/quicktime", Buffer.concat([box("ftyp", "qt  "), box("mdat", "pictures"), MOVIE])],
  [
    "video/webm",
    Buffer.concat([
      element("1a45dfa3", "webm"),
      element("18538067", element("1549a966", "1 second"), TAGS, element("1f43b675", "pictures")),
    ]),
  ],
])("a film loses its place, and everything else stays where it was: %s", async (type, before) => {
  const after = await cleaned(type, new Uint8Array(before));
  expect(after.includes(PLACE)).toBe(false);
  expect(after).toHaveLength(before.length);
  for (const part of ["pictures", "1 second", "turned"])
    expect(after.indexOf(part)).toBe(before.indexOf(part));
  for (let length = 0; length < before.length; length += 7) {
    expect(await cleaned(type, new Uint8Array(before.subarray(0, length)))).toHaveLength(length);
  }
});

test("the way that an action camera wrote down beside its pictures is gone", async () => {
  const numbers = (...all: number[]) => {
    const bytes = Buffer.alloc(all.length * 4);
    for (const [index, value] of all.entries()) bytes.writeUInt32BE(value, index * 4);
    return bytes;
  };
  const start = box("ftyp", "isom");
  const first = start.length + 8;
  const track = (kind: string, ...places: number[]) => {
    const size = PLACE.length;
    const tables = [
      box("stsz", numbers(0, 0, 3, size, size, size)),
      box("stsc", numbers(0, 2, 1, 2, 1, 2, 1, 1)),
      box("stco", numbers(0, places.length, ...places)),
    ];
    return box("trak", box("mdia", box("hdlr", numbers(0, 0), kind), box("minf", box("stbl", ...tables))));
  };
  const pieces = [PLACE, PLACE, "pictures", PLACE, "sound"];
  const second = first + 2 * PLACE.length + "pictures".length;
  const film = (kind: string) =>
    Buffer.concat([start, box("mdat", ...pieces), box("moov", track(kind, first, second))]);
  const after = await cleaned("video/mp4", new Uint8Array(film("meta")));
  expect(after.includes(PLACE)).toBe(false);
  for (const part of ["pictures", "sound"]) expect(after.indexOf(part)).toBe(film("meta").indexOf(part));
  expect(await cleaned("video/mp4", new Uint8Array(film("vide")))).toEqual(film("vide"));
});

/** A block of a FLAC, the texts in it, and a chunk of a WAV, with their lengths. */
const block = (kind: number, ...content: (string | Uint8Array)[]) => {
  const inside = Buffer.concat(content.map((part) => Buffer.from(part as string, "latin1")));
  return Buffer.concat([Buffer.of(kind), number(inside.length, 3), inside]);
};
const texts = (...all: string[]) => {
  const parts = ["maker", ...all].map((text) =>
    Buffer.concat([number(text.length, 4).reverse(), Buffer.from(text)]),
  );
  return Buffer.concat([...parts.slice(0, 1), Buffer.of(all.length, 0, 0, 0), ...parts.slice(1)]);
};
const chunk = (name: string, content: string | Uint8Array) =>
  Buffer.concat([
    Buffer.from(name),
    number(content.length, 4).reverse(),
    Buffer.from(content as string),
    Buffer.alloc(content.length % 2),
  ]);

/** The highest byte first. */
const number = (value: number, bytes: number, base = 256) =>
  Buffer.from(Array.from({ length: bytes }, (_, at) => Math.floor(value / base ** (bytes - 1 - at)) % base));

const OLD_NAMES: Readonly<Record<string, string>> = { APIC: "PIC", COMM: "COM", TIT2: "TT2", TXXX: "TXX" };
const [STUFFED, EXTENDED, FOOTED] = [0x80, 0x40, 0x10];
/** A zero behind whatever a player could take for the beginning of a sound. */
const stuffed = (text: string) => text.replaceAll(/\xff(?=[\0\xe0-\xff]|$)/g, "\xff\0");
const unstuffed = (bytes: Buffer) =>
  Buffer.from(bytes.toString("latin1").replaceAll("\xff\0", "\xff"), "latin1");

/** The notes of an MP3 in each form that they may have. */
function id3(version: number, flags: number, ...notes: [name: string, content: string | Buffer][]): Buffer {
  const base = version === 4 ? 128 : 256;
  const letters = notes.map(([name, content]) => {
    const text = content.toString("latin1");
    if (version === 2) return `${OLD_NAMES[name]}${number(text.length, 3).toString("latin1")}${text}`;
    const isStuffed = version === 4 && flags & STUFFED;
    const inside = isStuffed ? number(text.length, 4, 128).toString("latin1") + stuffed(text) : text;
    return `${name}${number(inside.length, 4, base).toString("latin1")}\0${isStuffed ? "\x03" : "\0"}${inside}`;
  });
  if (flags & EXTENDED) letters.unshift(version === 3 ? "\0\0\0\x06\0\0\0\0\0\0" : "\0\0\0\x06\x01\0");
  const all = `${letters.join("")}${flags & FOOTED ? "" : "\0".repeat(9)}`;
  const inside = Buffer.from(version < 4 && flags & STUFFED ? stuffed(all) : all, "latin1");
  const head = Buffer.concat([Buffer.of(version, 0, flags), number(inside.length, 4, 128)]);
  const footer = flags & FOOTED ? [Buffer.from("3DI"), head] : [];
  return Buffer.concat([Buffer.from("ID3"), head, inside, ...footer]);
}

const SONG = "title=Song";
/** Such as a cover, a year, a comment or the words that are sung. */
const MORE = "1999, la la la";
const wide = (text: string) => Array.from(text, (letter) => `${letter}\0`).join("");
const XML = [
  `<a xsi:schemaLocation="b"><LOCATION><LOCATION_GPS>${PLACE}</LOCATION_GPS><City>${PLACE}</City></LOCATION>`,
  `<exif exif:GPSLatitude="${PLACE}"/><NOTE>My location="here", ${MORE}</NOTE></a>`,
].join("");
const ID3 = id3(
  3,
  0,
  ["APIC", MORE],
  ["TIT2", SONG],
  ["TXXX", `\0location\0${PLACE}`],
  ["TXXX", `\x01\xff\xfe${wide("GPS")}\0\0${PLACE}`],
  ["PRIV", `XMP\0${XML}`],
  ["COMM", MORE],
);
const named = (name: string, text: string) =>
  box("----", box("mean", "a"), box("name", name), box("data", text));
const tag = (name: string, text: string) => element("67c8", element("45a3", name), element("4487", text));
/** As a program wrote it, with its checksums. */
const OGG = Buffer.from(
  "T2dnUwACAAAAAAAAAAAAAAAAAAAAAAIotXIBE09wdXNIZWFkAQE4AYC7AAAAAABPZ2dTAAAAAAAAAAAAAAAAAAABAAAAhXUL8QFhT3B1c1RhZ3MGAAAAZmZtcGVnAwAAABQAAABlbmNvZGVyPUxhdmMgbGlib3B1cwoAAAB0aXRsZT1Tb25nIQAAAGxvY2F0aW9uPUxlaXB6aWcsIEdyYXNzaXN0cmFzc2UgOA==",
  "base64",
);

test.each([
  ["audio/mpeg", MORE, [ID3, "\xff\xfbsound"]],
  [
    "audio/flac",
    MORE,
    [
      "fLaC",
      block(0, Buffer.alloc(9)),
      block(4, texts(SONG, `LYRICS=${MORE}`, `LOCATION=${PLACE}`)),
      block(130, "riff", chunk("iXML", XML)),
      "sound",
    ],
  ],
  ["audio/ogg", "encoder=Lavc libopus", [OGG, "sound"]],
  [
    "audio/mp4",
    MORE,
    [
      box("ftyp", "M4A "),
      box(
        "moov",
        box(
          "udta",
          box("\xa9xyz", PLACE),
          box("meta", "\0\0\0\0", box("ilst", box("\xa9nam", SONG), box("covr", MORE), named("GPS", PLACE))),
        ),
        box(
          "meta",
          box("hdlr", "mdta"),
          box("keys", "\0\0\0\0\0\0\0\x02", box("mdta", "title"), box("mdta", "com.location.ISO6709")),
          box("ilst", box("\0\0\0\x01", MORE), box("\0\0\0\x02", PLACE)),
        ),
      ),
      box("uuid", PROGRAM, XML),
      box("mdat", "sound"),
    ],
  ],
  [
    "audio/webm",
    MORE,
    [
      element("1a45dfa3", "webm"),
      element(
        "18538067",
        element("1254c367", element("7373", tag("TITLE", SONG), tag("LOCATION", PLACE), tag("LYRICS", MORE))),
        element("1f43b675", "sound"),
      ),
    ],
  ],
  [
    "audio/wav",
    MORE,
    [
      "RIFF\0\0\0\0WAVE",
      chunk("fmt ", SONG),
      chunk("iXML", XML),
      chunk("id3 ", ID3),
      chunk("data", "sound."),
    ],
  ],
])("a sound loses its place, and keeps all else that it tells: %s", async (type, more, parts) => {
  const before = Buffer.concat(parts.map((part) => Buffer.from(part as string, "latin1")));
  expect(before.includes(PLACE)).toBe(true);
  const after = await cleaned(type, new Uint8Array(before));
  expect(after).toHaveLength(before.length);
  expect(after.includes(PLACE)).toBe(false);
  for (const kept of [SONG, more, "sound"]) {
    expect([kept, after.lastIndexOf(kept)]).toEqual([kept, before.lastIndexOf(kept)]);
  }
  for (let length = 0; length < before.length; length += 7) {
    expect(await cleaned(type, new Uint8Array(before.subarray(0, length)))).toHaveLength(length);
  }
});

/** Somebody wrote them, whatever they look like. */
const WORDS = "la <Location>la</Location> la, GPS=la, location>";

/** Its second piece goes on over two pages. */
function ogg(piece: Buffer): Buffer {
  const page = (lengths: number[], content: Uint8Array) =>
    Buffer.concat([Buffer.from("OggS"), Buffer.alloc(22), Buffer.of(lengths.length, ...lengths), content]);
  const rest = piece.subarray(255);
  const lengths = [...Array<number>(Math.floor(rest.length / 255)).fill(255), rest.length % 255];
  return Buffer.concat([
    page([8], Buffer.from("OpusHead")),
    page([255], piece.subarray(0, 255)),
    page(lengths, rest),
  ]);
}

/** With what their head says of them, where that is wrong. */
const FORMS: readonly (readonly [form: string, version: number, flags: number, said?: readonly number[]])[] =
  [
    ["the oldest notes", 2, 0],
    ["the oldest notes, stuffed", 2, STUFFED],
    ["older notes", 3, 0],
    ["older notes, stuffed", 3, STUFFED | EXTENDED],
    ["older notes that only say that they are stuffed", 3, 0, [3, 0, STUFFED]],
    ["new notes", 4, EXTENDED | FOOTED],
    ["new notes, stuffed", 4, STUFFED],
    ["new notes with lengths as in older ones", 3, 0, [4, 0, 0]],
  ];

const asItIs = (bytes: Buffer) => bytes;

/** With how to read them plainly. */
const COVERED: readonly (readonly [
  name: string,
  type: string,
  made: (covers: Buffer[]) => Buffer,
  read: (bytes: Buffer) => Buffer,
])[] = [
  ...FORMS.map(
    ([form, version, flags, said = [version, 0, flags]]) =>
      [
        form,
        "audio/mpeg",
        (covers: Buffer[]) => {
          const pictures = covers.map((cover): [string, Buffer] => [
            "APIC",
            Buffer.concat([Buffer.from("\0image/jpeg\0\x03Cover\0"), cover]),
          ]);
          const place: [string, string] = ["TXXX", `\x01\xff\xfe${wide("location")}\0\0\xff\xfe${PLACE}`];
          const notes = id3(version, flags, ["COMM", WORDS], ...pictures, place, ["TIT2", SONG]);
          notes.set(said, 3);
          return notes;
        },
        flags & STUFFED ? unstuffed : asItIs,
      ] as const,
  ),
  [
    "FLAC",
    "audio/flac",
    (covers) =>
      Buffer.concat([
        Buffer.from("fLaC"),
        block(4, texts(`COMMENT=${WORDS}`, `LOCATION=${PLACE}`)),
        ...covers.map((cover) => block(6, "\0\0\0\x03image/jpeg", cover)),
        block(132, texts(SONG)),
      ]),
    asItIs,
  ],
  [
    "M4A",
    "audio/mp4",
    (covers) => {
      const pictures = box("covr", ...covers.map((cover) => box("data", "\0\0\0\x0d\0\0\0\0", cover)));
      const list = box("ilst", box("\xa9cmt", WORDS), pictures, box("\xa9nam", SONG));
      return Buffer.concat([box("ftyp", "M4A "), box("moov", box("udta", box("meta", "\0\0\0\0", list)))]);
    },
    asItIs,
  ],
  [
    "Ogg",
    "audio/ogg",
    (covers) => {
      const pictures = covers.map((cover) => {
        const whole = Buffer.concat([Buffer.from("\0\0\0\x03image/jpeg"), cover]);
        return `METADATA_BLOCK_PICTURE=${whole.toString("base64")}`;
      });
      return ogg(Buffer.concat([Buffer.from("OpusTags"), texts(`COMMENT=${WORDS}`, ...pictures, SONG)]));
    },
    (bytes) => {
      const pages = bytes.toString("latin1").split("OggS").slice(2);
      const piece = pages.map((page) => page.slice(23 + page.charCodeAt(22))).join("");
      return Buffer.concat(
        piece.split("PICTURE=").map((part, index) => Buffer.from(part, index > 0 ? "base64" : "latin1")),
      );
    },
  ],
];

test.each(COVERED)(
  "covers lose their place, and are still to be seen: %s",
  async (_name, type, made, read) => {
    const covers = await Promise.all([photo().jpeg().toBuffer(), photo().png().toBuffer()]);
    const before = made(covers);
    const after = await cleaned(type, new Uint8Array(before));
    expect(after).toHaveLength(before.length);
    expect(read(before).includes(PLACE)).toBe(true);
    const plain = read(after);
    expect(plain.includes(PLACE)).toBe(false);
    for (const cover of covers) {
      const found = plain.subarray(plain.indexOf(cover.subarray(0, 3)));
      expect(await look(found)).toEqual(await look(cover));
    }
    for (const kept of [WORDS, SONG]) expect([kept, after.includes(kept)]).toEqual([kept, true]);
    for (let length = 0; length < before.length; length += 97) {
      expect(await cleaned(type, new Uint8Array(before.subarray(0, length)))).toHaveLength(length);
    }
  },
);

test("what is changed in an Ogg has a right checksum", async () => {
  const after = await cleaned("audio/ogg", new Uint8Array(OGG));
  expect(after.readUInt32LE(OGG.lastIndexOf("OggS") + 22)).toBe(256_588_306);
});
