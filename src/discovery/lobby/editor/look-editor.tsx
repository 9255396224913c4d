/** The look of the whole page. */
import { AnyColor, ColorSwatch } from "../../../application/ui/forms/color-swatches";
import { ACCENT_PALETTE } from "../../../community/look/accent";
import {
  LOBBY_BACKGROUNDS,
  LOBBY_BANNER_HEIGHTS,
  LOBBY_CARD_STYLES,
  LOBBY_FONTS,
  LOBBY_LAYOUTS,
  LOBBY_TITLE_ALIGNMENTS,
} from "../lobby-look";
import { LobbyChoiceField } from "./look-choice";
import type { LobbyEditorState } from "./use-lobby-editor";
import "./look-editor.css";

/** Where the picker begins that any colour can be chosen with. */
const FIRST_SHOWN = "#8b5cf6";

interface LobbyLookEditorProps {
  editor: LobbyEditorState;
}

/**
 * Each field sends a change with a single key, so picking a font leaves the other choices alone.
 * The values are read from settings.look but written as top-level keys of the draft, which is
 * flat; the editor state turns the draft back into settings on the next render, and that moves the
 * pressed mark.
 */
export function LobbyLookEditor({ editor }: LobbyLookEditorProps) {
  // These settings are built from the draft, so they already hold choices that are not saved yet.
  const { draft, settings } = editor;
  // title is the alignment of the heading here, not its text.
  const { layout, background, cards, font, bannerHeight, title } = settings.look;
  // It can be taken out of the draft on its own because it is an arrow function that needs no
  // receiver. It also clears the error of a failed template before it changes the fields.
  const { change } = draft;
  return (
    <>
      <LobbyChoiceField
        label="Layout"
        choices={LOBBY_LAYOUTS}
        value={layout}
        onChange={(value) => change({ layout: value })}
        picture={(value) => (
          <span className="look-editor-layout" data-layout={value} aria-hidden>
            <i />
            <i />
            <i />
          </span>
        )}
      />
      <AccentField editor={editor} />
      <LobbyChoiceField
        label="Background"
        choices={LOBBY_BACKGROUNDS}
        value={background}
        onChange={(value) => change({ background: value })}
      />
      <LobbyChoiceField
        label="Cards"
        choices={LOBBY_CARD_STYLES}
        value={cards}
        onChange={(value) => change({ cards: value })}
      />
      <LobbyChoiceField
        label="Font"
        choices={LOBBY_FONTS}
        value={font}
        onChange={(value) => change({ font: value })}
        picture={(value) => (
          <span className="look-editor-font" data-font={value} aria-hidden>
            Aa
          </span>
        )}
      />
      <LobbyChoiceField
        label="Banner height"
        choices={LOBBY_BANNER_HEIGHTS}
        value={bannerHeight}
        onChange={(value) => change({ bannerHeight: value })}
      />
      <LobbyChoiceField
        label="Title"
        choices={LOBBY_TITLE_ALIGNMENTS}
        value={title}
        onChange={(value) => change({ title: value })}
      />
    </>
  );
}

/**
 * The accent is either the word "auto" or a colour as text. The picker needs a real colour to
 * stand on, so under "auto" it gets FIRST_SHOWN; that is for show only, and nothing is written to
 * the draft until somebody picks.
 */
function AccentField({ editor: { draft, settings } }: LobbyLookEditorProps) {
  const { accent } = settings.look;
  // Swatches are compared with the accent as exact text, so letter case counts. That is why the
  // picker's colour is lowercased before it comes here: "#8B5CF6" is stored as "#8b5cf6".
  const choose = (color: string) => draft.change({ accent: color });
  return (
    <fieldset className="look-editor-accent">
      <legend className="field-label">Accent</legend>
      <div>
        <button
          type="button"
          className="chip"
          aria-pressed={accent === "auto"}
          onClick={() => choose("auto")}
        >
          Auto
        </button>
        {ACCENT_PALETTE.map(({ name, color }) => (
          <ColorSwatch
            key={color}
            name={name}
            color={color}
            isChosen={accent === color}
            onChoose={() => choose(color)}
          />
        ))}
        <label>
          <AnyColor
            value={accent === "auto" ? FIRST_SHOWN : accent}
            onColor={(color) => choose(color.toLowerCase())}
          />
          Any colour
        </label>
      </div>
      <p className="faint">Auto follows the community's own accent.</p>
    </fieldset>
  );
}
