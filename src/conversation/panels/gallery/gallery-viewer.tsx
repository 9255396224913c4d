/** Lets a list of pictures and films open in one viewer, which steps from each to the next. */
import { type ReactNode, useMemo, useState } from "react";
import { MediaViewer } from "../../../media/views/open-viewer";
import { AttachmentMessageContext, OpenAttachmentContext } from "../../../media/views/viewer-context";
import type { GalleryFile } from "./gallery-items";

interface GalleryViewerProviderProps {
  items: readonly GalleryFile[];
  senderNameOf: (item: GalleryFile) => string;
  /** A click picks a file now, and opens none. */
  selecting?: boolean;
  children: ReactNode;
}

export function GalleryViewerProvider(props: GalleryViewerProviderProps) {
  const { items, senderNameOf, selecting = false, children } = props;
  const [openId, setOpenId] = useState<string | null>(null);
  const open = useMemo(() => (selecting ? () => {} : ({ id }: { id: string }) => setOpenId(id)), [selecting]);
  const at = items.findIndex(({ ref }) => ref.id === openId);
  const item = items[at];
  // Nobody reacts to a message from its gallery.
  const message = item && {
    sender: senderNameOf(item),
    at: item.at,
    text: "",
    quick: [],
    reacted: [],
    onReact: null,
  };
  return (
    <OpenAttachmentContext value={open}>
      {children}
      {message && (
        <AttachmentMessageContext value={message}>
          <MediaViewer
            items={items.map(({ ref }) => ref)}
            at={at}
            onMove={(index) => setOpenId(items[index]?.ref.id ?? null)}
            onClose={() => setOpenId(null)}
          />
        </AttachmentMessageContext>
      )}
    </OpenAttachmentContext>
  );
}
