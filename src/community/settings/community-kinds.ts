/**
 * Offers the kinds of community with their texts; as const keeps each id a literal type.
 */
export const COMMUNITY_KINDS = [
  { id: "team", label: "Team", hint: "Colleagues working together: branches, teams and admin tools" },
  {
    id: "community",
    label: "Community",
    hint: "People with a shared interest: channels, voice rooms and open invitations",
  },
] as const;
