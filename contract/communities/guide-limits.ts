/** Tasks and resources each, and the characters of their titles and of the welcome. */
export const GUIDE_LIMITS = { items: 5, title: 80, welcome: 500 } as const;
