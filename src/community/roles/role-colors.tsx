/** Colours for the name of a role: the usual ones, and any other. */
import type { CSSProperties } from "react";
import type { RoleRecord } from "../../../contract/communities/role-records";
import { AnyColor, ColorSwatch } from "../../application/ui/forms/color-swatches";
import { ROLE_COLORS } from "./role-draft";
import "./role-colors.css";

const NEUTRAL = "#8c8fa3";

interface RoleColorSwatchesProps {
  label: string;
  /** What the button says that takes the colour away. */
  clearLabel: string;
  value: string | null;
  onChange: (color: string | null) => void;
}

export function RoleColorSwatches({ label, clearLabel, value, onChange }: RoleColorSwatchesProps) {
  return (
    <fieldset className="role-colors">
      <legend className="field-label">{label}</legend>
      {ROLE_COLORS.map((color) => (
        <ColorSwatch
          key={color}
          name={color}
          color={color}
          isChosen={color === value?.toUpperCase()}
          onChoose={() => onChange(color)}
        />
      ))}
      <AnyColor
        label={`${label}: any colour`}
        value={value?.toLowerCase() ?? NEUTRAL}
        onColor={(color) => onChange(color.toUpperCase())}
      />
      <span className="role-colors-value">{value ?? "—"}</span>
      {value !== null && (
        <button type="button" className="link-button" onClick={() => onChange(null)}>
          {clearLabel}
        </button>
      )}
    </fieldset>
  );
}

/** Fades from one colour to the other, like the name beside it. */
export function RoleDot({ color, extras }: Pick<RoleRecord, "color" | "extras">) {
  const second = extras?.color2;
  const fill = color && second ? `linear-gradient(135deg, ${color}, ${second})` : color;
  return <span className="role-dot" style={fill ? ({ "--role": fill } as CSSProperties) : undefined} />;
}
