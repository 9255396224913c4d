/** The addresses that people gave in the messages that are loaded. */
import { Link } from "lucide-react";
import type { Conversation } from "../../../../contract/conversations/conversation-records";
import { SafeLink } from "../../../application/ui/links/safe-link";
import { formatListTime } from "../../../i18n/dates";
import { useSenderNames } from "../gallery/file-view";
import type { GalleryLink } from "../gallery/gallery-items";
import { useShowMessage } from "../use-show-message";
import { ShowInChatButton } from "./show-in-chat-button";
import "./links-tab.css";

interface LinksTabProps {
  conversation: Conversation;
  /**
   * Collected by DetailsTabs from the loaded messages, so this list and the number on the tab
   * agree.
   */
  links: readonly GalleryLink[];
}

export function LinksTab({ conversation, links }: LinksTabProps) {
  // Called before the early return, so the hooks stay the same when the first link arrives.
  const { warning, show } = useShowMessage(conversation.id);
  if (links.length === 0) {
    return <p className="panel-note">No links in the messages loaded on this computer.</p>;
  }
  // The address is the React key of its row, so each may occur only once in links.
  return (
    <>
      {warning && (
        <p className="panel-note" role="status">
          {warning}
        </p>
      )}
      <ul>
        {links.map((link) => (
          <LinkRow key={link.url} link={link} onShow={() => void show(link.messageId)} />
        ))}
      </ul>
    </>
  );
}

function LinkRow({ link, onShow }: { link: GalleryLink; onShow: () => void }) {
  // The hook returns a function, which is called at once with the link. A row is its own component
  // because hooks cannot be called inside the map above.
  const name = useSenderNames(link.conversationId)(link);
  const { url, domain, at } = link;
  // Addresses run left to right in any language. The bdi elements keep a right-to-left name from
  // shifting the domain and time beside it.
  return (
    <li className="links-tab-row">
      <Link size={18} aria-hidden />
      <span className="two-lines">
        <SafeLink href={url} dir="ltr">
          {url}
        </SafeLink>
        <small>
          <bdi>{domain}</bdi> · <bdi>{name}</bdi> · <time>{formatListTime(at)}</time>
        </small>
      </span>
      <ShowInChatButton onClick={onShow} />
    </li>
  );
}
