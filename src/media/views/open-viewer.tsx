/** Opens pictures and videos, in the viewer around them or in one of their own. */
import { type ReactNode, useContext, useState } from "react";
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import { lazyDialog } from "../../application/ui/dialogs/lazy-dialog";
import { OpenAttachmentContext } from "./viewer-context";

/** Loaded when somebody opens the first picture. */
export const MediaViewer = lazyDialog(() => import("./media-viewer"));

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
