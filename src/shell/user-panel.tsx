/** The signed-in user, at the foot of the sidebar. */
import { ChevronsUpDown } from "lucide-react";
import { useAppState } from "../application/state/engine-context";
import { UserPhotoAvatar } from "../application/ui/user-photos";
import { useProfileMenu } from "./profile-menu";
import "./user-panel.css";

export function UserPanel() {
  const me = useAppState((state) => state.me);
  const menu = useProfileMenu();
  const photoRev = useAppState((state) => (state.me ? state.users[state.me.userId]?.photoRev : null));
  if (!me) return null;
  return (
    <>
      <button
        type="button"
        className="user-panel"
        aria-haspopup="menu"
        aria-expanded={menu.expanded}
        onClick={(event) => menu.open(event.currentTarget)}
      >
        <UserPhotoAvatar
          userId={me.userId}
          name={me.displayName}
          colorIndex={me.avatarColor}
          photoRev={photoRev}
          decorative
        />
        <span className="user-panel-name">
          <strong dir="auto">{me.displayName}</strong>
          <small>@{me.username}</small>
        </span>
        <ChevronsUpDown size={16} aria-hidden />
      </button>
      {menu.ui}
    </>
  );
}
