/**
 * Settings stand above the place that they were opened from, and on a phone in its place. It is one frame for both, so that
 * nothing typed is lost when the window becomes narrow.
 */
import { X } from "lucide-react";
import { type MouseEvent, type ReactNode, useEffect, useEffectEvent, useRef, useState } from "react";
import { useInert } from "../../application/ui/inert";
import { dialogFocusStack, openMenus, useFocusTrap } from "../../application/ui/keys/focus";
import "./settings-frame.css";

/** News stays, which stands in the bar. */
const BACKGROUND = ".shell > :not(.top-bar, .settings-frame-backdrop)";

interface SettingsFrameProps {
  isPage: boolean;
  label: string;
  onClose: () => void;
  children: ReactNode;
}

export function SettingsFrame({ isPage, label, onClose, children }: SettingsFrameProps) {
  const frame = useRef<HTMLDivElement>(null);
  useInert(BACKGROUND, !isPage);
  // Becoming a window, it leaves the focus where it is: in a field, or in a dialog that was opened on the page.
  const [hasBeenPage, setHasBeenPage] = useState(isPage);
  if (isPage && !hasBeenPage) setHasBeenPage(true);
  useFocusTrap(frame, !hasBeenPage);
  const close = useEffectEvent(onClose);
  useEffect(() => {
    if (isPage) return;
    const closeOnEscape = (event: KeyboardEvent) => {
      // What lies above the window closes first, and a call that was opened over it stays.
      const isCovered = openMenus.size > 0 || dialogFocusStack.some((other) => other !== frame.current);
      // From an option, the key closes the open list of a choice.
      const isTaken = event.defaultPrevented || event.target instanceof HTMLOptionElement;
      if (event.key === "Escape" && !isTaken && !isCovered) close();
    };
    window.addEventListener("keydown", closeOnEscape);
    return () => window.removeEventListener("keydown", closeOnEscape);
  }, [isPage]);
  const closeFromBackdrop = (event: MouseEvent) => {
    if (event.target === event.currentTarget) onClose();
  };
  const dialog = isPage
    ? {}
    : ({ role: "dialog", "aria-modal": true, "aria-label": label, tabIndex: -1 } as const);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the backdrop only adds a way out; Escape and the button are the others
    <div
      className={isPage ? "settings-frame-page" : "settings-frame-backdrop"}
      onMouseDown={isPage ? undefined : closeFromBackdrop}
    >
      <div ref={frame} className={isPage ? "settings-frame-page" : "settings-frame"} {...dialog}>
        {children}
        {!isPage && (
          <button
            type="button"
            className="icon-button settings-frame-close"
            aria-label="Close settings"
            title="Close (Esc)"
            onClick={onClose}
          >
            <X size={18} aria-hidden />
          </button>
        )}
      </div>
    </div>
  );
}
