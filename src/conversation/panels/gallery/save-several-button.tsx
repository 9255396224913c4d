/*
 * Offers a button for the gallery's dialog once media and files together number at least two. The
 * dialog is mounted only while open, so its tab, page and picks start afresh.
 */
import { useState } from "react";
import type { ConversationGallery } from "./gallery-items";
import { MediaAndFilesDialog } from "./media-and-files-dialog";

export function SaveSeveralButton({ gallery }: { gallery: ConversationGallery }) {
  const [isOpen, setOpen] = useState(false);
  if (gallery.media.length + gallery.files.length < 2) return null;
  return (
    <>
      <button type="button" className="button secondary small" onClick={() => setOpen(true)}>
        Save several…
      </button>
      {isOpen && <MediaAndFilesDialog gallery={gallery} onClose={() => setOpen(false)} />}
    </>
  );
}
