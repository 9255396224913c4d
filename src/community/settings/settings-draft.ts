/** Fields of a community's settings that are saved together. */
import { useEngine } from "../../application/state/engine-context";
import { serviceCache } from "../../application/state/service-cache";
import { type Draft, useDraft } from "../../application/ui/settings/use-draft";
import { type CommunitySettings, fetchCommunitySettings, saveCommunitySettings } from "../org-api";

export const communitySettings = serviceCache({ load: fetchCommunitySettings, follows: "communitiesRev" });

export interface CommunitySettingsProps {
  orgId: string;
  settings: CommunitySettings;
}

/** Only what stands in the draft goes out: somebody else may be at the rest. */
export function useSettingsDraft<Value extends object>(
  { orgId, settings }: CommunitySettingsProps,
  read: (settings: CommunitySettings) => Value,
  write: (value: Value) => Partial<CommunitySettings>,
): Draft<Value> {
  const engine = useEngine();
  return useDraft({
    stored: settings,
    read,
    load: () => fetchCommunitySettings(engine, orgId),
    looksFirst: true,
    save: (value, { linksRev }) =>
      saveCommunitySettings(engine, orgId, { ...write(value), baseRev: linksRev }),
  });
}
