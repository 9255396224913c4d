/** The ways to the main places on a phone. */
import { Home, Inbox } from "lucide-react";
import type { ReactNode } from "react";
import { navigateTo, type RouteSection } from "../../application/navigation/routes";
import { useAppState } from "../../application/state/engine-context";
import { CountMark } from "../../application/ui/count-mark";
import { UserPhotoAvatar } from "../../application/ui/pictures/user-photos";
import { useText } from "../../i18n/text";
import { useIncomingRequestCount } from "../../people/friends/known-connections";
import { mentionCount, unreadDirectCount } from "../lists/shown-conversations";
import "./phone-tab-bar.css";

export function PhoneTabBar({ section }: { section: RouteSection }) {
  const text = useText();
  const me = useAppState((state) => state.me);
  const photoRev = useAppState((state) => (state.me ? state.users[state.me.userId]?.photoRev : null));
  const messages = useAppState(unreadDirectCount) + useIncomingRequestCount();
  const mentions = useAppState(mentionCount);
  return (
    <nav className="phone-tab-bar" aria-label="Sections">
      <Tab label={text("nav_home")} current={section === "home" || section === "lobby"} to="home">
        <Home size={22} aria-hidden />
      </Tab>
      <Tab label={text("nav_messages")} current={section === "dms" || section === "friends"} to="dms">
        <img src="/pipkin-96.webp" width={24} height={24} alt="" />
        <CountMark count={messages} kind="direct" over="icon" />
      </Tab>
      <Tab label={text("nav_activity")} current={section === "activity"} to="activity">
        <Inbox size={22} aria-hidden />
        <CountMark count={mentions} kind="mention" over="icon" />
      </Tab>
      {me && (
        <Tab label={text("nav_you")} current={section === "settings" || section === "later"} to="settings">
          <UserPhotoAvatar
            userId={me.userId}
            name={me.displayName}
            colorIndex={me.avatarColor}
            photoRev={photoRev}
            size={24}
            decorative
          />
        </Tab>
      )}
    </nav>
  );
}

interface TabProps {
  label: string;
  current: boolean;
  to: RouteSection;
  children: ReactNode;
}

function Tab({ label, current, to, children }: TabProps) {
  return (
    <button
      type="button"
      aria-current={current ? "page" : undefined}
      onClick={() => navigateTo(to === "settings" ? { section: to, settingsPage: "you" } : { section: to })}
    >
      <span className="marked-icon">{children}</span>
      {label}
    </button>
  );
}
