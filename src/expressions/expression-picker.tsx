/** Emoji for the text, and GIFs and stickers that go out at once, over the button that asked for them. */
import { X } from "lucide-react";
import {
  type KeyboardEvent as KeyEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useEffectEvent,
  useId,
  useRef,
  useState,
} from "react";
import { createPortal, flushSync } from "react-dom";
import type { CustomExpression } from "../../contract/communities/expression-records";
import { onRouteChange } from "../application/navigation/routes";
import { useServerFeature } from "../application/state/engine-context";
import { useFileChooser } from "../application/ui/forms/file-chooser";
import { dialogFocusStack, openMenus, useFocusTrap } from "../application/ui/keys/focus";
import { isWriting, takesText } from "../application/ui/keys/focus-stops";
import { Tabs } from "../application/ui/tabs";
import { isRightToLeft, PHONE_LAYOUT_QUERY, visibleViewportRect } from "../application/ui/viewport";
import EmojiPicker from "./emoji/emoji-picker";
import { GifPanel } from "./gifs/gif-panel";
import type { GifProvider, GifResult } from "./gifs/gifs";
import { UploadExpressionDialog } from "./library/expression-dialogs";
import { ExpressionLibrary } from "./library/expression-library";
import { type PickerPlace, placePicker } from "./place-picker";
import { StickerPanel } from "./stickers/sticker-panel";
import "./expression-picker.css";

export type ExpressionTab = "emoji" | "gifs" | "stickers";

const TAB_LABELS: Readonly<Record<ExpressionTab, string>> = {
  emoji: "Emoji",
  gifs: "GIFs",
  stickers: "Stickers",
};

export interface ExpressionPickerProps {
  anchor: HTMLElement;
  tab: ExpressionTab;
  onTab: (tab: ExpressionTab) => void;
  onClose: () => void;
  /** Whether GIFs and stickers may be sent at all. */
  canSend: boolean;
  allowedTabs: readonly ExpressionTab[];
  onEmoji: (emoji: string) => void;
  onGif: (gif: GifResult, provider: GifProvider) => void;
  onSticker: (packId: string, stickerId: string) => void;
  onAnimoji: (emoji: string) => void;
  library: { currentOrgId: string | null; externalAllowed: boolean };
  /** What happens to the communities' own. */
  community: {
    onEmoji: (expression: CustomExpression) => void;
    onSticker: (expression: CustomExpression) => void;
  };
}

export default function ExpressionPicker(props: ExpressionPickerProps) {
  const { anchor, tab, onTab, onClose, canSend, allowedTabs, library, community } = props;
  const popover = useRef<HTMLDivElement>(null);
  const panelId = useId();
  const hasLibrary = useServerFeature("community-expressions");
  const [uploadOrgId, setUploadOrgId] = useState<string | null>(null);
  const [file, setFile] = useState<File | null>(null);
  const chooser = useFileChooser({ accept: "image/*", onFiles: ([chosen]) => setFile(chosen ?? null) });
  const place = usePlace(anchor);
  const [isLeaving, setLeaving] = useState(false);
  useFocusTrap(popover, file === null && !isLeaving);
  useDismissal(popover, anchor, file !== null, onClose);

  const tabs = (["emoji", "gifs", "stickers"] as const)
    .filter((id) => id === "emoji" || (canSend && allowedTabs.includes(id)))
    .map((id) => ({ id, label: TAB_LABELS[id] }));
  const shown = tabs.some(({ id }) => id === tab) ? tab : "emoji";
  const kind = shown === "stickers" ? "sticker" : "emoji";
  /** The focus goes back first, so that it stays wherever the choice takes it. */
  const leaveWith =
    <Picked extends unknown[]>(pick: (...picked: Picked) => void) =>
    (...picked: Picked) => {
      flushSync(() => setLeaving(true));
      pick(...picked);
    };
  const panels: Readonly<Record<ExpressionTab, () => ReactNode>> = {
    emoji: () => <EmojiPicker onPick={leaveWith(props.onEmoji)} />,
    gifs: () => <GifPanel onPick={leaveWith(props.onGif)} />,
    stickers: () => (
      <StickerPanel onSticker={leaveWith(props.onSticker)} onAnimoji={leaveWith(props.onAnimoji)} />
    ),
  };
  return createPortal(
    <>
      <div
        ref={popover}
        className="expression-picker"
        role="dialog"
        aria-label="Emoji, GIFs and stickers"
        tabIndex={-1}
        inert={file !== null}
        style={place}
        onKeyDown={typeIntoSearch}
      >
        <div className="expression-picker-head">
          <Tabs label="Pick from" tabs={tabs} chosen={shown} onChoose={onTab} panelId={panelId} />
          <button
            type="button"
            className="icon-button"
            aria-label="Close expression picker"
            onClick={onClose}
          >
            <X size={18} aria-hidden />
          </button>
        </div>
        {hasLibrary && shown !== "gifs" && (
          <ExpressionLibrary
            {...library}
            kind={kind}
            onPick={leaveWith(kind === "sticker" ? community.onSticker : community.onEmoji)}
            onUpload={(orgId) => {
              setUploadOrgId(orgId);
              chooser.open();
            }}
          />
        )}
        <div id={panelId} className="expression-picker-panel" role="tabpanel" aria-label={TAB_LABELS[shown]}>
          {panels[shown]()}
        </div>
        {chooser.ui}
      </div>
      {file && uploadOrgId && (
        <UploadExpressionDialog orgId={uploadOrgId} kind={kind} file={file} onClose={() => setFile(null)} />
      )}
    </>,
    document.body,
  );
}

/** Wherever the focus is, letters look for something. */
function typeIntoSearch({ target, currentTarget, nativeEvent }: KeyEvent<HTMLElement>): void {
  if (takesText(target) || nativeEvent.key === " " || !isWriting(nativeEvent)) return;
  // The library's stands above the one for all emoji.
  [...currentTarget.querySelectorAll<HTMLElement>('input[type="search"]')].at(-1)?.focus();
}

function usePlace(anchor: HTMLElement): PickerPlace {
  const [place, setPlace] = useState(() => placeOver(anchor));
  useEffect(() => {
    const update = () => setPlace(placeOver(anchor));
    const viewport = window.visualViewport;
    window.addEventListener("resize", update);
    viewport?.addEventListener("resize", update);
    viewport?.addEventListener("scroll", update);
    return () => {
      window.removeEventListener("resize", update);
      viewport?.removeEventListener("resize", update);
      viewport?.removeEventListener("scroll", update);
    };
  }, [anchor]);
  return place;
}

function placeOver(anchor: HTMLElement): PickerPlace {
  const isPhone = window.matchMedia(PHONE_LAYOUT_QUERY).matches;
  return placePicker(anchor.getBoundingClientRect(), visibleViewportRect(), isPhone, isRightToLeft());
}

/** While a dialog of its own is open, only that one closes. */
function useDismissal(
  popover: RefObject<HTMLElement | null>,
  anchor: HTMLElement,
  isHeld: boolean,
  onClose: () => void,
): void {
  const close = useEffectEvent(() => {
    if (!isHeld) onClose();
  });
  useEffect(() => {
    const closeOnEscape = (event: KeyboardEvent) => {
      // From an option, the key closes the open list of a choice.
      const isTaken = event.defaultPrevented || event.target instanceof HTMLOptionElement;
      if (event.key !== "Escape" || isTaken || dialogFocusStack.at(-1) !== popover.current) return;
      event.preventDefault();
      close();
    };
    const closeFromOutside = ({ target }: MouseEvent) => {
      const isInside =
        target instanceof Node && (popover.current?.contains(target) || anchor.contains(target));
      if (!isInside) close();
    };
    const giveWay = () => close();
    const stopWatching = onRouteChange(() => close());
    document.addEventListener("keydown", closeOnEscape);
    document.addEventListener("mousedown", closeFromOutside);
    openMenus.add(giveWay);
    return () => {
      stopWatching();
      document.removeEventListener("keydown", closeOnEscape);
      document.removeEventListener("mousedown", closeFromOutside);
      openMenus.delete(giveWay);
    };
  }, [popover, anchor]);
}
