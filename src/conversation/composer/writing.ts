/**
 * What is being written in each place, with the message that it answers and the roles and emoji that were picked for it.
 * It outlives the text field: who looks into another conversation finds all of it again, and a message that can't be sent
 * comes back to where it was written, whatever is open there by then. It is also kept as the conversation's draft.
 */
import { useEffect, useSyncExternalStore } from "react";
import { extractCustomEmoji } from "../../../contract/messages/expression-rules";
import type { CustomExpressionRef } from "../../../contract/messages/message-payload";
import { saveDraft } from "../../application/engine/drafts";
import { type Engine, engineMemory } from "../../application/engine/engine";
import type { TextOptions } from "../../application/engine/messages/compose";
import type { DraftDetails, DraftRole } from "../../application/messages/draft-details";
import type { LocalMessage } from "../../application/messages/local-message";
import { onRouteChange, type Route } from "../../application/navigation/routes";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { Listeners } from "../../application/state/listeners";
import { collectRoleMentions } from "./mentions/mentions";

/** However fast somebody types, no more than this is lost when the computer dies. */
const KEEP_DRAFT_AFTER = 200;

/** What was taken out of a text field to be sent. */
export interface Written {
  text: string;
  answered: LocalMessage | null;
  /** Those that were picked, also the ones that the text doesn't name any more. */
  roles: readonly DraftRole[];
  emoji: readonly CustomExpressionRef[];
}

/** What goes with the text, so that whom and what it names is known where it arrives. */
export function namedIn({ text, roles, emoji }: Written): Pick<TextOptions, "rich" | "roleMentions"> {
  const customEmoji = extractCustomEmoji(emoji, text);
  return {
    ...(customEmoji.length > 0 && { rich: { customEmoji } }),
    roleMentions: collectRoleMentions(text, roles),
  };
}

/** Only what the text needs; undefined when that is nothing. */
export function detailsOf({ text, answered, roles, emoji }: Written): DraftDetails | undefined {
  const named = new Set(collectRoleMentions(text, roles));
  const details = {
    roles: roles.filter(({ id }) => named.has(id)).map(({ id, name }) => ({ id, name })),
    emoji: extractCustomEmoji(emoji, text),
  };
  if (!answered && details.roles.length + details.emoji.length === 0) return undefined;
  return { ...details, ...(answered && { answered }) };
}

export function writtenBefore(text: string, details: DraftDetails = {}): Written {
  const { answered = null, roles = [], emoji = [] } = details;
  return { text, answered, roles, emoji };
}

export class Writing {
  text: string;
  answered: LocalMessage | null;
  private roles: readonly DraftRole[];
  /** By name. They stay for the messages after this one. */
  private readonly emoji: Map<string, CustomExpressionRef>;
  /** Until their messages are there, the draft is all that outlives the page. */
  private taken: readonly Written[] = [];
  private unkept: ReturnType<typeof setTimeout> | undefined;
  private readonly listeners = new Listeners();

  constructor(
    before: Written,
    private readonly keep: (whole: Written) => void,
  ) {
    this.text = before.text;
    this.answered = before.answered;
    this.roles = before.roles;
    this.emoji = new Map(before.emoji.map((ref) => [ref.name, ref]));
  }

  readonly subscribe = this.listeners.subscribe;

  change(text: string): void {
    this.text = text;
    this.unkept ??= setTimeout(this.flush, KEEP_DRAFT_AFTER);
    this.listeners.tell();
  }

  readonly answer = (message: LocalMessage | null): void => {
    this.answered = message;
    this.change(this.text);
  };

  /** Keeps at once what would be kept in a moment. */
  readonly flush = (): void => {
    if (this.unkept === undefined) return;
    clearTimeout(this.unkept);
    this.unkept = undefined;
    const all = [...this.taken, this.current()];
    this.keep({
      text: joined(all),
      answered: all.findLast(({ answered }) => answered)?.answered ?? null,
      roles: all.flatMap(({ roles }) => roles),
      emoji: this.current().emoji,
    });
  };

  private current(): Written {
    const { text, answered, roles, emoji } = this;
    return { text, answered, roles, emoji: [...emoji.values()] };
  }

  pickRole(role: DraftRole): void {
    this.roles = [...this.roles.filter(({ id }) => id !== role.id), role];
  }

  pickEmoji(ref: CustomExpressionRef): void {
    this.emoji.set(ref.name, ref);
  }

  /** One of the same name that was picked from another community stays. */
  nameEmoji(own: readonly CustomExpressionRef[], text: string): void {
    for (const ref of extractCustomEmoji(own, text)) {
      if ((this.emoji.get(ref.name) ?? ref).orgId === ref.orgId) this.pickEmoji(ref);
    }
  }

  /** It stays in the draft until `letGo`. */
  take(): Written {
    const written = this.current();
    this.taken = [...this.taken, written];
    this.roles = [];
    this.answered = null;
    this.change("");
    return written;
  }

  /** Something else keeps it from here on. */
  letGo(written: Written): void {
    this.taken = this.taken.filter((other) => other !== written);
    this.change(this.text);
  }

  /** Before what has been typed since. */
  giveBack(written: Written): void {
    for (const role of written.roles) this.pickRole(role);
    for (const ref of written.emoji) this.pickEmoji(ref);
    this.text = joined([written, this]);
    this.answered ??= written.answered;
    this.letGo(written);
    this.flush();
  }
}

function joined(written: readonly Pick<Written, "text">[]): string {
  return written
    .map(({ text }) => text)
    .filter(Boolean)
    .join("\n");
}

const places = engineMemory(() => new Map<string, Writing>());

/** Threads have no draft. */
export function writingIn(engine: Engine, conversationId: string, threadRoot?: string): Writing {
  const place = threadRoot ?? conversationId;
  const known = places(engine).get(place);
  if (known) return known;
  const { draft = "", draftDetails } = engine.state.get().local[conversationId] ?? {};
  const writing = threadRoot
    ? new Writing(writtenBefore(""), () => {})
    : new Writing(writtenBefore(draft, draftDetails), (whole) => {
        void saveDraft(engine, conversationId, whole.text, detailsOf(whole));
      });
  places(engine).set(place, writing);
  return writing;
}

/** The person has left the thread, and what they were writing in it. */
export function forgetWritingIn(engine: Engine, threadRoot: string): void {
  places(engine).delete(threadRoot);
}

/** Whether somebody was writing at this place, and hasn't sent it. */
export function isWrittenAt(engine: Engine, { conversationId, threadRoot }: Route): boolean {
  if (conversationId === null) return false;
  const boxes = [undefined, ...(threadRoot ? [threadRoot] : [])];
  return boxes.some((box) => writingIn(engine, conversationId, box).text.trim() !== "");
}

/** The text as it is now. It is kept whenever the user might be about to leave. */
export function useWriting(conversationId: string, threadRoot?: string): { writing: Writing; text: string } {
  const writing = writingIn(useEngine(), conversationId, threadRoot);
  const text = useSyncExternalStore(writing.subscribe, () => writing.text);
  useEffect(() => {
    const flushWhenHidden = () => {
      if (document.visibilityState === "hidden") writing.flush();
    };
    const stopWatching = onRouteChange(writing.flush);
    document.addEventListener("visibilitychange", flushWhenHidden);
    window.addEventListener("pagehide", writing.flush);
    return () => {
      stopWatching();
      document.removeEventListener("visibilitychange", flushWhenHidden);
      window.removeEventListener("pagehide", writing.flush);
      writing.flush();
    };
  }, [writing]);
  return { writing, text };
}

/** The message that is answered, as it is now: it may be rewritten, or deleted, while the answer is written. */
export function useAnsweredMessage(conversationId: string) {
  const writing = writingIn(useEngine(), conversationId);
  const answered = useSyncExternalStore(writing.subscribe, () => writing.answered);
  const current = useAppState(
    ({ messages }) =>
      answered && (messages[conversationId]?.items.find(({ id }) => id === answered.id) ?? answered),
  );
  return [current?.deleted ? null : current, writing.answer] as const;
}
