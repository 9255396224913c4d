/**
 * The frame of everything that opens beside a conversation. Where a window has no room for both, the panel takes the
 * conversation's place, and its closing button becomes the way back.
 */
import { ArrowLeft, X } from "lucide-react";
import { type ReactNode, useRef } from "react";
import { useFocusReturn } from "../../application/ui/keys/focus";
import { useMediaQuery } from "../../application/ui/media-query";
import "./panel.css";

/** As in the stylesheet: the conversation isn't there then, and the panel is what the page is about. */
const ALONE = "(max-width: 860px)";

interface PanelProps {
  /** For a button that shows and hides it, which names it by `aria-controls`: closing leads back there. */
  id?: string;
  /** The accessible name, where the title isn't it. */
  label?: string;
  title: string;
  subtitle?: string;
  /** Buttons before the one that closes. */
  tools?: ReactNode;
  /** Takes the place of the title and the subtitle. */
  head?: ReactNode;
  onClose: () => void;
  closeLabel?: string;
  className?: string;
  /** `PanelBody` for what scrolls. */
  children: ReactNode;
}

export function Panel(props: PanelProps) {
  const { title, label = title, subtitle, tools, head, onClose, closeLabel = "Close panel" } = props;
  const panel = useRef<HTMLElement>(null);
  useFocusReturn(panel);
  const isAlone = useMediaQuery(ALONE);
  return (
    <section
      ref={panel}
      id={props.id}
      className={props.className ? `panel ${props.className}` : "panel"}
      role={isAlone ? "main" : "complementary"}
      aria-label={label}
    >
      <div className="panel-head">
        {head && (
          <h2 className="visually-hidden" aria-level={isAlone ? 1 : undefined}>
            {title}
          </h2>
        )}
        {head ?? (
          <div className="panel-title">
            <h2 aria-level={isAlone ? 1 : undefined} dir="auto">
              {title}
            </h2>
            {subtitle && <small dir="auto">{subtitle}</small>}
          </div>
        )}
        {tools}
        <button type="button" className="icon-button panel-close" aria-label={closeLabel} onClick={onClose}>
          <X size={18} aria-hidden />
          <ArrowLeft className="turns" size={18} aria-hidden />
        </button>
      </div>
      {props.children}
    </section>
  );
}

export function PanelBody({ children }: { children: ReactNode }) {
  return <div className="panel-body">{children}</div>;
}
