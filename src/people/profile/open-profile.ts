import { openProfile } from "../../application/navigation/shell-dialogs";

interface ProfilePlace {
  orgId?: string | null;
  /** What was pressed: the card opens beside it. */
  anchor?: Element | null;
}

/** Shows the card of a person, from anywhere in the page. */
export function openProfileCard(userId: string, name: string, { orgId, anchor }: ProfilePlace = {}): void {
  const { left: x, top: y } = anchor?.getBoundingClientRect() ?? {};
  const near = x === undefined || y === undefined ? undefined : { x, y };
  openProfile({ userId, name, orgId: orgId ?? null, near });
}
