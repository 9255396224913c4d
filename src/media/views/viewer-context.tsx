/** How a picture or a video in a list finds the viewer around it, and what the viewer says beside it. */
import { createContext, type ReactNode, useContext, useState } from "react";
import { lazyDialog } from "../../application/ui/lazy-dialog";
import type { AttachmentRef } from "../attachment-ref";

/** Loaded when somebody opens the first picture. */
export const MediaViewer = lazyDialog(() => import("./media-viewer"));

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

/** `own` is a viewer for this file alone, where there is none around it. */
export function useMediaViewer(file: AttachmentRef): { open: () => void; own: ReactNode } {
  const openAround = useContext(OpenAttachmentContext);
  const [isOpen, setOpen] = useState(false);
  if (openAround) return { open: () => openAround(file), own: null };
  const own = isOpen && (
    <MediaViewer items={[file]} at={0} onMove={() => {}} onClose={() => setOpen(false)} />
  );
  return { open: () => setOpen(true), own };
}
