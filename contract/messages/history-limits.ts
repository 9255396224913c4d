/** How much of somebody's history goes to the service at once: sealed for a backup, or from a time before the service kept it. */
export const HISTORY_LIMITS = { items: 150, itemBytes: 64 * 1024, uploadBytes: 3 * 1024 * 1024 } as const;
