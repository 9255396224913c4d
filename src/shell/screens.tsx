/** The screens by the section of the address. Each loads when it is first shown. */
import type { ComponentType } from "react";
import type { Org } from "../application/records/conversations";
import type { Route, RouteSection } from "../application/routes";
import type { ProfileRequest } from "../application/shell-dialogs";
import { lazyDialog } from "../application/ui/lazy-dialog";
import { lazyPiece } from "../application/ui/lazy-piece";

export interface ScreenProps {
  route: Route;
  /** The selected one. */
  community: Org | null;
}

export const SCREENS: Partial<Record<RouteSection, ComponentType<ScreenProps>>> = {};

export interface ConversationScreenProps {
  conversationId: string;
  route: Route;
}

/** Shown in any section whose address names a conversation. */
export const ConversationScreen = lazyPiece<ConversationScreenProps>(
  () => import("../conversation/conversation-screen"),
  { loading: <main className="shell-main" aria-busy /> },
);

/** Beside the conversation: what the address asks for, or what the user keeps open there. */
export const SidePanel: ComponentType<ConversationScreenProps> | null = null;

export const ProfileCard = lazyDialog<{ request: ProfileRequest; onClose: () => void }>(
  () => import("../people/profile-card"),
);
