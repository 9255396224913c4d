/** For how long an invitation stays open, and for how many. */
export const INVITE_EXPIRY_OPTIONS: readonly { hours: number; label: string }[] = [
  { hours: 1, label: "1 hour" },
  { hours: 24, label: "1 day" },
  { hours: 72, label: "3 days" },
  { hours: 168, label: "7 days" },
  { hours: 720, label: "30 days" },
];

export const INVITE_MAX_USES_OPTIONS: readonly number[] = [1, 10, 50, 100, 500];
