/** Lets a person read the app in their own language, found by its own name, its English name or its code. */
import { Search } from "lucide-react";
import { type KeyboardEvent, useRef, useState } from "react";
import { textFinder } from "../../../contract/text/searching";
import { resolveUiLanguage, UI_LANGUAGE_NAMES, UI_LANGUAGES } from "../../i18n/language";
import { useText } from "../../i18n/text";
import { updatePreferences, usePreferences } from "./prefs";
import "./language-picker.css";

/**
 * Gives the English name for a code, such as "German" for "de", whatever language the app is shown
 * in.
 */
const englishNames = new Intl.DisplayNames(["en"], { type: "language" });

/**
 * The search text lives only in this component, while the chosen language comes from the
 * preferences. Typing narrows the list without changing the choice.
 */
export function LanguagePicker({ className }: { className?: string }) {
  const text = useText();
  const { language } = usePreferences();
  const [search, setSearch] = useState("");
  const list = useRef<HTMLSelectElement>(null);
  const isFound = textFinder(search);
  // The current language stays on offer even when the search doesn't find it. Otherwise the select
  // would hold a value that none of its options has.
  const offered = UI_LANGUAGES.filter(
    (code) => code === language || isFound(code, UI_LANGUAGE_NAMES[code], englishNames.of(code)),
  );

  const choose = (value: string) => {
    // The select hands over a plain string. "system" is kept as it is, and anything else is
    // resolved to a language of the interface.
    updatePreferences({ language: value === "system" ? "system" : resolveUiLanguage(value) });
    // Brings the whole list back for the next choice.
    setSearch("");
  };
  const showFound = (event: KeyboardEvent) => {
    if (event.key !== "Enter") return;
    // Left to the browser, the same key would take the focus out of the opened list again.
    event.preventDefault();
    // Browsers open a picker only in answer to a user's action, so this has to happen within the
    // key press itself.
    list.current?.showPicker();
  };
  return (
    <div className={["language-picker", className].filter(Boolean).join(" ")}>
      <div className="language-search">
        <Search size={14} aria-hidden />
        <input
          type="search"
          className="input"
          aria-label={text("lang_search")}
          placeholder={text("lang_search")}
          value={search}
          onChange={(event) => setSearch(event.target.value)}
          onKeyDown={showFound}
        />
      </div>
      <select
        ref={list}
        className="select"
        aria-label={text("lang_label")}
        value={language}
        onChange={(event) => choose(event.target.value)}
      >
        <option value="system">{text("lang_system")}</option>
        {offered.map((code) => (
          <option key={code} value={code} lang={code}>
            {UI_LANGUAGE_NAMES[code]}
          </option>
        ))}
      </select>
    </div>
  );
}
