/** The picture of a person, group or community: a photo, or initials on a colour of its own. */
import { type CSSProperties, useState } from "react";
import { letters } from "../../../../contract/text/cutting";
import "./avatar.css";

const AVATAR_PALETTE: readonly (readonly [string, string])[] = [
  ["#3a9483", "#2b7a6b"],
  ["#6676c2", "#5363ae"],
  ["#bb7533", "#a35f1e"],
  ["#4c9562", "#3a7f4e"],
  ["#4285b6", "#2e70a1"],
  ["#bf5e80", "#aa4a6c"],
  ["#8a66bc", "#7652a8"],
  ["#677b84", "#52666f"],
];

const PRESENCE_LABELS = {
  online: "Online",
  idle: "Idle",
  dnd: "Do not disturb",
  offline: "Offline",
} as const;

function paletteIndex(index: number): number {
  const size = AVATAR_PALETTE.length;
  return ((index % size) + size) % size;
}

function paletteEntry(index: number): readonly [string, string] {
  return AVATAR_PALETTE[paletteIndex(index)] ?? ["#677b84", "#52666f"];
}

export function avatarAccentColor(index: number): string {
  return paletteEntry(index)[1];
}

export function nameToneClass(index: number): string {
  return `name-tone-${paletteIndex(index)}`;
}

/** A steady colour index for what has none of its own. */
export function stringHash(text: string): number {
  let hash = 0;
  for (const character of text) hash = (hash * 31 + character.charCodeAt(0)) | 0;
  return Math.abs(hash);
}

/** Up to here every character is a letter by itself, and a list of names needs no dividing, which is slow. */
const SINGLE_LETTERS = /^[\u0020-\u02FF]*$/;
const lettersOf = (word: string) =>
  SINGLE_LETTERS.test(word) ? [...word] : Array.from(letters.segment(word), ({ segment }) => segment);

export function avatarInitials(name: string): string {
  const parts = name.trim().split(/\s+/).filter(Boolean);
  // An emoji at the end adorns the name and begins no part of it.
  const end = parts.findLastIndex((part) => /[\p{L}\p{N}]/u.test(part));
  const words = parts.slice(0, Math.max(1, end + 1));
  const first = lettersOf(words[0] ?? "?");
  const last = lettersOf(words.at(-1) ?? "");
  const initials = words.length > 1 ? [first[0], last[0]] : first.slice(0, 2);
  return initials.join("").toUpperCase();
}

interface AvatarProps {
  name: string;
  colorIndex: number;
  size?: number;
  online?: boolean;
  presence?: string;
  square?: boolean;
  /** Stands beside the name it shows, so assistive technology skips it. */
  decorative?: boolean;
  photoUrl?: string | null;
}

export function Avatar({
  name,
  colorIndex,
  size = 36,
  online,
  presence,
  square,
  decorative,
  photoUrl,
}: AvatarProps) {
  const [unreadable, setUnreadable] = useState<string | null>(null);
  const [first, second] = paletteEntry(colorIndex);
  const style = {
    width: size,
    height: size,
    fontSize: Math.round(size * 0.36),
    "--a1": first,
    "--a2": second,
  };
  const naming = decorative ? { "aria-hidden": true } : { role: "img", "aria-label": name };
  const hasPhoto = photoUrl && photoUrl !== unreadable;
  return (
    <span
      className={square ? "avatar square" : "avatar"}
      style={style as CSSProperties}
      // Drawn by the stylesheet: they are a picture, and no part of the text around them.
      data-initials={hasPhoto ? undefined : avatarInitials(name)}
      {...naming}
    >
      {hasPhoto && (
        <img
          className="avatar-photo"
          src={photoUrl}
          alt=""
          draggable={false}
          onError={() => setUnreadable(photoUrl)}
        />
      )}
      <PresenceDot online={online} presence={presence} />
    </span>
  );
}

export function PresenceDot({ online, presence }: { online?: boolean; presence?: string }) {
  if (online === undefined) return null;
  const away = presence === "idle" || presence === "dnd" ? presence : null;
  const state = online ? (away ?? "online") : "offline";
  const classes = ["presence", online && "on", online && away].filter(Boolean).join(" ");
  return <span className={classes} role="img" aria-label={PRESENCE_LABELS[state]} />;
}
