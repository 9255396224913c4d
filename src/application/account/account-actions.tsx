/** Switching between the accounts of this browser and signing out, as the signed-in screens offer them. */
import { createContext, type ReactNode, useContext, useEffect, useState } from "react";
import { isAskedFirst } from "../navigation/leaving";
import { errorMessageOr } from "../readable-error";
import { useAppState, useEngine } from "../state/engine-context";
import { addSavedAccount, readAccountDirectory, type SavedAccount } from "../storage/account-directory";
import { useAction } from "../ui/data/action";
import { LogOutDialog, SwitchAccountDialog } from "./account-dialogs";
import { SignOutUnconfirmedError } from "./errors";
import { useKeysNote } from "./keys-note";
import { useLeavingNote } from "./leaving-note";
import { signOutDevice } from "./sign-out";
import { switchSavedAccount } from "./switch-account";
import { UnsentQuestion } from "./unsent-question";

type AccountDialog = "switch" | "logout";

interface AccountActions {
  accounts: readonly SavedAccount[];
  /** The database of the account that is open. */
  current: string;
  busy: boolean;
  open: (dialog: AccountDialog) => void;
  switchTo: (database: string) => void;
  add: () => void;
  /** For whoever has taken the account off this browser. It ends with the page. */
  finishSignOut: () => Promise<void>;
}

const AccountActionsContext = createContext<AccountActions | null>(null);

export function useAccountActions(): AccountActions {
  const actions = useContext(AccountActionsContext);
  if (!actions) throw new Error("Account controls must be inside AccountActionsProvider");
  return actions;
}

export function useOpenAccountActions(): AccountActions["open"] {
  return useAccountActions().open;
}

interface AccountActionsProviderProps {
  children: ReactNode;
  /** The account is gone from the service and from this browser; the rest is the caller's. */
  onSignedOut: () => Promise<void>;
}

export function AccountActionsProvider({ children, onSignedOut }: AccountActionsProviderProps) {
  const engine = useEngine();
  const [accounts, setAccounts] = useSavedAccounts();
  const displayName = useAppState((state) => state.me?.displayName);
  const [dialog, setDialog] = useState<AccountDialog | null>(null);
  /** What it means to log out although that has failed. */
  const [consequence, setConsequence] = useState<string | null>(null);
  const keysNote = useKeysNote(dialog === "logout");
  const leavingNote = useLeavingNote(dialog === "logout");
  // On success either one ends with the page, and until then nothing else may be started.
  const switching = useAction(switchErrorText);
  const signingOut = useAction(signOutErrorText);
  const busy = switching.busy || signingOut.busy;
  const current = engine.store.name;

  const open = (next: AccountDialog) => {
    switching.setError(null);
    signingOut.setError(null);
    setConsequence(null);
    setDialog(next);
  };
  const close = () => {
    if (!busy) setDialog(null);
  };
  const leaveFor = (database: string | null) => {
    if (busy || database === current || isAskedFirst(() => leaveFor(database), true)) return;
    void switching.run(async () => {
      try {
        await switchSavedAccount(engine, database);
      } catch (failure) {
        // The account may have been found missing, and then the list is another one.
        const directory = await readAccountDirectory().catch(() => null);
        if (directory) setAccounts(directory.accounts);
        setDialog("switch");
        throw failure;
      }
    });
  };
  const logOut = () =>
    signingOut.run(async () => {
      try {
        await signOutDevice(engine, consequence !== null);
      } catch (failure) {
        setConsequence(failure instanceof SignOutUnconfirmedError ? failure.consequence : null);
        throw failure;
      }
      await onSignedOut();
    });

  const actions: AccountActions = {
    accounts,
    current,
    busy,
    open,
    switchTo: leaveFor,
    add: () => leaveFor(null),
    finishSignOut: onSignedOut,
  };
  return (
    <AccountActionsContext value={actions}>
      {children}
      {dialog === "switch" && (
        <SwitchAccountDialog
          accounts={accounts}
          current={current}
          action={switching}
          onChoose={leaveFor}
          onClose={close}
        />
      )}
      {dialog === "logout" && (
        <LogOutDialog
          displayName={displayName}
          hasOthers={accounts.length > 1}
          note={`Your chats stay on Vantro and return when you sign in again.${keysNote} Your settings on this computer are reset.${leavingNote}`}
          action={signingOut}
          consequence={consequence}
          onLogOut={logOut}
          onClose={close}
        />
      )}
      <UnsentQuestion />
    </AccountActionsContext>
  );
}

function switchErrorText(failure: unknown): string {
  return errorMessageOr(failure, "Couldn't switch accounts. Try again.");
}

function signOutErrorText(failure: unknown): string {
  return errorMessageOr(failure, "Couldn't sign out. Try again.");
}

/** Keeps the open account's entry up to date, and answers the entries of all. */
function useSavedAccounts() {
  const engine = useEngine();
  const username = useAppState((state) => state.me?.username);
  const displayName = useAppState((state) => state.me?.displayName);
  const avatarColor = useAppState((state) => state.me?.avatarColor);
  /** Before the service has answered, name and colour may be stand-ins, and the entry knows better. */
  const known = useAppState((state) => state.synced);
  const [accounts, setAccounts] = useState<readonly SavedAccount[]>([]);
  useEffect(() => {
    let wanted = true;
    const { device, store } = engine;
    const person = username ? { ...device, username } : device;
    const read = known
      ? addSavedAccount(store.name, person, displayName || undefined, avatarColor)
      : readAccountDirectory();
    read.then(
      (directory) => {
        if (wanted) setAccounts(directory.accounts);
      },
      () => {
        if (wanted) engine.notice("error", "Couldn't update the saved account list. Try again.");
      },
    );
    return () => {
      wanted = false;
    };
  }, [engine, username, displayName, avatarColor, known]);
  return [accounts, setAccounts] as const;
}
