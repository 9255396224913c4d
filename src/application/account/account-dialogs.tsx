/*
 * Draws the dialogs for switching accounts and for logging out, without keeping any state of their
 * own. Accounts, error text and the running state arrive as props, and presses go back through
 * callbacks, so whoever renders a dialog decides when it closes. While `action.busy` is set, the
 * buttons made here are disabled and a second press can't start anything. A failure shows up in
 * the same dialog through `ErrorBanner`, where the person can try again.
 */
import { ArrowRight, Check, Plus } from "lucide-react";
import type { SavedAccount } from "../storage/account-directory";
import type { Action } from "../ui/data/action";
import { ModalDialog } from "../ui/dialogs/dialog";
import { ErrorBanner } from "../ui/forms/forms";
import { Avatar } from "../ui/pictures/avatar";
import "./account-dialogs.css";

interface SwitchAccountDialogProps {
  accounts: readonly SavedAccount[];
  /** The database of the account that is open. */
  current: string;
  action: Action;
  /** Null is for an account that is still to be added. */
  onChoose: (database: string | null) => void;
  onClose: () => void;
}

export function SwitchAccountDialog({ accounts, current, action, ...props }: SwitchAccountDialogProps) {
  const { onChoose, onClose } = props;
  return (
    <ModalDialog
      title="Switch account"
      onClose={onClose}
      footer={
        <button type="button" className="button" disabled={action.busy} onClick={() => onChoose(null)}>
          <Plus size={18} aria-hidden />
          Add account
        </button>
      }
    >
      <p>Your accounts stay signed in on this computer. Choose one to continue.</p>
      <div className="account-dialogs-choices">
        {accounts.map(({ database, displayName, username, avatarColor }) => {
          // Accounts are told apart by database, which is also the key, because two of them may
          // share a display name. The open one stays pressable, and ignoring that press is left to
          // `onChoose`.
          const isOpen = database === current;
          const Icon = isOpen ? Check : ArrowRight;
          return (
            <button
              key={database}
              type="button"
              className="account-dialogs-choice"
              aria-label={`Switch to ${displayName} (@${username})`}
              aria-pressed={isOpen}
              data-autofocus={isOpen || undefined}
              disabled={action.busy}
              onClick={() => onChoose(database)}
            >
              <Avatar name={displayName} colorIndex={avatarColor} size={38} decorative />
              <span>
                <strong dir="auto">{displayName}</strong> <span className="muted">@{username}</span>
              </span>
              <Icon size={18} aria-hidden />
            </button>
          );
        })}
      </div>
      <ErrorBanner text={action.error} />
    </ModalDialog>
  );
}

interface LogOutDialogProps {
  displayName: string | undefined;
  /** Other accounts are saved on this computer. */
  hasOthers: boolean;
  /** What becomes of the account. */
  note: string;
  action: Action;
  /** Logging out has failed, and this is what it means to do it all the same. */
  consequence?: string | null;
  onLogOut: () => void;
  onClose: () => void;
}

export function LogOutDialog({ displayName, hasOthers, note, action, ...props }: LogOutDialogProps) {
  const { busy, error } = action;
  // A missing consequence becomes null because `autoFocus` below compares with null strictly:
  // undefined would pass as a consequence.
  const { consequence = null } = props;
  // The keys change once there is a consequence, so React mounts new buttons instead of
  // relabelling the old ones. `autoFocus` takes effect on mounting only, and focus left on "Log
  // out" can't carry over to "Sign out anyway".
  const footer = (
    <>
      <button
        key={consequence ? "stay" : "cancel"}
        type="button"
        className="button secondary"
        data-autofocus
        // biome-ignore lint/a11y/noAutofocus: the next press mustn't lose what isn't sent
        autoFocus={consequence !== null}
        disabled={busy}
        onClick={props.onClose}
      >
        Stay signed in
      </button>
      <button
        key={consequence ? "anyway" : "out"}
        type="button"
        className="button danger"
        disabled={busy}
        onClick={props.onLogOut}
      >
        {busy ? "Signing out…" : consequence ? "Sign out anyway" : "Log out"}
      </button>
    </>
  );
  return (
    <ModalDialog title="Log out of Vantro?" onClose={props.onClose} footer={footer}>
      <p>
        Log out of {displayName || "this account"} on this computer?
        {hasOthers && " Your other accounts stay signed in."}
      </p>
      <p className="muted">{note}</p>
      <ErrorBanner text={error && consequence ? `${withoutFullStop(error)}. ${consequence}` : error} />
    </ModalDialog>
  );
}

/**
 * Drops one full stop at the end, as the caller adds its own before the consequence: "Couldn't
 * sign out. Try again." keeps its inner stop and doesn't end in two.
 */
function withoutFullStop(sentence: string): string {
  return sentence.replace(/\.$/, "");
}
