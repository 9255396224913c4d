/** Reads a post out of the JSON that webhooks take, as other tools write it too. */
import { isJsonObject } from "../../../contract/reading/record";
import { embedColorHex } from "../../application/messages/rich/bot-fields";
import {
  newPostBox,
  newPostButton,
  POST_BUILDER_LIMITS,
  type PostBoxDraft,
  type PostButtonDraft,
  type PostDraft,
  parseBoxColor,
} from "./post-draft";

/** In other tools' messages, the kind of button that opens a page. */
const LINK_STYLE = 5;

/**
 * Callers tell the two apart by asking whether "problem" is a member.
 */
type ImportedPost = { draft: PostDraft } | { problem: string };

/**
 * Strict about the whole and lenient about the parts: just a text that is too long, unparsable or
 * not an object is a problem, while a member of the wrong type is read as blank. Overlong texts
 * and bad addresses come through as they are, for validatePostDraft to report.
 */
export function importPostJson(text: string): ImportedPost {
  if (text.length > POST_BUILDER_LIMITS.json) return { problem: "That JSON is too long." };
  let payload: unknown;
  try {
    payload = JSON.parse(text);
  } catch {
    return { problem: "That isn't valid JSON." };
  }
  if (!isJsonObject(payload)) {
    return { problem: 'The JSON should be an object, like { "content": "Hi" }.' };
  }
  const draft = {
    content: textOf(payload.content),
    boxes: listOf(payload.embeds).slice(0, POST_BUILDER_LIMITS.boxes).map(importedBox),
    buttons: readImportedButtons(payload).slice(0, POST_BUILDER_LIMITS.buttons),
    threadName: textOf(payload.thread_name),
  };
  return { draft };
}

function importedBox(value: unknown): PostBoxDraft {
  // Holds the place with a blank box, which counts towards the limit like the others.
  if (!isJsonObject(value)) return newPostBox();
  return {
    ...newPostBox(importedColorText(value.color)),
    title: textOf(value.title),
    description: textOf(value.description),
    url: textOf(value.url),
    author: textOf(memberOf(value.author, "name")),
    image: textOf(memberOf(value.image, "url")),
    thumbnail: textOf(memberOf(value.thumbnail, "url")),
    footer: textOf(memberOf(value.footer, "text")),
  };
}

/** Empty for what is no colour. */
export function importedColorText(value: unknown): string {
  const color = typeof value === "string" ? parseBoxColor(value) : value;
  // Tests the type and not the value, so 0, which is black, still reaches embedColorHex.
  return (typeof color === "number" && embedColorHex(color)) || "";
}

function readImportedButtons(payload: Record<string, unknown>): PostButtonDraft[] {
  const inRows = listOf(payload.components)
    .flatMap((row) => listOf(memberOf(row, "components")))
    .filter((component) => memberOf(component, "style") === LINK_STYLE);
  // The list of plain buttons goes first, so when the caller cuts the result to the limit, those
  // from rows are lost first.
  return [...listOf(payload.buttons), ...inRows].map((button) => {
    // Either text or an object with a name. Each reader gives nothing for the other's form, so the
    // two can be tried in turn.
    const emoji = memberOf(button, "emoji");
    return {
      ...newPostButton(),
      emoji: textOf(emoji) || textOf(memberOf(emoji, "name")),
      label: textOf(memberOf(button, "label")),
      url: textOf(memberOf(button, "url")),
    };
  });
}

function textOf(value: unknown): string {
  return typeof value === "string" ? value : "";
}

function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

/**
 * Takes whatever JSON holds, so a null row gives undefined instead of throwing.
 */
function memberOf(value: unknown, name: string): unknown {
  return isJsonObject(value) ? value[name] : undefined;
}
