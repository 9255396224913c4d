/** What a right click or a long press has hit inside a message, and what the menu offers for it. */
import { Copy, Download, ExternalLink, Image, Link } from "lucide-react";
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import type { Engine } from "../../application/engine/engine";
import { errorMessageOr } from "../../application/readable-error";
import { copyAndTell } from "../../application/ui/clipboard";
import type { MenuGroup } from "../../application/ui/menus/menu";
import { offerAddress } from "../../application/ui/offer-file";
import { saveAttachment } from "../../media/transfers/save-attachment";
import { isVideoAttachment } from "../../media/views/attachment-kinds";
import { copyAttachedImage, copyImageToClipboard } from "../../media/views/copy-image";

type MediaKind = "image" | "video" | "audio";

interface MediaTarget {
  kind: "media";
  media: MediaKind;
  address: string;
  name: string;
  /** Null for what shows all it has, such as a sticker. */
  opener: HTMLElement | null;
  /** The message's file that it shows, perhaps by a preview. */
  fileId?: string;
}

export type ContextTarget =
  { kind: "selection"; text: string } | MediaTarget | { kind: "link"; address: string; link: HTMLElement };

const MEDIA_KINDS: Readonly<Record<string, MediaKind>> = { IMG: "image", VIDEO: "video" };
const MEDIA_NAMES: Readonly<Record<MediaKind, string>> = { image: "photo", video: "video", audio: "audio" };

/** The picture of the person who speaks is no part of the message. */
export function detectContextTarget(element: Element): ContextTarget | null {
  const body = element.closest(".message-row-body");
  if (!body) return null;
  const selection = window.getSelection();
  const text = selection?.toString().trim();
  if (selection && text && selection.containsNode(element, true)) return { kind: "selection", text };
  return soundAt(element) ?? mediaAt(element, body) ?? linkAt(element);
}

/** Its player has no address before somebody wants to hear it. */
function soundAt(element: Element): MediaTarget | null {
  const fileId = element.closest<HTMLElement>("[data-sound]")?.dataset.sound;
  return fileId ? { kind: "media", media: "audio", address: "", name: "", opener: null, fileId } : null;
}

function mediaAt(element: Element, body: Element): ContextTarget | null {
  const nearest = element.closest<HTMLMediaElement | HTMLImageElement>("img, video");
  const media = nearest ?? element.querySelector<HTMLImageElement>(":scope > img");
  const address = media?.currentSrc || media?.src;
  const kind = media && MEDIA_KINDS[media.tagName];
  if (!media || !address || !kind || !body.contains(media)) return null;
  const name = media.getAttribute("alt") || media.ariaLabel || MEDIA_NAMES[kind];
  const opener = media.closest<HTMLElement>("button, a");
  return { kind: "media", media: kind, address, name, opener, fileId: media.dataset.file };
}

function linkAt(element: Element): ContextTarget | null {
  const link = element.closest<HTMLAnchorElement>("a[href]");
  return link && /^(?:https?|mailto):/i.test(link.href) ? { kind: "link", address: link.href, link } : null;
}

/** `files` are the message's own. */
export function buildContextMenuEntries(
  target: ContextTarget,
  engine: Engine,
  files: readonly AttachmentRef[],
): MenuGroup {
  if (target.kind === "media") return mediaEntries(target, engine, files);
  const copy = (text: string, done: string) => void copyAndTell(engine, text, done);
  if (target.kind === "selection") {
    return [{ label: "Copy", icon: Copy, onSelect: () => copy(target.text, "Copied.") }];
  }
  return [
    // The link itself knows the app's own places, and which addresses to warn of.
    { label: "Open link", icon: ExternalLink, onSelect: () => target.link.click() },
    { label: "Copy link", icon: Link, onSelect: () => copy(target.address, "Link copied.") },
  ];
}

function mediaEntries(target: MediaTarget, engine: Engine, files: readonly AttachmentRef[]): MenuGroup {
  const { opener, address, name } = target;
  const file = files.find(({ id }) => id === target.fileId);
  const media = file && isVideoAttachment(file) ? "video" : target.media;
  const isImage = media === "image";
  const save = async () => {
    if (!file) return offerAddress(address, name || "download");
    try {
      await saveAttachment(engine, file);
    } catch (error) {
      // Whoever closes the system's dialog has thought better of it.
      if (error instanceof DOMException && error.name === "AbortError") return;
      engine.notice("error", errorMessageOr(error, "Couldn't save this file. Try again."));
    }
  };
  const copyImage = async () => {
    const isCopied = await (file ? copyAttachedImage(engine, file) : copyImageToClipboard(address));
    const failed = "Vantro can't copy this image. Download it instead.";
    engine.notice("info", isCopied ? "Image copied." : failed);
  };
  return [
    isImage && opener !== null && { label: "Open photo", icon: Image, onSelect: () => opener.click() },
    { label: `Download ${MEDIA_NAMES[media]}`, icon: Download, onSelect: () => void save() },
    isImage && { label: "Copy image", icon: Copy, onSelect: () => void copyImage() },
  ];
}
