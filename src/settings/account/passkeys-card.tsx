/** Signing in with the screen lock of this browser's computer, in place of the password. */
import { Fingerprint, Trash2 } from "lucide-react";
import { useState } from "react";
import type { Passkey } from "../../../contract/accounts/account-records";
import { authErrorText } from "../../application/account/auth-error-text";
import { describeBrowserAndOs } from "../../application/account/browser-name";
import { PasskeyCancelled } from "../../application/account/errors";
import { passkeyRpIdFor } from "../../application/account/passkeys/passkeys";
import { registerPasskey } from "../../application/account/passkeys/register-passkey";
import { passkeys, removePasskey } from "../../application/api/account-passkeys-api";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { Loaded } from "../../application/ui/data/loaded";
import { useOnlineData } from "../../application/ui/data/online-data";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { Setting, SettingList } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { formatDayLabel, formatTimeAgo, inText } from "../../i18n/dates";
import { Done } from "./card-form";

export function PasskeysCard() {
  const rpId = useAppState(({ server }) => passkeyRpIdFor(server));
  return rpId && <Passkeys rpId={rpId} />;
}

function Passkeys({ rpId }: { rpId: string }) {
  const engine = useEngine();
  const loaded = useOnlineData(() => passkeys(engine), [engine]);
  const action = useAction(authErrorText);
  const [isAdded, setAdded] = useState(false);
  const [asked, setAsked] = useState<string | null>(null);
  if (loaded.data?.available === false) return null;

  const run = async (step: () => Promise<unknown>) => {
    setAdded(false);
    await action.run(step);
    setAsked(null);
    // Also after a failure: the answer may have been lost.
    loaded.reload();
  };
  const add = () => {
    setAsked(null);
    void run(async () => {
      try {
        await registerPasskey(engine, rpId, describeBrowserAndOs());
        setAdded(true);
      } catch (error) {
        if (!(error instanceof PasskeyCancelled)) throw error;
      }
    });
  };
  const known = loaded.data?.passkeys ?? [];
  return (
    <Card
      title="Passkeys"
      sub={
        known.length > 0
          ? "Sign in with your screen lock or your phone instead of your password. A passkey only signs in: your messages stay protected by this computer's keys."
          : "Forget about your password: add a passkey and sign in with your screen lock or your phone. It only signs in; your messages stay protected by this computer's keys."
      }
    >
      <ErrorBanner text={action.error} />
      {isAdded && <Done text="Passkey added. Next time, sign in with it instead of your password." />}
      <Loaded from={loaded}>
        {({ passkeys: own }) =>
          own.length > 0 && (
            <SettingList>
              {own.map((passkey) => (
                <PasskeyRow
                  key={passkey.id}
                  passkey={passkey}
                  busy={action.busy}
                  isAsked={asked === passkey.id}
                  onAsk={(isMeant) => setAsked(isMeant ? passkey.id : null)}
                  onRemove={() => void run(() => removePasskey(engine, passkey.id))}
                />
              ))}
            </SettingList>
          )
        }
      </Loaded>
      <div className="card-form-buttons">
        <button
          type="button"
          className="button secondary small"
          disabled={action.busy || loaded.loading}
          onClick={add}
        >
          <Fingerprint size={16} aria-hidden />
          {action.busy && asked === null ? "Waiting for your passkey…" : "Add a passkey"}
        </button>
      </div>
      <p className="faint">
        Passkeys made in the phone app work there. This computer uses its own, made here; your password
        manager may sync them to your other computers.
      </p>
    </Card>
  );
}

interface PasskeyRowProps {
  passkey: Passkey;
  busy: boolean;
  /** Its removal waits for a second word. */
  isAsked: boolean;
  onAsk: (isMeant: boolean) => void;
  onRemove: () => void;
}

function PasskeyRow({ passkey, busy, isAsked, onAsk, onRemove }: PasskeyRowProps) {
  return (
    <Setting title={passkey.name} hint={passkeyMetaLine(passkey)}>
      {isAsked ? (
        <>
          <button
            type="button"
            className="button secondary small"
            disabled={busy}
            onClick={() => onAsk(false)}
          >
            Keep
          </button>
          <button type="button" className="button danger small" disabled={busy} onClick={onRemove}>
            {busy ? "Removing…" : "Remove"}
          </button>
        </>
      ) : (
        <button
          type="button"
          className="icon-button"
          aria-label={`Remove ${passkey.name}`}
          disabled={busy}
          onClick={() => onAsk(true)}
        >
          <Trash2 size={16} aria-hidden />
        </button>
      )}
    </Setting>
  );
}

function passkeyMetaLine({ createdAt, lastUsedAt, synced }: Passkey): string {
  const parts = [
    `Added ${inText(formatDayLabel(createdAt))}`,
    lastUsedAt === null ? "never used" : `used ${inText(formatTimeAgo(lastUsedAt))}`,
    ...(synced ? ["synced"] : []),
  ];
  return parts.join(" · ");
}
