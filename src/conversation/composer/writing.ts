/**
 * What is being written in each place, with the roles and emoji that were picked for it. It outlives the text field: who
 * looks into another conversation finds all of it again, and a message that can't be sent comes back to where it was
 * written, whatever is open there by then. The text alone is also kept as the conversation's draft.
 */
import { useEffect, useSyncExternalStore } from "react";
import { extractCustomEmoji } from "../../../contract/messages/expression-rules";
import type { CustomExpressionRef } from "../../../contract/messages/message-payload";
import { saveDraft } from "../../application/engine/drafts";
import { type Engine, engineMemory } from "../../application/engine/engine";
import type { TextOptions } from "../../application/engine/messages/compose";
import { onRouteChange } from "../../application/navigation/routes";
import { useEngine } from "../../application/state/engine-context";
import { Listeners } from "../../application/state/listeners";
import { collectRoleMentions, type MentionableRole } from "./mentions/mentions";

/** However fast somebody types, no more than this is lost when the computer dies. */
const KEEP_DRAFT_AFTER = 200;

/** What was taken out of a text field to be sent. */
export interface Written {
  text: string;
  /** Those that were picked, also the ones that the text doesn't name any more. */
  roles: readonly MentionableRole[];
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

export class Writing {
  private roles: readonly MentionableRole[] = [];
  /** By name. They stay for the messages after this one. */
  private readonly emoji = new Map<string, CustomExpressionRef>();
  /** Until their messages are there, the draft is all that outlives the page. */
  private taken: readonly Written[] = [];
  private unkept: ReturnType<typeof setTimeout> | undefined;
  private readonly listeners = new Listeners();

  constructor(
    public text: string,
    private readonly keep: (text: string) => void,
  ) {}

  readonly subscribe = this.listeners.subscribe;

  change(text: string): void {
    this.text = text;
    this.unkept ??= setTimeout(this.flush, KEEP_DRAFT_AFTER);
    this.listeners.tell();
  }

  /** Keeps at once what would be kept in a moment. */
  readonly flush = (): void => {
    if (this.unkept === undefined) return;
    clearTimeout(this.unkept);
    this.unkept = undefined;
    this.keep(joined([...this.taken, this]));
  };

  pickRole(role: MentionableRole): void {
    this.roles = [...this.roles.filter(({ id }) => id !== role.id), role];
  }

  pickEmoji(ref: CustomExpressionRef): void {
    this.emoji.set(ref.name, ref);
  }

  /** It stays in the draft until `letGo`. */
  take(): Written {
    const written = { text: this.text, roles: this.roles, emoji: [...this.emoji.values()] };
    this.taken = [...this.taken, written];
    this.roles = [];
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
  const writing = threadRoot
    ? new Writing("", () => {})
    : new Writing(engine.state.get().local[conversationId]?.draft ?? "", (text) => {
        void saveDraft(engine, conversationId, text);
      });
  places(engine).set(place, writing);
  return writing;
}

/** The text as it is now. It is kept whenever the user might be about to leave. */
export function useWriting(conversationId: string, threadRoot?: string): { writing: Writing; text: string } {
  const engine = useEngine();
  const writing = writingIn(engine, conversationId, threadRoot);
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
      if (threadRoot) places(engine).delete(threadRoot);
    };
  }, [engine, writing, threadRoot]);
  return { writing, text };
}
