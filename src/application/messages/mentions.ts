/** Finding the people that a text mentions while it is written and when it is sent. */
import type { Mentions } from "../../../contract/messages/message-payload";
import type { UserSummary } from "../../../contract/people/people-records";
import type { RichContent } from "./rich-content";

/** A name, with the server behind a colon for people of other servers. No e-mail address is a mention. */
export const MENTION_PATTERN = /(?<![\p{L}\p{N}_.@])@([A-Za-z0-9._]{1,24}(?::[A-Za-z0-9.-]{1,253})?)/gu;

export function parseMentions(
  text: string,
  members: readonly Pick<UserSummary, "id" | "username">[],
  allowAll: boolean,
  selfId: string,
): Mentions {
  if (!text.includes("@")) return { ids: [], all: false };
  const idByName = new Map(members.map(({ id, username }) => [username.toLowerCase(), id]));
  const ids = new Set<string>();
  let all = false;
  for (const [, written = ""] of text.matchAll(MENTION_PATTERN)) {
    const name = mentionedName(written, (known) => known === "everyone" || idByName.has(known));
    const id = idByName.get(name);
    if (name === "everyone") all = allowAll;
    else if (id !== undefined && id !== selfId) ids.add(id);
  }
  return { ids: [...ids], all };
}

/** The name that was meant, in lower case: full stops belong to names, but one at its end may end the sentence. */
export function mentionedName(written: string, isKnown: (name: string) => boolean): string {
  const name = written.toLowerCase();
  return isKnown(name) ? name : name.replace(/\.+$/, "");
}

export interface MentionQuery {
  /** The place of the "@". */
  start: number;
  /** What has been typed of the name, in lower case. */
  query: string;
}

/** Members and roles are found by the names that everybody sees, which have letters of all scripts. */
export function findMentionQuery(text: string, caret: number): MentionQuery | null {
  const match = /(?<![^\s(])@([\p{L}\p{M}\p{N}._]{0,24})$/u.exec(text.slice(0, caret));
  return match && { start: match.index, query: (match[1] ?? "").toLowerCase() };
}

/** The message is a thing of its own; its text only stands in for it and mentions nobody. */
export function isRichOnly(rich: RichContent | null | undefined): boolean {
  if (!rich) return false;
  const { contact, location, animoji, poll, sticker, customSticker, gif } = rich;
  return [contact, location, animoji, poll, sticker, customSticker, gif].some((part) => part !== undefined);
}
