/** How high the rows of a long list are: those that were drawn as they stood, all others like the first of these. */
import type { Stretch } from "./moved-stretch";

/** Where nothing has a size. */
const USUAL = 48;
/** Browsers tell heights in whole pixels. */
const SAME = 1;

export class RowHeights {
  /** Of most rows. */
  usual = USUAL;
  private isMeasured = false;
  private readonly others = new Map<string, number>();

  /** Before any row was drawn. */
  guess(height: number): void {
    if (height > 0) this.usual = height;
  }

  learn(drawn: readonly (readonly [key: string, height: number])[]): void {
    const heights = drawn.map(([, height]) => height).sort((one, other) => one - other);
    const middle = heights[Math.floor(heights.length / 2)];
    if (!middle) return;
    if (!this.isMeasured && Math.abs(middle - this.usual) >= SAME) this.usual = middle;
    this.isMeasured = true;
    for (const [key, height] of drawn) {
      if (Math.abs(height - this.usual) < SAME) this.others.delete(key);
      else this.others.set(key, height);
    }
  }

  /** In a wider or narrower list, lines break elsewhere. */
  forget(): void {
    this.isMeasured = false;
    this.others.clear();
  }

  /** Of a stretch of rows together. */
  between(keys: readonly string[], start: number, end: number): number {
    if (this.others.size === 0) return (end - start) * this.usual;
    let height = 0;
    for (let at = start; at < end; at++) height += this.of(keys[at]);
    return height;
  }

  /** Those that reach into a part of the list. More may come: the end is told as if they were there. */
  rowsWithin(keys: readonly string[], top: number, bottom: number): Stretch {
    const start = top < 0 ? 0 : this.rowAt(keys, top);
    return { start, end: bottom < 0 ? 0 : this.rowAt(keys, bottom) + 1 };
  }

  private rowAt(keys: readonly string[], distance: number): number {
    if (this.others.size === 0) return Math.floor(distance / this.usual);
    let left = distance;
    for (let at = 0; at < keys.length; at++) {
      left -= this.of(keys[at]);
      if (left < 0) return at;
    }
    return keys.length + Math.floor(left / this.usual);
  }

  private of(key: string | undefined): number {
    return (key !== undefined && this.others.get(key)) || this.usual;
  }
}
