import type { ReactNode } from "react";
import { SafeLink } from "../../../application/ui/links/safe-link";

interface WebLinkProps {
  url: string;
  className?: string;
  /** In place of the address. */
  label: string;
  children?: ReactNode;
}

/** Whoever writes for a front page can lead to web sites, and to nothing else. */
export function WebLink({ url, className, label, children }: WebLinkProps) {
  const words = <bdi>{label}</bdi>;
  if (!/^https?:\/\//i.test(url)) return <span className={className}>{words}</span>;
  return (
    <SafeLink href={url} className={className} masked>
      {children ?? words}
    </SafeLink>
  );
}
