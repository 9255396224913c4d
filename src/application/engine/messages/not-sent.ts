/**
 * Where messages of the user's stand that weren't sent, or weren't changed as they wished. Whoever is elsewhere believes
 * that they were, unless told.
 */
import { currentTexts } from "../../../i18n/text";
import { conversationDisplayName } from "../../lists/conversation-names";
import type { UnsentPlace } from "../../state/app-state";
import { withNotSent } from "../../state/state-changes";
import { type Engine, engineMemory } from "../engine";
import { readingPlace } from "../reading/reading-place";

type Part = "messages" | "files";

const places = engineMemory(() => new Map<Part, readonly string[]>());

/** The conversations of all such messages, or of all such files. */
export function showNotSent(engine: Engine, part: Part, conversationIds: readonly string[]): void {
  const known = places(engine).set(part, conversationIds);
  const ids = [...new Set([...known.values()].flat())];
  engine.state.update((current) => withNotSent(current, ids));
}

/** `reason` is a sentence, or empty where nobody knows more. */
export function tellNotSent(engine: Engine, unsent: UnsentPlace, reason: string): void {
  if (isInSight(engine, unsent)) return;
  const told = currentTexts()("row_not_sent_told", { name: nameOf(engine, unsent.conversationId) });
  engine.notice("error", [told, reason].filter(Boolean).join(" "), unsent);
}

/** The message doesn't show what its person wanted of it, so they are told in its place, too. */
export function tellNotChanged(engine: Engine, place: UnsentPlace, text: string): void {
  const name = isInSight(engine, place) ? "" : nameOf(engine, place.conversationId);
  if (name) engine.notice("error", `${name}: ${text}`, { ...place, isChange: true });
  else engine.notice("error", text);
}

function isInSight(engine: Engine, { conversationId, threadRootId }: UnsentPlace): boolean {
  const open = readingPlace(engine);
  return (
    open.conversationId === conversationId && (threadRootId === null || open.threadRoot === threadRootId)
  );
}

function nameOf({ state, device }: Engine, conversationId: string): string {
  const { conversations, users, orgs } = state.get();
  const conversation = conversations[conversationId];
  if (!conversation) return "";
  const name = conversationDisplayName(conversation, device.userId, users);
  const community = orgs.find(({ id }) => id === conversation.orgId)?.name;
  return conversation.type === "CHANNEL" ? [`#${name}`, community].filter(Boolean).join(" · ") : name;
}
