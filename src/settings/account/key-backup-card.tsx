import { keyBackupStatus, removeKeyBackup } from "../../application/api/account-key-backup-api";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { Loaded } from "../../application/ui/data/loaded";
import { useOnlineData } from "../../application/ui/data/online-data";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { Card } from "../../application/ui/settings/settings-card";

interface KeyBackupCardProps {
  /** How often the password was changed here. */
  lockouts: number;
}

export function KeyBackupCard(props: KeyBackupCardProps) {
  return useServerFeature("key-backup") && <KeyBackup {...props} />;
}

function KeyBackup({ lockouts }: KeyBackupCardProps) {
  const engine = useEngine();
  const status = useOnlineData(() => keyBackupStatus(engine), [engine, lockouts]);
  const action = useAction();
  const turnOff = () =>
    action.run(async () => {
      await removeKeyBackup(engine);
      status.reload();
    });
  return (
    <Card
      title="Key backup"
      sub="Your keys are locked with your password before they leave your device. The server can't open them on its own, but it sees your password when you sign in, so your recovery key stays the strongest way back. Resetting a forgotten password turns the backup off."
    >
      <ErrorBanner text={action.error} />
      <Loaded from={status} shape={<p className="faint">Checking…</p>}>
        {({ exists }) =>
          exists ? (
            <>
              <p>On: a new device needs your password and a code sent to your email.</p>
              <div className="card-form-buttons">
                <button
                  type="button"
                  className="button secondary small"
                  disabled={action.busy}
                  onClick={turnOff}
                >
                  {action.busy ? "Turning off…" : "Turn off key backup"}
                </button>
              </div>
            </>
          ) : (
            <p>
              Off: a new device needs your recovery key or your phone. Turn it on in the phone app (Settings ›
              Key backup).
            </p>
          )
        }
      </Loaded>
    </Card>
  );
}
