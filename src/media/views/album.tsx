/** Several photos of one message, side by side. */
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import { safeAttachmentName } from "../file-names";
import { albumExtraCount, albumRows } from "./attachment-kinds";
import { useMediaViewer } from "./open-viewer";
import { PreviewPicture, usePicturePreview } from "./picture-tile";
import "./album.css";

export function Album({ items }: { items: readonly AttachmentRef[] }) {
  const rows = albumRows(items.length);
  // The last place that is drawn, not the last photo: six photos fill the places 0 to 3, so this
  // is 3.
  const last = rows.flat().length - 1;
  return (
    <fieldset className="album" aria-label={`${items.length} photos`}>
      {rows.map((row) => (
        <div key={row[0]} className="album-row">
          {row.map((place) => {
            const file = items[place];
            // Only the last drawn tile stands for the rest. Of six photos, the one at place 3
            // shows +2 and the others get 0.
            const more = place === last ? albumExtraCount(items.length) : 0;
            return file && <AlbumTile key={file.id} file={file} more={more} />;
          })}
        </div>
      ))}
    </fieldset>
  );
}

interface AlbumTileProps {
  file: AttachmentRef;
  /** How many photos it stands for besides itself. */
  more: number;
}

/**
 * A tile that stands for others names their number in its label instead of its own file, because
 * pressing it is the way to the photos that aren't drawn.
 */
function AlbumTile({ file, more }: AlbumTileProps) {
  const preview = usePicturePreview(file);
  const viewer = useMediaViewer(file);
  const name = safeAttachmentName(file.name);
  return (
    <>
      <button
        ref={preview.place}
        type="button"
        className="picture-tile-open"
        aria-label={more > 0 ? `Open photos, ${more} more` : `Open image ${name}`}
        onClick={viewer.open}
      >
        <PreviewPicture preview={preview} name={name} />
        {more > 0 && <span className="album-more">+{more}</span>}
      </button>
      {viewer.own}
    </>
  );
}
