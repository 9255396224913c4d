/** Finds the page of the settings, and the line on it, that somebody looks for in their own words. */
import { foldText } from "../../../contract/text/searching";
import { currentTexts } from "../../i18n/text";
import { pageText } from "../settings-pages";
import { type ListedSettings, SETTINGS_SEARCH_INDEX } from "./settings-index";

/** What people say around the thing that they want to set. */
const SAID_OF_ANY =
  "a an and as can change do does doesn't don't for get how i in is it make my of off on set somebody someone stop the to turn want where with you your";
const WORDS_OF_ANY = new Set(SAID_OF_ANY.split(" "));

/** The words of a search, each of which has to be found. Until one of them tells something, every page may be meant. */
function searchWords(query: string): string[] {
  return foldText(query)
    .split(/\s+/)
    .filter((word) => word !== "" && !WORDS_OF_ANY.has(word));
}

function linesOf(key: ListedSettings) {
  const lines = SETTINGS_SEARCH_INDEX[key]?.lines ?? [];
  return lines.map(([label, words = ""]) => {
    const title = pageText(currentTexts(), label);
    return { title, searched: foldText(`${title} ${words}`) };
  });
}

/** `label` is what the list says of the page. */
export function matchesSettingsSearch(key: ListedSettings, label: string, query: string): boolean {
  const { scope = "", description = "", keywords = "" } = SETTINGS_SEARCH_INDEX[key] ?? {};
  const page = [label, scope, description, keywords].join(" ");
  const searched = [foldText(page), ...linesOf(key).map((line) => line.searched)].join(" ");
  return searchWords(query).every((word) => searched.includes(word));
}

/** The title of the line that has most of the searched words. */
export function findSoughtLine(key: ListedSettings, query: string): string | null {
  const words = searchWords(query);
  let sought: string | null = null;
  let most = 0;
  for (const { title, searched } of linesOf(key)) {
    const count = words.filter((word) => searched.includes(word)).length;
    if (count > most) [sought, most] = [title, count];
  }
  return sought;
}
