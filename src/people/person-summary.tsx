/** A person in a list: their picture, their name and what is said of them. */
import type { ReactNode } from "react";
import type { KnownUser } from "../application/state/app-state";
import { UserAvatar } from "./look/user-avatar";

type Person = Pick<KnownUser, "id" | "displayName" | "avatarColor"> &
  Partial<Pick<KnownUser, "photoRev" | "online" | "presence">>;

interface PersonAvatarProps {
  person: Person;
  size: number;
  /** With the dot that tells whether they are there. */
  withPresence?: boolean;
}

export function PersonAvatar({ person, size, withPresence = false }: PersonAvatarProps) {
  const { id, displayName, avatarColor, photoRev, online, presence } = person;
  return (
    <UserAvatar
      userId={id}
      name={displayName}
      colorIndex={avatarColor}
      photoRev={photoRev}
      size={size}
      {...(withPresence && { online, presence })}
    />
  );
}

/** In a line of words. */
export function NameAndUsername({ displayName, username }: Pick<KnownUser, "displayName" | "username">) {
  return (
    <>
      <bdi>{displayName}</bdi> (@{username})
    </>
  );
}

interface PersonSummaryProps extends Omit<PersonAvatarProps, "size" | "person"> {
  person: Person & Pick<KnownUser, "username">;
  size?: number;
  /** In place of the username. */
  line?: ReactNode;
}

export function PersonSummary({ person, size = 32, withPresence, line }: PersonSummaryProps) {
  return (
    <>
      <PersonAvatar person={person} size={size} withPresence={withPresence} />
      <span className="two-lines">
        <strong dir="auto">{person.displayName}</strong>
        <small dir="auto">{line ?? `@${person.username}`}</small>
      </span>
    </>
  );
}
