/** The sign-in of a browser, or of one more account on it, and where it is kept. */
import type { SessionGrant } from "../../../contract/accounts/account-records";
import type { ServerInfo } from "../../../contract/server-info";
import type { DeviceRecord } from "../account/keys/device-record";
import { forgetRecoveryKey, keepRecoveryKey } from "../account/keys/kept-recovery-key";
import { saveNewDevice } from "../account/saved-accounts";
import { SignInFlow } from "../sign-in/sign-in-flow";
import { restartPage } from "../splash";
import { type AccountDirectory, cancelAddingAccount } from "../storage/account-directory";
import { LocalStore } from "../storage/local-store";
import { AddingAccountBar } from "./adding-account-bar";

interface SignedOutProps {
  /** The one that the account gets. */
  database: string;
  /**
   * Null counts as no saved accounts: the flow gets an empty list and no bar is shown.
   */
  directory: AccountDirectory | null;
  onDirectory: (directory: AccountDirectory) => void;
  onUseSavedAccount: (database: string) => Promise<void>;
  /**
   * Receives the store open and keeps using it. If this rejects, `save` closes the store, so it
   * mustn't be used after a failure.
   */
  onOpen: (
    device: DeviceRecord,
    grant: SessionGrant,
    store: LocalStore,
    server: ServerInfo | null,
  ) => Promise<void>;
}

export function SignedOut({ database, directory, onDirectory, onUseSavedAccount, onOpen }: SignedOutProps) {
  /** Each try has a connection of its own: a full disk closes the one that met it, for good. */
  const save = async (
    device: DeviceRecord,
    grant: SessionGrant,
    use: (store: LocalStore) => Promise<void> | void,
    recoveryCode?: string,
  ) => {
    // Outside the `try`, because when opening fails there is no store to close.
    const store = await LocalStore.open(database);
    try {
      // First: from the device on, this browser opens the account without showing the key.
      if (recoveryCode) await keepRecoveryKey(store, device.userId, recoveryCode);
      // The directory is reported before `use` runs, so the account is already listed by the time
      // it is opened.
      onDirectory(await saveNewDevice(store, device, grant));
      // On success the store isn't closed here; `use` either closes it or hands it on.
      await use(store);
    } catch (error) {
      // Reached from a failure in any step, `onOpen` included. The error is thrown on so that the
      // sign-in flow learns that saving failed.
      store.close();
      throw error;
    }
  };
  return (
    <>
      {directory?.pending && <OtherAccounts directory={directory} onUseSavedAccount={onUseSavedAccount} />}
      <SignInFlow
        savedAccounts={directory?.accounts ?? []}
        onUseSavedAccount={onUseSavedAccount}
        onSave={async (device, grant, recoveryCode) => {
          // Only stores the account, along with a recovery key if there is one. The connection is
          // closed at once, and `onReady` opens another.
          await save(device, grant, (store) => store.close(), recoveryCode);
        }}
        onReady={(device, grant, server) =>
          save(device, grant, async (store) => {
            // Must come before `onOpen`: the opened account looks in this same store for a kept
            // recovery key and would show it in place of the app.
            await forgetRecoveryKey(store, device.userId);
            await onOpen(device, grant, store, server);
          })
        }
      />
    </>
  );
}

/**
 * `directory` is not null here, since the bar is rendered only for a pending one.
 */
type OtherAccountsProps = Pick<SignedOutProps, "onUseSavedAccount"> & { directory: AccountDirectory };

function OtherAccounts({ directory, onUseSavedAccount }: OtherAccountsProps) {
  // With an active account there is one to go back to, so cancelling is the only choice offered.
  // Without one, each saved account gets a button.
  if (directory.active !== null) {
    return (
      <AddingAccountBar
        text="Add another account · your other accounts stay signed in"
        choices={[{ label: "Cancel adding account", choose: cancelAdding }]}
      />
    );
  }
  return (
    <AddingAccountBar
      text="Your other accounts stay signed in."
      choices={directory.accounts.map(({ database, displayName }) => ({
        label: `Use ${displayName}`,
        // The database's name identifies the account; the display name serves only as the label.
        choose: () => onUseSavedAccount(database),
      }))}
    />
  );
}

/**
 * The restart waits for the cancelling to be finished, so that the new page doesn't start out
 * still adding an account. If cancelling fails, the page isn't restarted.
 */
async function cancelAdding(): Promise<void> {
  await cancelAddingAccount();
  await restartPage();
}
