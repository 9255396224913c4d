/** Closing a community to newcomers for a while, for those who keep order in it. */
import { Lock, LockOpen } from "lucide-react";
import type { Org } from "../../../contract/communities/community-records";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import type { MenuGroup } from "../../application/ui/menus/menu";
import {
  type LockDuration,
  MENU_LOCK_DURATIONS,
  pauseOrLockCommunity,
} from "../../community/moderation/safety";
import { useOrgDetail } from "../../community/permissions/access";
import { formatEnd } from "../../i18n/dates";

export function useLockEntries({ id: orgId, lockedUntil, invitesPausedUntil }: Org): MenuGroup {
  const engine = useEngine();
  const { canManageOrg, canBan } = useOrgDetail(orgId).perms;
  const isLock = useServerFeature("community-safety");
  const canPause = useServerFeature("security-actions");
  if (!(isLock || canPause) || !(canManageOrg || canBan)) return [];
  const change = (duration: LockDuration | null) => {
    const failed = `Couldn't ${duration ? "lock" : "unlock"} the community. Try again.`;
    pauseOrLockCommunity(engine, orgId, duration, isLock).catch(() => engine.notice("error", failed));
  };
  const until = (isLock ? lockedUntil : invitesPausedUntil) ?? 0;
  if (until > Date.now()) {
    const hint = `Locked until ${formatEnd(until)}`;
    return [{ label: "Unlock community", hint, icon: LockOpen, onSelect: () => change(null) }];
  }
  const meaning = isLock ? "Nobody new can join and only moderators can chat." : "Nobody new can join.";
  return [
    {
      label: "Lock community",
      icon: Lock,
      submenu: [
        { heading: `Lock for how long? ${meaning}` },
        ...MENU_LOCK_DURATIONS.map((duration) => ({
          label: duration.label,
          onSelect: () => change(duration),
        })),
        "separator",
        { label: "Cancel" },
      ],
    },
  ];
}
