/** Switching between the accounts of this browser and signing out, as the signed-in screens offer them. */
import { createContext, type ReactNode, useContext, useEffect, useState } from "react";
import { useAppState, useEngine } from "../state/engine-context";
import { addSavedAccount, readAccountDirectory, type SavedAccount } from "../storage/account-directory";
import { LogOutDialog, SwitchAccountDialog } from "./account-dialogs";
import { SignOutUnconfirmedError } from "./errors";
import { signOutDevice } from "./sign-out";
import { switchSavedAccount } from "./switch-account";

type AccountDialog = "switch" | "logout";

interface AccountActions {
  accounts: readonly SavedAccount[];
  /** The database of the account that is open. */
  current: string;
  busy: boolean;
  open: (dialog: AccountDialog) => void;
  switchTo: (database: string) => void;
  add: () => void;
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
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  /** The service may still list this device. */
  const [unconfirmed, setUnconfirmed] = useState(false);
  const current = engine.store.name;

  const open = (next: AccountDialog) => {
    setError(null);
    setUnconfirmed(false);
    setDialog(next);
  };
  const close = () => {
    if (busy) return;
    setDialog(null);
    setError(null);
  };
  const leaveFor = async (database: string | null) => {
    if (busy || database === current) return;
    setBusy(true);
    setError(null);
    try {
      // On success the page is replaced, and until then nothing else may be started.
      await switchSavedAccount(engine, database);
    } catch (failure) {
      // The account may have been found missing, and then the list is another one.
      const directory = await readAccountDirectory().catch(() => null);
      if (directory) setAccounts(directory.accounts);
      setError(failure instanceof Error ? failure.message : "Couldn't switch accounts. Try again.");
      setDialog("switch");
      setBusy(false);
    }
  };
  const logOut = async () => {
    setBusy(true);
    setError(null);
    try {
      await signOutDevice(engine, unconfirmed);
      await onSignedOut();
    } catch (failure) {
      setUnconfirmed(failure instanceof SignOutUnconfirmedError);
      setError(failure instanceof Error ? failure.message : "Couldn't sign out. Try again.");
      setBusy(false);
    }
  };

  const actions: AccountActions = {
    accounts,
    current,
    busy,
    open,
    switchTo: (database) => void leaveFor(database),
    add: () => void leaveFor(null),
  };
  return (
    <AccountActionsContext value={actions}>
      {children}
      {dialog === "switch" && (
        <SwitchAccountDialog
          accounts={accounts}
          current={current}
          busy={busy}
          error={error}
          onChoose={leaveFor}
          onClose={close}
        />
      )}
      {dialog === "logout" && (
        <LogOutDialog
          displayName={displayName}
          busy={busy}
          error={error}
          unconfirmed={unconfirmed}
          onLogOut={logOut}
          onClose={close}
        />
      )}
    </AccountActionsContext>
  );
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
