/** Whether a text shows anything at all. */

/** Fillers and the blank of Braille count as letters and symbols, and still nobody sees them. */
const INVISIBLE = /[\p{Default_Ignorable_Code_Point}\u2800]/gu;
/** Also emoji that are newer than this system, and the signs that only some fonts have. */
const VISIBLE = /[\p{L}\p{N}\p{P}\p{S}\p{Extended_Pictographic}\p{Co}]/u;

export function isVisibleText(text: string): boolean {
  return VISIBLE.test(withoutInvisible(text));
}

export function withoutInvisible(text: string): string {
  return text.replace(INVISIBLE, "");
}
