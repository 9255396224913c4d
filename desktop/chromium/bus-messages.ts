/** Messages of the desktop's bus as bytes. Each value stands at a multiple of its own size. */

export const KIND = { call: 1, answer: 2, error: 3, signal: 4 } as const;

export interface BusMessage {
  kind: number;
  path?: string;
  /** The interface that the member belongs to. */
  face?: string;
  member?: string;
  error?: string;
  /** The number of the message that this one answers. */
  answers?: number;
  destination?: string;
  sender?: string;
  /** The types of the body's values. */
  signature?: string;
  /**
   * One value for each type in `signature`, and empty without one. Members in brackets form an
   * array, a dictionary is an array of pairs, and a variant keeps its signature beside its value.
   */
  body: unknown[];
}

/** A value that says of which type it is. */
export type Variant = readonly [signature: string, value: unknown];

/** By their numbers on the way. */
const FIELDS = new Map<number, readonly [name: keyof BusMessage, type: string]>([
  [1, ["path", "o"]],
  [2, ["face", "s"]],
  [3, ["member", "s"]],
  [4, ["error", "s"]],
  [5, ["answers", "u"]],
  [6, ["destination", "s"]],
  [7, ["sender", "s"]],
  [8, ["signature", "g"]],
]);

const LITTLE_ENDIAN = "l".charCodeAt(0);
const VERSION = 1;
/**
 * Four single bytes, then three numbers of four bytes: the body's length, the serial and the
 * length of the fields.
 */
const HEAD = 16;
const LONGEST = 2 ** 27;
/** Where they may begin; numbers are as long as that. */
const ALIGNMENT: Readonly<Record<string, number>> = {
  ...{ y: 1, g: 1, v: 1, n: 2, q: 2, b: 4, i: 4, u: 4, h: 4, s: 4, o: 4, a: 4 },
  ...{ x: 8, t: 8, d: 8, "(": 8, "{": 8 },
};
const CLOSING: Readonly<Record<string, string>> = { "(": ")", "{": "}" };

const alignmentOf = (type: string): number => ALIGNMENT[type.charAt(0)] ?? refuse(type);
/**
 * Rounds up to the next multiple: 125 becomes 128 for size 8, and 128 stays.
 */
const aligned = (place: number, size: number): number => Math.ceil(place / size) * size;

function refuse(type: string): never {
  throw new Error(`The desktop's bus has no type ${JSON.stringify(type)} here`);
}

/** "sa{sv}(ii)" are three types. */
function typesIn(signature: string): string[] {
  const types: string[] = [];
  for (let start = 0; start < signature.length; ) {
    let end = start;
    // Each "a" belongs to the type after it, so "aas" stays one type.
    while (signature[end] === "a") end++;
    let depth = 0;
    do {
      // A signature that ends after "a" or inside a bracket is refused here; an open bracket would
      // otherwise keep the loop running for ever.
      const letter = signature[end] ?? refuse(signature);
      if (letter in CLOSING) depth++;
      else if (letter === ")" || letter === "}") depth--;
      end++;
    } while (depth > 0);
    types.push(signature.slice(start, end));
    start = end;
  }
  return types;
}

/**
 * Places count from the start of its own buffer. Head and body can therefore be written apart only
 * because the body is later put at a multiple of 8, the largest alignment.
 */
class Writer {
  bytes: Buffer = Buffer.alloc(0);

  add(...parts: Uint8Array[]): void {
    this.bytes = Buffer.concat([this.bytes, ...parts]);
  }

  align(size: number): void {
    this.add(Buffer.alloc(aligned(this.bytes.length, size) - this.bytes.length));
  }

  number(value: number): void {
    const bytes = Buffer.alloc(4);
    // `| 0` wraps large unsigned numbers into the signed range without changing their 32 bits:
    // 4000000000 is written as -294967296 and read back unsigned as 4000000000.
    bytes.writeInt32LE(value | 0);
    this.add(bytes);
  }

  value(type: string, value: unknown): void {
    this.align(alignmentOf(type));
    // Some types have an alignment but no writer, such as "x" and "d". They are refused here,
    // whereas the reader steps over them.
    const write = WRITERS[type.charAt(0)] ?? refuse(type);
    write(this, value as never, type);
  }

  all(signature: string, values: readonly unknown[]): void {
    for (const [place, type] of typesIn(signature).entries()) this.value(type, values[place]);
  }
}

type Write = (writer: Writer, value: never, type: string) => void;

const writeNumber: Write = (writer, value: number | boolean) => writer.number(Number(value));
const writeText: Write = (writer, value: string) => {
  // It ends with its first zero character.
  const text = Buffer.from(value.replaceAll("\0", ""));
  // Counts bytes of UTF-8 without the closing zero: "é" has length 2 and takes 3 bytes after the
  // number.
  writer.number(text.length);
  writer.add(text, Buffer.alloc(1));
};
const writeMembers: Write = (writer, values: unknown[], type) => writer.all(type.slice(1, -1), values);

const WRITERS: Readonly<Record<string, Write>> = {
  y: (writer, value: number) => writer.add(Buffer.from([value])),
  b: writeNumber,
  i: writeNumber,
  u: writeNumber,
  s: writeText,
  o: writeText,
  g: (writer, value: string) => writer.add(Buffer.from([value.length]), Buffer.from(`${value}\0`)),
  v(writer, [signature, value]: Variant) {
    writer.value("g", signature);
    writer.value(signature, value);
  },
  "(": writeMembers,
  "{": writeMembers,
  a(writer, values: unknown[], type) {
    const lengthAt = writer.bytes.length;
    // Holds the place until the values are written, since their length in bytes isn't known
    // before.
    writer.number(0);
    // The room before the first value doesn't count.
    writer.align(alignmentOf(type.slice(1)));
    const start = writer.bytes.length;
    for (const value of values) writer.value(type.slice(1), value);
    // `add` replaces the buffer each time, so the length must go into the current one, found by
    // its offset. Padding between values counts: "é" and "" starting at place 8 take 7 bytes, 1 of
    // padding and 5, which makes 13.
    writer.bytes.writeUInt32LE(writer.bytes.length - start, lengthAt);
  },
};

export function packMessage(message: Partial<BusMessage> & { kind: number }, serial: number): Buffer {
  const { kind, signature = "", body: values = [] } = message;
  const body = new Writer();
  // The body comes first because the head states its length.
  body.all(signature, values);
  const fields = [...FIELDS].flatMap(([number, [name, type]]) => {
    return message[name] === undefined ? [] : [[number, [type, message[name]]]];
  });
  const head = new Writer();
  const given = [LITTLE_ENDIAN, kind, 0, VERSION, body.bytes.length, serial, fields];
  head.all("yyyyuua(yv)", given);
  // The greeting's head ends at 125 and is filled up to 128. This padding is in neither of the two
  // lengths, so unpackMessage has to work it out again.
  head.align(8);
  return Buffer.concat([head.bytes, body.bytes]);
}

class Reader {
  constructor(
    readonly bytes: Buffer,
    public place = 0,
  ) {}

  /** Answers where they begin. */
  skip(length: number): number {
    const start = this.place;
    this.place += length;
    return start;
  }

  number(): number {
    return this.bytes.readUInt32LE(this.skip(4));
  }

  text(length: number): string {
    const start = this.skip(length + 1);
    return this.bytes.toString("utf8", start, start + length);
  }

  value(type: string): unknown {
    const size = alignmentOf(type);
    this.place = aligned(this.place, size);
    // Types without a reader, "b" and "i" among them, come out as undefined, but the place still
    // moves on so that the values after them are read correctly.
    const read = READERS[type.charAt(0)];
    // Nobody here needs the other numbers.
    return read ? read(this, type) : void this.skip(size);
  }

  all(signature: string): unknown[] {
    return typesIn(signature).map((type) => this.value(type));
  }
}

type Read = (reader: Reader, type: string) => unknown;

const readText: Read = (reader) => reader.text(reader.number());
const readMembers: Read = (reader, type) => reader.all(type.slice(1, -1));

const READERS: Readonly<Record<string, Read>> = {
  y: (reader) => reader.bytes.readUInt8(reader.skip(1)),
  u: (reader) => reader.number(),
  s: readText,
  o: readText,
  // The inner `skip` runs first and moves past the length byte, so `text` begins at the first
  // letter.
  g: (reader) => reader.text(reader.bytes.readUInt8(reader.skip(1))),
  v(reader) {
    const signature = String(reader.value("g"));
    return [signature, reader.value(signature)];
  },
  "(": readMembers,
  "{": readMembers,
  a(reader, type) {
    const length = reader.number();
    // Needed for an empty array too, as the writer pads before it knows whether a value follows.
    // `end` must be taken after this step.
    reader.place = aligned(reader.place, alignmentOf(type.slice(1)));
    const end = reader.place + length;
    const values: unknown[] = [];
    while (reader.place < end) values.push(reader.value(type.slice(1)));
    return values;
  },
};

/** The first message in the bytes; null as long as it isn't whole. */
export function unpackMessage(bytes: Buffer): { message: BusMessage; length: number } | null {
  if (bytes.length < HEAD) return null;
  if (bytes[0] !== LITTLE_ENDIAN) throw new Error("The desktop's bus speaks from the other end");
  const bodyLength = bytes.readUInt32LE(4);
  const bodyAt = aligned(HEAD + bytes.readUInt32LE(12), 8);
  const length = bodyAt + bodyLength;
  // Judged by the announced length, before the bytes are there; otherwise the caller would be told
  // to wait for all of them.
  if (length > LONGEST) throw new Error("The desktop's bus sends too much");
  if (bytes.length < length) return null;
  // Bytes of a following message may already be there; the cut keeps them out of this one's
  // reader.
  const whole = bytes.subarray(0, length);
  const [, kind, , , , , fields] = new Reader(whole).all("yyyyuua(yv)");
  const named = (fields as [number, Variant][]).flatMap(([number, [, value]]) => {
    const field = FIELDS.get(number);
    // Fields with an unknown number are read, to get past them, and then dropped.
    return field ? [[field[0], value]] : [];
  });
  const head: Partial<BusMessage> = Object.fromEntries(named);
  // Reads on the whole message, not on a slice of the body; alignment comes out the same because
  // `bodyAt` is a multiple of 8. Without a signature the body is empty, whatever its length.
  const body = new Reader(whole, bodyAt).all(head.signature ?? "");
  return { message: { ...head, kind: kind as number, body }, length };
}
