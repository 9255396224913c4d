/** The outside providers that lead into this account as well. */
import { useState } from "react";
import {
  SocialProvider,
  signInErrorText,
  socialProviderLabel,
} from "../../application/account/social/social-sign-in";
import { SocialSignInButtons } from "../../application/account/social/social-sign-in-buttons";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import type { AsyncData } from "../../application/ui/data/async-data";
import { Loaded } from "../../application/ui/data/loaded";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { CancelButton } from "../../application/ui/dialogs/leaving-dialogs";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { Setting, SettingList } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { getDateFormatters } from "../../i18n/dates";
import { disconnectProvider, type SignInIdentities } from "./account-settings-api";
import { Done } from "./card-form";
import { CodeField } from "./codes/code-field";
import { CurrentPassword } from "./current-password";
import { ProviderProof } from "./provider-proof";

/**
 * Taken from the response type by index, so it follows SignInIdentities when that changes.
 */
type Identity = SignInIdentities["identities"][number];

interface SignInProvidersCardProps {
  ways: AsyncData<SignInIdentities>;
  /**
   * Called after a successful disconnect but not after a connect, so the parent can react to the
   * other sessions having been signed out.
   */
  onDisconnected: () => void;
}

export function SignInProvidersCard({ ways, onDisconnected }: SignInProvidersCardProps) {
  const { show, ui } = useOwnDialog();
  const [done, setDone] = useState<string | null>(null);
  // Both dialogs end here. The notice is kept in this card's state because the dialog that caused
  // it is already closed, and the reload makes the rows show the new set of providers.
  const finish = (text: string) => {
    setDone(text);
    ways.reload();
  };
  // Until the ways are loaded, data is undefined and this is true. Just an explicit false from the
  // server switches the dialogs to proof by a provider, so an unknown state asks for a password.
  const hasPassword = ways.data?.password !== false;
  const connect = () =>
    show((onClose) => <ConnectDialog hasPassword={hasPassword} onClose={onClose} onDone={finish} />);
  // Wraps finish with onDisconnected, which is how this path differs from connect. The order
  // matters little to the reader, but both calls belong to success: DisconnectDialog reaches
  // onDone after the server has agreed.
  const disconnect = (provider: SocialProvider) =>
    show((onClose) => (
      <DisconnectDialog
        provider={provider}
        hasPassword={hasPassword}
        onClose={onClose}
        onDone={(text) => {
          finish(text);
          onDisconnected();
        }}
      />
    ));
  return (
    <Card
      title="Connected Accounts"
      sub="Connect Google, Apple or Discord to sign in to this same Vantro account."
    >
      {done && <Done text={done} />}
      <Loaded from={ways}>
        {({ password, identities, providers }) => (
          <>
            <SettingList>
              {SocialProvider.options.map((provider) => {
                // Undefined for a provider that isn't connected. That decides between the Connect
                // and Disconnect buttons as well as the hint of the row.
                const identity = identities.find((known) => known.provider === provider);
                // Keeps the reader from removing the last way in. Without a password, one identity
                // gives 1 < 2 and the button is disabled; with two identities either may go. With
                // a password even a single identity can be disconnected.
                const isLast = !password && identities.length < 2;
                return (
                  <Setting key={provider} title={socialProviderLabel(provider)} hint={describe(identity)}>
                    {identity ? (
                      <button
                        type="button"
                        className="button secondary small quiet-danger"
                        disabled={isLast}
                        title={
                          isLast
                            ? "Connect another provider or use Forgot password to set a password first."
                            : undefined
                        }
                        onClick={() => disconnect(provider)}
                      >
                        Disconnect
                      </button>
                    ) : (
                      <button
                        type="button"
                        className="button secondary small"
                        disabled={!providers.includes(provider)}
                        onClick={connect}
                      >
                        Connect
                      </button>
                    )}
                  </Setting>
                );
              })}
            </SettingList>
            {!password && (
              <p className="faint">
                To add an email password, sign out and choose Forgot password with your account email. Keep a
                connected provider until the password is set.
              </p>
            )}
          </>
        )}
      </Loaded>
      {ui}
    </Card>
  );
}

/**
 * Builds the hint of a provider's row. An identity for which no email is known shows the word
 * "Connected" in the place of the address, followed by the date in the reader's format.
 */
function describe(identity: Identity | undefined): string {
  if (!identity) return "Not connected";
  const since = getDateFormatters().fullDate.format(identity.connectedAt);
  return `${identity.email ?? "Connected"} · Connected ${since}`;
}

interface ProviderDialogProps {
  /**
   * Chooses the kind of proof the dialog asks for: password and code fields when true, a sign-in
   * with a provider when false.
   */
  hasPassword: boolean;
  onClose: () => void;
  onDone: (text: string) => void;
}

/** What shows that it is the owner who asks. */
function useOwnersProof(hasPassword: boolean, busy: boolean) {
  // Matters just for accounts without a password. It starts as false each time a dialog is
  // mounted, so a proof given in one dialog doesn't carry over to the next.
  const [hasSignedIn, setSignedIn] = useState(false);
  const [password, setPassword] = useState("");
  const [totpCode, setTotpCode] = useState("");
  // Three states: the two fields for an account with a password, a confirmation once a provider
  // sign-in has succeeded, and before that the provider proof itself. The fields are marked as
  // optional, so empty values are passed on as they are and the server decides.
  const fields = hasPassword ? (
    <>
      <CurrentPassword
        first
        label="Current password (if you have one)"
        disabled={busy}
        value={password}
        onValue={setPassword}
      />
      <CodeField
        label="Authenticator code (if enabled)"
        maxLength={20}
        disabled={busy}
        value={totpCode}
        onValue={setTotpCode}
      />
    </>
  ) : hasSignedIn ? (
    <Done text="You've shown that it's you." />
  ) : (
    <ProviderProof onSignedIn={() => setSignedIn(true)} />
  );
  // The code is trimmed because spaces easily come along when it is pasted; the password is passed
  // on untouched, as spaces may be part of it. With a password mayGoOn is true from the start,
  // even while both fields are empty, since a recent session can serve instead. Without one it
  // waits for the provider sign-in.
  return { password, totpCode: totpCode.trim(), fields, mayGoOn: hasPassword || hasSignedIn };
}

function ConnectDialog({ hasPassword, onClose, onDone }: ProviderDialogProps) {
  const { api } = useEngine();
  // Busy is always false here, as this dialog runs no action of its own: SocialSignInButtons does
  // the linking and calls onLinked at the end.
  const { password, totpCode, fields, mayGoOn } = useOwnersProof(hasPassword, false);
  // Closes the dialog first, then reports to the card, whose notice would otherwise appear behind
  // the open dialog.
  const finish = () => {
    onClose();
    onDone("Sign-in method connected to your Vantro account.");
  };
  const cancel = <CancelButton />;
  return (
    <ModalDialog title="Connect a sign-in method" onClose={onClose} footer={cancel}>
      <div className="forms-step">
        {hasPassword && (
          <p>Confirm your password, or use a session you signed in to in the last five minutes.</p>
        )}
        {fields}
        {mayGoOn && <SocialSignInButtons mode="link" {...{ api, password, totpCode }} onLinked={finish} />}
      </div>
    </ModalDialog>
  );
}

interface DisconnectDialogProps extends ProviderDialogProps {
  provider: SocialProvider;
}

function DisconnectDialog({ provider, hasPassword, onClose, onDone }: DisconnectDialogProps) {
  const engine = useEngine();
  // signInErrorText turns a failure into the text that the banner in this dialog shows.
  const action = useAction(signInErrorText);
  // Passing action.busy locks the fields while the request runs, so what is on screen stays what
  // was sent.
  const { password, totpCode, fields, mayGoOn } = useOwnersProof(hasPassword, action.busy);
  const disconnect = () =>
    action.run(async () => {
      // The await has to come first. When the request is refused, the two lines below are skipped:
      // the dialog stays open with its fields filled in, and the error appears there for another
      // try.
      await disconnectProvider(engine, provider, password, totpCode);
      onClose();
      onDone("Provider disconnected. Other sessions were signed out.");
    });
  const footer = (
    <>
      <CancelButton disabled={action.busy} />
      <button type="button" className="button danger" disabled={!mayGoOn || action.busy} onClick={disconnect}>
        {action.busy ? "Disconnecting…" : "Disconnect provider"}
      </button>
    </>
  );
  return (
    <ModalDialog title={`Disconnect ${socialProviderLabel(provider)}?`} onClose={onClose} footer={footer}>
      <div className="forms-step">
        <p>Another login method must remain. Disconnecting also signs out your other sessions.</p>
        {fields}
        <ErrorBanner text={action.error} />
      </div>
    </ModalDialog>
  );
}
