/** Pictures on their way to whoever draws them; here they are PNG files throughout. */
import { readFileSync } from "node:fs";

export class Picture {
  readonly #png: Buffer;

  constructor(png: Buffer) {
    this.#png = png;
  }

  /** The host scales only its tray icon, and here there is no tray that would draw it. */
  resize(_size: { width: number; height: number }): this {
    return this;
  }

  toDataURL(): string {
    return `data:image/png;base64,${this.#png.toString("base64")}`;
  }
}

export const nativeImage = { createFromPath: (path: string) => new Picture(readFileSync(path)) };
