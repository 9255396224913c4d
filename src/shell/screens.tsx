/** The screens by the section of the address. Each loads when it is first shown. */
import type { ComponentType } from "react";
import type { Route } from "../application/routes";
import type { ScreenProps, ScreenSection } from "../application/screens";
import type { ProfileRequest } from "../application/shell-dialogs";
import { FailedState } from "../application/ui/empty-state";
import { lazyDialog } from "../application/ui/lazy-dialog";
import { lazyPiece } from "../application/ui/lazy-piece";
import { loadConversationScreen } from "./first-screen";

const PAGE = {
  loading: <main aria-busy />,
  failed: (retry: () => void) => (
    <main>
      <FailedState onRetry={retry} />
    </main>
  ),
};

export const SCREENS: Readonly<Record<ScreenSection, ComponentType<ScreenProps>>> = {
  activity: lazyPiece<ScreenProps>(() => import("./activity/activity-view"), PAGE),
  friends: lazyPiece<ScreenProps>(() => import("../people/friends/friends-view"), PAGE),
  settings: lazyPiece<ScreenProps>(() => import("../settings/settings-view"), PAGE),
  workspace: lazyPiece<ScreenProps>(() => import("../settings/community-settings"), PAGE),
  later: lazyPiece<ScreenProps>(() => import("./later/later-view"), PAGE),
};

export interface ConversationScreenProps {
  conversationId: string;
  route: Route;
}

/** Shown in any section whose address names a conversation. */
export const ConversationScreen = lazyPiece<ConversationScreenProps>(loadConversationScreen, PAGE);

/** Beside the conversation: what the address asks for, or what the user keeps open there. */
export const SidePanel = lazyPiece<ConversationScreenProps>(
  () => import("../conversation/panels/side-panel"),
);

export const ProfileCard = lazyDialog<{ request: ProfileRequest; onClose: () => void }>(
  () => import("../people/profile-card"),
);
