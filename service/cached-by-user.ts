/** Looks once at each person, however often somebody asks about them. */
export function cachedByUser(find: (userId: string) => boolean): (userId: string) => boolean {
  const known = new Map<string, boolean>();
  return (userId) => {
    const answer = known.get(userId) ?? find(userId);
    known.set(userId, answer);
    return answer;
  };
}
