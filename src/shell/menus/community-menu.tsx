/** What can be done with a community, from its name, its place in the rail and the empty space of its list. */
import type { ReactNode } from "react";
import type { Org } from "../../../contract/communities/community-records";
import { type ShowDialog, useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import {
  AnchoredMenu,
  type MenuAnchor,
  type MenuGroup,
  useMenuAnchor,
} from "../../application/ui/menus/menu";
import { useBotsEntries, useTicketEntries } from "./bots";
import { useCommunityNotificationEntries } from "./community-notifications";
import { PRIVACY_ENTRY, useArrangeEntries, useCommunitySettingsEntry } from "./community-places";
import { useCopyEntries } from "./copying";
import { useCreateEntries, useEventEntries } from "./creating";
import { useFilterEntries } from "./hiding";
import { useInviteEntries, useJoinEntries } from "./inviting";
import { leaveEntries } from "./leaving";
import { useLockEntries } from "./locking";
import { useNicknameEntries } from "./nickname";
import { useOnboardingEntries } from "./onboarding";
import { useCommunityReadEntries } from "./reading";

/** With `ui`, which draws the menu and the dialogs that it opens. */
export function useCommunityMenu(org: Org | null): MenuAnchor & { ui: ReactNode } {
  // Both the menu's anchor and the dialog's state live in this hook, above the menu itself, so
  // what an entry opens does not depend on the menu staying mounted.
  const menu = useMenuAnchor();
  const dialog = useOwnDialog();
  // The menu is mounted only with an anchor and a community, so its many entry hooks don't run
  // while it is closed. The dialog's ui stands outside that condition: inside it, a dialog opened
  // from an entry would vanish as soon as the menu closes.
  const ui = (
    <>
      {menu.anchor && org && <CommunityMenu org={org} show={dialog.show} menu={menu} />}
      {dialog.ui}
    </>
  );
  // The anchor's own fields are spread out, so the caller opens the menu through the returned
  // object and has to draw ui somewhere.
  return { ...menu, ui };
}

interface CommunityMenuProps {
  org: Org;
  show: ShowDialog;
  menu: MenuAnchor;
}

/**
 * Takes a community that is never null, as useCommunityMenu has checked it, so the hooks below can
 * use its id without a test.
 */
function CommunityMenu({ org, show, menu }: CommunityMenuProps) {
  const { id: orgId, name } = org;
  // The order here is the order in the menu, and for the hooks also React's call order, so none
  // may become conditional. PRIVACY_ENTRY is a constant and leaveEntries a plain function; these
  // two are free of that rule.
  const entries: MenuGroup = [
    useCommunityReadEntries(orgId),
    "separator",
    useInviteEntries(orgId),
    useCommunitySettingsEntry(orgId),
    useBotsEntries(orgId),
    useCreateEntries(orgId, show),
    useLockEntries(org),
    useNicknameEntries(orgId, show),
    useTicketEntries(org, show),
    useOnboardingEntries(org, show),
    useCommunityNotificationEntries(org, show),
    "separator",
    useFilterEntries(orgId),
    PRIVACY_ENTRY,
    useArrangeEntries(show),
    useEventEntries(orgId),
    useJoinEntries(),
    useCopyEntries("community", org),
    "separator",
    leaveEntries(org, show),
  ];
  return <AnchoredMenu menu={menu} label={name} entries={entries} />;
}
