/** In groups with more people than `withReceipts`, nobody hears who has received or read a message. */
export const GROUP_LIMITS = { name: 60, members: 50, withReceipts: 20 } as const;
