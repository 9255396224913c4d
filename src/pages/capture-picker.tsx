/** The host's own window for choosing what to share; it closes the window once an answer is there. */
import { useEffect, useState } from "react";
import type { CaptureSource } from "../../desktop/shared/bridge";
import { applyAppearance, getPreferences } from "../application/preferences/prefs";
import { useText } from "../i18n/text";
import "./capture-picker.css";

/** A refused answer leaves the page as it is, and another choice can be made. */
function answer(id: string | null): void {
  // Without a host the whole chain is skipped, `catch` included, so the call does nothing.
  window.vantroDesktop?.chooseCapture(id).catch(() => {});
}

/**
 * Stands outside the component because it needs none of its state, and the same function is there
 * to be removed again.
 */
function cancelByKey({ key }: KeyboardEvent): void {
  if (key === "Escape") answer(null);
}

/**
 * Asks the host once for its sources, keeps the id of the one pressed and sends it only when the
 * share button is clicked. Cancelling, by button or by Escape, sends null at any time, even before
 * the sources have come.
 */
export function ScreenSharePicker() {
  const text = useText();
  // Null means that the host hasn't answered yet. An empty list is an answer, and only that one
  // brings up the alert.
  const [sources, setSources] = useState<CaptureSource[] | null>(null);
  const [selected, setSelected] = useState<string | null>(null);
  // Needed beside `sources`, which stays null after a refusal and would look like waiting.
  const [failed, setFailed] = useState(false);

  useEffect(() => {
    applyAppearance(getPreferences());
    // A missing host is turned into a rejected promise, so it ends in the same alert as a host
    // that refuses.
    const offered = window.vantroDesktop?.captureSources() ?? Promise.reject(new Error("no host"));
    offered.then(setSources, () => setFailed(true));
    window.addEventListener("keydown", cancelByKey);
    // Takes the listener off with the picker; otherwise Escape would still send an answer after it
    // is gone.
    return () => window.removeEventListener("keydown", cancelByKey);
  }, []);

  return (
    <main className="capture-picker">
      <header>
        <h1>{text("desktop_share_your_screen")}</h1>
        <p className="muted">
          {text("desktop_choose_a_display_or_window_everyone_in_the_call_can_see_what_you")}
        </p>
      </header>
      {/* biome-ignore lint/a11y/useSemanticElements: a grid of toggle buttons, not a form */}
      <div className="capture-sources" role="group" aria-label={text("desktop_screens_and_windows")}>
        {sources?.map((source) => (
          <button
            key={source.id}
            type="button"
            className="capture-source"
            aria-pressed={source.id === selected}
            onClick={() => setSelected(source.id)}
          >
            <img src={source.thumbnail} alt="" />
            <span>{source.name}</span>
            {source.displayId && <small>{text("desktop_display", { id: source.displayId })}</small>}
          </button>
        ))}
      </div>
      {(failed || sources?.length === 0) && (
        <p className="banner error" role="alert">
          {text("desktop_no_screens_or_windows_are_available")}
        </p>
      )}
      <footer>
        <button type="button" className="button secondary" onClick={() => answer(null)}>
          {text("desktop_cancel")}
        </button>
        <button
          type="button"
          className="button"
          disabled={selected === null}
          onClick={() => answer(selected)}
        >
          {text("desktop_share_selected")}
        </button>
      </footer>
    </main>
  );
}
