/** How pictures, films and other files are shown and opened. The area of files and media puts its views here. */
import type { ComponentType, Context } from "react";
import type { AttachmentRef } from "../../../media/attachment-ref";

/** What the viewer says and offers beside a file. */
export interface AttachmentMessage {
  sender: string;
  at: number;
  text: string;
  quick: readonly string[];
  reacted: readonly string[];
  onReact: ((emoji: string) => void) | null;
}

interface MediaViews {
  /** A picture, a film or sound. */
  MediaAttachment: ComponentType<{ file: AttachmentRef }>;
  FileAttachment: ComponentType<{ file: AttachmentRef }>;
  MediaViewer: ComponentType<{
    items: readonly AttachmentRef[];
    at: number;
    onMove: (index: number) => void;
    onClose: () => void;
  }>;
  /** Opens a file in the viewer around it. */
  OpenAttachmentContext: Context<((file: AttachmentRef) => void) | null>;
  AttachmentMessageContext: Context<AttachmentMessage | null>;
}

export const MEDIA_VIEWS = null as MediaViews | null;
