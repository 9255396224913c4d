/** Under the words of a message: a card for the first link that leads to a video or music, else what is known of its link. */
import type { LocalMessage } from "../../../application/messages/local-message";
import { isRichOnly } from "../../../application/messages/mentions";
import { firstWords } from "../../../application/messages/message-preview";
import { usePreferences } from "../../../application/preferences/prefs";
import { SafeLink } from "../../../application/ui/links/safe-link";
import { MediaLinkCard } from "./media-link-card";
import { findMediaLink } from "./media-links";
import "./message-link-card.css";

export function MessageLinkCard({ message: { text, rich } }: { message: LocalMessage }) {
  const { mediaCards } = usePreferences();
  const media = mediaCards && !isRichOnly(rich) ? findMediaLink(text) : null;
  const preview = rich?.link ?? null;
  if (media) return <MediaLinkCard link={media} preview={preview?.url === media.url ? preview : null} />;
  if (!preview) return null;
  const { url, title, siteName, description } = preview;
  return (
    // The sender may have written any title: where the words don't show the address, the user sees it before it opens.
    <SafeLink href={url} className="message-link-card" masked={!text.includes(url)}>
      <strong dir="auto">{firstWords(title || siteName || url)}</strong>
      {description && <span dir="auto">{firstWords(description)}</span>}
    </SafeLink>
  );
}
