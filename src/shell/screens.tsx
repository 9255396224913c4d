/** The screens by the section of the address. Each loads when it is first shown. */
import type { ComponentType } from "react";
import type { Route } from "../application/routes";
import type { ScreenProps, ScreenSection } from "../application/screens";
import type { ProfileRequest } from "../application/shell-dialogs";
import { lazyDialog } from "../application/ui/lazy-dialog";
import { lazyPiece } from "../application/ui/lazy-piece";

const loading = <main className="shell-main" aria-busy />;

export const SCREENS: Readonly<Record<ScreenSection, ComponentType<ScreenProps>>> = {
  activity: lazyPiece<ScreenProps>(() => import("./activity/activity-view"), { loading }),
  friends: lazyPiece<ScreenProps>(() => import("../people/friends/friends-view"), { loading }),
  settings: lazyPiece<ScreenProps>(() => import("../settings/settings-view"), { loading }),
  later: lazyPiece<ScreenProps>(() => import("./later/later-view"), { loading }),
};

export interface ConversationScreenProps {
  conversationId: string;
  route: Route;
}

/** Shown in any section whose address names a conversation. */
export const ConversationScreen = lazyPiece<ConversationScreenProps>(
  () => import("../conversation/conversation-screen"),
  { loading },
);

/** Beside the conversation: what the address asks for, or what the user keeps open there. */
export const SidePanel = lazyPiece<ConversationScreenProps>(
  () => import("../conversation/panels/side-panel"),
);

export const ProfileCard = lazyDialog<{ request: ProfileRequest; onClose: () => void }>(
  () => import("../people/profile-card"),
);
