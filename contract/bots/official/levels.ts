const XP_OF_FIRST_LEVEL = 100;

/** Each level takes longer than the one before it. */
export function levelFromXp(xp: number): number {
  return Math.floor(Math.sqrt(Math.max(0, xp) / XP_OF_FIRST_LEVEL));
}
