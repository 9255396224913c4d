import { Maximize, Minimize } from "lucide-react";
import { type RefObject, useEffect, useState } from "react";

export function FullScreenButton({ of }: { of: RefObject<HTMLElement | null> }) {
  const [isFull, setFull] = useState(false);
  useEffect(() => {
    const read = () => setFull(document.fullscreenElement !== null);
    document.addEventListener("fullscreenchange", read);
    return () => document.removeEventListener("fullscreenchange", read);
  }, []);
  const toggle = () => {
    const change = document.fullscreenElement ? document.exitFullscreen() : of.current?.requestFullscreen();
    // Where the host or the system doesn't allow it, the picture stays as it is.
    change?.catch(() => {});
  };
  const Icon = isFull ? Minimize : Maximize;
  return (
    <button
      type="button"
      className="icon-button"
      aria-label="Full screen"
      aria-pressed={isFull}
      onClick={toggle}
    >
      <Icon size={18} aria-hidden />
    </button>
  );
}
