/** The menu behind the user's own picture. */
import { LogOut, UserPlus, Users } from "lucide-react";
import { useAccountActions } from "../application/account/account-actions";
import { useAppState } from "../application/state/engine-context";
import { PopupMenu, useMenuAnchor } from "../application/ui/menu";
import { UserPhotoAvatar } from "../application/ui/user-photos";

export function useProfileMenu() {
  const { add, open } = useAccountActions();
  const menu = useMenuAnchor();
  const ui = menu.anchor && (
    <PopupMenu
      anchor={menu.anchor}
      label="Profile"
      onClose={menu.close}
      onDone={menu.close}
      entries={[
        { label: "Switch account", icon: <Users size={16} />, onSelect: () => open("switch") },
        { label: "Add account", icon: <UserPlus size={16} />, onSelect: add },
        "separator",
        { label: "Log out", icon: <LogOut size={16} />, danger: true, onSelect: () => open("logout") },
      ]}
    />
  );
  return { open: menu.open, expanded: menu.anchor !== null, ui };
}

export function ProfileMenuButton() {
  const menu = useProfileMenu();
  const me = useAppState((state) => state.me);
  const photoRev = useAppState((state) => (state.me ? state.users[state.me.userId]?.photoRev : null));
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
        <UserPhotoAvatar
          userId={me.userId}
          name={me.displayName}
          colorIndex={me.avatarColor}
          photoRev={photoRev}
          size={26}
          decorative
        />
      </button>
      {menu.ui}
    </>
  );
}
