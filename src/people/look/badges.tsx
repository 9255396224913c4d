/** The marks beside names: what somebody is, has done, or belongs to. */
import {
  type CSSProperties,
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useId,
  useRef,
  useState,
} from "react";
import { createPortal } from "react-dom";
import type { CommunityTag } from "../../../contract/people/people-records";
import { NAME_BADGE_DESCRIPTIONS, NAME_BADGE_LABELS, type NameBadge } from "./look-tables";
import "./badges.css";

type GlyphKind = "bot" | "community" | "owner" | "role" | NameBadge;

/**
 * The body of each kind that GLYPH_BODIES leaves out, such as "owner" and "artist".
 */
const SHIELD = "M12 2.5 20 5.4v6.2c0 4.6-3.2 8-8 9.9-4.8-1.9-8-5.3-8-9.9V5.4Z";

const GLYPH_BODIES: Readonly<Partial<Record<GlyphKind, string>>> = {
  bot: "M7 8h10a3 3 0 0 1 3 3v5a3 3 0 0 1-3 3H7a3 3 0 0 1-3-3v-5a3 3 0 0 1 3-3Z",
  community: "M12 2.5 20.2 7.2v9.6L12 21.5l-8.2-4.7V7.2Z",
};

/**
 * Complete where GLYPH_BODIES is partial: a kind without a body falls back to the shield, but one
 * without a sign wouldn't compile.
 */
const GLYPH_SIGNS: Readonly<Record<GlyphKind, string>> = {
  bot: "M12 8V4.5M12 3.4v.2M9 12.4v1M15 12.4v1M9.8 16h4.4",
  community: "M7.2 14.6 8 9.4l2.4 2.4L12 8.6l1.6 3.2L16 9.4l.8 5.2Z",
  owner: "M8 14.4 7.4 9.2l2.7 2 1.9-3.1 1.9 3.1 2.7-2-.6 5.2Z",
  role: "m12 8 3.4 4-3.4 4-3.4-4Z",
  artist: "m12 7.4 3 4.6-1.6 3.8h-2.8L9 12Zm0 3.2v2.6M10.4 17.4h3.2",
  "bug-hunter":
    "M9.6 11a2.4 2.4 0 0 1 4.8 0v3a2.4 2.4 0 0 1-4.8 0ZM12 8.6v7.6M9.6 11.4 7.6 10M14.4 11.4l2-1.4M9.6 14.2l-2 1.2M14.4 14.2l2 1.2",
};

/**
 * Signs are drawn as outlines unless their kind is listed here.
 */
const FILLED_SIGNS: readonly GlyphKind[] = ["role"];

/**
 * Paints in layers, later paths over earlier ones: the body with a fading tint, a faint edge that
 * fits the shield and is left off other bodies, then the sign. All of it follows currentColor, so
 * the text colour around the glyph sets its look.
 */
export function IdentityGlyph({ kind, size = 20 }: { kind: GlyphKind; size?: number }) {
  const fill = useId();
  const body = GLYPH_BODIES[kind];
  return (
    <svg
      className={`identity-glyph identity-glyph-${kind}`}
      viewBox="0 0 24 24"
      width={size}
      height={size}
      fill="none"
      stroke="currentColor"
      strokeWidth={1.6}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden
    >
      <linearGradient id={fill} x1="0" y1="0" x2="0" y2="1">
        <stop offset="0" stopColor="currentColor" stopOpacity="0.3" />
        <stop offset="1" stopColor="currentColor" stopOpacity="0.06" />
      </linearGradient>
      <path d={body ?? SHIELD} fill={`url(#${fill})`} />
      {!body && <path d="m6.6 7.2 5.4-2 5.4 2" opacity="0.35" />}
      <path d={GLYPH_SIGNS[kind]} fill={FILLED_SIGNS.includes(kind) ? "currentColor" : "none"} />
    </svg>
  );
}

export function BotTag({ title = "Automated community account" }: { title?: string }) {
  return (
    <span className="tag bot-tag" title={title}>
      <IdentityGlyph kind="bot" size={11} />
      BOT
    </span>
  );
}

export function CommunityTagChip({ tag }: { tag: CommunityTag }) {
  // The cast is needed because CSSProperties doesn't know custom properties. Without a colour,
  // --tag stays unset instead of empty, so a fallback in the styles can apply.
  const colour = tag.color ? ({ "--tag": tag.color } as CSSProperties) : undefined;
  return (
    <span className="wtag" style={colour} title={`Community tag ${tag.text}`}>
      <span className="visually-hidden">tag </span>
      <IdentityGlyph kind="community" size={11} />
      {tag.text}
    </span>
  );
}

export function NameBadgeMark({ badge }: { badge: NameBadge }) {
  return (
    <BadgeMark
      className={`name-badge name-badge-${badge}`}
      name={NAME_BADGE_LABELS[badge]}
      description={NAME_BADGE_DESCRIPTIONS[badge]}
    >
      <IdentityGlyph kind={badge} />
    </BadgeMark>
  );
}

/**
 * The card is placed before it is drawn, so its size is taken from these numbers and not measured.
 * They have to agree with the card's styles.
 */
const CARD_WIDTH = 260;
const CARD_HEIGHT = 110;
const EDGE = 12;

interface CardPlace {
  left: number;
  top: number;
}

/** Beside the mark, below it where there is room, and never past the window's edges. */
function placeByMark({ left, top, bottom }: DOMRect): CardPlace {
  // In a window 800 high, a mark that ends at 600 needs 600 + 12 + 110 = 722, so the card opens
  // below it at 608. One that ends at 690 would need 812, so the card goes above.
  const fitsBelow = bottom + EDGE + CARD_HEIGHT < window.innerHeight;
  // In a window 1000 wide the card's left edge stays between 12 and 1000 - 260 - 12 = 728: a mark
  // at 950 asks for 850 and gets 728, one at 50 asks for -50 and gets 12. Where the window is too
  // narrow for both margins, the outer maximum keeps the left one.
  return {
    left: Math.max(EDGE, Math.min(window.innerWidth - CARD_WIDTH - EDGE, left - 100)),
    top: fitsBelow ? bottom + 8 : Math.max(EDGE, top - CARD_HEIGHT - 8),
  };
}

interface BadgeMarkProps {
  name: string;
  description: string;
  className?: string;
  children: ReactNode;
}

/** A mark that says what it stands for when it is pressed. */
export function BadgeMark({ name, description, className = "", children }: BadgeMarkProps) {
  const mark = useRef<HTMLSpanElement>(null);
  const [place, setPlace] = useState<CardPlace | null>(null);
  // The place doubles as the open state, with null for closed.
  const isOpen = place !== null;
  useEffect(() => {
    if (!isOpen) return;
    const close = () => setPlace(null);
    // One signal carries all three listeners, so a single abort in the cleanup removes them
    // together.
    const listening = new AbortController();
    const early = { capture: true, signal: listening.signal };
    // Presses on the mark are left to its click handler. If this closed the card first, the click
    // that follows would find it closed and open it again.
    const closeOutside = ({ target }: PointerEvent) => {
      if (!(target instanceof Node && mark.current?.contains(target))) close();
    };
    // Before the dialog behind it takes the key for itself.
    const closeOnEscape = (event: globalThis.KeyboardEvent) => {
      if (event.key !== "Escape") return;
      event.preventDefault();
      event.stopPropagation();
      close();
    };
    document.addEventListener("pointerdown", closeOutside, early);
    // Capture begins at the window, so this runs ahead of listeners on the document or on any
    // element.
    window.addEventListener("keydown", closeOnEscape, early);
    // The place is worked out once, on opening, and wouldn't follow the mark in a resized window.
    window.addEventListener("resize", close, early);
    return () => listening.abort();
  }, [isOpen]);

  const toggle = () =>
    setPlace(isOpen || !mark.current ? null : placeByMark(mark.current.getBoundingClientRect()));
  const pressKey = (event: KeyboardEvent) => {
    // A span doesn't turn keys into clicks as a button does, so Enter and Space are handled here.
    // Preventing the default keeps Space from scrolling the page.
    if (event.key !== "Enter" && event.key !== " ") return;
    event.preventDefault();
    event.stopPropagation();
    toggle();
  };
  // The card is drawn into the body, where containers around the name can't clip it.
  return (
    <span
      ref={mark}
      className={`badge-mark ${className}`.trimEnd()}
      role="img"
      aria-label={`${name}: ${description}`}
      title={name}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: it opens its detail card
      tabIndex={0}
      onClick={(event) => {
        // Keeps the press from handlers on the elements around the mark, such as a row that opens
        // something.
        event.stopPropagation();
        toggle();
      }}
      onKeyDown={pressKey}
      onBlur={() => setPlace(null)}
    >
      {children}
      {place &&
        createPortal(
          <span className="badge-card" role="status" style={place}>
            <strong>{name}</strong>
            <span>{description}</span>
          </span>,
          document.body,
        )}
    </span>
  );
}
