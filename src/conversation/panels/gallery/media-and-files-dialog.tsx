/** Everything that a conversation holds besides words, to look through and to save. */
import { useState } from "react";
import { ModalDialog } from "../../../application/ui/dialogs/dialog";
import { Tabs } from "../../../application/ui/tabs";
import { bulkSaveKey } from "./bulk-save";
import { BulkSaveBar, type BulkSelection } from "./bulk-save-bar";
import { FileView, useSenderNames } from "./file-view";
import type { ConversationGallery, GalleryFile } from "./gallery-items";
import { GalleryViewerProvider } from "./gallery-viewer";
import "./media-and-files-dialog.css";

/**
 * Both the first helping and the step of "Show more". With 60 pictures the list shows 24 and
 * offers 36 more, then shows 48 and offers 12, then shows all and the button goes.
 */
const PAGE = 24;

interface MediaAndFilesDialogProps {
  gallery: ConversationGallery;
  onClose: () => void;
}

/**
 * Both tabs share one selection, while the viewer gets only the media, so a file from the other
 * tab has no place among its items and opens nothing there.
 */
export function MediaAndFilesDialog({ gallery, onClose }: MediaAndFilesDialogProps) {
  const { media, files } = gallery;
  // Media and files in one list, so that saving covers both tabs and picks made in one survive a
  // switch to the other.
  const all = [...media, ...files];
  // Starts on the files only when there are some and no media; an entirely empty gallery starts on
  // media. This is worked out at the first render, so items that arrive later don't switch the
  // tab.
  const [view, setView] = useState<keyof ConversationGallery>(
    media.length > 0 || files.length === 0 ? "media" : "files",
  );
  const [count, setCount] = useState(PAGE);
  // Null means that nothing is being selected and clicks open files. An empty set is truthy, so it
  // already counts as selecting, with nothing picked yet.
  const [selected, select] = useState<BulkSelection["selected"]>(null);
  // The conversation is taken from the first item, which relies on the whole gallery coming from a
  // single one.
  const senderNameOf = useSenderNames(all[0]?.conversationId ?? "");
  const shown = gallery[view].slice(0, count);
  const rest = gallery[view].length - shown.length;
  return (
    <ModalDialog title="Media and files" wide onClose={onClose}>
      <GalleryViewerProvider items={media} senderNameOf={senderNameOf} selecting={selected !== null}>
        <div className="media-and-files-dialog">
          {selected ? (
            <BulkSaveBar items={all} selected={selected} onSelect={select} />
          ) : (
            all.length > 1 && (
              <button type="button" className="button secondary small" onClick={() => select(new Set())}>
                Select files to save
              </button>
            )
          )}
          <Tabs
            label="Show"
            tabs={[
              { id: "media", label: `Photos and videos (${media.length})` },
              { id: "files", label: `Files (${files.length})` },
            ]}
            chosen={view}
            onChoose={(next) => {
              setView(next);
              // Each switch starts again at one page, so a long list opened in one tab doesn't
              // make the other draw as much.
              setCount(PAGE);
            }}
          />
          {shown.length === 0 && (
            <p className="faint">
              {view === "media"
                ? "No photos or videos in this conversation yet."
                : "No files in this conversation yet."}
            </p>
          )}
          <ul className={view}>
            {shown.map((item) => (
              <li key={bulkSaveKey(item)}>
                {selected ? (
                  <Choice item={item} selected={selected} onSelect={select} />
                ) : (
                  <FileView item={item} />
                )}
              </li>
            ))}
          </ul>
          {rest > 0 && (
            <button type="button" className="button secondary small" onClick={() => setCount(count + PAGE)}>
              Show more ({rest})
            </button>
          )}
          <p className="faint">
            What's loaded so far. Older ones appear as you scroll back in the conversation.
          </p>
        </div>
      </GalleryViewerProvider>
    </ModalDialog>
  );
}

interface ChoiceProps {
  item: GalleryFile;
  selected: ReadonlySet<string>;
  onSelect: BulkSelection["select"];
}

/** A click anywhere on it picks the file. */
function Choice({ item, selected, onSelect }: ChoiceProps) {
  const key = bulkSaveKey(item);
  const toggle = () => {
    // A copy, because the set held in state is read-only and React redraws only for a new object.
    const next = new Set(selected);
    // The delete returns true if the key was there, which unpicks it; otherwise the key is added.
    if (!next.delete(key)) next.add(key);
    onSelect(next);
  };
  return (
    <label className="media-and-files-dialog-choice">
      <input
        type="checkbox"
        className="checkbox"
        aria-label={`Select ${item.ref.name}`}
        checked={selected.has(key)}
        onChange={toggle}
      />
      {/* What opens or plays at other times only shows what is picked. */}
      <div inert>
        <FileView item={item} />
      </div>
    </label>
  );
}
