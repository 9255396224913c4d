/**
 * The buttons of the outside providers, with what can follow: an invitation code for a new account, and a two-step
 * code. They sign in, or connect a provider to the account that is signed in.
 */
import { LoaderCircle } from "lucide-react";
import { type KeyboardEvent, useEffect, useEffectEvent, useState } from "react";
import { useText } from "../../../i18n/text";
import { BackButton, ErrorBanner, TextField } from "../../ui/forms/forms";
import { StepHeading } from "../step-heading";
import { useServiceAnswer } from "../use-service-answer";
import { loadSocialProviders, type SocialProvider, socialProviderLabel } from "./social-sign-in";
import {
  type FollowUp,
  type ProviderSignIn,
  type ProviderSignInOptions,
  useProviderSignIn,
} from "./use-social-sign-in";
import "./social-sign-in-buttons.css";

/**
 * Extends the options of `useProviderSignIn`, because the component passes its props to that hook
 * as they are.
 */
interface SocialSignInButtonsProps extends ProviderSignInOptions {
  /** Told whether a sign-in is under way, so that the screen can make room for it. */
  onStepChange?: (inStep: boolean) => void;
  /**
   * Blocks the provider buttons only. A sign-in that is already under way can still be cancelled
   * or continued.
   */
  disabled?: boolean;
  /** The screen says already that the service can't be reached. */
  quietFailure?: boolean;
}

/**
 * The state of a sign-in lives in `useProviderSignIn`. This component chooses between the buttons,
 * the waiting notice and the follow-up, and the parts below act through the same `signIn` object.
 */
export function SocialSignInButtons(props: SocialSignInButtonsProps) {
  const { api, mode = "login", disabled = false, quietFailure = false, onStepChange } = props;
  const text = useText();
  const signIn = useProviderSignIn(props);
  const { running, followUp, error } = signIn;
  const busy = running !== null;
  const { answer, loading, failed, reload } = useServiceAnswer(api, loadSocialProviders, !busy);
  const providers = answer ?? [];

  // A sign-in takes over the area only if the screen listens for it. When connecting, or without
  // `onStepChange`, the buttons stay in view and are disabled while one runs. A follow-up that
  // waits for input counts as a step too, although `running` is null then.
  const inStep = mode === "login" && onStepChange !== undefined && (busy || followUp !== null);
  // The effect event calls the newest `onStepChange` without being a dependency. A screen that
  // passes a new function at each render is therefore told only at mounting and when `inStep`
  // changes.
  const tellStep = useEffectEvent((now: boolean) => onStepChange?.(now));
  useEffect(() => tellStep(inStep), [inStep]);

  const showsFailure = failed && !quietFailure;
  // True only before there is something to show. If providers are known already, a reload leaves
  // their buttons in place.
  const isAwaited = loading && !failed && providers.length === 0;
  // With no providers the whole group disappears, unless a step, a failed load or an error still
  // has to be seen.
  if (providers.length === 0 && !isAwaited && !showsFailure && !inStep && !error) return null;
  return (
    // biome-ignore lint/a11y/useSemanticElements: it stands inside other forms, whose fields it doesn't belong to
    <div
      className="social-sign-in-buttons"
      role="group"
      aria-label="Connected sign-in methods"
      aria-busy={busy}
    >
      {isAwaited && (
        <p className="social-sign-in-buttons-awaited" role="status">
          {text("common_checking")}
        </p>
      )}
      {showsFailure && (
        <div className="social-sign-in-buttons-failed">
          <ErrorBanner text={text("signin_methods_unavailable")}>
            <button
              type="button"
              className="button secondary small"
              disabled={loading || busy}
              onClick={reload}
            >
              {text("collection_refresh")}
            </button>
          </ErrorBanner>
        </div>
      )}
      {inStep ? (
        <StepHead signIn={signIn} />
      ) : (
        providers.map((provider) => (
          <ProviderButton
            key={provider}
            provider={provider}
            verb={mode === "link" ? "Connect" : "Continue with"}
            connecting={running === provider}
            disabled={busy || disabled}
            onClick={() => signIn.start(provider)}
          />
        ))
      )}
      {busy && !followUp && (
        <div className="social-sign-in-buttons-waiting">
          <LoaderCircle className="forms-spinner" size={18} aria-hidden />
          <p role="status">Complete sign-in in the provider window, then return here.</p>
          <button type="button" className="button secondary small" onClick={signIn.abandon}>
            Cancel sign-in
          </button>
        </div>
      )}
      {followUp ? (
        <FollowUpFields signIn={signIn} followUp={followUp} focus={inStep} />
      ) : (
        <ErrorBanner text={error} />
      )}
    </div>
  );
}

/**
 * Providers with an image under `/auth-provider-icons/`. One that isn't listed gets its label
 * alone, instead of a broken picture.
 */
const ICONS: readonly SocialProvider[] = ["google", "discord"];

interface ProviderButtonProps {
  provider: SocialProvider;
  verb: string;
  /**
   * True for the provider that is running, whereas `disabled` applies to its neighbours as well.
   */
  connecting: boolean;
  disabled: boolean;
  onClick: () => void;
}

/**
 * The explicit `type="button"` matters, since a plain button would submit a form that surrounds
 * it. The image has an empty `alt` because the label already names the provider.
 */
function ProviderButton({ provider, verb, connecting, disabled, onClick }: ProviderButtonProps) {
  return (
    <button
      type="button"
      className="button secondary large wide social-sign-in-buttons-provider"
      disabled={disabled}
      onClick={onClick}
    >
      {ICONS.includes(provider) && (
        <img src={`/auth-provider-icons/${provider}.svg`} width={20} height={20} alt="" />
      )}
      {connecting ? "Connecting…" : `${verb} ${socialProviderLabel(provider)}`}
    </button>
  );
}

/**
 * The heading follows what is needed: the two-step code comes before the invitation, so if both
 * are wanted the code's heading stands above both fields. With no follow-up yet, it speaks of the
 * provider's window, and leaving is up to the cancel button below.
 */
function StepHead({ signIn: { followUp, running, lastProvider, abandon } }: { signIn: ProviderSignIn }) {
  const text = useText();
  // `running` is null while a follow-up waits for input, so the name is taken from `lastProvider`.
  const provider = socialProviderLabel(lastProvider);
  return (
    <>
      {followUp && (
        <BackButton label={text("signin_options_back")} disabled={running !== null} onClick={abandon} />
      )}
      {followUp?.needs.includes("code") ? (
        <StepHeading title={text("signin_verify_title")} sub={text("signin_verify_sub")} />
      ) : followUp ? (
        <StepHeading title={text("signin_invite_title")} sub={text("signin_invite_sub")} />
      ) : (
        <StepHeading
          title={text("signin_provider_title", { provider })}
          sub={text("signin_provider_sub", { provider })}
        />
      )}
    </>
  );
}

interface FollowUpFieldsProps {
  signIn: ProviderSignIn;
  followUp: FollowUp;
  /**
   * Set only when the follow-up has the area to itself, so that it doesn't draw the focus away
   * from a surrounding form.
   */
  focus: boolean;
}

/** No form of its own: the buttons may stand inside one already. */
function FollowUpFields({ signIn, followUp, focus }: FollowUpFieldsProps) {
  const text = useText();
  // What was typed lasts as long as this component stays mounted. An invitation that was entered
  // is thus still there when the service asks for the two-step code next.
  const [inviteCode, setInviteCode] = useState("");
  const [code, setCode] = useState("");
  const needsInvite = followUp.needs.includes("invite");
  const needsCode = followUp.needs.includes("code");
  // Only fields that were asked for count, and blanks count as empty. While a completion runs this
  // is false, so a second Enter can't send the same thing twice.
  const ready =
    signIn.running === null &&
    (!needsInvite || inviteCode.trim() !== "") &&
    (!needsCode || code.trim() !== "");

  // Both values go along, trimmed, whichever was asked for: " welcome " becomes "welcome", and an
  // untouched field gives an empty string.
  const proceed = () => signIn.proceed(followUp, inviteCode.trim(), code.trim());
  const proceedOnEnter = (event: KeyboardEvent) => {
    if (event.key !== "Enter") return;
    // Comes before the check of `ready`, because Enter would otherwise submit a surrounding form
    // even while something is still missing.
    event.preventDefault();
    if (ready) proceed();
  };
  return (
    <>
      {needsInvite && (
        <TextField
          first={focus}
          label={text("signin_invite_label")}
          autoComplete="off"
          value={inviteCode}
          onValue={setInviteCode}
          onKeyDown={proceedOnEnter}
        />
      )}
      {needsCode && (
        <TextField
          first={focus}
          label={text("signin_code_label")}
          autoComplete="one-time-code"
          value={code}
          onValue={setCode}
          onKeyDown={proceedOnEnter}
        />
      )}
      <button type="button" className="button large wide" disabled={!ready} onClick={proceed}>
        {text("common_continue")}
      </button>
      <ErrorBanner text={signIn.error} />
    </>
  );
}
