/** People of whom the service has told only the name. Whoever the app knows better wears their own picture. */
import type { ReactNode } from "react";
import { useAppState } from "../../application/state/engine-context";
import { stringHash } from "../../application/ui/pictures/avatar";
import { PersonAvatar } from "../../people/person-summary";

interface NamedMemberProps {
  id: string;
  displayName: string;
  /** In place of the name. */
  title?: ReactNode;
  line: ReactNode;
}

export function NamedMember({ id, displayName, title = displayName, line }: NamedMemberProps) {
  const known = useAppState(({ users }) => users[id]);
  return (
    <>
      <PersonAvatar person={{ avatarColor: stringHash(id), ...known, id, displayName }} size={32} />
      <span className="two-lines">
        <strong dir="auto">{title}</strong>
        <small dir="auto">{line}</small>
      </span>
    </>
  );
}
