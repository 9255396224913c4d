import { foldText } from "../../../contract/text/searching";
import { type ListedSettings, SETTINGS_SEARCH_INDEX } from "./settings-index";

/** Every word has to be found. `label` is what the list says of the page. */
export function matchesSettingsSearch(key: ListedSettings, label: string, query: string): boolean {
  const { scope = "", description = "", keywords = "" } = SETTINGS_SEARCH_INDEX[key] ?? {};
  const searched = foldText([label, scope, description, keywords].join(" "));
  return foldText(query)
    .split(/\s+/)
    .every((word) => searched.includes(word));
}
