import { LONGEST_ADDRESS } from "./references";

/** Lengths in characters, where an emoji is one; only that of an address is in UTF-16 units. */
export const EMBED_LIMITS = {
  embeds: 10,
  title: 256,
  description: 4096,
  authorName: 256,
  footer: 2048,
  buttons: 5,
  buttonLabel: 80,
  emoji: 64,
  url: LONGEST_ADDRESS,
  webhookName: 80,
} as const;
