/*
 * Draws an icon button whose wording comes from aria-label and title, and hands clicks to its
 * caller.
 */
import { MessageSquareShare } from "lucide-react";

export function ShowInChatButton({ onClick }: { onClick: () => void }) {
  return (
    <button
      type="button"
      className="icon-button"
      aria-label="Show in chat"
      title="Show in chat"
      onClick={onClick}
    >
      <MessageSquareShare size={16} aria-hidden />
    </button>
  );
}
