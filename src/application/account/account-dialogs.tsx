import { ArrowRight, Check, Plus } from "lucide-react";
import type { SavedAccount } from "../storage/account-directory";
import { Avatar } from "../ui/avatar";
import { ModalDialog } from "../ui/dialog";
import "./account-dialogs.css";

interface SwitchAccountDialogProps {
  accounts: readonly SavedAccount[];
  /** The database of the account that is open. */
  current: string;
  busy: boolean;
  error: string | null;
  /** Null is for an account that is still to be added. */
  onChoose: (database: string | null) => void;
  onClose: () => void;
}

export function SwitchAccountDialog({ accounts, current, busy, error, ...props }: SwitchAccountDialogProps) {
  const { onChoose, onClose } = props;
  return (
    <ModalDialog title="Switch account" onClose={onClose}>
      <div className="account-dialog">
        <p>Your accounts stay signed in on this browser. Choose one to continue.</p>
        <div className="account-choices">
          {accounts.map(({ database, displayName, username, avatarColor }) => {
            const isOpen = database === current;
            const Icon = isOpen ? Check : ArrowRight;
            return (
              <button
                key={database}
                type="button"
                className="account-choice"
                aria-label={`Switch to ${displayName} (@${username})`}
                aria-pressed={isOpen}
                data-autofocus={isOpen || undefined}
                disabled={busy}
                onClick={() => onChoose(database)}
              >
                <Avatar name={displayName} colorIndex={avatarColor} size={38} decorative />
                <span>
                  <strong>{displayName}</strong>
                  <span className="muted">@{username}</span>
                </span>
                <Icon size={18} aria-hidden />
              </button>
            );
          })}
        </div>
        <button type="button" className="button large" disabled={busy} onClick={() => onChoose(null)}>
          <Plus size={18} aria-hidden />
          Add account
        </button>
        {error !== null && (
          <div className="banner error" role="alert">
            {error}
          </div>
        )}
      </div>
    </ModalDialog>
  );
}

interface LogOutDialogProps {
  displayName: string | undefined;
  busy: boolean;
  error: string | null;
  /** The service couldn't confirm that it has forgotten this device. */
  unconfirmed: boolean;
  onLogOut: () => void;
  onClose: () => void;
}

export function LogOutDialog({
  displayName,
  busy,
  error,
  unconfirmed,
  onLogOut,
  onClose,
}: LogOutDialogProps) {
  const footer = (
    <>
      <button type="button" className="button secondary" data-autofocus disabled={busy} onClick={onClose}>
        Stay signed in
      </button>
      <button type="button" className="button danger" disabled={busy} onClick={onLogOut}>
        {busy ? "Signing out…" : unconfirmed ? "Sign out anyway" : "Log out"}
      </button>
    </>
  );
  return (
    <ModalDialog title="Log out of Vantro?" onClose={onClose} footer={footer}>
      <div className="account-dialog">
        <p>Log out of {displayName || "this account"} on this browser? Your other accounts stay signed in.</p>
        <p className="muted">Your chats stay on Vantro and return when you sign in again.</p>
        {error !== null && (
          <div className="banner error" role="alert">
            {unconfirmed ? `${withoutFullStop(error)}. ${UNCONFIRMED}` : error}
          </div>
        )}
      </div>
    </ModalDialog>
  );
}

const UNCONFIRMED =
  "The server couldn't confirm removal. Try again later, or sign out anyway and remove this browser from Devices elsewhere.";

function withoutFullStop(sentence: string): string {
  return sentence.replace(/\.$/, "");
}
