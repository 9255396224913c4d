/*
 * Lets a user try out a font, colours and an effect for their name and hands the result to the
 * parent on Apply. One edited copy of the three fields feeds the controls and the previews, and
 * each control sends a partial change back into it. The saved style stays untouched and serves as
 * the yardstick: Apply is enabled and the dialog counts as written while the two differ. The
 * colour controls keep no state of their own and work out their mode from the number of colours.
 */
import { Sparkles } from "lucide-react";
import { useState } from "react";
import { NAME_EFFECTS } from "../../../../contract/people/collectible-records";
import type { ProfileStyle } from "../../../../contract/people/people-records";
import { ModalDialog } from "../../../application/ui/dialogs/dialog";
import { NAME_EFFECT_LABELS, NAME_FONT_LABELS, NAME_PAINT_PRESETS } from "../../../people/look/look-tables";
import { StyledName } from "../../../people/look/user-name";
import { LookChoices, LookTile, SegmentedChips } from "./look-choices";
import { LookSamples, type Wearer, WearerAvatar } from "./look-samples";
import {
  colorsForMode,
  MAX_NAME_COLORS,
  NAME_COLOR_SWATCHES,
  NAME_FONT_CHOICES,
  type NameStyle,
  nameColorMode,
  sameNameStyle,
} from "./name-style";

/**
 * What Reset goes to: no font, colour or effect of one's own. This isn't the saved style, so Reset
 * on a saved gradient is itself a change that can be applied.
 */
const PLAIN: NameStyle = { nameFont: null, nameColors: null, nameEffect: null };
/**
 * Starting value for an added third colour. It gets its own colour input right away, where it can
 * be changed.
 */
const THIRD_COLOR = "#facc15";
/**
 * Presets with a single colour are left out, because choosing one here would switch the mode to
 * solid and make the gradient row disappear.
 */
const GRADIENTS = NAME_PAINT_PRESETS.filter(({ colors }) => colors.length > 1);

/**
 * The keys have to match what nameColorMode returns, since that result decides which chip is
 * selected.
 */
const COLOR_MODES = [
  ["none", "None"],
  ["solid", "Solid"],
  ["gradient", "Gradient"],
] as const;
/**
 * Chips need a key for each option, so "none" stands for the null effect here and is turned back
 * into null when it is picked.
 */
const EFFECTS = [
  ["none", "None"],
  ...NAME_EFFECTS.map((effect) => [effect, NAME_EFFECT_LABELS[effect]] as const),
] as const;

/** The list isn't empty. */
function pickRandom<Item>(list: readonly Item[]): Item {
  // Math.random stays below 1, so the index runs from 0 to length - 1: with 8 items, 0.99 gives 7.
  // On an empty list the result would be undefined despite the cast.
  return list[Math.floor(Math.random() * list.length)] as Item;
}

/**
 * Draws the three parts independently. Font and effect can come out as null, but the colours are
 * taken from a preset, so this doesn't yield the "no colour" state. The preset's list is copied to
 * keep the edited style from sharing an array with the table.
 */
function surprise(): NameStyle {
  return {
    nameFont: pickRandom(NAME_FONT_CHOICES),
    nameColors: [...pickRandom(NAME_PAINT_PRESETS).colors],
    nameEffect: pickRandom([null, ...NAME_EFFECTS]),
  };
}

interface NameStyleDialogProps {
  who: Wearer;
  style: ProfileStyle;
  /**
   * Gets the three edited fields and not the whole profile style. Saving them and closing the
   * dialog are left to the parent.
   */
  onApply: (style: NameStyle) => void;
  onClose: () => void;
}

/**
 * The edited copy is taken from the saved style on the first render only. If the style prop
 * changes while the dialog is open, the edits stay as they are, but the comparison behind Apply
 * uses the new prop.
 */
export default function NameStyleDialog({ who, style, onApply, onClose }: NameStyleDialogProps) {
  const [edited, setEdited] = useState<NameStyle>({
    nameFont: style.nameFont,
    nameColors: style.nameColors,
    nameEffect: style.nameEffect,
  });
  // Merges into the latest state, so a patch with just a font leaves colours and effect alone. An
  // explicit null in a patch is kept and clears that field.
  const change = (patch: Partial<NameStyle>) => setEdited((current) => ({ ...current, ...patch }));
  const { nameFont, nameEffect } = edited;
  // Edits go last so that they win over the saved fields, while the rest of the profile style
  // passes through to the previews. The avatar beside the name is given the saved style, as
  // nothing edited here concerns it.
  const shown = { ...style, ...edited };
  const footer = (
    <>
      <button type="button" className="button secondary" onClick={() => setEdited(surprise())}>
        <Sparkles size={16} aria-hidden />
        Surprise me
      </button>
      <button type="button" className="button secondary" onClick={() => setEdited(PLAIN)}>
        Reset
      </button>
      <button
        type="button"
        className="button"
        disabled={sameNameStyle(edited, style)}
        onClick={() => onApply(edited)}
      >
        Apply
      </button>
    </>
  );
  return (
    <ModalDialog
      title="Name style"
      width="min(920px, 100%)"
      isWritten={!sameNameStyle(edited, style)}
      footer={footer}
      onClose={onClose}
    >
      <div className="look-fitting">
        <div>
          <LookChoices label="Font">
            {NAME_FONT_CHOICES.map((font) => (
              <LookTile
                key={font}
                pressed={font === nameFont}
                title={font ? NAME_FONT_LABELS[font] : "Vantro"}
                onPress={() => change({ nameFont: font })}
              >
                <span className={font ? `look-letters nf-${font}` : "look-letters"}>Gg</span>
              </LookTile>
            ))}
          </LookChoices>
          <NameColors edited={edited} change={change} />
          <div className="look-choices">
            <strong>Effect</strong>
            <SegmentedChips
              label="Effect"
              options={EFFECTS}
              value={nameEffect ?? "none"}
              onChange={(key) => change({ nameEffect: key === "none" ? null : key })}
            />
          </div>
        </div>
        <section className="look-fitting-preview" aria-label="Preview" aria-live="polite">
          <div className="look-fitting-face">
            <WearerAvatar who={who} style={style} size={64} />
            <strong>
              <StyledName name={who.face.name} style={shown} className="ellipsis" />
            </strong>
            <small className="faint">@{who.username}</small>
          </div>
          <LookSamples who={who} style={shown} time="now" message="Anyone up for a game later?" />
          <p className="field-hint">
            Your colour shows everywhere, even over a community role's colour. With no colour picked, the
            role's colour shows.
          </p>
        </section>
      </div>
    </ModalDialog>
  );
}

interface NameColorsProps {
  edited: NameStyle;
  /**
   * Merges the given fields into the edited style; this component passes nameColors alone.
   */
  change: (patch: Partial<NameStyle>) => void;
}

/**
 * Swatches replace the colours with a single one, gradient tiles with a copy of the preset's list,
 * and the colour inputs swap one entry by its position. The inputs work on the same list as the
 * tiles, so changing a colour of a preset by hand also unpresses its tile.
 */
function NameColors({ edited: { nameColors }, change }: NameColorsProps) {
  // Derived on each render and not stored, so the selected chip can't disagree with the colours.
  // Adding a third colour keeps the mode at gradient, since two or more count as one.
  const mode = nameColorMode(nameColors);
  // Null becomes an empty list, so the comparisons and the mapping below need no null checks.
  const colors = nameColors ?? [];
  return (
    <div className="look-choices">
      <strong>Colour</strong>
      <SegmentedChips
        label="Colour"
        options={COLOR_MODES}
        value={mode}
        onChange={(next) => change({ nameColors: colorsForMode(nameColors, next) })}
      />
      {mode === "solid" && (
        <fieldset className="look-choices-row" aria-label="Colours">
          {NAME_COLOR_SWATCHES.map(([name, color]) => (
            <LookTile
              key={color}
              pressed={color === colors[0]}
              title={name}
              onPress={() => change({ nameColors: [color] })}
            >
              <span className="look-swatch round" style={{ background: color }} />
            </LookTile>
          ))}
        </fieldset>
      )}
      {mode === "gradient" && (
        <fieldset className="look-choices-row" aria-label="Gradients">
          {GRADIENTS.map((paint) => (
            <LookTile
              key={paint.id}
              pressed={paint.colors.join() === colors.join()}
              onPress={() => change({ nameColors: [...paint.colors] })}
            >
              <span
                className="look-swatch"
                style={{ background: `linear-gradient(120deg, ${paint.colors.join(", ")})` }}
              />
              {paint.label}
            </LookTile>
          ))}
        </fieldset>
      )}
      {mode !== "none" && (
        <div className="look-choices-row">
          <span>Your own:</span>
          {colors.map((color, index) => (
            <input
              // biome-ignore lint/suspicious/noArrayIndexKey: a colour is only its place in the gradient
              key={index}
              type="color"
              className="look-color"
              aria-label={`Colour ${index + 1}`}
              value={color}
              onChange={(event) =>
                change({
                  nameColors: colors.map((known, at) => (at === index ? event.target.value : known)),
                })
              }
            />
          ))}
          {mode === "gradient" && colors.length < MAX_NAME_COLORS && (
            <button
              type="button"
              className="button secondary small"
              onClick={() => change({ nameColors: [...colors, THIRD_COLOR] })}
            >
              + Third colour
            </button>
          )}
        </div>
      )}
    </div>
  );
}
