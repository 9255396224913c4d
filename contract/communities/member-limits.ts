/** How much people may say of members, and how many come or how long they stay. Texts are counted in characters. */
export const MEMBER_LIMITS = {
  addedAtOnce: 20,
  guestDays: 365,
  nickname: 32,
  title: 140,
  reason: 300,
} as const;
