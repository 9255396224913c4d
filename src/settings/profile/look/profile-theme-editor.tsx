/*
 * Lets the user pick one or two colours for the profile theme, by hand or from the presets. What
 * is dragged lives in `pending` and wins over the saved style until it settles. Each drag step
 * restarts a timer, and only when it runs out is the colour saved. Tiles and buttons save at once
 * and drop the pending colours first.
 */
import { X } from "lucide-react";
import { useEffect, useEffectEvent, useState } from "react";
import type { ProfileStyle } from "../../../../contract/people/people-records";
import { mixColors } from "../../../community/look/accent";
import { themeBackground, themeColorsOf } from "../../../people/look/profile-theme";
import { LookChoices, LookTile } from "./look-choices";
import { sameThemeColors, THEME_PRESETS } from "./theme-presets";

/**
 * Shown in the picker while no theme is set, and the start of a theme when the first drag or
 * second colour comes.
 */
const FIRST_COLOR = "#6366f1";
/** While a colour is dragged, many come each second. */
const SETTLE_MS = 400;
/**
 * Weight given to `mixColors` when a second colour is made from the first one and white.
 */
const LIGHTEN = 0.45;

interface ProfileThemeEditorProps {
  style: ProfileStyle;
  /**
   * Gets only the fields that change.
   */
  save: (patch: Partial<ProfileStyle>) => void;
}

export function ProfileThemeEditor({ style, save }: ProfileThemeEditorProps) {
  // Null while nothing waits to be saved; then the saved style decides what is shown.
  const [pending, setPending] = useState<readonly string[] | null>(null);
  const colors = pending ?? themeColorsOf(style);
  // A single colour leaves `second` undefined, which swaps the second picker for the button that
  // adds one.
  const [first = FIRST_COLOR, second] = colors ?? [];

  // Clearing `pending` also stops the running timer, so a colour dragged just before can't
  // overwrite the tile pressed after it.
  const take = (patch: Partial<ProfileStyle>) => {
    setPending(null);
    save(patch);
  };
  // Calls the newest `save` without being a dependency of the effect, so that a new render alone
  // doesn't restart the wait.
  const settle = useEffectEvent(take);
  useEffect(() => {
    if (!pending) return;
    const timer = setTimeout(() => settle({ themeColors: [...pending] }), SETTLE_MS);
    return () => clearTimeout(timer);
  }, [pending]);
  // Replaces one colour and keeps the other: with #ff7e5f and #feb47b, `drag(1, "#FFD200")` gives
  // #ff7e5f and #ffd200. Without a theme, a drag of the first picker gives a theme of one colour.
  const drag = (index: number, color: string) =>
    setPending((colors ?? [FIRST_COLOR]).map((known, at) => (at === index ? color.toLowerCase() : known)));
  return (
    <LookChoices
      label="Profile theme"
      note="It colours your profile card, and its banner when you have no banner picture."
    >
      <LookTile pressed={!colors} onPress={() => take({ themeColors: null, accent: null })}>
        None
      </LookTile>
      <input
        type="color"
        className="look-color"
        aria-label="Theme colour"
        value={first}
        onChange={(event) => drag(0, event.target.value)}
      />
      {second === undefined ? (
        <button
          type="button"
          className="button secondary small"
          onClick={() => take({ themeColors: [first, mixColors(first, "#ffffff", LIGHTEN)] })}
        >
          + Second
        </button>
      ) : (
        <>
          <input
            type="color"
            className="look-color"
            aria-label="Second colour"
            value={second}
            onChange={(event) => drag(1, event.target.value)}
          />
          <button
            type="button"
            className="icon-button"
            aria-label="Remove the second colour"
            onClick={() => take({ themeColors: [first] })}
          >
            <X size={16} aria-hidden />
          </button>
        </>
      )}
      {colors && <span className="look-theme-sample" style={{ background: themeBackground(colors) }} />}
      {THEME_PRESETS.map((preset) => (
        <LookTile
          key={preset.id}
          pressed={sameThemeColors(colors, preset.colors)}
          onPress={() => take({ themeColors: [...preset.colors] })}
        >
          <span className="look-swatch" style={{ background: themeBackground(preset.colors) }} />
          {preset.label}
        </LookTile>
      ))}
    </LookChoices>
  );
}
