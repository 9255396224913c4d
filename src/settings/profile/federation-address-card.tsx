/*
 * Shows the address at which people on other servers reach the user, with a button to copy it.
 * While there is no address, as before the first answer arrives, the card isn't drawn at all.
 */
import { Globe } from "lucide-react";
import { fetchFederationAddress } from "../../application/api/people-api";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { CopyButton } from "../../application/ui/copy";
import { useAsyncData } from "../../application/ui/data/async-data";
import { Setting } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";

export function FederationAddressCard() {
  const engine = useEngine();
  const username = useAppState(({ me }) => me?.username);
  // The username is a dependency only so that a rename fetches the address again.
  const { data: address } = useAsyncData(() => fetchFederationAddress(engine), [engine, username]);
  if (!address) return null;
  return (
    <Card>
      <Setting
        icon={<Globe size={18} aria-hidden />}
        title={address}
        hint="Your address on the Vantro network. Share it so people on other servers can message you."
      >
        <CopyButton text={address} label="Copy your address" />
      </Setting>
    </Card>
  );
}
