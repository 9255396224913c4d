import { useRef } from "react";
import { useKeyDown } from "../use-key-down";
import { useFocusTrap } from "./focus";

/** Has the focus while a dialog loads: what is typed for that is for nobody else. Escape calls it off. */
export function Coming({ onClose }: { onClose: () => void }) {
  const place = useRef<HTMLSpanElement>(null);
  useFocusTrap(place, true);
  useKeyDown((event) => {
    if (event.key !== "Escape" || event.defaultPrevented) return;
    event.preventDefault();
    onClose();
  });
  return <span ref={place} tabIndex={-1} />;
}
