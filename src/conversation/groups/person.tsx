/** Somebody in a list to choose from. */
import type { ReactNode } from "react";
import type { UserSummary } from "../../application/records/people";
import { UserAvatar } from "../../people/look/user-avatar";

export type Person = Pick<UserSummary, "id" | "displayName" | "username" | "avatarColor" | "photoRev">;

interface PersonTextProps {
  person: Person;
  children?: ReactNode;
}

export function PersonContent({ person, children }: PersonTextProps) {
  const { id, displayName, username, avatarColor, photoRev } = person;
  return (
    <>
      <UserAvatar userId={id} name={displayName} colorIndex={avatarColor} photoRev={photoRev} size={32} />
      <span className="two-lines">
        <strong dir="auto">{displayName}</strong>
        <small>@{username}</small>
      </span>
      {children}
    </>
  );
}
