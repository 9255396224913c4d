import { Globe } from "lucide-react";
import { fetchFederationAddress } from "../../application/api/people-api";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useAsyncData } from "../../application/ui/async-data";
import { CopyButton } from "../../application/ui/copy";
import { SettingsCard } from "../../application/ui/setting";

export function FederationAddressCard() {
  const engine = useEngine();
  const username = useAppState(({ me }) => me?.username);
  const { data: address } = useAsyncData(() => fetchFederationAddress(engine), [engine, username]);
  if (!address) return null;
  return (
    <SettingsCard>
      <div className="setting">
        <Globe size={18} aria-hidden />
        <span className="setting-text">
          <strong dir="ltr">{address}</strong>
          <small>
            Your address on the Vantro network. Share it so people on other servers can message you.
          </small>
        </span>
        <CopyButton text={address} label="Copy your address" />
      </div>
    </SettingsCard>
  );
}
