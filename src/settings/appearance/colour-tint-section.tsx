/** Two or three colours that tint the whole app, and whose other colours show. */
import { Ban, Minus, Plus } from "lucide-react";
import type { ReactNode } from "react";
import { useCommunityThemes } from "../../application/preferences/community-themes";
import { updatePreferences, usePreferences } from "../../application/preferences/prefs";
import { VIBE_GRADIENTS, vibeColours, vibeGradient } from "../../application/preferences/vibe";
import { AnyColor } from "../../application/ui/forms/color-swatches";
import { PageSection } from "../../application/ui/settings/page-frame";
import { PercentSetting } from "../../application/ui/settings/percent-setting";
import { Setting, SwitchSetting } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { PreferenceSwitch } from "../preference-settings";
import "./colour-tint-section.css";

/**
 * Shown while vibeCustom has never been set. These colours are a suggestion and aren't stored
 * until the reader changes one of them or adds a third.
 */
const DEFAULT_CUSTOM_TINT = ["#ff6b4a", "#a855f7"];
/**
 * What the plus button appends; it can be changed with its picker like the other two.
 */
const THIRD_COLOUR = "#22d3ee";
/**
 * Lower bound of the strength slider in percent. Having no tint at all is the job of the None
 * swatch, not of a strength of 0.
 */
const LEAST_STRENGTH = 10;

/**
 * Offers the ready-made tints as one radio group, the reader's own colours below it, and the
 * strength for whichever is on. The swatches write just vibe, so vibeCustom survives a change to
 * another tint or to None.
 */
export function ColourTintSection() {
  const { vibe, vibeCustom, vibeStrength } = usePreferences();
  // Asks for the resulting colours instead of testing vibe itself, so None is checked and the
  // slider disabled whenever there is nothing to tint with.
  const isTinted = vibeColours(vibe, vibeCustom) !== null;
  // Goes through its own hook and not a PreferenceSwitch, because this choice is also saved to the
  // server for the reader's other devices, unlike the tint above.
  const communityThemes = useCommunityThemes();
  return (
    <PageSection title="Colour themes" text="Tint the whole app. Free, and only on this computer.">
      <Card>
        <div className="colour-tint" role="radiogroup" aria-label="Colour theme">
          <Swatch label="None" isChosen={!isTinted} onChoose={() => updatePreferences({ vibe: null })}>
            <Ban size={16} aria-hidden />
          </Swatch>
          {VIBE_GRADIENTS.map(({ id, label, colours }) => (
            <Swatch
              key={id}
              label={label}
              colours={colours}
              isChosen={vibe === id}
              onChoose={() => updatePreferences({ vibe: id })}
            />
          ))}
        </div>
        <CustomTint colours={vibeCustom ?? DEFAULT_CUSTOM_TINT} />
        <PercentSetting
          title="Strength"
          min={LEAST_STRENGTH}
          value={vibeStrength}
          disabled={!isTinted}
          onChange={(strength) => updatePreferences({ vibeStrength: strength })}
        />
      </Card>
      <Card>
        <SwitchSetting
          title="Show community themes"
          hint="Show a community's accent, background tint and banner while you're in it. Turn off to always keep yours."
          on={communityThemes.on}
          onChange={communityThemes.set}
        />
        <PreferenceSwitch
          field="railDmBubbles"
          title="Message bubbles on the rail"
          hint="People who just messaged you show as bubbles under Home. Turn off if they pile up."
        />
      </Card>
    </PageSection>
  );
}

interface SwatchProps {
  label: string;
  /**
   * Left out for None, which has no gradient and shows its icon as children instead.
   */
  colours?: readonly string[];
  isChosen: boolean;
  onChoose: () => void;
  children?: ReactNode;
}

/**
 * A radio button inside a label painted with the gradient, so a click anywhere on the swatch
 * chooses it. The shared name makes the swatches one group, and the label text reaches screen
 * readers through aria-label as nothing else spells it out.
 */
function Swatch({ label, colours, isChosen, onChoose, children }: SwatchProps) {
  return (
    <label title={label} style={colours && { background: vibeGradient(colours) }}>
      <input type="radio" name="colour-tint" aria-label={label} checked={isChosen} onChange={onChoose} />
      {children}
    </label>
  );
}

function CustomTint({ colours }: { colours: readonly string[] }) {
  // Stores the colours and selects "custom" in the same update, so an edit takes effect at once.
  // With jade on, changing colour 2 to #000000 switches the app to the custom tint with the new
  // colour.
  const save = (next: readonly string[]) => updatePreferences({ vibe: "custom", vibeCustom: next });
  // The list holds two or three colours, so one button can do both jobs: from three it cuts back
  // to the first two, from two it appends THIRD_COLOUR.
  const hasThird = colours.length > 2;
  const change = hasThird ? "Remove the third colour" : "Add a third colour";
  return (
    <Setting
      icon={<i className="colour-tint-own" style={{ background: vibeGradient(colours) }} />}
      title="Custom theme"
      hint="Two colours, or add a third. Then set how strong it is."
    >
      {colours.map((colour, index) => {
        // Serves as the key as well as the label. The position identifies a picker, not the
        // colour, so it stays mounted while its colour changes and two equal colours don't
        // collide. The change itself goes through with(), which returns a copy: index 1 of three
        // replaces the second and keeps the others.
        const name = `Custom colour ${index + 1}`;
        return (
          <AnyColor
            key={name}
            label={name}
            value={colour}
            onColor={(next) => save(colours.with(index, next))}
          />
        );
      })}
      <button
        type="button"
        className="icon-button"
        aria-label={change}
        onClick={() => save(hasThird ? colours.slice(0, 2) : [...colours, THIRD_COLOUR])}
      >
        {hasThird ? <Minus size={18} aria-hidden /> : <Plus size={18} aria-hidden />}
      </button>
    </Setting>
  );
}
