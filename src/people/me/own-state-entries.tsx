/** How the user appears to others, and when they are left alone. */
import { BellOff, CircleDot, Smile } from "lucide-react";
import type { AppState } from "../../application/state/app-state";
import { useServerFeature } from "../../application/state/engine-context";
import { lazyDialog } from "../../application/ui/dialogs/lazy-dialog";
import type { ShowDialog } from "../../application/ui/dialogs/own-dialog";
import type { MenuGroup } from "../../application/ui/menus/menu";
import { formatClockTime } from "../../i18n/dates";
import { useText } from "../../i18n/text";
import { effectivePresenceMode, PRESENCE_MODE_KEYS } from "../presence";
import { activeStatusText } from "./own-status";

/**
 * The import() runs only when its function is called, so the menu can be built without the code of
 * the three dialogs.
 */
const PresenceDialog = lazyDialog(() => import("./presence-dialog"));
const StatusDialog = lazyDialog(() => import("./status-dialog"));
const PauseDialog = lazyDialog(() => import("./pause-notifications-dialog"));

/**
 * Calls hooks, so the caller has to call it on every render, outside any condition. It only builds
 * entries: the dialog itself appears where the owner of `show` renders it.
 */
export function useOwnStateEntries(me: NonNullable<AppState["me"]>, show: ShowDialog): MenuGroup {
  const text = useText();
  const hasModes = useServerFeature("presence-modes");
  const hasStatusEnd = useServerFeature("status-expiry");
  // The clock is read while rendering, so the labels are right for the moment the menu is drawn.
  const mode = effectivePresenceMode(me.presenceMode, me.presenceUntil, Date.now());
  const { notificationsPausedUntil: paused } = me;
  // Both empty values are ruled out by name, which also lets TypeScript treat `paused` as a number
  // where the label formats it. An end equal to now counts as over.
  const isPaused = paused !== null && paused !== undefined && paused > Date.now();
  // A server without a feature leaves `false` in place of its entries.
  return [
    hasModes && {
      label: text("me_presence", { mode: text(PRESENCE_MODE_KEYS[mode]) }),
      icon: CircleDot,
      onSelect: () => show((onClose) => <PresenceDialog onClose={onClose} />),
    },
    hasStatusEnd && [
      {
        label: text(activeStatusText(me) ? "me_change_status" : "me_set_status"),
        icon: Smile,
        onSelect: () => show((onClose) => <StatusDialog onClose={onClose} />),
      },
      {
        label: isPaused ? text("me_paused", { time: formatClockTime(paused) }) : text("me_pause"),
        icon: BellOff,
        onSelect: () => show((onClose) => <PauseDialog onClose={onClose} />),
      },
    ],
  ];
}
