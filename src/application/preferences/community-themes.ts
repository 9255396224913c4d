/** Whether communities show in their own colours: the same on all devices once it was chosen. */
import { PERSONAL_WORKSPACE } from "../../../contract/conversations/workspace-prefs";
import { useAppState, useEngine, useServerFeature } from "../state/engine-context";
import { updatePreferences, usePreferences } from "./prefs";
import { changePreferences } from "./workspace-prefs-sync";

/**
 * Where the server shares the choice, it wins over this device's own setting. Until one was made
 * it is undefined and the device's setting counts, whereas a shared `false` stands even if the
 * device says `true`.
 */
export function useCommunityThemes(): { on: boolean; set: (on: boolean) => void } {
  const engine = useEngine();
  const { communityColors } = usePreferences();
  const isShared = useServerFeature("community-settings");
  const chosen = useAppState(({ nav }) => nav[PERSONAL_WORKSPACE]?.communityThemes);
  return {
    on: (isShared ? chosen : undefined) ?? communityColors,
    set: (next) => {
      // Stored on the device in either case, so it also holds with a server that can't share it.
      updatePreferences({ communityColors: next });
      if (isShared) void changePreferences(engine, PERSONAL_WORKSPACE, { op: "communityThemes", on: next });
    },
  };
}
