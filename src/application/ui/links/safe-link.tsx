/**
 * Every link that leads out of the app, or to a place of its own that somebody has sent. Nobody follows a misleading or
 * hidden address without having seen it.
 */
import { createContext, type MouseEvent, type ReactNode, useContext, useState } from "react";
import { externalUrl } from "../../../../desktop/shared/links";
import { openInternalLink } from "../../navigation/internal-links";
import { getPreferences } from "../../preferences/prefs";
import { useEngine } from "../../state/engine-context";
import { LinkDialog } from "./link-dialog";
import { linkHost, linkWarning, maskedLinkWarning } from "./link-warning";

/** Whatever else a message calls a link could run in the page. */
const LINK_SCHEMES = /^(?:https?|mailto|vantro):/i;
const RIGHT_BUTTON = 2;

const InsideLink = createContext(false);

interface SafeLinkProps {
  href: string;
  className?: string;
  /** The visible text doesn't show the address. */
  masked?: boolean;
  dir?: "ltr" | "auto";
  children: ReactNode;
}

export function SafeLink({ href, className, masked = false, dir, children }: SafeLinkProps) {
  const engine = useEngine();
  const isInside = useContext(InsideLink);
  const [question, setQuestion] = useState<{ warning: string | null } | null>(null);
  if (isInside || !LINK_SCHEMES.test(href)) {
    return (
      <span className={className} dir={dir}>
        {children}
      </span>
    );
  }
  const follow = (event: MouseEvent) => {
    if (event.button === RIGHT_BUTTON) return;
    const isInternal = openInternalLink(engine, href);
    const warning = linkWarning(href) ?? (masked ? maskedLinkWarning(href) : null);
    if (!isInternal && !warning && mayFollow(href)) return;
    event.preventDefault();
    if (!isInternal) setQuestion({ warning });
  };
  return (
    <>
      <a
        href={href}
        className={className}
        dir={dir}
        target="_blank"
        rel="noopener noreferrer nofollow"
        onClick={follow}
        onAuxClick={follow}
      >
        <InsideLink value={true}>{children}</InsideLink>
      </a>
      {question && <LinkDialog href={href} warning={question.warning} onClose={() => setQuestion(null)} />}
    </>
  );
}

/** Without a question. What the host wouldn't open needs an explanation at least. */
function mayFollow(href: string): boolean {
  const { askBeforeLinks, trustedSites } = getPreferences();
  return externalUrl(href) !== null && (!askBeforeLinks || trustedSites.includes(linkHost(href) ?? ""));
}
