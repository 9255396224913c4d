/** The one conversation of two people, whoever writes first. */
export function directId(userId: string, otherId: string): string {
  return `dm_${[userId, otherId].sort().join("_")}`;
}

/** Null when it isn't theirs. */
export function otherInDirect(conversationId: string, userId: string): string | null {
  const pair = /^dm_(usr_[a-z0-9]+)_(usr_[a-z0-9]+)$/.exec(conversationId)?.slice(1) ?? [];
  return pair.includes(userId) ? (pair.find((id) => id !== userId) ?? null) : null;
}
