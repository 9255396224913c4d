/** How the templates are called that the service has for new communities. */
import { entryOf } from "../../contract/reading/entry-of";
import type { StarterTemplate } from "./templates-api";

/**
 * Must stay one of the keys of `TEXTS` for the default to have a label and hint of its own.
 */
export const DEFAULT_STARTER = "starter";

const TEXTS: Readonly<Record<string, { label: string; hint: string }>> = {
  starter: {
    label: "Starter",
    hint: "Welcome, announcements, general chat, introductions and a lounge",
  },
  friends: { label: "Friends", hint: "General chat, photos, plans and a voice hangout" },
  gaming: { label: "Gaming", hint: "Looking for group, a clips forum and two voice channels" },
  study: { label: "Study group", hint: "Homework help, a resources forum and a study room" },
  club: { label: "Club", hint: "Introductions, an ideas forum and a meeting room" },
};

interface StarterChoice {
  id: string;
  label: string;
  hint: string;
}

/** What this app has no words for shows what it is made of. */
export function starterChoice({ id, categories }: StarterTemplate): StarterChoice {
  // With an unknown id `chess` and the categories Info and Talk, the label is `chess` and the hint
  // `Info, Talk`.
  const known = entryOf(TEXTS, id);
  return { id, ...(known ?? { label: id, hint: categories.map(({ name }) => name).join(", ") }) };
}

/**
 * Puts the whole plan on one line. Every channel without voice gets a `#`, forums included, as in
 * `Info: #news, #ideas · Talk: Lounge`.
 */
export function starterLayout({ categories }: StarterTemplate): string {
  return categories
    .map(({ name, channels }) => {
      const listed = channels.map((channel) => (channel.voice ? channel.name : `#${channel.name}`));
      return `${name}: ${listed.join(", ")}`;
    })
    .join(" · ");
}
