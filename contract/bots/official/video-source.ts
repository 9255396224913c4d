/** How people name a YouTube channel: by its link or its handle. */
export const VIDEO_SITE = "youtube.com";

const LINK =
  /^(?:https?:\/\/)?(?:www\.|m\.)?youtube\.com\/(?:(@)([a-z0-9_.-]+)|(channel)\/(UC[a-z0-9_-]+)|(user|c)\/([a-z0-9_.-]+))\/?$/i;
const HANDLE = /^@[a-z0-9_.-]{2,100}$/i;

/** By which of its names the site finds the channel. */
export interface VideoSource {
  by: "handle" | "id" | "user";
  name: string;
}

export function readVideoSource(text: string): VideoSource | null {
  const source = text.trim();
  if (HANDLE.test(source)) return { by: "handle", name: source };
  const [link, , handle, , id, kind, name = ""] = LINK.exec(source) ?? [];
  if (link === undefined) return null;
  if (handle) return { by: "handle", name: `@${handle}` };
  if (id) return { by: "id", name: id };
  return kind?.toLowerCase() === "user" ? { by: "user", name } : { by: "handle", name: `@${name}` };
}
