/** The person at the head of the page, with the names and the address under which the account goes. */
import { Eye, EyeOff, Pencil } from "lucide-react";
import { type ReactNode, useState } from "react";
import { maskEmail } from "../../../contract/accounts/account-rules";
import { bareUsername, usernameProblem } from "../../../contract/accounts/name-rules";
import { navigateTo } from "../../application/navigation/routes";
import { useAppState, useEngine, useServerFeature } from "../../application/state/engine-context";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { formatEnd } from "../../i18n/dates";
import { UserAvatar } from "../../people/look/user-avatar";
import { UserDisplayName } from "../../people/look/user-name";
import { useOwnBackdrop } from "../../people/me/own-backdrop";
import { updateOwnUser } from "../../people/own-user";
import { AccountFieldDialog } from "./account-field-dialog";
import { ChangeEmailDialog } from "./change-email-dialog";
import "./account-card.css";

/**
 * Breaks off on purpose: the username dialog completes the sentence with what becomes of the old
 * name, which depends on the server.
 */
const USERNAME_HINT = "Letters, digits, dots and underscores. You can change it once an hour; your old one";

interface AccountCardProps {
  email: string;
  /** Null when it can be changed. */
  emailStaysUntil: number | null;
  /**
   * Called with the new address once it is changed. The card keeps no copy, so the parent has to
   * pass the address back as email.
   */
  onEmailChanged: (email: string) => void;
}

/**
 * Shows the names and the address, each in a row that can open a dialog to edit it. The names come
 * from the shared state and follow it by themselves; the address comes from the parent. All three
 * dialogs open through the same useOwnDialog, whose ui has to stay in the card's markup for them
 * to appear.
 */
export function AccountCard({ email, emailStaysUntil, onEmailChanged }: AccountCardProps) {
  const engine = useEngine();
  const me = useAppState((state) => state.me);
  // The revision is read from the users record, not from me, and is undefined as long as that
  // record isn't there.
  const photoRev = useAppState(({ users }) => users[engine.device.userId]?.photoRev);
  const mayChangeEmail = useServerFeature("email-change");
  const holdsUsernames = useServerFeature("username-holds");
  const backdrop = useOwnBackdrop(engine.device.userId);
  const { show, ui } = useOwnDialog();
  // Kept in this component alone, so the address is masked again whenever the card is mounted
  // anew.
  const [isRevealed, setRevealed] = useState(false);
  // Has to stay below the hooks: React needs the same hooks in the same order at each render, also
  // while me is missing.
  if (!me) return null;
  const { userId, displayName, username, avatarColor } = me;

  // Only displayName is passed on, so the username isn't touched by this dialog.
  const editName = () =>
    show((onClose) => (
      <AccountFieldDialog
        title="Change your display name"
        label="Display name"
        initial={displayName}
        max={64}
        hint="What people see. It doesn't have to be unique."
        onSave={(value) => updateOwnUser(engine, { displayName: value })}
        onClose={onClose}
      />
    ));
  // The rule and the save both put the text through bareUsername, so a problem is judged on the
  // same form of the name that is sent. The hint promises the old name for 7 days only if the
  // server has the feature that holds names.
  const editUsername = () =>
    show((onClose) => (
      <AccountFieldDialog
        title="Change your username"
        label="Username"
        initial={username}
        max={32}
        hint={`${USERNAME_HINT} ${holdsUsernames ? "stays yours for 7 days." : "is free for others again."}`}
        rule={(typed) => usernameProblem(bareUsername(typed))}
        onSave={(value) => updateOwnUser(engine, { username: bareUsername(value) })}
        onClose={onClose}
      />
    ));
  // The new address doesn't reach the card from the dialog directly: it goes up through
  // onEmailChanged and comes back down as email.
  const editEmail = () =>
    show((onClose) => <ChangeEmailDialog current={email} onClose={onClose} onChanged={onEmailChanged} />);
  // The icon shows what a press will do, not how things stand: the crossed eye appears while the
  // address can be read.
  const EyeIcon = isRevealed ? EyeOff : Eye;
  // The email row has three forms. Without the server feature there is neither an Edit button nor
  // an explanation; with it and no end date, Edit opens the dialog; with an end date, a line says
  // until when the address stays. Revealing works in all three. The bdi and dir="auto" keep names
  // and addresses written in another direction from disturbing the text around them.
  return (
    <section className="account-card" aria-label="Your account">
      <div className="account-card-banner" style={{ backgroundImage: backdrop }} />
      <header>
        <UserAvatar
          userId={userId}
          name={displayName}
          colorIndex={avatarColor}
          photoRev={photoRev}
          online
          size={84}
        />
        <span className="two-lines">
          <strong dir="auto">
            <UserDisplayName userId={userId} name={displayName} withMarks />
          </strong>
          <small>@{username}</small>
        </span>
        <button
          type="button"
          className="button secondary small"
          onClick={() => navigateTo({ section: "settings", settingsPage: "profile" })}
        >
          Edit profile
        </button>
      </header>
      <AccountRow label="Display name" onEdit={editName}>
        {displayName ? (
          <span dir="auto">{displayName}</span>
        ) : (
          <span className="faint">You haven't added a display name yet.</span>
        )}
      </AccountRow>
      <AccountRow label="Username" onEdit={editUsername}>
        {username}
      </AccountRow>
      <AccountRow label="Email" onEdit={mayChangeEmail && emailStaysUntil === null ? editEmail : undefined}>
        <bdi>{isRevealed ? email : maskEmail(email)}</bdi>
        <button
          type="button"
          className="link-button account-card-reveal"
          aria-pressed={isRevealed}
          onClick={() => setRevealed(!isRevealed)}
        >
          <EyeIcon size={14} aria-hidden />
          {isRevealed ? "Hide" : "Reveal"}
        </button>
        {mayChangeEmail && emailStaysUntil !== null && (
          <small>{`You began afresh: to keep your account safe, this address stays until ${formatEnd(emailStaysUntil)}.`}</small>
        )}
      </AccountRow>
      {ui}
    </section>
  );
}

interface AccountRowProps {
  label: string;
  /**
   * Left out, the row has no Edit button at all.
   */
  onEdit?: () => void;
  children: ReactNode;
}

/**
 * The label also names the button for screen readers, since several buttons that all say "Edit"
 * couldn't be told apart: "Display name" gives "Edit display name".
 */
function AccountRow({ label, onEdit, children }: AccountRowProps) {
  return (
    <div className="account-card-row">
      <div>
        <small>{label}</small>
        <p>{children}</p>
      </div>
      {onEdit && (
        <button
          type="button"
          className="button secondary small"
          aria-label={`Edit ${label.toLowerCase()}`}
          onClick={onEdit}
        >
          <Pencil size={14} aria-hidden />
          Edit
        </button>
      )}
    </div>
  );
}
