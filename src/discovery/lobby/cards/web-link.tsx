import type { ReactNode } from "react";
import { displayHostname } from "../../../application/ui/links/link-warning";
import { SafeLink } from "../../../application/ui/links/safe-link";

const ADDRESS = /^(?:https?:\/\/)?(?:[\w-]+\.)+[a-z]{2,}(?:[/?#]\S*)?$/i;

interface WebLinkProps {
  url: string;
  className?: string;
  /** In place of the address. */
  label: string;
  children?: ReactNode;
}

/** A page's links are called by names. Only what reads like another site's address misleads. */
export function misleads(label: string, url: string): boolean {
  const words = label.trim();
  if (!ADDRESS.test(words)) return false;
  return displayHostname(words.replace(/^(?:https?:\/\/)?/i, "https://")) !== displayHostname(url);
}

/** Whoever writes for a front page can lead to web sites, and to nothing else. */
export function WebLink({ url, className, label, children }: WebLinkProps) {
  const words = <bdi>{label}</bdi>;
  if (!/^https?:\/\//i.test(url)) return <span className={className}>{words}</span>;
  return (
    <SafeLink href={url} className={className} masked={misleads(label, url)}>
      {children ?? words}
    </SafeLink>
  );
}
