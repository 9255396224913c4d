/** What creators type, checked before it is sent. The first problem is told. */
import { CHANNEL_LINK, POST_LINK } from "../../../contract/accounts/creator-platforms";
import type { CreatorApplicationFields, CreatorVerification } from "./creators-api";

const MIB = 1024 * 1024;

/**
 * Returns the first problem in the order of the form's fields, or null if it may be sent. Lengths
 * and the link are judged without surrounding blanks, just as creatorApplicationQuery sends them.
 */
export function validateCreatorApplication(
  { channelName, link, notes, bioLineConfirmed }: CreatorApplicationFields,
  notesMax: number,
): string | null {
  if (channelName.trim().length < 2) return "Give your channel's name.";
  if (!CHANNEL_LINK.test(link.trim())) return "The link to your channel starts with https://.";
  if (notes.trim().length > notesMax) return `Notes can be up to ${notesMax} characters.`;
  return bioLineConfirmed ? null : "Put the code line in your channel's bio, then tick the box.";
}

type ProofRules = Pick<CreatorVerification["rules"], "proofTypes" | "proofMaxBytes">;

/**
 * Needs only type and size, so nothing of the file's content is read here. Null means that it may
 * be used.
 */
export function checkCreatorScreenshot(
  { type, size }: Pick<File, "type" | "size">,
  { proofTypes, proofMaxBytes }: ProofRules,
): string | null {
  if (!proofTypes.includes(type)) return "The screenshot must be a PNG, JPEG or WebP image.";
  // A file of exactly the limit passes.
  if (size > proofMaxBytes) return `The screenshot can be up to ${wholeMegabytes(proofMaxBytes)} MB.`;
  return size === 0 ? "That file is empty." : null;
}

export function wholeMegabytes(bytes: number): number {
  // Rounds to the nearest whole number, halves upwards: 2.5 MiB gives 3.
  return Math.round(bytes / MIB);
}

/** Undefined when nothing was typed, null when it is no number of views. */
export function parseViewCount(text: string): number | undefined | null {
  // Separators are removed wherever they stand, so "1,234" and "1 234" both become "1234". A point
  // stays, which makes "12.5" fail below instead of turning into 125.
  const digits = text.replace(/[\s,_]/g, "");
  if (digits === "") return undefined;
  // Eleven digits reach at most 99,999,999,999, which a number holds exactly.
  return /^\d{1,11}$/.test(digits) ? Number(digits) : null;
}

/**
 * Takes the link already trimmed and the views as parseViewCount gave them. Undefined passes, as
 * views are optional; only null is a problem.
 */
export function postProblem(url: string, views: number | undefined | null): string | null {
  if (!POST_LINK.test(url)) return "The link starts with https://.";
  return views === null ? "Views are a whole number, or leave it empty." : null;
}
