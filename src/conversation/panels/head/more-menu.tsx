/** What else there is to a direct conversation: its pins, how it is protected, and its details. */
import { Ellipsis, Info, Pin, ShieldAlert, ShieldCheck } from "lucide-react";
import { useState } from "react";
import type { Conversation } from "../../../../contract/conversations/conversation-records";
import { navigateTo, type Route } from "../../../application/navigation/routes";
import { AnchoredMenu, type MenuAnchor, useMenuAnchor } from "../../../application/ui/menus/menu";
import { usePinnedMessages } from "../collections/use-message-collection";
import { SecurityDialog } from "../security/security-dialog";
import { useSecurityFacts } from "../security/security-notes";
import "./more-menu.css";

interface MoreMenuProps {
  conversation: Conversation;
  route: Route;
}

/**
 * Holds the security dialog beside the entries rather than inside them, since the entries are
 * unmounted when the menu closes and would take the dialog with them.
 */
export function ConversationMoreMenu({ conversation, route }: MoreMenuProps) {
  const menu = useMenuAnchor();
  const [isSecurityOpen, setSecurityOpen] = useState(false);
  // One changed member is enough to mark the button, its spoken label and the encryption entry, so
  // the warning can be seen before the menu is opened and is explained inside it.
  const hasChangedKey = useSecurityFacts(conversation).changedMembers > 0;
  return (
    <>
      <button
        type="button"
        className="icon-button more-menu-button"
        aria-label={hasChangedKey ? "More: a security key changed" : "More"}
        title="More"
        aria-haspopup="menu"
        aria-expanded={menu.anchor !== null}
        onClick={(event) => menu.open(event.currentTarget)}
      >
        <Ellipsis size={18} aria-hidden />
        {hasChangedKey && <span className="more-menu-warning" />}
      </button>
      {menu.anchor && (
        <Entries
          conversation={conversation}
          route={route}
          menu={menu}
          hasChangedKey={hasChangedKey}
          onSecurity={() => setSecurityOpen(true)}
        />
      )}
      {isSecurityOpen && (
        <SecurityDialog conversation={conversation} onClose={() => setSecurityOpen(false)} />
      )}
    </>
  );
}

/**
 * Takes the anchor and the warning from the button's component, so that both draw from the same
 * values.
 */
interface EntriesProps extends MoreMenuProps {
  menu: MenuAnchor;
  hasChangedKey: boolean;
  onSecurity: () => void;
}

/**
 * A component of its own, mounted only while the menu has an anchor, so its hook for pinned
 * messages runs only then.
 */
function Entries({ conversation, route, menu, hasChangedKey, onSecurity }: EntriesProps) {
  const { id: conversationId } = conversation;
  // Used only for the count in the label, which is left out at zero.
  const pinned = usePinnedMessages(conversationId).length;
  // Choosing the panel that is already open closes it. With "pinned" open, "pinned" leads to null,
  // while "details" takes its place, as the route holds a single panel.
  const toggle = (panel: "pinned" | "details") =>
    navigateTo({ section: route.section, conversationId, panel: route.panel === panel ? null : panel });
  return (
    <AnchoredMenu
      menu={menu}
      align="end"
      label="Conversation"
      entries={[
        {
          label: pinned > 0 ? `Pinned messages (${pinned})` : "Pinned messages",
          icon: Pin,
          onSelect: () => toggle("pinned"),
        },
        {
          label: hasChangedKey ? "Encryption: a security key changed" : "Encryption",
          icon: hasChangedKey ? ShieldAlert : ShieldCheck,
          onSelect: onSecurity,
        },
        {
          label: "Details, media and files",
          icon: Info,
          onSelect: () => toggle("details"),
        },
      ]}
    />
  );
}
