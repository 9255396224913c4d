/** Roles to choose from, each in its colour. */
import type { CSSProperties } from "react";
import type { ChoiceGroup, ChosenKind } from "../../application/ui/lists/choice-kinds";
import type { RoleChoice } from "../roles/roles-api";
import "./role-choice.css";

/**
 * The name carries an "@" for labels, the same sign that RoleName puts before the role when it is
 * given no other text.
 */
export const ROLE: ChosenKind<RoleChoice> = {
  keyOf: ({ id }) => id,
  nameOf: ({ name }) => `@${name}`,
  look: "list-row",
  row: (role) => <RoleName role={role} />,
  chip: (role) => <RoleName role={role} />,
  searchLabel: "Search roles",
  empty: (words) => (words ? "No role matches." : "There is no role to choose."),
};

/**
 * Without a title the roles stand as a plain list with no heading.
 */
export function rolesGroup(
  items: readonly RoleChoice[],
  title: string | null = null,
): ChoiceGroup<RoleChoice>[] {
  return [{ key: "roles", title, items }];
}

/** A role's colour, for styles that mix it with what is around it. */
export function toneStyle(color: string | null): CSSProperties {
  // The cast is needed because CSSProperties knows no custom properties. A role without a colour
  // sets no "--tone" at all.
  return color ? ({ "--tone": color } as CSSProperties) : {};
}

interface RoleNameProps {
  role: RoleChoice;
  text?: string;
}

export function RoleName({ role: { name, color }, text = `@${name}` }: RoleNameProps) {
  return (
    <span className="role-choice" style={toneStyle(color)}>
      <span className="role-choice-dot" />
      <span className="role-choice-name" dir="auto">
        {text}
      </span>
    </span>
  );
}
