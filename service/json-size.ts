/** However short each of them is, to read more values than this holds up everybody else. */
const MOST_VALUES = 100_000;

const [QUOTE, ESCAPE, COMMA, LIST, RECORD] = Buffer.from('"\\,[{');

/** Counts the values of a JSON text that comes in pieces, which takes a fraction of the time of reading it. */
export class JsonSize {
  private values = 0;
  private isText = false;
  private isEscaped = false;

  /** Gives whether it holds too many by now. */
  add(piece: Buffer): boolean {
    let { values, isText, isEscaped } = this;
    // By their places, bytes are read several times as fast.
    for (let place = 0; place < piece.length; place++) {
      const byte = piece[place];
      if (isEscaped) isEscaped = false;
      else if (byte === ESCAPE) isEscaped = true;
      else if (byte === QUOTE) isText = !isText;
      else if (!isText && (byte === COMMA || byte === LIST || byte === RECORD)) values++;
    }
    Object.assign(this, { values, isText, isEscaped });
    return values > MOST_VALUES;
  }
}
