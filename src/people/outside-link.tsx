import type { ReactNode } from "react";

/** A link of a profile to somewhere else, which learns nothing of where it was followed. */
export function OutsideLink({ href, children }: { href: string; children: ReactNode }) {
  return (
    <a href={href} target="_blank" rel="noopener noreferrer nofollow" title={href} dir="auto">
      {children}
    </a>
  );
}
