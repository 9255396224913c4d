/** What can be done with the picture or video in the viewer. */
import { Copy, Download, Ellipsis, ExternalLink, Share2, X } from "lucide-react";
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import { errorMessageOr } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { AnchoredMenu, type MenuAnchor, type MenuGroup } from "../../application/ui/menus/menu";
import { offerAddress } from "../../application/ui/offer-file";
import { safeAttachmentName } from "../file-names";
import { isVideoAttachment } from "./attachment-kinds";
import { copyImageToClipboard } from "./copy-image";

/** The desktop's windows show the app alone. */
const HAS_TABS = window.vantroDesktop === undefined;

/**
 * Whatever isn't a video counts as a photo. The word is put into labels and also decides whether
 * the menu offers to copy.
 */
const kindOf = (file: AttachmentRef) => (isVideoAttachment(file) ? "video" : "photo");
/**
 * With "noopener" the new tab gets no handle on this window.
 */
const openInTab = (url: string) => window.open(url, "_blank", "noopener");

interface ViewerToolbarProps {
  file: AttachmentRef;
  /** Null until the file is there. */
  url: string | null;
  /**
   * Gets the pressed button, so that the owner of the menu knows where to anchor it. It isn't
   * called before `url` is there.
   */
  onMenu: (button: HTMLElement) => void;
  onClose: () => void;
}

/**
 * `aria-disabled` merely announces the state and the buttons still get clicks, so each handler
 * checks `url` for itself. Closing works at any time. `VideoPlayer` looks for `data-autofocus`,
 * which the close button carries, to move the focus away from it.
 */
export function ViewerToolbar({ file, url, onMenu, onClose }: ViewerToolbarProps) {
  const kind = kindOf(file);
  // Not "disabled" while the next picture loads: the keyboard would lose its place.
  return (
    <div className="media-viewer-toolbar" role="toolbar" aria-label={`${kind} actions`}>
      <button
        type="button"
        className="icon-button"
        aria-label={`Download ${kind}`}
        title="Download"
        aria-disabled={!url || undefined}
        onClick={() => url && offerAddress(url, safeAttachmentName(file.name))}
      >
        <Download size={20} aria-hidden />
      </button>
      {HAS_TABS && (
        <button
          type="button"
          className="icon-button"
          aria-label="Open in a new tab"
          aria-disabled={!url || undefined}
          onClick={() => url && openInTab(url)}
        >
          <ExternalLink size={20} aria-hidden />
        </button>
      )}
      <button
        type="button"
        className="icon-button"
        aria-label="More"
        aria-haspopup="menu"
        aria-disabled={!url || undefined}
        onClick={({ currentTarget }) => url && onMenu(currentTarget)}
      >
        <Ellipsis size={20} aria-hidden />
      </button>
      <button type="button" className="icon-button" aria-label="Close" data-autofocus onClick={onClose}>
        <X size={20} aria-hidden />
      </button>
    </div>
  );
}

/**
 * Neither `url` nor `blob` may be null here, unlike in the toolbar, so the menu can be drawn only
 * once the file is loaded. Sharing takes the blob; the other entries take the address.
 */
interface ViewerMenuProps {
  file: AttachmentRef;
  url: string;
  blob: Blob;
  menu: MenuAnchor;
}

export function ViewerMenu({ file, url, blob, menu }: ViewerMenuProps) {
  const engine = useEngine();
  const copy = async () => {
    const isCopied = await copyImageToClipboard(url);
    if (isCopied) engine.notice("info", "Image copied.");
    else engine.notice("error", "Vantro can't copy this image. Download it instead.");
  };
  // Null means that there is nothing to say, either because it worked or because the user changed
  // their mind.
  const share = async () => {
    const problem = await shareFile(file, blob);
    if (problem) engine.notice("error", problem);
  };
  const kind = kindOf(file);
  // An entry that doesn't apply becomes `false` in its place. For a video on the desktop, where
  // the browser has no `share`, only the download is left.
  const entries: MenuGroup = [
    {
      label: `Download ${kind}`,
      icon: Download,
      onSelect: () => offerAddress(url, safeAttachmentName(file.name)),
    },
    kind === "photo" && { label: "Copy image", icon: Copy, onSelect: () => void copy() },
    "share" in navigator && { label: "Share original…", icon: Share2, onSelect: () => void share() },
    HAS_TABS && { label: "Open in a new tab", icon: ExternalLink, onSelect: () => openInTab(url) },
  ];
  return (
    <AnchoredMenu menu={menu} label={kind === "photo" ? "Photo" : "Video"} entries={entries} align="end" />
  );
}

/** Answers what is to be said when it didn't work. */
async function shareFile({ name }: AttachmentRef, blob: Blob): Promise<string | null> {
  // The block also holds the making of the file and the check, so whatever throws there turns into
  // a message instead of a rejected promise.
  try {
    const files = [new File([blob], safeAttachmentName(name), { type: blob.type })];
    // That `share` exists doesn't mean that it takes this kind of file, so the file itself is
    // asked about. Without `canShare` the call gives undefined, which counts as a no.
    if (!navigator.canShare?.({ files })) {
      return "This computer cannot share this file. Download the original instead.";
    }
    // Browsers allow this only shortly after a click. Nothing is awaited before it, which is why
    // the blob comes in ready; loading it here could use up that time.
    await navigator.share({ files });
    return null;
  } catch (error) {
    // Closing the system's share sheet rejects with an `AbortError`, which is no failure to
    // report.
    const isOwnWish = error instanceof DOMException && error.name === "AbortError";
    return isOwnWish ? null : errorMessageOr(error, "Couldn't share this file.");
  }
}
