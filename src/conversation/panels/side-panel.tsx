/** What stands beside an open conversation: the panel that the address names, or what the user keeps open there. */
import type { ComponentType } from "react";
import { navigateTo, type Route } from "../../application/navigation/routes";
import { useAppState } from "../../application/state/engine-context";
import { lazyPiece } from "../../application/ui/lazy-piece";
import { PinnedPanel } from "./collections/pinned-panel";
import { DockedMemberPanel, MembersPanel } from "./members/member-panel";
import type { PanelProps } from "./panel-place";
import { SearchPanel } from "./search/search-panel";
import { ThreadPanel } from "./thread-panel";

/** They are the largest, and the least often wanted. */
const DetailsPanel = lazyPiece<PanelProps>(() => import("./details/details-panel"));
const ThreadsPanel = lazyPiece<PanelProps>(() => import("./details/threads-panel"));

const PANELS: Readonly<Record<Exclude<Route["panel"], null>, ComponentType<PanelProps>>> = {
  details: DetailsPanel,
  search: SearchPanel,
  pinned: PinnedPanel,
  threads: ThreadsPanel,
  members: MembersPanel,
  // Without its first message no thread is meant.
  thread: DetailsPanel,
};

interface SidePanelProps {
  conversationId: string;
  route: Route;
}

export default function SidePanel({ conversationId, route }: SidePanelProps) {
  const conversation = useAppState((state) => (state.me ? state.conversations[conversationId] : undefined));
  const { panel, section, threadRoot } = route;
  if (!conversation) return null;
  if (!panel) return <DockedMemberPanel key={conversationId} conversation={conversation} section={section} />;
  const place = { conversation, section, onClose: () => navigateTo({ section, conversationId }) };
  if (panel === "thread" && threadRoot) {
    return <ThreadPanel key={`${conversationId} ${threadRoot}`} {...place} rootId={threadRoot} />;
  }
  const Panel = PANELS[panel];
  return <Panel key={conversationId} {...place} />;
}
