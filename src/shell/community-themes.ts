/** Whether communities show in their own colours: the same on all devices once it was chosen. */
import { updatePreferences, usePreferences } from "../application/preferences/prefs";
import { PERSONAL_WORKSPACE } from "../application/preferences/workspace-prefs";
import { changePreferences } from "../application/preferences/workspace-prefs-sync";
import { useAppState, useEngine, useServerFeature } from "../application/state/engine-context";

export function useCommunityThemes(): { on: boolean; set: (on: boolean) => void } {
  const engine = useEngine();
  const { communityColors } = usePreferences();
  const isShared = useServerFeature("community-settings");
  const chosen = useAppState(({ nav }) => nav[PERSONAL_WORKSPACE]?.communityThemes);
  return {
    on: (isShared ? chosen : undefined) ?? communityColors,
    set: (next) => {
      updatePreferences({ communityColors: next });
      if (isShared) void changePreferences(engine, PERSONAL_WORKSPACE, { op: "communityThemes", on: next });
    },
  };
}
