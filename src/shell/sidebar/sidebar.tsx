/** What the user can open: their people, or the channels of the selected community. */
import { useLayoutEffect, useRef } from "react";
import type { RouteSection } from "../../application/routes";
import { useAppState } from "../../application/state/engine-context";
import { SkeletonRows } from "../../application/ui/skeleton";
import { useText } from "../../i18n/text";
import { ArchivedConversations, DirectMessageHub, DirectMessageList } from "./direct-messages";
import { keepScrollPosition, scrollPositionOf } from "./scroll-positions";
import "./sidebar.css";

interface SidebarProps {
  orgId: string | null;
  section: RouteSection;
}

export function Sidebar({ section }: SidebarProps) {
  const text = useText();
  const isLoading = useAppState(
    ({ synced, conversations }) => !synced && Object.keys(conversations).length === 0,
  );
  return (
    <div className="sidebar">
      <header className="sidebar-head">
        <strong>{text("side_direct_messages")}</strong>
      </header>
      <ScrolledList place="dms">
        {isLoading ? (
          <SkeletonRows count={8} />
        ) : (
          <>
            <DirectMessageHub section={section} />
            <DirectMessageList />
            <ArchivedConversations />
          </>
        )}
      </ScrolledList>
    </div>
  );
}

/** Comes back to where it was scrolled, for each place of its own. */
function ScrolledList({ place, children }: { place: string; children: React.ReactNode }) {
  const list = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (list.current) list.current.scrollTop = scrollPositionOf(place);
  }, [place]);
  return (
    <div
      ref={list}
      className="sidebar-list scroll"
      onScroll={(event) => keepScrollPosition(place, event.currentTarget.scrollTop)}
    >
      {children}
    </div>
  );
}
