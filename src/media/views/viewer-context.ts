/** How a picture or a video in a list finds the viewer around it, and what the viewer says beside it. */
import { createContext } from "react";
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";

/** Opens a file in the viewer around it. */
export const OpenAttachmentContext = createContext<((file: AttachmentRef) => void) | null>(null);

/** The message whose file is shown. */
export interface AttachmentMessage {
  /** A name. */
  sender: string;
  at: number;
  text: string;
  /** The emoji that are offered. */
  quick: readonly string[];
  /** Those that the user has reacted with. */
  reacted: readonly string[];
  onReact: ((emoji: string) => void) | null;
}

export const AttachmentMessageContext = createContext<AttachmentMessage | null>(null);
