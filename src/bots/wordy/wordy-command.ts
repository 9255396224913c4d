/** "/wordy" in any channel of a community opens the game, and plays a word that stands behind it. */
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { useServerFeature } from "../../application/state/engine-context";
import { parseWordyCommand } from "./wordy-rules";

const WORDY_EVENT = "vantro:wordy";

export interface WordyRequest {
  orgId: string;
  guess: string | null;
}

function openWordyGame(orgId: string, guess: string | null): void {
  window.dispatchEvent(new CustomEvent<WordyRequest>(WORDY_EVENT, { detail: { orgId, guess } }));
}

export function onWordyRequest(listener: (request: WordyRequest) => void): () => void {
  const listen = (event: Event) => listener((event as CustomEvent<WordyRequest>).detail);
  window.addEventListener(WORDY_EVENT, listen);
  return () => window.removeEventListener(WORDY_EVENT, listen);
}

/** Among the commands of the composer. It suggests nothing. */
export function useWordyCommand({ conversation: { type, orgId } }: { conversation: Conversation }) {
  const isOffered = useServerFeature("community-bots");
  const place = isOffered && type === "CHANNEL" ? orgId : null;
  const run = async (text: string): Promise<"sent" | "message"> => {
    const guess = parseWordyCommand(text);
    if (place === null || guess === null) return "message";
    openWordyGame(place, guess || null);
    return "sent";
  };
  return { list: null, takeKey: () => false, run };
}
