import type { MouseEvent } from "react";

/** For a button that goes once it has done its work: the keyboard's place would go with it. */
export function focusMessage({ currentTarget }: MouseEvent): void {
  if (!currentTarget.matches(":focus-visible")) return;
  currentTarget.closest<HTMLElement>(".message-row")?.focus({ preventScroll: true });
}
