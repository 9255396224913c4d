/** The one mark at the end of every row: mentions before counts, and no number for a single message in a channel. */
import { CountMark } from "../../application/ui/count-mark";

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

export function UnreadMarker(props: UnreadMarkerProps) {
  const kind = unreadMarkerFor(props);
  if (kind === "mention") return <CountMark count={props.mentions} kind="mention" />;
  if (kind === "count") return <CountMark count={props.unread} kind={props.direct ? "direct" : undefined} />;
  return null;
}

/** What the mark itself doesn't say to who listens. */
export function wordsForMark(news: UnreadMarkerProps): string {
  const mention = news.mentions === 1 ? "mention" : "mentions";
  const words = { none: "", dot: "1 unread", count: "unread", mention }[unreadMarkerFor(news)];
  return news.muted ? `${words} muted` : words;
}
