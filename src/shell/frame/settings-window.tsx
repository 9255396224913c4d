/** Settings stand above the place that they were opened from. */
import { X } from "lucide-react";
import { type MouseEvent, type ReactNode, useEffect, useEffectEvent, useRef } from "react";
import { openMenus, useFocusTrap } from "../../application/ui/focus";
import "./settings-window.css";

interface SettingsWindowProps {
  label: string;
  onClose: () => void;
  children: ReactNode;
}

export function SettingsWindow({ label, onClose, children }: SettingsWindowProps) {
  const frame = useRef<HTMLDivElement>(null);
  useQuietBackground();
  useFocusTrap(frame, true);
  const close = useEffectEvent(onClose);
  useEffect(() => {
    const closeOnEscape = (event: KeyboardEvent) => {
      // What lies above the window closes first.
      const isCovered = openMenus.size > 0 || document.querySelector(".scrim") !== null;
      if (event.key === "Escape" && !event.defaultPrevented && !isCovered) close();
    };
    window.addEventListener("keydown", closeOnEscape);
    return () => window.removeEventListener("keydown", closeOnEscape);
  }, []);
  const closeFromBackdrop = (event: MouseEvent) => {
    if (event.target === event.currentTarget) onClose();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the backdrop only adds a way out; Escape and the button are the others
    <div className="settings-window-backdrop" onMouseDown={closeFromBackdrop}>
      <div ref={frame} className="settings-window" role="dialog" aria-modal aria-label={label} tabIndex={-1}>
        {children}
        <button
          type="button"
          className="icon-button settings-window-close"
          aria-label="Close settings"
          title="Close (Esc)"
          onClick={onClose}
        >
          <X size={18} aria-hidden />
        </button>
      </div>
    </div>
  );
}

/** Nobody hears or reaches what lies below the window. News stays, which stands in the bar. */
function useQuietBackground(): void {
  useEffect(() => {
    const panes = document.querySelectorAll<HTMLElement>(".shell > :not(.top-bar)");
    for (const pane of panes) pane.inert = true;
    return () => {
      for (const pane of panes) pane.inert = false;
    };
  }, []);
}
