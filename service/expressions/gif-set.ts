/// <reference types="vite/types/importMeta.d.ts" />
/** The GIFs that the project draws itself, with more words by which people look for them. */
import { foldText } from "../../contract/text/searching";

/** What is popular comes first. The name is what stands in the picture. */
const GIFS: readonly (readonly [name: string, title: string, words: string])[] = [
  ["hello", "Pipkin waves hello", "hi hey morning greetings welcome"],
  ["yay", "Pipkin jumps for joy", "happy excited party celebrate hooray woohoo"],
  ["love", "Pipkin sends love", "heart hearts hug thanks thank you care"],
  ["yes", "Pipkin says yes", "agree ok okay nod sure"],
  ["nope", "Pipkin says nope", "no disagree never"],
  ["shipped", "Pipkin takes off", "rocket launch release deploy space"],
  ["hmm", "Pipkin wonders", "confused thinking question what"],
  ["dance", "Pipkin dances", "dancing music party fun"],
  ["we-did-it", "Pipkin waves a flag", "win won success team congrats"],
  ["coffee-first", "Pipkin needs coffee", "morning tired monday break"],
  ["good-night", "Pipkin sleeps", "sleep tired zzz"],
  ["oh-no", "Pipkin in the rain", "sad sorry bad luck weather"],
  ["any-news", "Pipkin peeks out", "waiting update hello there"],
  ["wheee", "Pipkin spins", "fun weekend dizzy cartwheel"],
  ["one-more-round", "Pipkin plays", "gaming game play gamer"],
  ["growing", "Pipkin grows", "plant sprout garden progress"],
  ["bye", "Pipkin says bye", "goodbye see you later leaving"],
];

export const GIF_NAMES: readonly string[] = GIFS.map(([name]) => name);

export function gifTitle(name: string): string {
  return GIFS.find((gif) => gif[0] === name)?.[1] ?? "";
}

/** Every word of the query has to begin a word of the GIF. */
export function findGifs(query: string): readonly string[] {
  const terms = foldText(query).split(/\s+/).filter(Boolean);
  const found = GIFS.filter(([name, title, words]) => {
    const known = `${name} ${title} ${words}`.toLowerCase().split(/[ -]/);
    return terms.every((term) => known.some((word) => word.startsWith(term)));
  });
  return found.map(([name]) => name);
}

/** Inside the program, so that it needs nothing beside it; each is read when somebody looks at it. */
const FILES = import.meta.glob<string>("./gifs/*.webp", { query: "?inline", import: "default" });

export async function readGif(name: string): Promise<Buffer | null> {
  const address = await FILES[`./gifs/${name}.webp`]?.();
  return address ? Buffer.from(address.slice(address.indexOf(",") + 1), "base64") : null;
}
