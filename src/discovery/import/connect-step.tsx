/** What an import is, and the way to the Discord server that it is about. */
import type { DiscordConnection } from "../../../contract/communities/import-records";
import { InfoBanner } from "../../application/ui/forms/forms";
import type { DiscordStatus } from "./import-api";

/**
 * Each text is also the React key of its list item, so no two in a list may be the same.
 */
const COPIES = [
  "The server icon",
  "Roles: names and colours, and what they may do if you choose",
  "Categories and channels: text, announcement, voice and forum",
  "Custom emoji",
];
/**
 * Shown beside the list above in both cases, also when the service can't import yet, so the limits
 * are known before anyone connects.
 */
const NEVER_COPIED = [
  "Messages and history",
  "Members, their accounts and DMs",
  "Bots, webhooks, stickers and events",
];

/**
 * The step keeps no state of its own: what it shows comes from `status` and `isConnecting`, and
 * every press goes back to the dialog.
 */
interface ConnectStepProps {
  status: DiscordStatus;
  isConnecting: boolean;
  onConnect: () => void;
  onCancel: () => void;
  /**
   * Called with a connection that the service already knows, which skips the authorization. A
   * connection to "Owls" gets a button "Continue with Owls" that leads straight to the review.
   */
  onChoose: (connection: DiscordConnection) => void;
}

/**
 * Without a configured service there is only a banner in place of the steps, and so no button to
 * connect with. While connecting, both the connect button and the ones that continue are disabled,
 * so that no second authorization starts and no other connection is chosen under a running one.
 * The way to cancel is shown only in the desktop app, where this page stays open during the visit
 * to Discord; in a browser the page itself leaves.
 */
export function ConnectStep({ status, isConnecting, onConnect, onCancel, onChoose }: ConnectStepProps) {
  return (
    <>
      {status.configured ? (
        <ol className="discord-import-dialog-steps">
          <li>
            <p>
              <strong>Connect Discord</strong> and pick your server. Discord asks to add Vantro's bot, which
              only views channels.
            </p>
            <div className="discord-import-dialog-line">
              <button type="button" className="button" disabled={isConnecting} onClick={onConnect}>
                {isConnecting ? "Opening Discord…" : "Connect Discord"}
              </button>
              {status.connections.map((connection) => (
                <button
                  key={connection.id}
                  type="button"
                  className="button secondary"
                  disabled={isConnecting}
                  onClick={() => onChoose(connection)}
                >
                  Continue with {connection.guildName}
                </button>
              ))}
            </div>
            {isConnecting && window.vantroDesktop && (
              <p role="status">
                Complete authorization in your browser, then follow its link back to Vantro.{" "}
                <button type="button" className="link-button" onClick={onCancel}>
                  Cancel authorization
                </button>
              </p>
            )}
          </li>
          <li>
            Vantro checks that you own that server or have Manage Server there, then forgets your Discord
            sign-in.
          </li>
          <li>You see every channel, role and emoji that would be made, and choose Import.</li>
        </ol>
      ) : (
        <InfoBanner text="Importing from Discord isn't set up on this server yet. Its administrator needs to add a Discord application first." />
      )}
      <div className="discord-import-dialog-lists">
        <TextList title="Comes over" texts={COPIES} />
        <TextList title="Never copied" texts={NEVER_COPIED} />
      </div>
      <p className="faint">
        This import does not copy messages or members. You can remove the bot from your Discord server
        afterwards.
      </p>
    </>
  );
}

/**
 * The title serves twice, as the heading and as the accessible name of the section. The order of
 * the texts is kept.
 */
function TextList({ title, texts }: { title: string; texts: readonly string[] }) {
  return (
    <section aria-label={title}>
      <h3>{title}</h3>
      <ul>
        {texts.map((text) => (
          <li key={text}>{text}</li>
        ))}
      </ul>
    </section>
  );
}
