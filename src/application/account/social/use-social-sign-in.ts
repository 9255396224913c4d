/** The course of a sign-in through an outside provider, as the provider buttons show it. */
import { useEffect, useEffectEvent, useRef, useState } from "react";
import type { SessionGrant } from "../../../../contract/accounts/account-records";
import { entryOf } from "../../../../contract/reading/entry-of";
import type { DeviceProof } from "../../api/account-sign-in-api";
import { type ApiClient, ApiError } from "../../api/api";
import { defaultDeviceName } from "../browser-name";
import { hostAnswer } from "../host-answer";
import {
  closePopup,
  completeSocialSignIn,
  type SocialProvider,
  type SocialReturn,
  signInErrorText,
  startSocialSignIn,
} from "./social-sign-in";

type Need = "invite" | "code";

/** The refusals that ask for something more, and the sign-in goes on with it. */
const NEEDS: Readonly<Record<string, Need>> = {
  invite_required: "invite",
  invalid_invite: "invite",
  totp_required: "code",
  totp_invalid: "code",
};

export interface FollowUp {
  flow: SocialReturn;
  needs: readonly Need[];
}

export interface ProviderSignInOptions {
  api: ApiClient;
  mode?: "login" | "link";
  /** For connecting a provider: what the person entered to confirm it. */
  password?: string;
  totpCode?: string;
  onSignedIn?: (grant: SessionGrant) => Promise<void>;
  onLinked?: () => void;
  /** Made anew for each sign-in, because a proof is good for one request. */
  deviceProof?: () => Promise<DeviceProof>;
}

export type ProviderSignIn = ReturnType<typeof useProviderSignIn>;

export function useProviderSignIn(props: ProviderSignInOptions) {
  const { api, mode = "login", password, totpCode, deviceProof, onSignedIn, onLinked } = props;
  const [running, setRunning] = useState<SocialProvider | null>(null);
  const [lastProvider, setLastProvider] = useState<SocialProvider>("google");
  const [followUp, setFollowUp] = useState<FollowUp | null>(null);
  const [error, setError] = useState<string | null>(null);
  /** Aborted when the person gives the sign-in up, starts another one or leaves the screen. */
  const attempt = useRef<AbortController>(null);

  /** Runs one step at a time; what an earlier one still brings has no effect. */
  const run = async (provider: SocialProvider, step: (signal: AbortSignal) => Promise<void>) => {
    attempt.current?.abort();
    const own = new AbortController();
    attempt.current = own;
    setRunning(provider);
    setLastProvider(provider);
    setError(null);
    try {
      await step(own.signal);
    } catch (failure) {
      if (!own.signal.aborted) setError(signInErrorText(failure));
    }
    if (attempt.current === own) setRunning(null);
  };

  const complete = async (
    flow: SocialReturn,
    signal: AbortSignal,
    codes: { inviteCode?: string; totpCode?: string },
    needs: readonly Need[] = [],
  ) => {
    const details = { ...codes, deviceName: defaultDeviceName(), device: await deviceProof?.() };
    const answer = await completeSocialSignIn(api, flow, details, mode === "link").catch(async (failure) => {
      if (!(failure instanceof ApiError)) throw failure;
      const need = entryOf(NEEDS, failure.code);
      if (need && !signal.aborted) {
        setFollowUp({ flow, needs: needs.includes(need) ? needs : [...needs, need] });
        if (failure.code.endsWith("_required")) return null;
      } else if (!failure.isTransient) {
        // Kept, it would be refused anew at the next start, when nobody has asked for it.
        await window.vantroDesktop?.finishSocial(flow.id).catch(() => {});
      }
      throw failure;
    });
    if (!answer) return;
    try {
      if (signal.aborted) return;
      if ("grant" in answer) await onSignedIn?.(answer.grant);
      else onLinked?.();
    } finally {
      // The receipt is spent, whatever became of the session.
      setFollowUp(null);
      await window.vantroDesktop?.finishSocial(flow.id);
    }
  };

  const start = (provider: SocialProvider) => {
    // Only the click itself may open a window, so it opens before its address is known.
    const popup = window.vantroDesktop
      ? null
      : window.open("about:blank", "_blank", "popup,width=500,height=700");
    if (!window.vantroDesktop && !popup) {
      setError("Allow pop-ups for Vantro, then try again.");
      return;
    }
    setFollowUp(null);
    void run(provider, async (signal) => {
      const options = { mode, password, totpCode };
      const started = startSocialSignIn(api, popup, provider, options, signal);
      const flow = await started.finally(() => closePopup(popup));
      await complete(flow, signal, { totpCode });
    });
  };

  const proceed = ({ flow, needs }: FollowUp, inviteCode: string, code: string) => {
    const codes = { inviteCode, totpCode: code || totpCode };
    void run(lastProvider, (signal) => complete(flow, signal, codes, needs));
  };

  const abandon = () => {
    attempt.current?.abort();
    // A failure leaves the host with a sign-in that runs out by itself.
    if (followUp) window.vantroDesktop?.cancelSocial(followUp.flow.id).catch(() => {});
    setFollowUp(null);
    setRunning(null);
    setError(null);
  };

  const resume = useEffectEvent(async (shown: AbortSignal) => {
    const desktop = window.vantroDesktop;
    if (!desktop) return;
    try {
      const flow = await hostAnswer(desktop.resumeSocial());
      if (flow && !shown.aborted) await run(lastProvider, (signal) => complete(flow, signal, { totpCode }));
    } catch (failure) {
      setError(signInErrorText(failure));
    }
  });
  useEffect(() => {
    const desktop = window.vantroDesktop;
    if (!desktop || mode !== "login") return;
    // The browser may have come back while the page was restarting, and nobody waited for it.
    const shown = new AbortController();
    void resume(shown.signal);
    const stopListening = desktop.onSocialReturn(() => void resume(shown.signal));
    return () => {
      shown.abort();
      stopListening();
    };
  }, [mode]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a start belongs to the client that made it
  useEffect(() => () => attempt.current?.abort(), [api]);

  return { running, lastProvider, followUp, error, start, proceed, abandon };
}
