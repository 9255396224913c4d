/** The menu behind the user's own picture: how they appear, what waits for them, their accounts and the look. */
import {
  Bookmark,
  Inbox,
  LogOut,
  type LucideIcon,
  Settings,
  Smartphone,
  UserRound,
  Users,
} from "lucide-react";
import { useAccountActions } from "../../application/account/account-actions";
import { totalMentions } from "../../application/lists/conversation-lists";
import { navigateTo } from "../../application/navigation/routes";
import { THEMES, updatePreferences, usePreferences } from "../../application/preferences/prefs";
import type { AppState } from "../../application/state/app-state";
import { useAppState, useServerFeature } from "../../application/state/engine-context";
import { type ShowDialog, useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import {
  AnchoredMenu,
  type MenuAnchor,
  type MenuGroup,
  type MenuItem,
  menuChoices,
  useMenuAnchor,
} from "../../application/ui/menus/menu";
import { useText } from "../../i18n/text";
import { UserAvatar } from "../look/user-avatar";
import { useOwnStateEntries } from "./own-state-entries";
import { activeStatusText } from "./own-status";

/**
 * The user's record once it is there; the components below can count on it.
 */
type Me = NonNullable<AppState["me"]>;

/**
 * Gives the menu's state and its `ui` to whatever opens it. The caller has to render `ui`, or
 * opening shows nothing.
 */
export function useProfileMenu() {
  const menu = useMenuAnchor();
  // The dialog is held here and not in ProfileMenu. The menu is unmounted when its anchor goes,
  // and a dialog opened from one of its entries has to outlive it.
  const dialog = useOwnDialog();
  const me = useAppState((state) => state.me);
  // The menu needs both an anchor and a user record, while the dialog is drawn beside it whatever
  // the anchor is.
  const ui = (
    <>
      {menu.anchor && me && <ProfileMenu me={me} menu={menu} show={dialog.show} />}
      {dialog.ui}
    </>
  );
  // `expanded` is for the button's aria-expanded.
  return { open: menu.open, openAt: menu.openAt, expanded: menu.anchor !== null, ui };
}

interface ProfileMenuProps {
  me: Me;
  menu: MenuAnchor;
  show: ShowDialog;
}

/**
 * Mounted only while the menu is open, so its hooks, such as the count of mentions, do no work for
 * a closed one.
 */
function ProfileMenu({ me, menu, show }: ProfileMenuProps) {
  const text = useText();
  const accounts = useAccountActions();
  // Three of the groups come from hooks called right inside this list. They have to run on every
  // render in the same order, so none of them may be put behind a condition; a group that can be
  // missing decides that within its own hook.
  const entries: MenuGroup = [
    { custom: <OwnCard me={me} /> },
    { label: text("me_switch_account"), icon: Users, onSelect: () => accounts.open("switch") },
    { label: text("me_log_out"), icon: LogOut, danger: true, onSelect: () => accounts.open("logout") },
    "separator",
    useOwnStateEntries(me, show),
    "separator",
    usePlaceEntries(),
    "separator",
    useThemeEntries(),
  ];
  return <AnchoredMenu menu={menu} label={text("me_profile")} entries={entries} />;
}

/**
 * The places the menu leads to: first what waits for the user, then pages of the settings.
 */
function usePlaceEntries(): MenuGroup {
  const text = useText();
  // The selector gives a number, and the label below carries it only when it is above 0: with 3
  // mentions " (3)" follows the name.
  const mentions = useAppState(totalMentions);
  const activity = text("top_activity");
  // The route's type is taken from navigateTo itself, so a section or settings page it doesn't
  // know fails to compile.
  const place = (label: string, icon: LucideIcon, route: Parameters<typeof navigateTo>[0]): MenuItem => ({
    label,
    icon,
    onSelect: () => navigateTo(route),
  });
  // The entry for all settings has no page of its own and opens the one for notifications.
  return [
    place(mentions > 0 ? `${activity} (${mentions})` : activity, Inbox, { section: "activity" }),
    place(text("top_saved"), Bookmark, { section: "later" }),
    "separator",
    place(text("me_profile"), UserRound, { section: "settings", settingsPage: "profile" }),
    place(text("settings_devices"), Smartphone, { section: "settings", settingsPage: "devices" }),
    place(text("settings_title"), Settings, { section: "settings", settingsPage: "notifications" }),
  ];
}

/**
 * One entry for each theme, with the current one passed along as the chosen value. The label's key
 * is built from the id, so a new theme also needs a text named "ap_" plus its id.
 */
function useThemeEntries(): MenuGroup {
  const text = useText();
  const { theme } = usePreferences();
  // Choosing also sets `themeChosen`, even when the theme picked is the one already in use.
  return [
    { heading: text("ap_theme") },
    menuChoices(
      THEMES,
      theme,
      (option) => text(`ap_${option}`),
      (option) => updatePreferences({ theme: option, themeChosen: true }),
    ),
  ];
}

/**
 * The head of the menu: picture, names and, if there is one, the status.
 */
function OwnCard({ me }: { me: Me }) {
  const hasStatusEnd = useServerFeature("status-expiry");
  // With the feature, the emoji is shown too and a status past its end is left out. Without it,
  // the plain text is all there is to show.
  const status = hasStatusEnd ? activeStatusText(me) : me.statusText;
  return (
    <div className="user-panel-card">
      <OwnAvatar me={me} size={40} />
      <span className="two-lines">
        <strong dir="auto">{me.displayName}</strong>
        <small>@{me.username}</small>
        {status && <small dir="auto">{status}</small>}
      </span>
    </div>
  );
}

interface OwnAvatarProps {
  me: Me;
  size: number;
  /** With the dot that tells how the user appears. */
  presence?: string;
}

/**
 * Without `presence` both it and `online` stay undefined. With it, anything but "offline" counts
 * as online, so "idle" and "dnd" do too.
 */
export function OwnAvatar({ me, size, presence }: OwnAvatarProps) {
  // The photo's revision is read from the table of all users and not from `me`. It is undefined
  // while the user has no entry there.
  const photoRev = useAppState(({ users }) => users[me.userId]?.photoRev);
  return (
    <UserAvatar
      userId={me.userId}
      name={me.displayName}
      colorIndex={me.avatarColor}
      photoRev={photoRev}
      online={presence === undefined ? undefined : presence !== "offline"}
      presence={presence}
      size={size}
    />
  );
}

/**
 * Opens the menu at the button itself: currentTarget is the button even when the click lands on
 * the picture inside it.
 */
export function ProfileMenuButton() {
  const menu = useProfileMenu();
  const me = useAppState((state) => state.me);
  // Comes after the hooks, whose number must not change between renders. Nothing is drawn until
  // the user's record is there.
  if (!me) return null;
  return (
    <>
      <button
        type="button"
        className="icon-button"
        aria-label="Your profile and settings"
        aria-haspopup="menu"
        aria-expanded={menu.expanded}
        onClick={(event) => menu.open(event.currentTarget)}
      >
        <OwnAvatar me={me} size={26} />
      </button>
      {menu.ui}
    </>
  );
}
