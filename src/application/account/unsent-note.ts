/** What signing out would cost beyond what the service keeps, as sentences to go with what else is said. */
import { useEffect, useState, useSyncExternalStore } from "react";
import { pluralize } from "../../i18n/pluralize";
import type { Engine } from "../engine/engine";
import { unsentChanges, unsentMessages } from "../engine/messages/keep-waiting";
import type { AppState } from "../state/app-state";

const NOTHING = { messages: 0, edits: 0, deletions: 0 };

/** Empty when there is nothing to lose. It is looked up whenever the question is put. */
export function useUnsentNote(engine: Engine, isAsking: boolean): string {
  const [{ messages, edits, deletions }, setWaiting] = useState(NOTHING);
  // The last words are put by only when their field has lost the focus.
  const drafts = useSyncExternalStore(engine.state.subscribe, () =>
    // Thousands of conversations are looked through, and the state changes with every message.
    isAsking ? countDrafts(engine.state.get()) : 0,
  );
  useEffect(() => {
    if (isAsking) void countWaiting(engine).then(setWaiting);
  }, [engine, isAsking]);
  const lost = [
    messages > 0 &&
      pluralize(messages, "message that hasn't", "messages that haven't").concat(" been sent yet"),
    edits > 0 && pluralize(edits, "edit that hasn't", "edits that haven't").concat(" been sent yet"),
    drafts > 0 && pluralize(drafts, "message that you've", "messages that you've").concat(" begun to write"),
  ].filter((part) => part !== false);
  const standing = pluralize(deletions, "message that you've deleted", "messages that you've deleted");
  return [
    ...lost.map((what) => ` ${what} would be lost.`),
    ...(deletions > 0 ? [` ${standing} would stay for everybody.`] : []),
  ].join("");
}

async function countWaiting(engine: Engine): Promise<typeof NOTHING> {
  const changes = await unsentChanges(engine);
  const countOf = (wanted: string) => changes.filter((type) => type === wanted).length;
  const { length: messages } = await unsentMessages(engine);
  return { messages, edits: countOf("edit"), deletions: countOf("delete") };
}

/** Of a conversation that is gone, nothing would come back. */
function countDrafts({ local, conversations }: AppState): number {
  const drafts = Object.entries(local).filter(([id, { draft }]) => id in conversations && draft?.trim());
  return drafts.length;
}
