/** Pictures and videos over the whole window, one at a time, with what was said about them. */
import { ChevronLeft, ChevronRight, LoaderCircle } from "lucide-react";
import { useContext, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import { onRouteChange } from "../../application/navigation/routes";
import { dialogFocusStack, openMenus, useFocusTrap } from "../../application/ui/keys/focus";
import { isEditableTarget } from "../../application/ui/keys/focus-stops";
import { useMenuAnchor } from "../../application/ui/menus/menu";
import { useKeyDown } from "../../application/ui/use-key-down";
import { isRightToLeft } from "../../application/ui/viewport";
import { formatFullDate } from "../../i18n/dates";
import { safeAttachmentName } from "../file-names";
import { formatPixels, isVideoAttachment } from "./attachment-kinds";
import { ImageViewer } from "./image-viewer";
import { type AttachmentUrl, useAttachmentUrl } from "./use-attachment-url";
import { useSwipe } from "./use-swipe";
import { VideoPlayer } from "./video-player";
import { ViewerMenu, ViewerToolbar } from "./viewer-actions";
import { AttachmentMessageContext } from "./viewer-context";
import { ViewerFoot } from "./viewer-foot";
import "./media-viewer.css";

/** A hand is never quite still when it clicks. */
const SHORTEST_DRAG = 5;

interface MediaViewerProps {
  /**
   * The list may shrink while the viewer is open, so the place may point past its end.
   */
  items: readonly AttachmentRef[];
  /** The place of the one that is shown. */
  at: number;
  onMove: (at: number) => void;
  onClose: () => void;
}

export default function MediaViewer(props: MediaViewerProps) {
  const { items, at, onClose } = props;
  const file = items[at];
  const isGone = file === undefined;
  // Lets the effect call the latest handler while it depends on nothing but whether the file is
  // gone.
  const close = useEffectEvent(onClose);
  // Closing waits for the effect, because a component may not change its parent's state while it
  // renders.
  useEffect(() => {
    // Its message was deleted meanwhile.
    if (isGone) close();
  }, [isGone]);
  return file ? <OpenViewer {...props} file={file} /> : null;
}

function OpenViewer({ file, items, at, onMove, onClose }: MediaViewerProps & { file: AttachmentRef }) {
  const dialog = useRef<HTMLDivElement>(null);
  // What the last press on the stage hit, and where. The click that follows needs both to tell a
  // wish to close from a drag.
  const pressed = useRef<{ ground: boolean; x: number; y: number }>(null);
  // Loaded once up here, so that the toolbar, the menu and the picture share one address.
  const loaded = useAttachmentUrl(file, true);
  const menu = useMenuAnchor();
  const message = useContext(AttachmentMessageContext);
  const name = safeAttachmentName(file.name);
  // Does nothing at either end, as there is no item at -1 or past the last. Keys and swipes rely
  // on this; the step buttons are disabled there as well.
  const move = (by: number) => {
    if (items[at + by]) onMove(at + by);
  };
  useLayoutEffect(() => {
    // A menu left open would silence the viewer's keys, which wait while one is on the page. The
    // list is copied first, since closing a menu may change it during the walk.
    for (const close of [...openMenus]) close();
  }, []);
  useFocusTrap(dialog, true);
  useViewerKeys(dialog, move, onClose);
  // A swipe towards the end of the line brings the next item, any other the one before.
  const swipe = useSwipe((towards) => move(towards === "end" ? 1 : -1));

  return createPortal(
    // Its events would also arrive at the message that it was opened from.
    // biome-ignore lint/a11y/useKeyWithClickEvents: the keys are listened to on the document
    <div
      ref={dialog}
      className="media-viewer"
      role="dialog"
      aria-modal
      aria-label={name}
      tabIndex={-1}
      onClick={(event) => event.stopPropagation()}
      onDoubleClick={(event) => event.stopPropagation()}
      onPointerDown={(event) => event.stopPropagation()}
      onPointerMove={(event) => event.stopPropagation()}
      onPointerUp={(event) => event.stopPropagation()}
      onPointerOver={(event) => event.stopPropagation()}
      onContextMenu={(event) => {
        event.stopPropagation();
        // Without an address there is nothing to offer, and the browser keeps its own menu. React
        // also passes up events from children that are drawn elsewhere in the page through a
        // portal; the test for containment leaves those alone.
        if (!loaded.url || !dialog.current?.contains(event.target as Node)) return;
        event.preventDefault();
        menu.openAt(event.currentTarget, event);
      }}
    >
      <header className="media-viewer-head">
        <div className="two-lines">
          {message && <strong dir="auto">{message.sender}</strong>}
          {message && <small>{formatFullDate(message.at)}</small>}
        </div>
        <ViewerToolbar file={file} url={loaded.url} onMenu={menu.open} onClose={onClose} />
      </header>
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: one more way out; Escape and the button are the others */}
      <div
        className="media-viewer-stage"
        {...swipe}
        onPointerDownCapture={({ target, clientX: x, clientY: y }) => {
          // Only the bare ground counts: the target itself must be the stage or the image's scroll
          // area, not the picture or a button on it. Listening in the capture phase notes the
          // press before the handlers further inside get it.
          const ground = target instanceof Element && target.matches(".media-viewer-stage, .image-viewer");
          pressed.current = { ground, x, y };
        }}
        onClick={({ clientX, clientY }) => {
          // Whoever drags a picture takes hold of it beside it, too, and lets go of it anywhere.
          const { ground, x, y } = pressed.current ?? { ground: false, x: 0, y: 0 };
          // The press must have begun on the ground and ended close by. From 100, 100 to 102, 102
          // is less than 3 pixels and closes; to 103, 104 is exactly 5 and counts as a drag.
          if (ground && Math.hypot(clientX - x, clientY - y) < SHORTEST_DRAG) onClose();
        }}
      >
        <Shown key={file.id} file={file} name={name} loaded={loaded} />
        {items.length > 1 && (
          <>
            <button
              type="button"
              className="icon-button media-viewer-step previous"
              aria-label="Previous image"
              disabled={at === 0}
              onClick={() => move(-1)}
            >
              <ChevronLeft className="turns" size={24} aria-hidden />
            </button>
            <button
              type="button"
              className="icon-button media-viewer-step next"
              aria-label="Next image"
              disabled={at === items.length - 1}
              onClick={() => move(1)}
            >
              <ChevronRight className="turns" size={24} aria-hidden />
            </button>
          </>
        )}
      </div>
      <ViewerFoot items={items} at={at} name={name} onMove={onMove} />
      {menu.anchor && loaded.url && loaded.blob && (
        <ViewerMenu file={file} url={loaded.url} blob={loaded.blob} menu={menu} />
      )}
    </div>,
    document.body,
  );
}

function useViewerKeys(
  dialog: { current: HTMLElement | null },
  move: (by: number) => void,
  onClose: () => void,
): void {
  useKeyDown((event) => {
    // The keys belong to the uppermost dialog, and to an open menu before that. The check is made
    // at each key press, because both can change while the viewer is open.
    const isOnTop = dialogFocusStack.at(-1) === dialog.current && !document.querySelector(".menu");
    if (event.defaultPrevented || !isOnTop) return;
    const { key, target } = event;
    if (key === "Escape") {
      // The dialog below becomes the upper one at once; the same key must not close it as well.
      event.preventDefault();
      onClose();
    } else if ((key === "ArrowLeft" || key === "ArrowRight") && !isEditableTarget(target)) {
      event.preventDefault();
      // Right means next where text runs from left to right, and previous where it runs the other
      // way. Right in a left-to-right page compares true with false and gives 1; left compares
      // false with false and gives -1.
      move((key === "ArrowRight") === isRightToLeft() ? -1 : 1);
    }
  });
  const close = useEffectEvent(onClose);
  // Going to another page closes the viewer. What the subscription returns serves as the effect's
  // cleanup.
  useEffect(() => onRouteChange(() => close()), []);
}

interface ShownProps {
  file: AttachmentRef;
  name: string;
  loaded: AttachmentUrl;
}

/**
 * The order of the checks matters: the question about a huge photo comes first, then a failure,
 * then the wait for an address, and the picture or video last.
 */
function Shown({ file, name, loaded: { url, hugeSize, error, retry } }: ShownProps) {
  // The viewer gives this component the file's id as its key, so consent for one huge photo
  // doesn't carry over to the next.
  const [isAsked, setAsked] = useState(false);
  if (hugeSize && !isAsked) {
    return (
      <div className="media-viewer-problem">
        <p>This photo is very large: {formatPixels(hugeSize)}. Showing it may slow this computer down.</p>
        <button type="button" className="button secondary" onClick={() => setAsked(true)}>
          Show it anyway
        </button>
      </div>
    );
  }
  if (error) {
    return (
      <div className="media-viewer-problem" role="alert">
        <p>{error}</p>
        <button type="button" className="button secondary" onClick={retry}>
          Try again
        </button>
      </div>
    );
  }
  if (!url) {
    return (
      <>
        {file.thumbnail && <Preview file={file} thumbnail={file.thumbnail} />}
        <LoaderCircle
          className="forms-spinner media-viewer-spinner"
          size={32}
          role="status"
          aria-label={`Decrypting ${name}`}
        />
      </>
    );
  }
  return isVideoAttachment(file) ? (
    <VideoPlayer url={url} name={name} durationMs={file.durationMs} />
  ) : (
    <ImageViewer url={url} name={name} retry={retry} />
  );
}

/** In the place and size of the original, until that is there. */
function Preview({ file, thumbnail }: { file: AttachmentRef; thumbnail: AttachmentRef }) {
  // The thumbnail is an attachment of its own and is loaded separately from the original. Until
  // its address is there, or if it turns out to be huge, nothing is drawn and the spinner stands
  // alone.
  const { url, hugeSize } = useAttachmentUrl(thumbnail, true);
  // The original's size is an upper limit, so the preview doesn't grow beyond what will replace
  // it. Without a known width and height no limit is set here.
  const size = file.w && file.h ? { maxWidth: file.w, maxHeight: file.h } : undefined;
  return url && !hugeSize && <img className="media-viewer-preview" src={url} alt="" style={size} />;
}
