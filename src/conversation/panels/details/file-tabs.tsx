/** The pictures and films of a conversation, and its other files, page by page. */
import { type ReactNode, useMemo, useState } from "react";
import type { Conversation } from "../../../../contract/conversations/conversation-records";
import type { LocalMessage } from "../../../application/messages/local-message";
import { useEngine } from "../../../application/state/engine-context";
import { useAsyncData } from "../../../application/ui/data/async-data";
import { SkeletonRows } from "../../../application/ui/skeleton";
import { Tabs } from "../../../application/ui/tabs";
import { isImageAttachment } from "../../../media/file-types";
import { CollectionControls, CollectionFilter } from "../collections/collection-controls";
import { useMessageCollection } from "../collections/use-message-collection";
import { bulkSaveKey } from "../gallery/bulk-save";
import { FileView, useSenderNames } from "../gallery/file-view";
import {
  collectConversationMedia,
  filterAttachmentsByName,
  type GalleryFile,
} from "../gallery/gallery-items";
import { GalleryViewerProvider } from "../gallery/gallery-viewer";
import { SaveSeveralButton } from "../gallery/save-several-button";
import { useShowMessage } from "../use-show-message";
import { ShowInChatButton } from "./show-in-chat-button";
import "./file-tabs.css";

/**
 * The step by which MediaTab shows its tiles, at first and with each press of "Show more".
 */
const PAGE = 18;

interface FileTabProps {
  conversation: Conversation;
}

/**
 * The const assertion keeps the ids as literal types, from which MediaType is derived. A further
 * entry also needs its own rule in isOfType.
 */
const MEDIA_TYPES = [
  { id: "all", label: "All media" },
  { id: "photos", label: "Photos" },
  { id: "videos", label: "Videos" },
] as const;
type MediaType = (typeof MEDIA_TYPES)[number]["id"];

/**
 * Anything that is not an image passes as a video, so this suits gallery.media only. For "videos"
 * the right-hand comparison is false, and an item passes when isImageAttachment is false as well.
 */
function isOfType({ ref }: GalleryFile, type: MediaType): boolean {
  return type === "all" || isImageAttachment(ref) === (type === "photos");
}

/**
 * Works with three sets of files: the filtered items become tiles, the whole page goes to the
 * viewer, and all that is loaded goes to the button for saving several.
 */
export function MediaTab({ conversation }: FileTabProps) {
  const [type, setType] = useState<MediaType>("all");
  const [typed, setTyped] = useState("");
  const { collection, gallery, loaded } = useGalleryPage(conversation.id, "media");
  const senderNameOf = useSenderNames(conversation.id);
  // Name and type both have to match. They narrow the page at hand, while the viewer below still
  // receives gallery.media unfiltered.
  const items = filterAttachmentsByName(gallery.media, typed).filter((item) => isOfType(item, type));
  // While a page is loading, or after it failed, an empty list does not mean that there is
  // nothing, so the note waits for this.
  const isSettled = !collection.loading && !collection.error;
  return (
    <div className="file-tabs">
      <CollectionControls collection={collection} />
      <Tabs label="Media type" tabs={MEDIA_TYPES} chosen={type} onChoose={setType} />
      <CollectionFilter
        collection={collection}
        label="Search media on this page"
        value={typed}
        onValue={setTyped}
      />
      {items.length === 0 && isSettled && <p className="panel-note">No photos or videos on this page.</p>}
      <GalleryViewerProvider items={gallery.media} senderNameOf={senderNameOf}>
        {/* What was asked for begins at its beginning. */}
        <Files key={`${type} ${typed}`} conversationId={conversation.id} items={items} most={PAGE} tiles />
      </GalleryViewerProvider>
      {collection.loading && !collection.page && <SkeletonRows of="people" />}
      <SaveSeveralButton gallery={loaded} />
    </div>
  );
}

/**
 * Gives Files no limit, so the matching files of the page stand there at once and "Show more" does
 * not appear. That is also why no key is needed to start over when the filter changes.
 */
export function FilesTab({ conversation }: FileTabProps) {
  const [typed, setTyped] = useState("");
  const { collection, gallery, loaded } = useGalleryPage(conversation.id, "files");
  const items = filterAttachmentsByName(gallery.files, typed);
  const isSettled = !collection.loading && !collection.error;
  return (
    <div className="file-tabs">
      <CollectionControls collection={collection} />
      <CollectionFilter collection={collection} label="Search files" value={typed} onValue={setTyped} />
      {items.length === 0 && isSettled && (
        <p className="panel-note">{typed ? "No files match on this page." : "No files on this page."}</p>
      )}
      <Files conversationId={conversation.id} items={items} />
      {collection.loading && !collection.page && <SkeletonRows of="people" />}
      <SaveSeveralButton gallery={loaded} />
    </div>
  );
}

/** All that any page, and the conversation itself, have brought so far. */
function useLoadedGallery(conversationId: string, page: readonly LocalMessage[] | undefined) {
  const { store } = useEngine();
  const find = async () => {
    const hasFiles = ({ attachments }: LocalMessage) => attachments.length > 0;
    // No limit on the number: the whole of what the store holds for this conversation is searched,
    // and messages without attachments are passed over.
    const newestFirst = await store.findMessages(hasFiles, Number.POSITIVE_INFINITY, conversationId);
    // Turned round, so that the collecting begins with the oldest message.
    return collectConversationMedia(newestFirst.reverse());
  };
  // The search does not read page itself; it is listed so that the arrival of another page starts
  // the search again.
  return useAsyncData(find, [store, conversationId, page]).data;
}

/**
 * Splits what is listed from what can be saved. The gallery holds the current page alone; loaded
 * holds the store's findings and falls back to the gallery until there are some.
 */
function useGalleryPage(conversationId: string, kind: "media" | "files") {
  const collection = useMessageCollection({ conversationId, kind });
  // Undefined before the first page. The memo depends on this value and not on the empty array put
  // in its place, which would be new at each render.
  const messages = collection.page?.messages;
  const gallery = useMemo(() => collectConversationMedia(messages ?? []), [messages]);
  return { collection, gallery, loaded: useLoadedGallery(conversationId, messages) ?? gallery };
}

interface FilesProps {
  conversationId: string;
  items: readonly GalleryFile[];
  /** How many are shown at first, and added each time. */
  most?: number;
  /** Side by side, as pictures are looked through. */
  tiles?: boolean;
}

function Files({ conversationId, items, most = items.length, tiles = false }: FilesProps): ReactNode {
  const { warning, show } = useShowMessage(conversationId);
  // Lives in this component, so the changing key in MediaTab mounts it anew and sets it back to 1.
  const [pages, setPages] = useState(1);
  // With 40 items and most at 18, the first page shows 18 and leaves 22, the second shows 36 and
  // leaves 4. The third asks for 54, but slice stops at the end, so all 40 are shown and the
  // button goes.
  const shown = items.slice(0, most * pages);
  const rest = items.length - shown.length;
  return (
    <>
      {warning && (
        <p className="panel-note" role="status">
          {warning}
        </p>
      )}
      <ul className={tiles ? "file-tabs-tiles" : undefined}>
        {shown.map((item) => (
          <li key={bulkSaveKey(item)}>
            <FileView item={item}>
              <ShowInChatButton onClick={() => void show(item.messageId)} />
            </FileView>
          </li>
        ))}
      </ul>
      {rest > 0 && (
        <button type="button" className="button secondary small" onClick={() => setPages(pages + 1)}>
          Show more ({rest})
        </button>
      )}
    </>
  );
}
