/** The screens by the section of the address. Each loads when it is first shown. */
import type { ComponentType } from "react";
import type { RouteSection } from "../application/routes";
import { lazyPiece } from "../application/ui/lazy-piece";

export const SCREENS: Partial<Record<RouteSection, ComponentType>> = {};

/** Shown over any section whose address names a conversation. */
export const ConversationScreen = lazyPiece<{ conversationId: string }>(
  () => import("../conversation/conversation-screen"),
);
