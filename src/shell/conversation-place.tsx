/** Where an open conversation stands. Nearly every start shows one, so its parts are loaded before it is drawn. */
import type { Route } from "../application/navigation/routes";
import { lazyPiece } from "../application/ui/lazy-piece";
import { PAGE } from "./page";

interface ConversationPlace {
  conversationId: string;
  route: Route;
}

/** Shown in any section whose address names a conversation. */
export const ConversationScreen = lazyPiece<ConversationPlace>(
  () => import("../conversation/conversation-screen"),
  PAGE,
);

/** Beside the conversation: what the address asks for, or what the user keeps open there. */
export const SidePanel = lazyPiece<ConversationPlace>(() => import("../conversation/panels/side-panel"));
