import { useMemo } from "react";
import type { SessionGrant } from "../../../contract/accounts/account-records";
import { AccountSession } from "../../application/account/account-session";
import { SocialSignInButtons } from "../../application/account/social/social-sign-in-buttons";
import { ApiClient } from "../../application/api/api";
import { makeDeviceProof } from "../../application/api/device-proof";
import { useEngine } from "../../application/state/engine-context";

/** The owner's word where there is no password: whoever has just signed in is trusted for a few minutes. */
export function ProviderProof({ onSignedIn }: { onSignedIn: () => void }) {
  const engine = useEngine();
  const { base } = engine.api;
  const api = useMemo(() => new ApiClient(base), [base]);
  const goOn = async (grant: SessionGrant) => {
    if (engine.session instanceof AccountSession) await engine.session.adopt(grant);
    onSignedIn();
  };
  return (
    <>
      <p>Your account has no password. Sign in with its provider once more to show that it's you.</p>
      <SocialSignInButtons
        api={api}
        deviceProof={() => makeDeviceProof(base, engine.device)}
        onSignedIn={goOn}
      />
    </>
  );
}
