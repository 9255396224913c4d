/** The one mark at the end of every row: mentions before counts, and no number for a single message in a channel. */
import { CountMark } from "../../application/ui/count-mark";
import { pluralize } from "../../i18n/pluralize";

interface UnreadMarkerProps {
  unread: number;
  mentions: number;
  muted: boolean;
  /** Messages to the user themselves are always counted. */
  direct?: boolean;
}

type MarkerKind = "none" | "dot" | "count" | "mention";

export function unreadMarkerFor({ unread, mentions, muted, direct = false }: UnreadMarkerProps): MarkerKind {
  if (mentions > 0) return "mention";
  if (unread <= 0 || muted) return "none";
  return unread === 1 && !direct ? "dot" : "count";
}

/** For who sees it. */
export function UnreadMarker(props: UnreadMarkerProps) {
  const kind = unreadMarkerFor(props);
  if (kind === "none" || kind === "dot") return null;
  return (
    <span className="unread-marker" aria-hidden>
      {kind === "mention" ? (
        <CountMark count={props.mentions} kind="mention" />
      ) : (
        <CountMark count={props.unread} kind={props.direct ? "direct" : undefined} />
      )}
    </span>
  );
}

/** For who listens. */
export function wordsForMark({ unread, mentions, muted }: UnreadMarkerProps): string {
  const words = [
    unread > 0 && `${unread} unread`,
    mentions > 0 && pluralize(mentions, "mention"),
    muted && "muted",
  ];
  return words.filter(Boolean).join(", ");
}
