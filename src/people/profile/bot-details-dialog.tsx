/** What there is to know about an automated account. */
import type { KnownUser } from "../../application/state/app-state";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { StyledAvatar } from "../look/user-avatar";
import { StyledName } from "../look/user-name";
import "./bot-details-dialog.css";

/**
 * Works wholly from the `KnownUser` record that it is given and requests nothing itself. The Done
 * button and the dialog's own way of closing share `onClose`, so both end alike.
 */
export function BotDetailsDialog({ bot, onClose }: { bot: KnownUser; onClose: () => void }) {
  const { displayName, profileStyle, statusEmoji, statusText } = bot;
  // Empty parts are dropped before joining, so no stray space is left: "🌱" and "Sowing" give "🌱
  // Sowing", "Sowing" alone gives "Sowing", and two missing parts give an empty string, for which
  // no paragraph is drawn.
  const status = [statusEmoji, statusText].filter(Boolean).join(" ");
  const done = (
    <button type="button" className="button" onClick={onClose}>
      Done
    </button>
  );
  return (
    <ModalDialog title="Bot details" onClose={onClose} footer={done}>
      <div className="bot-details-dialog-head">
        <StyledAvatar
          userId={bot.id}
          name={displayName}
          colorIndex={bot.avatarColor}
          photoRev={bot.photoRev}
          media={bot.avatarMedia}
          decoration={profileStyle?.decoration}
          collectibles={profileStyle?.collectibles}
          size={56}
        />
        <span className="two-lines">
          <StyledName name={displayName} style={profileStyle} tag={bot.tag} bot />
          <small>Automated community account</small>
        </span>
      </div>
      {status && <p dir="auto">{status}</p>}
      <p className="faint">Find this bot's messages and supported commands in your community's channels.</p>
    </ModalDialog>
  );
}
