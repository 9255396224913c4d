/** Whom the rules of a channel or category are about: "everyone", a role by its id, or a member. */
const MEMBER = "user:";

export function memberSubject(userId: string): string {
  return `${MEMBER}${userId}`;
}

/** Null for everyone and for roles. */
export function memberOfSubject(subject: string): string | null {
  return subject.startsWith(MEMBER) ? subject.slice(MEMBER.length) : null;
}
