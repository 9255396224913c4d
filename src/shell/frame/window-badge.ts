/** Counts in the window's title and on its icon, for who looks elsewhere. */
import { useEffect } from "react";
import { faviconBadgeText, windowTitleText } from "../../application/lists/conversation-lists";
import { shallowEqual, useAppState } from "../../application/state/engine-context";
import { titleCounts } from "../lists/shown-conversations";

const SIZE = 64;
const NUMBER_RADIUS = 19;
const DOT_RADIUS = 12;

/** The addresses of the icons without a badge. */
const plainIcons = new WeakMap<HTMLLinkElement, string>();
const pictures = new Map<string, Promise<HTMLImageElement>>();

/** By itself: its counts change with every message, and the frame doesn't. */
export function WindowBadge(): null {
  const counts = useAppState(titleCounts, shallowEqual);
  useEffect(() => {
    document.title = windowTitleText(counts);
    for (const link of iconLinks()) void paintFaviconBadge(link, faviconBadgeText(counts));
  }, [counts]);
  useEffect(
    () => () => {
      document.title = "Vantro";
      for (const link of iconLinks()) void paintFaviconBadge(link, null);
    },
    [],
  );
  return null;
}

function iconLinks(): NodeListOf<HTMLLinkElement> {
  return document.querySelectorAll<HTMLLinkElement>('link[rel="icon"]');
}

/** A null text restores the plain icon, an empty one draws a dot. */
async function paintFaviconBadge(link: HTMLLinkElement, text: string | null): Promise<void> {
  const plain = plainIcons.get(link) ?? link.href;
  plainIcons.set(link, plain);
  if (link.dataset.badge === (text ?? "none")) return;
  link.dataset.badge = text ?? "none";
  const painted = text === null ? plain : await drawBadge(plain, text).catch(() => plain);
  // A newer count may have been painted while the picture loaded.
  if (link.dataset.badge === (text ?? "none")) link.href = painted;
}

async function drawBadge(address: string, text: string): Promise<string> {
  const canvas = document.createElement("canvas");
  canvas.width = SIZE;
  canvas.height = SIZE;
  const context = canvas.getContext("2d", { willReadFrequently: true });
  if (!context) return address;
  context.drawImage(await loadPicture(address), 0, 0, SIZE, SIZE);
  const radius = text ? NUMBER_RADIUS : DOT_RADIUS;
  const centre = SIZE - radius;
  const fill = (size: number, colour: string) => {
    context.beginPath();
    context.arc(centre, centre, size, 0, 2 * Math.PI);
    context.fillStyle = colour;
    context.fill();
  };
  fill(radius + 3, "#070b18");
  fill(radius, text ? "#ff5fa8" : "#ffffff");
  context.fillStyle = "#2a0517";
  context.font = `800 ${text.length > 1 ? 22 : 28}px system-ui`;
  context.textAlign = "center";
  context.textBaseline = "middle";
  context.fillText(text, centre, centre + 1);
  return canvas.toDataURL("image/png");
}

function loadPicture(address: string): Promise<HTMLImageElement> {
  const known = pictures.get(address);
  if (known) return known;
  const picture = new Image();
  picture.src = address;
  const loaded = picture.decode().then(() => picture);
  pictures.set(address, loaded);
  return loaded;
}
