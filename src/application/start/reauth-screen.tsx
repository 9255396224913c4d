/** The account's session on this browser has ended; the keys and messages are still here and wait for a sign-in. */
import { useMemo, useState } from "react";
import type { SessionGrant } from "../../../contract/accounts/account-records";
import { normalizeEmail, validateEmail } from "../../../contract/accounts/account-rules";
import { useText } from "../../i18n/text";
import { LogOutDialog } from "../account/account-dialogs";
import { authErrorText } from "../account/auth-error-text";
import type { DeviceRecord } from "../account/keys/device-record";
import { SocialSignInButtons } from "../account/social/social-sign-in-buttons";
import { StepHeading } from "../account/step-heading";
import { ApiClient, ApiError, type ApiOwner } from "../api/api";
import { makeDeviceProof } from "../api/device-proof";
import type { FlowContext } from "../sign-in/flow-step";
import { LandingLayout } from "../sign-in/landing-layout";
import { ForgotPasswordForm, ResetPasswordForm } from "../sign-in/recovery/recovery";
import { useAction } from "../ui/data/action";
import { Form, HiddenUsername, InfoBanner, SubmitButton, TextField, TextLinkButton } from "../ui/forms/forms";
import "./reauth-screen.css";

/** What signing in again needs of the account's engine. It leaves this screen by itself when that worked. */
export interface ReauthEngine extends ApiOwner {
  /**
   * Supplies the known email and the device name, and is what the proof for a provider sign-in is
   * made from.
   */
  readonly device: DeviceRecord;
  /**
   * Without `email` the account's known address is meant. A rejection with the code
   * `totp_required` makes the screen ask for `totpCode`; other rejections are shown as errors.
   */
  signInAgain(password: string, email?: string, totpCode?: string): Promise<void>;
  signInAgainWithProvider(grant: SessionGrant): Promise<void>;
}

/**
 * The note on unsent messages is appended to this directly, so that note has to bring its own
 * leading space.
 */
const LOST_BY_SIGNING_OUT =
  "The account's keys on this computer will be erased. To open your messages here again you'll need your password and a code sent to your email, your recovery key, or a phone that is set up. After a password reset, only the recovery key or the phone will do.";

interface ReauthScreenProps {
  engine: ReauthEngine;
  /**
   * Undefined when the account isn't found in the list of saved ones.
   */
  displayName: string | undefined;
  hasOthers: boolean;
  /** What waits here to be sent, if anything. */
  unsentNote: string;
  /** Takes the account off this browser. On success the page is replaced. */
  onSignOut: () => Promise<void>;
}

export function ReauthScreen(props: ReauthScreenProps) {
  const text = useText();
  const { api, device } = props.engine;
  // Memoized on the two values it is built from, so that the forms below keep the same client and
  // context while this screen renders again.
  const ctx = useMemo<FlowContext>(
    () => ({ api: new ApiClient(api.base), deviceName: device.deviceName }),
    [api.base, device.deviceName],
  );
  // A device record may have no account; the address is then empty, and a reset starts with an
  // empty field.
  const knownEmail = device.account?.email ?? "";
  /** Null until the person says that the account has another address now. */
  const [otherEmail, setOtherEmail] = useState<string | null>(null);
  // Switching this swaps one form for the other, and the typed password and code are lost with it.
  // The other address and the notice live up here so that they survive the swap.
  const [forgotten, setForgotten] = useState(false);
  const [notice, setNotice] = useState<string>();
  const goOnWith = (email: string) => {
    setOtherEmail(email === knownEmail ? null : email);
    setNotice(text("reset_done"));
    setForgotten(false);
  };
  return (
    <LandingLayout>
      {forgotten ? (
        <NewPassword
          ctx={ctx}
          initialEmail={otherEmail || knownEmail}
          onDone={goOnWith}
          onBack={() => setForgotten(false)}
        />
      ) : (
        <SignInAgain
          {...props}
          ctx={ctx}
          notice={notice}
          knownEmail={knownEmail}
          otherEmail={otherEmail}
          onOtherEmail={setOtherEmail}
          onForgotten={() => setForgotten(true)}
        />
      )}
    </LandingLayout>
  );
}

interface NewPasswordProps {
  ctx: FlowContext;
  initialEmail: string;
  onDone: (email: string) => void;
  onBack: () => void;
}

/** It opens this computer too, with everything on it. */
function NewPassword({ ctx, initialEmail, onDone, onBack }: NewPasswordProps) {
  // Null while the address is being asked for. Once the code has been sent it holds that address,
  // which selects the second form and is what `onDone` reports. Going back sets it to null again.
  const [email, setEmail] = useState<string | null>(null);
  return email === null ? (
    <ForgotPasswordForm ctx={ctx} initialEmail={initialEmail} onSent={setEmail} onBack={onBack} />
  ) : (
    <ResetPasswordForm ctx={ctx} email={email} onDone={() => onDone(email)} onBack={() => setEmail(null)} />
  );
}

interface SignInAgainProps extends ReauthScreenProps {
  ctx: FlowContext;
  notice?: string;
  knownEmail: string;
  /**
   * Null and an empty string differ: null hides the field and uses the known address, while ""
   * shows an empty field that must be filled before submitting.
   */
  otherEmail: string | null;
  onOtherEmail: (email: string) => void;
  onForgotten: () => void;
}

function SignInAgain({ engine, ctx, knownEmail, otherEmail, onOtherEmail, ...props }: SignInAgainProps) {
  const text = useText();
  const [password, setPassword] = useState("");
  /** Null until the service asks for one. */
  const [code, setCode] = useState<string | null>(null);
  const action = useAction(authErrorText);
  // Opens the confirmation. The sign-out itself runs only from the dialog's own button.
  const [leaving, setLeaving] = useState(false);
  // Kept apart from `action`, so that a running or failed sign-out isn't taken for a running or
  // failed sign-in.
  const signingOut = useAction(authErrorText);

  // Checks the fields in the order in which they stand, then signs in. There is nothing to do on
  // success, because the engine's phase changes and its owner replaces this screen.
  const submit = () => {
    const emailProblem = otherEmail === null ? null : validateEmail(otherEmail);
    // A wrong address is reported before a missing password. While the address field is hidden,
    // only the password is checked.
    action.submit(emailProblem ?? (password ? null : text("signin_enter_password")), async () => {
      const email = otherEmail === null ? undefined : normalizeEmail(otherEmail);
      try {
        // A code that is null, empty or just spaces becomes undefined, so the engine never gets an
        // empty one; " 12 " becomes "12".
        await engine.signInAgain(password, email, code?.trim() || undefined);
      } catch (error) {
        // Only the request for a second step is handled here. Anything else, also an error that
        // isn't an `ApiError`, must be thrown on for `useAction` to show it.
        if (!(error instanceof ApiError && error.code === "totp_required")) throw error;
        // Shows the code field by making the value non-null. If the service asks again after a
        // code was sent, this also empties the field for a new try. The password stays, so only
        // the code has to be added.
        setCode("");
      }
    });
  };

  // A provider's grant goes to the engine of the existing account, not through the sign-in flow,
  // and the device proof is made only when the buttons ask for it. The fields for the address and
  // the code are there only while their state isn't null. The dialog can't be closed while a
  // sign-out runs, so its outcome isn't hidden from the person.
  return (
    <>
      <div className="forms-step reauth-screen">
        <StepHeading title={text("reauth_title")} sub={text("reauth_sub", { email: knownEmail })} />
        <InfoBanner text={props.notice} />
        <div className="reauth-screen-providers">
          <SocialSignInButtons
            api={ctx.api}
            disabled={action.busy}
            deviceProof={() => makeDeviceProof(ctx.api.base, engine.device)}
            onSignedIn={(grant) => engine.signInAgainWithProvider(grant)}
          />
        </div>
        <Form onSubmit={submit}>
          {otherEmail === null ? (
            <HiddenUsername email={knownEmail} />
          ) : (
            <TextField
              first
              type="email"
              label={text("reauth_email_now")}
              hint="This computer still proves it's one of your account's devices, so only your own account can continue here."
              autoComplete="username"
              value={otherEmail}
              isWrong={validateEmail(otherEmail) !== null}
              onValue={onOtherEmail}
            />
          )}
          <TextField
            first
            type="password"
            label={text("common_password")}
            autoComplete="current-password"
            value={password}
            isWrong={password === ""}
            onValue={setPassword}
          />
          {code !== null && (
            <TextField
              first
              label="Code from your authenticator app"
              placeholder="123456 or a backup code"
              inputMode="numeric"
              autoComplete="one-time-code"
              maxLength={20}
              value={code}
              onValue={setCode}
            />
          )}
          <SubmitButton label={text("common_continue")} busyLabel={text("signin_busy")} action={action} />
          <div className="forms-links">
            <TextLinkButton label={text("help_forgot")} onClick={props.onForgotten} />
            {otherEmail === null && (
              <TextLinkButton label={text("reauth_other_email")} onClick={() => onOtherEmail("")} />
            )}
            <TextLinkButton label={text("reauth_sign_out")} onClick={() => setLeaving(true)} />
          </div>
        </Form>
      </div>
      {leaving && (
        <LogOutDialog
          displayName={props.displayName}
          hasOthers={props.hasOthers}
          note={LOST_BY_SIGNING_OUT + props.unsentNote}
          action={signingOut}
          onLogOut={() => signingOut.run(props.onSignOut)}
          onClose={() => !signingOut.busy && setLeaving(false)}
        />
      )}
    </>
  );
}
