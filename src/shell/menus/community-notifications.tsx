/** How loudly a community calls the user: muted for a while or for good, or at a level of its own. */
import { Bell, BellOff } from "lucide-react";
import type { Org } from "../../../contract/communities/community-records";
import { communityMutedUntil, communityNotifyLevel } from "../../../contract/conversations/notify-rules";
import {
  everyoneMentionsAllowed,
  MUTE_FOREVER,
  NOTIFY_LEVELS,
} from "../../../contract/conversations/workspace-prefs";
import { NOTIFY_LEVEL_LABELS } from "../../application/preferences/notify-levels";
import type { PrefOp } from "../../application/preferences/workspace-prefs-changes";
import { changePreferences } from "../../application/preferences/workspace-prefs-sync";
import { useAppState, useEngine, useServerFeature } from "../../application/state/engine-context";
import type { ShowDialog } from "../../application/ui/dialogs/own-dialog";
import { type MenuGroup, type MenuItem, menuChoices } from "../../application/ui/menus/menu";
import { MUTE_DURATIONS } from "../../community/channels/waits";
import { formatEnd } from "../../i18n/dates";
import { CommunityNotificationsDialog } from "../sidebar/community/community-notifications-dialog";

/**
 * The callers name just the fields they change, and the "op" that marks the kind of change is
 * added in one place.
 */
type Change = (change: Omit<PrefOp<"community">, "op">) => void;

/**
 * Mute and notification level are separate settings of the same preferences, and each choice sends
 * a change with its own field alone. Without the server feature the group is empty.
 */
export function useCommunityNotificationEntries({ id: orgId, name }: Org, show: ShowDialog): MenuGroup {
  const engine = useEngine();
  const isOffered = useServerFeature("community-preferences");
  const prefs = useAppState(({ nav }) => nav[orgId]);
  if (!isOffered) return [];
  const change: Change = (community) =>
    void changePreferences(engine, orgId, { op: "community", ...community });
  const ignoresEveryone = !everyoneMentionsAllowed(prefs);
  const openMore = () =>
    show((onClose) => <CommunityNotificationsDialog orgId={orgId} name={name} onClose={onClose} />);
  // The hint shows what communityNotifyLevel makes of the preferences, while the marked choice in
  // the submenu is the stored level, or "all" when none is stored.
  return [
    muteEntry(communityMutedUntil(prefs), change),
    {
      label: "Notification settings",
      hint: NOTIFY_LEVEL_LABELS[communityNotifyLevel(prefs)],
      icon: Bell,
      submenu: [
        ...menuChoices(
          NOTIFY_LEVELS,
          prefs?.community?.level ?? "all",
          (level) => NOTIFY_LEVEL_LABELS[level],
          (level) => change({ level }),
        ),
        "separator",
        {
          label: "Ignore @everyone",
          toggle: true,
          checked: ignoresEveryone,
          // Sends the opposite of what the checkmark shows: checked means true, so a click sends
          // false.
          onSelect: () => change({ suppressEveryone: !ignoresEveryone }),
        },
        { label: "More settings…", onSelect: openMore },
      ],
    },
  ];
}

/**
 * An end of null means not muted and gives the list of durations; a number gives a single item
 * that unmutes. The end isn't compared with the clock here, so one that has passed must already
 * arrive as null.
 */
function muteEntry(end: number | null, change: Change): MenuItem {
  if (end === null) {
    const submenu = MUTE_DURATIONS.map(({ label, ms }) => ({
      label,
      // The clock is read on the click, so time spent with the menu open doesn't shorten the mute.
      // A duration of 3600000 ms chosen at time T ends at T + 3600000, and a null duration stands
      // for no end.
      onSelect: () => change({ mutedUntil: ms === null ? MUTE_FOREVER : Date.now() + ms }),
    }));
    return { label: "Mute community", icon: BellOff, submenu };
  }
  // A mute without an end has no moment to show, so the marker value must not reach formatEnd.
  const hint = end === MUTE_FOREVER ? undefined : `Until ${formatEnd(end)}`;
  // Null clears the end, which brings back the duration list the next time the menu is drawn.
  return { label: "Unmute community", hint, icon: Bell, onSelect: () => change({ mutedUntil: null }) };
}
