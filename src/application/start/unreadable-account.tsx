/** The account that should open is here, but not in a form that this version can read. Its data stays untouched. */
import { restartPage } from "../splash";
import { beginAddingAccount, type SavedAccount } from "../storage/account-directory";
import { AddingAccountBar } from "./adding-account-bar";
import { StatusButton, StatusCard } from "./status-screens";

interface UnreadableAccountProps {
  others: readonly SavedAccount[];
  onUseSavedAccount: (database: string) => Promise<void>;
  onTryAgain: () => void;
}

export function UnreadableAccount({ others, onUseSavedAccount, onTryAgain }: UnreadableAccountProps) {
  return (
    <>
      <AddingAccountBar
        text="This account can't be opened on this computer."
        choices={[
          ...others.map(({ database, displayName }) => ({
            label: `Use ${displayName}`,
            choose: () => onUseSavedAccount(database),
          })),
          { label: "Sign in again", choose: signInBeside },
        ]}
      />
      <StatusCard
        title="Vantro can't read this account's keys"
        text="Perhaps a newer version has stored them on this computer: then update Vantro and try again. They stay where they are, also when you sign in again."
      >
        <StatusButton label="Try again" onClick={onTryAgain} />
      </StatusCard>
    </>
  );
}

/** In a database of its own. */
async function signInBeside(): Promise<void> {
  await beginAddingAccount();
  await restartPage();
}
