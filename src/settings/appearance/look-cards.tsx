/** Looks to choose from, each by its picture. */
import { type CSSProperties, type ReactNode, useId } from "react";
import { PALETTES, THEMES, updatePreferences, usePreferences } from "../../application/preferences/prefs";
import { PageSection } from "../../application/ui/settings/page-frame";
import { useText } from "../../i18n/text";
import "./look-cards.css";

/**
 * Makes one card per entry of THEMES, in that order. The label key is put together from the id, so
 * "dark" is looked up as ap_dark, and a new theme needs a text under such a key. Choosing also
 * sets themeChosen, which records that the value was picked and isn't just the default.
 */
export function ThemeCards() {
  const text = useText();
  const { theme } = usePreferences();
  return (
    <LookCards
      title={text("ap_theme")}
      looks={THEMES.map((id) => ({ id, label: text(`ap_${id}`), picture: <ThemePicture theme={id} /> }))}
      chosen={theme}
      onChoose={(chosen) => updatePreferences({ theme: chosen, themeChosen: true })}
    />
  );
}

/** The frame and the highlights of each. */
const PALETTE_COLOURS = {
  vantro: ["#20201d", "#e3f47f"],
  midnight: ["#0f1630", "#7aa2ff"],
  charcoal: ["#2b2d31", "#e3e5e8"],
  indigo: ["#231d62", "#8b93ff"],
  plum: ["#4a1340", "#f17cb8"],
  amber: ["#3d2610", "#f2b046"],
} as const;

/**
 * Works like ThemeCards with palettes: the ids come from PALETTES, and each must have an entry in
 * PALETTE_COLOURS for its picture.
 */
export function PaletteCards() {
  const text = useText();
  const { palette } = usePreferences();
  // Both colour stops sit at 50%, which gives a hard edge in the middle instead of a blend: the
  // left half shows the frame, the right half the highlight.
  const picture = ([frame, highlight]: readonly [string, string]) => (
    <i
      className="look-cards-palette"
      style={{ background: `linear-gradient(90deg, ${frame} 50%, ${highlight} 50%)` }}
    />
  );
  return (
    <LookCards
      title={text("ap_colour")}
      small
      looks={PALETTES.map((id) => ({
        id,
        label: text(`ap_${id}`),
        picture: picture(PALETTE_COLOURS[id]),
      }))}
      chosen={palette}
      onChoose={(chosen) => updatePreferences({ palette: chosen, paletteChosen: true })}
    />
  );
}

/**
 * Id is the union of the ids on offer, so chosen and onChoose accept just those and the callers
 * can store the result without a cast.
 */
interface LookCardsProps<Id extends string> {
  title: string;
  looks: readonly { id: Id; label: string; picture: ReactNode }[];
  chosen: Id;
  /** More of them fit into a line. */
  small?: boolean;
  onChoose: (id: Id) => void;
}

function LookCards<Id extends string>({ title, looks, chosen, small, onChoose }: LookCardsProps<Id>) {
  // Browsers group radio buttons by name. Themes and palettes are on the same page, and with one
  // fixed name choosing a palette would uncheck the theme.
  const name = useId();
  return (
    <PageSection title={title}>
      <div className={small ? "look-cards small" : "look-cards"} role="radiogroup" aria-label={title}>
        {looks.map(({ id, label, picture }) => (
          <label key={id}>
            <input type="radio" name={name} checked={id === chosen} onChange={() => onChoose(id)} />
            {picture}
            <span>{label}</span>
          </label>
        ))}
      </div>
    </PageSection>
  );
}

/**
 * Has no entry for "system", which isn't a look of its own; ThemePicture deals with it before it
 * gets here.
 */
const THEME_COLOURS = {
  light: { side: "#f4f4f0", page: "#ffffff", text: "#1c1c19" },
  dark: { side: "#0d0d0c", page: "#1b1b19", text: "#f1f1ec" },
  black: { side: "#000000", page: "#000000", text: "#f1f1ec" },
} as const;

/** A small window: its sidebar, a title and two lines. */
function ThemePicture({ theme }: { theme: (typeof THEMES)[number] }) {
  // Following the device can mean either look, so both pictures are shown. The component calls
  // itself with fixed themes that skip this branch, so it goes one level deep.
  if (theme === "system") {
    return (
      <i className="look-cards-both">
        <ThemePicture theme="light" />
        <ThemePicture theme="dark" />
      </i>
    );
  }
  // After the return above, the type of theme no longer includes "system", which is what lets it
  // index THEME_COLOURS. The colours are handed to the stylesheet as custom properties, and the
  // cast is needed because CSSProperties doesn't know such names.
  const { side, page, text } = THEME_COLOURS[theme];
  return (
    <i
      className="look-cards-theme"
      style={{ "--look-side": side, "--look-page": page, "--look-text": text } as CSSProperties}
    >
      <b />
      <b />
      <b />
    </i>
  );
}
