/** The longest texts about a channel or a category, and how many tags the posts of a forum have to choose from. */
export const CHANNEL_LIMITS = { name: 60, topic: 500, guidelines: 2000, tags: 20, tag: 20 } as const;
